namespace Simulation;

/// <summary>Judges a match of a story, step by step: its tasks, whether the scene is over or has failed, and whether the rest may
/// be skipped. What it decides leaves the match as news for the panel.</summary>
public sealed class StoryMatchDirector : IStoryDirector
{
    /// <summary>The user's own footballer.</summary>
    public const int OwnPlayerId = 1000;
    /// <summary>After a goal that ends the scene, in ms of match time.</summary>
    const ulong endDelay = 1500;
    static readonly SFix controlThreshold = new(11, 10);

    readonly MatchSimulation match;
    readonly StoryMatchConfig config;
    readonly List<(Config.RPMatchTaskDefine Row, StoryTaskEntry Entry)> tasks = [];
    readonly ulong startClockMs;
    int attackingSide = -1;
    bool restartIntervened, defenceInControl, finished, failed, skipAllowed, timeSkipReady;
    ulong endsAt;

    public StoryMatchDirector(MatchSimulation match)
    {
        this.match = match;
        config = match.Options.MatchBG ?? new();
        startClockMs = match.GetMatchClock();
        foreach (int id in config.Tasks)
            if (id != 0 && match.Tables.GetRPMatchTaskByID(id) is { } row) tasks.Add((row, new(row.Text)));
    }

    int LocalSide => match.GetLocalTeam().GetIndex();
    int Minute => match.Defines.GetShowTimemin(match.GetShownClock());
    int Goals(int side) => match.GetStatistics().GetGoalCount(side);
    int Difference => Goals(LocalSide) - Goals(1 - LocalSide);
    PlayerData? Own => match.GetLocalTeam().GetPlayerByDatabaseId(OwnPlayerId)?.GetPlayerData();
    bool IsAttackOver => restartIntervened || defenceInControl;

    public IReadOnlyList<StoryTaskEntry> GetTasks() => shown ??= [.. tasks.Select(task => task.Entry)];
    IReadOnlyList<StoryTaskEntry>? shown;

    /// <summary>1 more than, 2 just as many, else fewer.</summary>
    static bool Compare(int measured, int comparison, int value) =>
        comparison switch { 1 => measured > value, 2 => measured == value, _ => measured < value };

    public void Step()
    {
        if (match.IsGameOver()) return;
        if (attackingSide < 0 && match.GetPossessionTeamLeadPlayer() is { } first) attackingSide = first.GetTeamIndex();
        RestartState restart = match.GetReferee().GetRestartState();
        restartIntervened = restart.active && match.GetMatchClock() > startClockMs
            && !(restart.kind is SetPieceType.FreeKick or SetPieceType.Corner && restart.takerSide == attackingSide);
        defenceInControl = attackingSide >= 0 && match.GetTeam(1 - attackingSide)!.GetSmoothedControlRatio() >= controlThreshold;
        UpdateTasks();
        CheckFinish();
        CheckFail();
        UpdateSkip();
    }

    /// <summary>One that was done can be undone again.</summary>
    void UpdateTasks()
    {
        foreach (var (row, entry) in tasks)
        {
            int measured = row.Parameter switch
            {
                90001 => Difference,
                90002 => Goals(1 - LocalSide),
                90003 => Goals(LocalSide),
                90004 => Own?.GoalCount ?? 0,
                _ => 0,
            };
            entry.done = Compare(measured, row.Type, row.Value);
        }
    }

    void CheckFinish()
    {
        if (endsAt != 0 && match.GetMatchTimeMs() >= endsAt)
        {
            endsAt = 0;
            End();
        }
        if (finished) return;
        int[] parameter = config.FinishParameter;
        switch (config.FinishCondition)
        {
            case 1 when parameter.Length == 2 && Compare(Difference, parameter[0], parameter[1]):
            case 3 when parameter.Length == 2 && Own is { } own && Compare(own.GoalCount, parameter[0], parameter[1]):
                finished = true;
                endsAt = match.GetMatchTimeMs() + endDelay;
                break;
            case 2 when IsAttackOver:
                finished = true;
                End();
                break;
        }
    }

    void End()
    {
        if (match.Options.IsRolePlay)
        {
            match.SetBallOutOfPlay();
            Tell("MatchEndWithoutResult");
        }
        else if (match.Options.IsQualify)
        {
            match.NotifyMatchEvent(MatchEventCode.MatchEnds);
            Tell("MatchEnd", 1);
        }
    }

    void CheckFail()
    {
        if (failed || finished) return;
        bool holds = (config.BackCondition, config.BackParameter) switch
        {
            (1, [var minute, var comparison, var value, var measure]) =>
                Minute >= minute && Compare(Measure(measure), comparison, value),
            (2, [var comparison, var value, var measure]) => IsAttackOver && Compare(Measure(measure), comparison, value),
            (3, [var minute, var comparison, var value, var measure]) =>
                (IsAttackOver || Minute >= minute) && Compare(Measure(measure), comparison, value),
            _ => false,
        };
        if (!holds) return;
        failed = true;
        Tell("Role_Play_Fail");
    }

    int Measure(int code) => code switch { 0 => Goals(LocalSide), 1 => Own?.GoalCount ?? 0, _ => 0 };

    void UpdateSkip()
    {
        if (config.SkipCondition == 1 && config.SkipParameter.Length != 2) return;
        bool skip = config.SkipCondition switch
        {
            1 => Compare(Difference, config.SkipParameter[0], config.SkipParameter[1]),
            2 => skipAllowed || config.SkipParameter.Length > 0 && Minute >= config.SkipParameter[0],
            3 => tasks.TrueForAll(task => task.Entry.done),
            _ => false,
        };
        bool late = (int)(match.GetShownClock() * (ulong)match.MatchTimeSpeed / 1000) >= config.SkipMatchSeconds;
        bool time = config.UseFunctionSkipMatch && (timeSkipReady || late);
        if (config.UseFunctionSkipMatch && config.FunctionSkipUnlocked) skip |= skipAllowed || late;
        if (skip == skipAllowed && time == timeSkipReady) return;
        (skipAllowed, timeSkipReady) = (skip, time);
        Tell("ShowMatchEndBtn", skip ? 2 : time ? 1 : 0);
    }

    public (string Key, int Value) SkipTip =>
        config.SkipCondition > 0 ? ("GSkip" + config.SkipCondition, config.SkipParameter.LastOrDefault())
        : config.UseFunctionSkipMatch ? ("GSkipTitle", 0) : ("", 0);

    void Tell(string news, long value = 0) =>
        match.View.Show(new MatchSignal(MatchSignalKind.Notification, A: value, Text: news));

    public void Reset()
    {
        // The panel must not offer what the last try has earned.
        if (skipAllowed) Tell("ShowMatchEndBtn", timeSkipReady ? 1 : 0);
        failed = restartIntervened = defenceInControl = finished = skipAllowed = false;
        endsAt = 0;
        attackingSide = -1;
    }
}
