namespace Simulation;

/// <summary>Rules of a match. Without `Stamina` players do not tire, without `Tired` it does not affect them, without `Hurt`
/// nobody is injured, and without `PauseRule` there are no time-outs. With `Overtime` a level match goes to extra time, and with
/// `ShootOut` to penalties after that.</summary>
[Flags]
public enum MatchRuleFlags
{
    None = 0, ThrowIn = 1, Corner = 2, Offside = 4, Penalty = 8, HalfCourt = 16, FoulCard = 32, Hurt = 64,
    Stamina = 128, Tired = 256, Overtime = 512, ShootOut = 1024, PauseRule = 2048,
}

/// <summary>Settings of a match, fixed when it is created. Lengths: 10000 = 1 m.</summary>
[Shared]
public sealed record MatchOptions
{
    // Shared by all matches of a process
    public required Config.Table Tables { get; init; }
    public required AnimationLibrary Animations { get; init; }
    public required Rig Rig { get; init; }
    /// <summary>Skill, technique and strategy files by name, without folder and extension.</summary>
    public IReadOnlyDictionary<string, string> SkillFiles { get; init; } = new Dictionary<string, string>();
    /// <summary>Checksum of tables, clips and skill files. If it differs between two machines, their matches would
    /// diverge.</summary>
    public ulong ContentChecksum { get; init; }

    public uint Seed { get; init; } = 1;
    /// <summary>Team of the user at this machine; -1: none, and the same rules apply to both teams.</summary>
    public int UserSide { get; init; } = -1;
    /// <summary>Frames and ticks per second: 30 or 60.</summary>
    public int TickRate { get; init; } = 60;
    /// <summary>AI level in percent.</summary>
    public int AILevel { get; init; } = 100;
    /// <summary>Whether the match was arranged online: a user at another machine plays the other team. See also
    /// `MatchSimulation.IsNetplay`.</summary>
    public bool IsOnline { get; init; }
    /// <summary>Online, for each team: whether the AI takes over while its user is idle.</summary>
    public IReadOnlyList<bool> AutoMode { get; init; } = [true, true];

    // The pitch. Width runs from goal to goal, height across.
    public int MatchDefineID { get; init; }
    /// <summary>Key of the match type's name.</summary>
    public string MatchTypeName { get; init; } = "Today";
    public int GroundType { get; init; } = 1;
    public long PitchWidth { get; init; } = 1060000;
    public long PitchHeight { get; init; } = 660000;
    public long PenaltyAreaWidth { get; init; } = 160000;
    public long PenaltyAreaHeight { get; init; } = 400000;
    public long PenaltyPoint { get; init; } = 110000;
    public long GoalWidth { get; init; } = 74140;
    public long GoalHeight { get; init; } = 25000;
    public long GoalDepth { get; init; } = 22400;
    public long CriticalWidth { get; init; } = 250000;
    /// <summary>Position of kick-offs.</summary>
    public FixVector3 CentrePoint { get; init; }
    /// <summary>Whether this is a small pitch, for three or five a side.</summary>
    public bool IsSmallPitch => GroundType > 1;

    // Rules and time. Times in seconds.
    public MatchRuleFlags MatchRule { get; init; } = UsualRules | MatchRuleFlags.Hurt | MatchRuleFlags.Stamina
        | MatchRuleFlags.Tired | MatchRuleFlags.PauseRule;
    /// <summary>Rules of any football match.</summary>
    public const MatchRuleFlags UsualRules =
        MatchRuleFlags.ThrowIn | MatchRuleFlags.Corner | MatchRuleFlags.Offside | MatchRuleFlags.Penalty;
    /// <summary>1: the match ends when its time is up, 0: when its task is completed.</summary>
    public int TimeType { get; init; } = 1;
    public int MatchTime { get; init; } = 300;
    public int MatchTimeNormal { get; init; } = 225;
    /// <summary>Usual real duration, including all interruptions of play.</summary>
    public int MatchShowTime { get; init; } = 300;
    public bool IsShowReferee { get; init; } = true;
    /// <summary>Whether players use their skills.</summary>
    public bool SkillRule { get; init; } = true;
    public bool IsStrategyEnabled { get; init; } = true;
    // Off in lessons, which need no score, clock, player names or final statistics.
    public int ScoreUI { get; init; } = 1;
    public int EndUI { get; init; } = 1;
    public bool ShowPlayerInfo { get; init; } = true;
    /// <summary>Line-up slots, counted from 1, of the players on the pitch.</summary>
    public IReadOnlyList<int> MatchPlayer1 { get; init; } = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11];
    public IReadOnlyList<int> MatchPlayer2 { get; init; } = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11];

    // Lessons and recordings
    public bool RecorderEnable { get; init; }
    public string RecorderProcess { get; init; } = "";
    public bool TutorialEnable { get; init; }

    // Kind of match, as started from the menus
    public bool IsTraining { get; init; }
    public bool IsSkipShowFinish { get; init; }
    public bool IsShowFinishOnRolePlayEnd { get; init; }
    public bool IsRolePlay { get; init; }
    public bool IsQualify { get; init; }
    public bool IsPractice { get; init; }
    public bool IsGamble { get; init; }
    public bool IsFriendMatch { get; init; }
    public bool IsFirstMatch { get; init; }
    public bool IsChampionShip { get; init; }
    public bool IsChallenge { get; init; }
    public bool IfSendGoalEventToServer { get; init; }
    public bool IfHaveMatchTask { get; init; }
    /// <summary>The scene of a story match.</summary>
    public StoryMatchConfig? MatchBG { get; init; }
    /// <summary>Lets scripts simulate the rest of a match from a minute on. The second argument is
    /// `StoryMatchConfig.SkipType`.</summary>
    public Action<int, int>? SimGameDataEx { get; init; }

    /// <summary>Buffs of each team, and values added to groups of tactic routines.</summary>
    public IReadOnlyList<IReadOnlyList<int>>? TeamBuffID { get; init; }
    public IReadOnlyDictionary<int, SFix[]>? TacticRoutineGroupAddParam { get; init; }

    public bool HasRule(MatchRuleFlags rule) => (MatchRule & rule) != 0;

    /// <summary>Returns a copy with the pitch, rules and times from a row of the table `MatchDefine`. 0: an ordinary match, which
    /// keeps the current ones.</summary>
    public MatchOptions WithMatchDefine(int id)
    {
        if (id == 0)
        {
            return this with
            {
                MatchDefineID = 0,
                MatchBG = null,
                IsStrategyEnabled = true,
                TeamBuffID = null,
                TacticRoutineGroupAddParam = null,
            };
        }
        if (Tables.GetMatchDefineByID(id) is not { } row)
        {
            MatchDebugLog.LogError("MatchDefine not contain key : " + id);
            return this;
        }
        return this with
        {
            MatchDefineID = id,
            MatchTypeName = row.Name,
            GroundType = row.GroundType,
            PitchWidth = row.FieldWidth * 10000L,
            PitchHeight = row.FieldHeight * 10000L,
            PenaltyAreaWidth = row.PenaltyAreaWidth * 10000L,
            PenaltyAreaHeight = row.PenaltyAreaHeight * 10000L,
            PenaltyPoint = row.PenaltyPoint[0] * 10000L,
            CriticalWidth = row.CriticalWidth * 10000L,
            GoalWidth = Length(row.GoalWidth),
            GoalHeight = Length(row.GoalHeight),
            GoalDepth = Length(row.GoalDepth),
            MatchRule = GetRules(row),
            TimeType = row.TimeType,
            MatchTime = row.MatchTime,
            MatchTimeNormal = row.MatchTimeNormal,
            MatchShowTime = row.MatchShowtime,
            IsShowReferee = row.Referee,
            SkillRule = row.SkillRule,
            IsStrategyEnabled = row.TeamStrategy,
            ScoreUI = row.ScoreUI,
            EndUI = row.EndUI,
            ShowPlayerInfo = row.ShowPlayerInfo,
            MatchPlayer1 = [.. row.Player_1P],
            MatchPlayer2 = [.. row.Player_2P],
            RecorderEnable = row.RecorderProcess != "",
            RecorderProcess = row.RecorderProcess,
            TutorialEnable = row.IsTutorial,
        };

        static long Length(float metres) => (long)(metres * 65536.0) * 10000 / 65536;
    }

    static MatchRuleFlags GetRules(Config.MatchDefineDefine row)
    {
        var rules = MatchRuleFlags.None;
        Add(row.ThrowIn == 1, MatchRuleFlags.ThrowIn);
        Add(row.Corner, MatchRuleFlags.Corner);
        Add(row.Offside, MatchRuleFlags.Offside);
        Add(row.Penalty, MatchRuleFlags.Penalty);
        Add(row.HalfCourt, MatchRuleFlags.HalfCourt);
        Add(row.FoulCard, MatchRuleFlags.FoulCard);
        Add(row.Hurt, MatchRuleFlags.Hurt);
        Add(row.Stamina, MatchRuleFlags.Stamina);
        Add(row.Tired, MatchRuleFlags.Tired);
        Add(row.Overtime, MatchRuleFlags.Overtime);
        Add(row.Shoot_out, MatchRuleFlags.ShootOut);
        Add(row.PauseRule == 1, MatchRuleFlags.PauseRule);
        return rules;

        void Add(bool isSet, MatchRuleFlags rule)
        {
            if (isSet) rules |= rule;
        }
    }
}
