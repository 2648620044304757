using Simulation;

namespace Game;

/// <summary>Which key does what, at the lower left, and that the computer plays.</summary>
public sealed class KeysRow : MatchPart
{
    float keysShownFor = 25;
    ControlMode precontrlType;
    internal ControlMode keyMode, comingMode;
    float comingFor;
    internal Widget keysRow = null!, coach = null!;
    float keysAlpha, coachAlpha;

    protected override void OnCreate()
    {
        keysRow = main.Node.Need<Widget>("MatchItem/keys");
        coach = main.Node.Need<Widget>("MatchItem/n74");
        coach.Node.Need<Text>("label").Value = LTLocalization.GetText("ComputerPlays");
    }

    internal override void Put(bool live)
    {
        PutKeys(live);
        if (FGUIEmoji.Instance is not { } lines || match.GetUserSide() < 0) return;
        ShowControlType(lines);
        ShowButtonMsg(lines);
    }

    /// <summary>What the person's keys do now.</summary>
    internal ControlMode ContrlType => keyMode;

    /// <summary>In the first match of all they stay for longer.</summary>
    internal void HelpBeginner() => keysShownFor = 90;

    /// <summary>Into the developers' list, when there is one.</summary>
    void ShowControlType(FGUIEmoji lines)
    {
        ControlMode mode = match.GetLocalTeam().ControlMode;
        if (mode != precontrlType) lines.AddMsg($"contrlType=={(int)(precontrlType = mode)}，Time={App.Now:0.00}");
    }

    void ShowButtonMsg(FGUIEmoji lines)
    {
        InputController input = match.GetLocalInputController();
        foreach (var (button, text) in new[] { (ButtonFunction.e_ButtonFunction_Shot,
            "Shoot"), (ButtonFunction.e_ButtonFunction_Switch, "Substitution") })
            if (input.IsNewlyPressed(button))
                lines.AddMsg($"{LTLocalization.GetText(text)} Time:{App.Now:0.00}");
    }

    /// <summary>At the beginning, whenever the person has a restart to take, and while he learns what his men are good
    /// at.</summary>
    internal void PutKeys(bool live)
    {
        if (match.GetUserSide() < 0) return;
        bool computer = live && !match.GetLocalInputController().IsManualControl();
        bool begins = hud.LiveSeconds == 0 && match.GetMatchClock() == 0;
        SkillState? skill = live && !computer && hud.LiveSeconds >= keysShownFor && hud.Tutorial.LearnsSkills
            ? hud.Tutorial.SkillNow() : null;
        // Nobody kicks off in a lesson.
        bool restarts = keyMode == ControlMode.OwnRestart && match.GetReferee().GetRestartState().kind != SetPieceType.KickOff;
        bool wanted = !hud.Fingers.AreShown && !hud.TimeOuts.IsPaused && (!IsLesson || restarts)
            && hud.Tutorial.ActiveLayers == TutorialLayers.None
            && (begins || live && !computer
                && (hud.LiveSeconds < keysShownFor || keyMode == ControlMode.OwnRestart || skill != null));
        string skillName = keyMode != ControlMode.OwnRestart ? skill?.Name ?? "" : "";
        (ButtonFunction, string)[] keys = begins ? KeyGuide.Always : KeyGuide.For(keyMode, match);
        // Other keys come when the old ones have gone; another word for one of them comes at once.
        bool changes = wanted && !keyGuide.Shows(keys, skillName);
        keysAlpha = Approach(keysAlpha, wanted && !changes ? 1 : 0, changes ? 2 * QuickFade : 3);
        if (changes && keysAlpha <= 0)
        {
            if (skillName != "") keyGuide.ShowSkill(skill!.Value, chalk.Colour);
            else keyGuide.Show(keys);
        }
        else if (wanted && !changes && skillName != "") keyGuide.ShowSkill(skill!.Value, chalk.Colour);
        else if (wanted && !changes) keyGuide.Show(keys);
        (keysRow.Alpha, keysRow.Visible) = (keysAlpha, keysAlpha > 0);
        // Large writing must not reach the radar.
        float room = main.Size.X / 2 - 64 - hud.Radar.radar.Size.X / 2 * hud.Radar.radar.Node.Scale.X - 12;
        keysRow.Node.Scale = new(Math.Min(1, room / Math.Max(1, keyGuide.Width)));
        bool tells = computer && !hud.Captions.IsShown && !hud.Tutorial.ActiveLayers.HasFlag(TutorialLayers.Page)
            && !hud.Fingers.AreShown;
        coachAlpha = Approach(coachAlpha, tells ? 1 : 0, 3);
        (coach.Alpha, coach.Visible) = (coachAlpha, coachAlpha > 0);
    }

    /// <summary>In a duel the ball changes sides all the time: nobody can read that, nor hit a button that jumps.</summary>
    internal void UpdateControlType()
    {
        const float settles = 0.4f;
        ControlMode now = match.GetLocalTeam().KeyMode;
        comingFor = now == comingMode ? comingFor + App.Delta : 0;
        comingMode = now;
        if (comingFor >= settles || !match.IsClockRunning()) keyMode = now;
    }

    /// <summary>With the ball.</summary>
    internal bool ContrlTypeOffense => keyMode is not (ControlMode.Defence or ControlMode.OpponentKickOff);
}
