using Simulation;

namespace Game;

// Trained moves, the coach's words, and the tasks of a match.
public sealed partial class MatchPanelView
{
    const float moveShown = 2, dotGap = 17, pageWaits = 0.5f;
    /// <summary>Seconds: at the start, when one is done, and before the end.</summary>
    const float tasksAtStart = 6, taskDone = 3, tasksAtEnd = 30;
    static readonly Color gold = new(1, 0.8f, 0.3f, 1);

    readonly Queue<StrategyEventMessage> strategyEventQueue = new();
    Widget strategyUICom = null!, strategyKey = null!, tasksShade = null!;
    readonly Image[] strategyEnergy = new Image[4];
    readonly Widget[] rpTaskLabel = new Widget[3];
    float strategyAlpha, tasksAlpha, tasksShownFor;
    int preCanActiveType, taskCount = -1;

    void InitStrategy()
    {
        strategyUICom = main.Node.Need<Widget>("match/n75");
        strategyKey = strategyUICom.Node.Need<Widget>("key");
        for (int i = 0; i < strategyEnergy.Length; i++) strategyEnergy[i] = strategyUICom.Node.Need<Image>($"n{i + 1}");
        tasksShade = main.Node.Need<Widget>("MatchItem/tasks");
        for (int i = 0; i < rpTaskLabel.Length; i++) rpTaskLabel[i] = main.Node.Need<Widget>($"MatchItem/n{21 + i}");
    }

    /// <summary>Who has had part, and what would finish the move here: 1 a pass, 2 a dribble, 3 a shot, 0 nothing yet.</summary>
    void StrategyStateChange(int side, KeyStepInfo[] steps, int canActiveType)
    {
        tacticLines[side].BuildLines(steps, canActiveType);
        if (side != match!.GetUserSide()) return;
        for (int i = 0; i < strategyEnergy.Length; i++)
        {
            strategyEnergy[i].Visible = i < steps.Length;
            strategyEnergy[i].Color = chalk.Colour;
        }
        // Behind the last dot, also when more of them come for the same key.
        if (canActiveType > 0) strategyKey.At = new(Math.Min(steps.Length, strategyEnergy.Length) * dotGap + 9, 0);
        if (canActiveType == preCanActiveType && canActiveType > 0) return;
        preCanActiveType = canActiveType;
        if (FinishOf(canActiveType) is not { } key) return;
        foreach (Node child in strategyKey.Node.Children.ToArray()) child.Destroy();
        keyGuide.Put(strategyKey.Node, key.Button, key.Text, 20);
    }

    /// <summary>What a person presses to finish a move of this type.</summary>
    static (ButtonFunction Button, string Text)? FinishOf(int type) => type switch
    {
        1 => (ButtonFunction.e_ButtonFunction_ShortPass, "Pass"),
        2 => (ButtonFunction.e_ButtonFunction_Sprint, "Dribble"),
        3 => (ButtonFunction.e_ButtonFunction_Shot, "Shoot"),
        _ => null,
    };

    void PutStrategy(bool live)
    {
        bool wanted = live && preCanActiveType > 0 && GameSettings.Instance.TacticLineShowMode && !captions.IsShown && !IsCloseUp;
        strategyAlpha = Approach(strategyAlpha, wanted ? 1 : 0, quickFade);
        (strategyUICom.Alpha, strategyUICom.Visible) = (strategyAlpha, strategyAlpha > 0);
    }

    /// <summary>A trained move has come off.</summary>
    void ShowRoutine(TacticRoutineInfo move)
    {
        tacticLines[move.teamId].Fire(move.playerIds);
        TeamLook look = looks[move.teamId];
        string name = LTLocalization.GetText(move.name);
        if (move.teamId == match!.GetUserSide())
        {
            preCanActiveType = 0;
            Caption(CaptionRank.Move, moveShown, Told("GetMoveCoach", "OurMove", move.name), name,
                string.Join(LTLocalization.GetText("Comma"),
                    move.playerIds.Zip(move.names, move.energies).DistinctBy(man => man.First)
                        .Select(man => (int)man.Third > 0 ? $"{man.Second} {(int)man.Third}" : man.Second)), look.Color);
            // First he sees what it is about.
            After(pageWaits, () => { if (match.IsBallInPlay() && !match.IsPlayback()) RoutinePage(move); });
        }
        else Caption(CaptionRank.Rest, moveShown, $"{look.Name}: {name}", "", "", look.Color);
    }

    // The strip

    /// <summary>The match may use its record again at once: what is shown later is kept.</summary>
    void StrategyEvent(StrategyEventMessage? message)
    {
        if (match == null || message == null || message.kind == StrategyEventKind.StrategyEnd) return;
        bool tells = message.kind == StrategyEventKind.ResumeFatigue
            ? message.barTo > message.barFrom + 4 : message.skillName != "";
        // Whose legs are fresh again is nobody else's business; what he is in for he may know.
        if (!tells || message.kind == StrategyEventKind.ResumeFatigue && message.teamIndex != match.GetUserSide()) return;
        strategyEventQueue.Enqueue(new()
        {
            kind = message.kind, teamIndex = message.teamIndex, headIcon = message.headIcon, skillName = message.skillName,
            barFrom = message.barFrom, barTo = message.barTo,
        });
    }

    void ShowStrategyEvent(StrategyEventMessage message)
    {
        scoreboardEventController.Index = 3;
        Node strip = strategyEventCom.Node;
        strip.Need<Image>("team").Color = looks[message.teamIndex].Color;
        bool recovers = message.kind == StrategyEventKind.ResumeFatigue;
        strip.Need<Text>("Name").Value = LTLocalization.GetText(recovers ? "Recover" : message.skillName);
        strip.Need<Widget>("Bar").Visible = recovers;
        if (!recovers) return;
        Image bar = strip.Need<Image>("Bar/bar");
        (float from, float to) = (message.barFrom / 100f, message.barTo / 100f);
        bar.Fill = from;
        Tween.Run(bar, 1, t => bar.Fill = from + (to - from) * t).Delay(0.5f);
    }

    // Tasks

    void InitRolePlay()
    {
        IReadOnlyList<StoryTaskEntry> tasks = match!.GetStoryDirector()?.GetTasks() ?? [];
        taskCount = Math.Min(tasks.Count, rpTaskLabel.Length);
        for (int i = 0; i < taskCount; i++) ShowTask(i, tasks[i].Text, tasks[i].done);
        tasksShownFor = tasksAtStart;
    }

    void PutTasks()
    {
        if (taskCount < 0) InitRolePlay();
        if (taskCount == 0) return;
        IReadOnlyList<StoryTaskEntry> tasks = match!.GetStoryDirector()!.GetTasks();
        for (int i = 0; i < taskCount; i++)
        {
            int before = rpTaskLabel[i].Pages("c1").Index, now = tasks[i].done ? 1 : 0;
            if (now == before) continue;
            if (now > before) tasksShownFor = Math.Max(tasksShownFor, taskDone);
            ShowTask(i, tasks[i].Text, tasks[i].done);
        }
        if (match.IsClockRunning()) tasksShownFor -= App.Delta;
        float left = (match.Defines.kSecondHalfTime - (float)match.GetShownClock()) / 1000;
        FadeTasks(taskCount, Approach(tasksAlpha, tasksShownFor > 0 || left < tasksAtEnd ? 1 : 0, 3));
    }

    internal void ShowTask(int place, string text, bool done)
    {
        Widget task = rpTaskLabel[place];
        // One task may be his alone.
        string own = match!.GetLocalTeam().GetPlayerByDatabaseId(StoryMatchDirector.OwnPlayerId)?.GetLastName() ?? "";
        task.Node.Need<Text>("title").Value = string.Format(LTLocalization.GetText(text), LTLocalization.Say(own));
        Color lit = match.Options.MatchBG is { GoldTaskIcon: > 0 } ? gold : chalk.Colour;
        task.Node.Need<Image>("lamp").Color = done ? lit : Color.One;
        task.Pages("c1").Index = done ? 1 : 0;
    }

    internal void FadeTasks(int count, float alpha)
    {
        tasksAlpha = alpha;
        (tasksShade.Alpha, tasksShade.Visible) = (alpha, alpha > 0);
        for (int i = 0; i < count; i++) (rpTaskLabel[i].Alpha, rpTaskLabel[i].Visible) = (alpha, alpha > 0);
    }

    /// <summary>The tasks can no longer be done.</summary>
    public void ShowRolePlayFail(bool show)
    {
        if (show) Caption(CaptionRank.Goal, moveShown, "", LTLocalization.GetText("NotThisTime"), "", chalk.Colour);
        else captions.Hide(caption);
    }
}
