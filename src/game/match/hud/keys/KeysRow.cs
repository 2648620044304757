using Simulation;

namespace Game;

/// <summary>The key hints at the lower right, and the note at the lower left that the computer plays. The hints are shown at the
/// start of the match, whenever the user takes a restart, and while skills are still new to the user.</summary>
public sealed class KeysRow : MatchPart
{
    /// <summary>Distance of both texts from the edge, and width of the note, in design pixels.</summary>
    const float sideMargin = 64, noteWidth = 280;

    float hintSeconds = 25;
    ControlMode pendingMode;
    float pendingSeconds;
    Widget autoPlayNote = null!;
    float keysAlpha, autoPlayNoteAlpha;

    protected override void OnCreate()
    {
        autoPlayNote = main.Node.Require<Widget>("MatchItem/n74");
        autoPlayNote.Node.Require<Text>("label").Value = LTLocalization.GetText("ComputerPlays");
    }

    /// <summary>The user's control mode, with a short delay: see `UpdateControlType`.</summary>
    internal ControlMode ContrlType { get; private set; }

    /// <summary>Shows the hints for longer in a user's very first match.</summary>
    internal void HelpBeginner() => hintSeconds = 90;

    internal override void UpdateWidgets(bool live)
    {
        if (match.GetUserSide() < 0) return;
        bool computerPlays = live && !match.GetLocalInputController().IsManualControl(),
            isBeforeKickOff = hud.LiveSeconds == 0 && match.GetMatchClock() == 0;
        SkillState? skill = live && !computerPlays && hud.LiveSeconds >= hintSeconds && ContrlType != ControlMode.OwnRestart
            && hud.Tutorial.IsLearningSkills ? match.GetSkillState() : null;
        bool isWanted = HasRoom() && (isBeforeKickOff || live && !computerPlays
            && (hud.LiveSeconds < hintSeconds || ContrlType == ControlMode.OwnRestart || skill != null));
        // If a lesson asks for a shot, don't offer a pass.
        bool mustShoot = ContrlType == ControlMode.OwnRestart && hud.Lesson.highLightBtn == ButtonFunction.e_ButtonFunction_Shot;
        FadeHints(isWanted, isBeforeKickOff ? MatchKeys.Always
            : mustShoot ? MatchKeys.Penalty : MatchKeys.GetKeys(ContrlType, match), skill);
        bool showsNote = computerPlays && !hud.Captions.IsShown && !hud.TutorialPages.IsOpen && !hud.TouchControls.AreShown
            && !IsNameAt(0, sideMargin + noteWidth);
        autoPlayNoteAlpha = MoveTowards(autoPlayNoteAlpha, showsNote ? 1 : 0, 3);
        (autoPlayNote.Alpha, autoPlayNote.Visible) = (autoPlayNoteAlpha, autoPlayNoteAlpha > 0);
    }

    /// <summary>Whether the name of the user's player is at the lower edge between these positions, on top of other
    /// text.</summary>
    bool IsNameAt(float left, float right)
    {
        const float textHeight = 64, halfName = 50;
        return hud.Heads.GetHeadBar(match.GetUserPlayer())?.TextPosition is { } name && name.Y > main.Size.Y - textHeight
            && name.X > left - halfName && name.X < right + halfName;
    }

    /// <summary>Whether there is room for the hints. During lessons they are only shown for restarts other than
    /// kick-offs.</summary>
    bool HasRoom()
    {
        bool takesRestart = ContrlType == ControlMode.OwnRestart
            && match.GetReferee().GetRestartState().kind != SetPieceType.KickOff;
        return !hud.TouchControls.AreShown && !hud.TimeOuts.IsRunning && (!hud.IsLesson || takesRestart)
            && hud.Tutorial.ActiveLayers == TutorialLayers.None
            && !IsNameAt(main.Size.X - sideMargin - keyGuide.Width, main.Size.X);
    }

    /// <summary>Fades the hints in or out. Hints for other keys fade in after the old ones have faded out. A new label for the
    /// same keys appears at once.</summary>
    void FadeHints(bool isWanted, (ButtonFunction, string)[] keys, SkillState? skill)
    {
        bool keysChange = isWanted && !keyGuide.IsShowing(keys, skill?.Name ?? "");
        keysAlpha = MoveTowards(keysAlpha, isWanted && !keysChange ? 1 : 0, keysChange ? 2 * QuickFadeSpeed : 3);
        if (isWanted && (!keysChange || keysAlpha <= 0))
        {
            if (skill is { } shown) keyGuide.ShowSkill(shown, style.Colour);
            else keyGuide.Show(keys);
        }
        (keyGuide.Row.Alpha, keyGuide.Row.Visible) = (keysAlpha, keysAlpha > 0);
        // Large text must not reach the radar.
        const float radarMargin = 12;
        float availableWidth = main.Size.X / 2 - sideMargin - hud.Radar.Width / 2 - radarMargin;
        keyGuide.Row.Node.Scale = new(Math.Min(1, availableWidth / Math.Max(1, keyGuide.Width)));
    }

    /// <summary>Updates the control mode with a delay. In a duel possession changes all the time, and nobody could read hints or
    /// hit buttons that change as often.</summary>
    internal void UpdateControlType()
    {
        const float minSeconds = 0.4f;
        ControlMode now = match.GetLocalTeam().ButtonMode;
        pendingSeconds = now == pendingMode ? pendingSeconds + App.Delta : 0;
        pendingMode = now;
        if (pendingSeconds >= minSeconds || !match.IsClockRunning()) ContrlType = now;
    }

    /// <summary>Whether the hints are those for the team in possession.</summary>
    internal bool ContrlTypeOffense => ContrlType is not (ControlMode.Defence or ControlMode.OpponentKickOff);
}
