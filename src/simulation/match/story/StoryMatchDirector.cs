namespace Simulation;

/// <summary>A task of a match, and whether it is fulfilled at the moment.</summary>
public sealed class StoryTaskEntry(Config.RPMatchTaskDefine row)
{
    /// <summary>Key of its text.</summary>
    public readonly string text = row.Text;
    /// <summary>What is measured (see `UpdateTasks`), the comparison, and the value to compare with.</summary>
    public readonly int parameter = row.Parameter, compareType = row.Type, targetValue = row.Value;
    public bool completed;
}

/// <summary>Evaluates a story match in every step: its tasks, whether the scene has ended or failed, and whether the rest may be
/// skipped. The results are sent to the panel as notifications.</summary>
public sealed class StoryMatchDirector
{
    /// <summary>Database ID of the user's own player.</summary>
    public const int OwnPlayerId = 1000;
    /// <summary>Stands for the user's own player where a story match names players by their line-up slots.</summary>
    public const int OwnPlayerSlot = 99;
    /// <summary>Delay between the goal that ends the scene and its end, in ms of match time.</summary>
    const ulong endDelay = 1500;
    static readonly SFix controlThreshold = new(11, 10);

    readonly MatchSimulation match;
    readonly StoryMatchConfig config;
    readonly List<StoryTaskEntry> tasks;
    readonly RestartState restartRecord;
    readonly ulong startClockMs;
    readonly int localSide, otherSide;
    /// <summary>The user's own player; `null`: he does not take part.</summary>
    readonly PlayerData? ownPlayerData;
    /// <summary>The team that had the ball first, and the other one; -1: nobody has had it yet.</summary>
    int attackingSide = -1, defendingSide = -1;
    bool restartIntervened, defenceInControl, finished, failed, skipAllowed, timeSkipReady;
    ulong endTime;

    public StoryMatchDirector(MatchSimulation match, StoryMatchConfig config)
    {
        (this.match, this.config) = (match, config);
        MatchTeam own = match.GetLocalTeam();
        localSide = own.GetIndex();
        otherSide = 1 - localSide;
        ownPlayerData = own.GetPlayerByDatabaseId(OwnPlayerId)?.GetPlayerData();
        restartRecord = match.GetReferee().GetRestartState();
        startClockMs = match.GetMatchClock();
        tasks = [.. config.TaskDefines.Select(row => new StoryTaskEntry(row))];
    }

    /// <summary>Sets the score with which a story match begins.</summary>
    internal static void ApplyStoryGoals(MatchSimulation match, StoryMatchConfig story, bool notify)
    {
        Apply(match.GetLocalTeam(), story.PCGoalScorer, story.PCGoalTime);
        Apply(match.GetOpponentTeam(), story.NPCGoalScorer, story.NPCGoalTime);

        void Apply(MatchTeam team, int[] scorers, int[] minutes)
        {
            int side = team.GetIndex();
            for (int i = 0; i < story.InitScore[side]; i++)
            {
                match.GetStatistics().AddGoalCount(side);
                int slot = i < scorers.Length ? scorers[i] : 0;
                var player = slot == OwnPlayerSlot ? team.GetPlayerByDatabaseId(OwnPlayerId)
                    : slot >= 1 && slot <= team.GetPlayers().Count ? team.GetPlayerAt(slot - 1)
                    : null;
                if (player == null)
                {
                    MatchDebugLog.Log("找不到位置 {0} 对应的球员", slot); // no player in this slot
                    continue;
                }
                player.GetPlayerData().AddGoalCount(0);
                team.GetTeamData().AddGoal(player.GetLastName(), i < minutes.Length ? minutes[i] : 0);
                if (notify && match.Options.IsOnline) match.Notifier.NotifyGoal(side, player.GetPlayerData().DatabaseID, side);
            }
        }
    }

    int Minute => match.Defines.GetShowTimemin(match.GetPeriodStartTime());
    int Goals(int side) => match.GetStatistics().GetGoalCount(side);
    int GoalDifference => Goals(localSide) - Goals(otherSide);
    bool IsAttackOver => restartIntervened || defenceInControl;

    /// <summary>The tasks that the panel shows, at most three.</summary>
    public IReadOnlyList<StoryTaskEntry> GetTasks() => tasks;

    /// <summary>Compares two values. `comparison`: 1 more than, 2 equal to, otherwise less than.</summary>
    static bool Compare(int measured, int comparison, int value) =>
        comparison switch { 1 => measured > value, 2 => measured == value, _ => measured < value };

    public void Step()
    {
        if (match.IsGameOver()) return;
        if (attackingSide < 0 && match.GetPossessionTeamLeadPlayer() is { } first)
        {
            attackingSide = first.GetTeamIndex();
            defendingSide = 1 - attackingSide;
        }
        restartIntervened = restartRecord.active && match.GetMatchClock() > startClockMs
            && !(restartRecord.kind is SetPieceType.FreeKick or SetPieceType.Corner && restartRecord.takerSide == attackingSide);
        defenceInControl = defendingSide >= 0 && match.GetTeam(defendingSide)!.GetSmoothedControlRatio() >= controlThreshold;
        UpdateTasks();
        CheckFinish();
        CheckFail();
        UpdateSkip();
    }

    /// <summary>Checks which tasks are complete. A completed one can become incomplete again.</summary>
    internal void UpdateTasks()
    {
        foreach (StoryTaskEntry task in tasks)
        {
            int measured = task.parameter switch
            {
                90001 => GoalDifference,
                90002 => Goals(otherSide),
                90003 => Goals(localSide),
                90004 => ownPlayerData?.GoalCount ?? 0,
                _ => 0,
            };
            task.completed = Compare(measured, task.compareType, task.targetValue);
        }
    }

    void CheckFinish()
    {
        if (endTime != 0 && match.GetMatchTimeMs() >= endTime)
        {
            endTime = 0;
            End();
        }
        if (finished) return;
        int[] parameter = config.FinishParameter;
        switch (config.FinishCondition)
        {
            case 1 when parameter.Length == 2 && Compare(GoalDifference, parameter[0], parameter[1]):
            case 3 when parameter.Length == 2 && ownPlayerData is { } own && Compare(own.GoalCount, parameter[0], parameter[1]):
                finished = true;
                endTime = match.GetMatchTimeMs() + endDelay;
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
            match.ClearHoldFlag();
            Notify("MatchEndWithoutResult");
        }
        else if (match.Options.IsQualify)
        {
            match.Notifier.NotifyMatchEvent(MatchEventCode.MatchEnds);
            Notify("MatchEnd", 1);
        }
    }

    void CheckFail()
    {
        if (failed || finished) return;
        bool hasFailed = (config.BackCondition, config.BackParameter) switch
        {
            (1, [var minute, var comparison, var value, var measure]) =>
                Minute >= minute && Compare(Measure(measure), comparison, value),
            (2, [var comparison, var value, var measure]) => IsAttackOver && Compare(Measure(measure), comparison, value),
            (3, [var minute, var comparison, var value, var measure]) =>
                (IsAttackOver || Minute >= minute) && Compare(Measure(measure), comparison, value),
            _ => false,
        };
        if (!hasFailed) return;
        failed = true;
        Notify("Role_Play_Fail");
    }

    int Measure(int code) => code switch { 0 => Goals(localSide), 1 => ownPlayerData?.GoalCount ?? 0, _ => 0 };

    void UpdateSkip()
    {
        if (config.SkipCondition == 1 && config.SkipParameter.Length != 2) return;
        bool skip = config.SkipCondition switch
        {
            1 => Compare(GoalDifference, config.SkipParameter[0], config.SkipParameter[1]),
            2 => skipAllowed || config.SkipParameter.Length > 0 && Minute >= config.SkipParameter[0],
            3 => tasks.TrueForAll(task => task.completed),
            _ => false,
        };
        bool late = (int)(match.GetPeriodStartTime() * (ulong)match.Defines.kMatchTimeSpeed / 1000) >= config.SkipMatchSeconds;
        bool time = config.UseFunctionSkipMatch && (timeSkipReady || late);
        if (config.UseFunctionSkipMatch && config.FunctionSkipUnlocked) skip |= skipAllowed || late;
        if (skip == skipAllowed && time == timeSkipReady) return;
        (skipAllowed, timeSkipReady) = (skip, time);
        Notify("ShowMatchEndBtn", skip ? 2 : time ? 1 : 0);
    }

    /// <summary>Text that tells the user when the rest can be skipped: its key, and the number in it.</summary>
    public (string Key, int Value) SkipTip =>
        config.SkipCondition > 0 ? ("GSkip" + config.SkipCondition, config.SkipParameter.LastOrDefault())
        : config.UseFunctionSkipMatch ? ("GSkipTitle", 0) : ("", 0);

    void Notify(string name, long value = 0) =>
        match.Signals.Send(new MatchSignal(MatchSignalKind.Notification, A: value, Text: name));

    public void Reset()
    {
        // The last attempt may have allowed the user to skip the rest. The panel must no longer offer this.
        if (skipAllowed) Notify("ShowMatchEndBtn", timeSkipReady ? 1 : 0);
        failed = restartIntervened = defenceInControl = finished = skipAllowed = false;
        endTime = 0;
        attackingSide = defendingSide = -1;
    }
}
