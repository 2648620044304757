using Simulation;

namespace Game;

/// <summary>Tactic routines: the progress of the current one, the key that completes it, and its name once it is
/// complete.</summary>
public sealed class RoutineBar : MatchPart
{
    internal const float CaptionSeconds = 2, DotGap = 17, PageDelay = 0.5f;

    internal Widget strategyUICom = null!, strategyKey = null!;
    internal readonly Image[] strategyEnergy = new Image[4];
    float strategyAlpha;
    int preCanActiveType;

    protected override void OnCreate() => InitStrategy();

    void InitStrategy()
    {
        strategyUICom = main.Node.Require<Widget>("match/n75");
        strategyKey = strategyUICom.Node.Require<Widget>("key");
        for (int i = 0; i < strategyEnergy.Length; i++) strategyEnergy[i] = strategyUICom.Node.Require<Image>($"n{i + 1}");
    }

    internal override void Listen()
    {
        On(MatchSignalKind.RoutineChain, signal =>
        {
            if (signal.Record is KeyStepInfo[] steps) StrategyStateChange(signal.Side, steps, (int)signal.A);
        });
        On(MatchSignalKind.RoutineActivated, signal => { if (signal.Record is TacticRoutineInfo routine) ShowRoutine(routine); });
    }

    internal override void UpdateWidgets(bool live) => UpdateStrategy(live);

    /// <summary>`steps`: the routine so far. `canActiveType`: the action that would complete it now: 1 pass, 2 dribble, 3 shot, 0
    /// none.</summary>
    internal void StrategyStateChange(int side, KeyStepInfo[] steps, int canActiveType)
    {
        hud.Grass.tacticLines[side].BuildLines(steps, canActiveType);
        if (side != match.GetUserSide()) return;
        for (int i = 0; i < strategyEnergy.Length; i++)
        {
            strategyEnergy[i].Visible = i < steps.Length;
            strategyEnergy[i].Color = style.Colour;
        }
        // The key follows the last dot, and moves on when more dots are added.
        if (canActiveType > 0) strategyKey.At = new(Math.Min(steps.Length, strategyEnergy.Length) * DotGap + 9, 0);
        if (canActiveType == preCanActiveType && canActiveType > 0) return;
        preCanActiveType = canActiveType;
        if (GetFinishingButton(canActiveType) is not { } key) return;
        foreach (Node child in strategyKey.Node.Children.ToArray()) child.Destroy();
        keyGuide.Put(strategyKey.Node, key.Button, key.Text, 20);
    }

    /// <summary>The button that completes a routine of this type.</summary>
    internal static (ButtonFunction Button, string Text)? GetFinishingButton(int type) => type switch
    {
        1 => (ButtonFunction.e_ButtonFunction_ShortPass, "Pass"),
        2 => (ButtonFunction.e_ButtonFunction_Sprint, "Dribble"),
        3 => (ButtonFunction.e_ButtonFunction_Shot, "Shoot"),
        _ => null,
    };

    internal void UpdateStrategy(bool live)
    {
        // Hidden while the computer plays: the key would do nothing, and the note that the computer plays is in the same place.
        bool isWanted = live && preCanActiveType > 0 && match.GetLocalInputController().IsManualControl()
            && GameSettings.Instance.TacticLineShowMode && !hud.Captions.IsShown && !IsCloseUp;
        strategyAlpha = MoveTowards(strategyAlpha, isWanted ? 1 : 0, QuickFade);
        (strategyUICom.Alpha, strategyUICom.Visible) = (strategyAlpha, strategyAlpha > 0);
    }

    /// <summary>The players who took part, each with the sum of his energy and the icon of a skill that he used.</summary>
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

    /// <summary>Called when a routine is complete.</summary>
    internal void ShowRoutine(TacticRoutineInfo routine)
    {
        hud.Grass.tacticLines[routine.teamId].ShowSuccess(routine.playerIds);
        // The routine's name and power appear above the player who has completed it.
        if (routine.playerIds.Count > 0
            && match.GetTeam(routine.teamId)!.GetPlayerByDatabaseId(routine.playerIds[^1]) is { } last)
            hud.Heads.GetHeadBar(last)?.AddStrategyText(LTLocalization.GetText(routine.name), (int)(float)routine.power);
        TeamLook look = looks[routine.teamId];
        string name = LTLocalization.GetText(routine.name);
        if (routine.teamId == match.GetUserSide())
        {
            preCanActiveType = 0;
            hud.Captions.Caption(CaptionRank.Routine, CaptionSeconds,
                MatchNews.GetMenuText("GetMoveCoach", "OurMove", routine.name), name, "", look.Color,
                players: [.. Participants(routine)]);
            // The tutorial page comes later, so that the user first sees what it is about.
            After(PageDelay, () => { if (match.IsHoldFlagSet() && !match.IsPlayback()) hud.Tutorial.RoutinePage(routine); });
        }
        else hud.Captions.Caption(CaptionRank.Other, CaptionSeconds, $"{look.Name}: {name}", "", "", look.Color);
    }
}
