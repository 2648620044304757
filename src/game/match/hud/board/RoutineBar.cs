using Simulation;

namespace Game;

/// <summary>Tactic routines: the progress of the current one, the key that completes it, and its name once it is
/// complete.</summary>
public sealed class RoutineBar : MatchPart
{
    internal const float CaptionSeconds = 2, DotGap = 17, PageDelay = 0.5f;

    Widget bar = null!, finishingKey = null!;
    readonly Image[] dots = new Image[4];
    float alpha;
    int finishingType;

    protected override void OnCreate() => InitStrategy();

    void InitStrategy()
    {
        bar = main.Node.Require<Widget>("match/n75");
        finishingKey = bar.Node.Require<Widget>("key");
        for (int i = 0; i < dots.Length; i++) dots[i] = bar.Node.Require<Image>($"n{i + 1}");
    }

    internal override void Listen()
    {
        On(MatchSignalKind.RoutineChain, signal =>
        {
            if (signal.Record is KeyStepInfo[] steps) StrategyStateChange(signal.Side, steps, (int)signal.A);
        });
        On(MatchSignalKind.RoutineActivated, signal =>
        {
            if (signal.Record is TacticRoutineInfo routine) UpdateStrategy(routine);
        });
    }

    /// <summary>Shows the progress of a tactic routine. `steps`: the key steps so far. `nextType`: the action that would complete
    /// it now: 1 pass, 2 dribble, 3 shot, 0 none.</summary>
    void StrategyStateChange(int side, KeyStepInfo[] steps, int nextType)
    {
        hud.Grass.tacticLines[side].BuildLines(steps, nextType);
        if (side != match.GetUserSide()) return;
        for (int i = 0; i < dots.Length; i++)
        {
            dots[i].Visible = i < steps.Length;
            dots[i].Color = style.Colour;
        }
        // Place the key behind the last dot. It moves on when dots are added.
        if (nextType > 0) finishingKey.At = new(Math.Min(steps.Length, dots.Length) * DotGap + 9, 0);
        if (nextType == finishingType && nextType > 0) return;
        finishingType = nextType;
        if (GetFinishingButton(nextType) is not { } key) return;
        foreach (Node child in finishingKey.Node.Children.ToArray()) child.Destroy();
        keyGuide.AddKey(finishingKey.Node, key.Button, key.Text, 20);
    }

    /// <summary>Returns the button that completes a routine of this type, and the text key of its label.</summary>
    internal static (ButtonFunction Button, string Text)? GetFinishingButton(int type) => type switch
    {
        1 => (ButtonFunction.e_ButtonFunction_ShortPass, "Pass"),
        2 => (ButtonFunction.e_ButtonFunction_Sprint, "Dribble"),
        3 => (ButtonFunction.e_ButtonFunction_Shot, "Shoot"),
        _ => null,
    };

    internal override void UpdateWidgets(bool live)
    {
        // Hidden while the computer plays: the key would do nothing, and the note that the computer plays is in the same place.
        bool isWanted = live && finishingType > 0 && match.GetLocalInputController().IsManualControl()
            && GameSettings.Instance.TacticLineShowMode && !hud.Captions.IsShown && !hud.IsCloseUp;
        alpha = MoveTowards(alpha, isWanted ? 1 : 0, QuickFadeSpeed);
        (bar.Alpha, bar.Visible) = (alpha, alpha > 0);
    }

    /// <summary>Returns the players who took part, each with the sum of his energy and the icon of a skill that he
    /// used.</summary>
    IEnumerable<(PlayerData Player, int Energy, string Skill)> Participants(TacticRoutineInfo routine)
    {
        const int maxPlayers = 5;
        MatchTeam team = match.GetTeam(routine.teamId)!;
        foreach (int id in routine.playerIds.Distinct().Take(maxPlayers))
        {
            if (team.GetPlayerByDatabaseId(id)?.GetPlayerData() is not { } player) continue;
            float energy = 0;
            string skill = "";
            for (int i = 0; i < routine.playerIds.Count; i++)
            {
                if (routine.playerIds[i] != id) continue;
                if (i < routine.energies.Count) energy += (float)routine.energies[i];
                if (i >= routine.skills.Count || routine.skills[i] < 1) continue;
                if (match.Tables.GetPlayerSkillListByID(routine.skills[i]) is { } row) skill = row.ShowUI;
                else Log.Error("PlayerSkillList 不包含 ID = " + routine.skills[i]); // no skill with this id
            }
            yield return (player, (int)energy, skill);
        }
    }

    /// <summary>Shows the name of a completed routine, and the players who took part.</summary>
    void UpdateStrategy(TacticRoutineInfo routine)
    {
        TeamLook look = looks[routine.teamId];
        string name = LTLocalization.GetText(routine.name);
        hud.Grass.tacticLines[routine.teamId].ShowSuccess(routine.playerIds);
        // The routine's name and power appear above the player who has completed it.
        if (routine.playerIds.Count > 0
            && match.GetTeam(routine.teamId)!.GetPlayerByDatabaseId(routine.playerIds[^1]) is { } last)
            hud.Heads.GetHeadBar(last)?.Texts.AddStrategyText(name, (int)(float)routine.power);
        if (routine.teamId == match.GetUserSide())
        {
            finishingType = 0;
            hud.Captions.ShowText(CaptionRank.Routine, CaptionSeconds,
                MatchNews.GetMenuText("GetMoveCoach", "OurMove", routine.name), name, "", look.Color,
                players: [.. Participants(routine)]);
            // The tutorial page comes later, so that the user first sees what it is about.
            After(PageDelay, () => { if (match.IsHoldFlagSet() && !match.IsPlayback()) hud.Tutorial.RoutinePage(routine); });
        }
        else hud.Captions.ShowText(CaptionRank.Other, CaptionSeconds, $"{look.Name}: {name}", "", "", look.Color);
    }
}
