namespace Simulation;

/// <summary>The rules a match is played by. Without `Stamina` legs stay fresh, without `Tired` tired men play as well as ever,
/// without `Hurt` nobody is injured, and without `PauseRule` there are no time-outs. `Overtime` goes on when the score is level,
/// and with `ShootOut` penalties decide what is level even then.</summary>
[Flags]
public enum MatchRuleFlags
{
    None = 0, ThrowIn = 1, Corner = 2, Offside = 4, Penalty = 8, HalfCourt = 16, FoulCard = 32, Hurt = 64,
    Stamina = 128, Tired = 256, Overtime = 512, ShootOut = 1024, PauseRule = 2048,
}

/// <summary>Everything a match is told when it is made. Nothing of it changes while it is played. Lengths: 10000 = 1 m.</summary>
[Shared]
public sealed record MatchOptions
{
    // What all matches of a process share.
    public required Config.Table Tables { get; init; }
    public required AnimationLibrary Animations { get; init; }
    public required Rig Rig { get; init; }
    /// <summary>The skill, technique and strategy files by name, without folder and ending.</summary>
    public IReadOnlyDictionary<string, string> SkillFiles { get; init; } = new Dictionary<string, string>();
    /// <summary>One number for all of it. Two machines that disagree on it would play different matches.</summary>
    public ulong ContentSum { get; init; }

    public uint Seed { get; init; } = 1;
    /// <summary>The side that the person in front of the screen plays; -1: nobody's, then both sides play by the same
    /// rules.</summary>
    public int UserSide { get; init; } = -1;
    /// <summary>Pictures and ticks per second: 30 or 60.</summary>
    public int TickRate { get; init; } = 60;
    /// <summary>Strength of the computer's sides in percent.</summary>
    public int AILevel { get; init; } = 100;
    /// <summary>A person at another machine plays the other side.</summary>
    public bool IsOnline { get; init; }
    /// <summary>Messages about the match go to the server.</summary>
    public bool IsOnlineSync { get; init; }
    /// <summary>Online, for each side: the computer takes over when its person does nothing for a while.</summary>
    public IReadOnlyList<bool> HelpsIdle { get; init; } = [true, true];

    // The pitch. Width runs from goal to goal, height across.
    public int MatchDefineID { get; init; }
    /// <summary>The key of what it is called.</summary>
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
    /// <summary>Where kick-offs are taken.</summary>
    public FixVector3 CentrePoint { get; init; }
    /// <summary>Small pitches, three or five a side.</summary>
    public bool IsSmallPitch => GroundType > 1;

    // Rules and time. Times in seconds.
    public MatchRuleFlags MatchRule { get; init; } = UsualRules | MatchRuleFlags.Hurt | MatchRuleFlags.Stamina
        | MatchRuleFlags.Tired | MatchRuleFlags.PauseRule;
    /// <summary>Of any match of football.</summary>
    public const MatchRuleFlags UsualRules =
        MatchRuleFlags.ThrowIn | MatchRuleFlags.Corner | MatchRuleFlags.Offside | MatchRuleFlags.Penalty;
    /// <summary>0: it ends when it has been done, whatever the clock says.</summary>
    public int TimeType { get; init; } = 1;
    public int MatchTime { get; init; } = 300;
    public int MatchTimeNormal { get; init; } = 225;
    /// <summary>So long it takes in front of the screen, with all that interrupts play.</summary>
    public int MatchShowTime { get; init; } = 300;
    public bool IsShowReferee { get; init; } = true;
    /// <summary>Men use what they are good at. Without it they just play football.</summary>
    public bool SkillRule { get; init; } = true;
    public bool IsStrategyEnabled { get; init; } = true;
    // 0 and no: a lesson needs neither score nor clock, nobody's name over his head, and no figures at its end.
    public int ScoreUI { get; init; } = 1;
    public int EndUI { get; init; } = 1;
    public bool ShowPlayerInfo { get; init; } = true;
    /// <summary>Line-up slots, counted from 1, that stand on the pitch.</summary>
    public IReadOnlyList<int> MatchPlayer1 { get; init; } = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11];
    public IReadOnlyList<int> MatchPlayer2 { get; init; } = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11];

    // Tutorials and recordings.
    public bool RecorderEnable { get; init; }
    public string RecorderProcess { get; init; } = "";
    public bool TutorialEnable { get; init; }

    // What kind of match the menus started.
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
    /// <summary>The scene of a story that is played.</summary>
    public StoryMatchConfig? MatchBG { get; init; }
    /// <summary>Takes over a match that has ended by itself or was left to it: from which minute on, and how.</summary>
    public Action<int, int>? SimGameDataEx { get; init; }

    /// <summary>Buffs that each side brings along, and what is added to a group of tactic routines.</summary>
    public IReadOnlyList<IReadOnlyList<int>>? TeamBuffID { get; init; }
    public IReadOnlyDictionary<int, SFix[]>? TacticRoutineGroupAddParam { get; init; }

    public bool HasRule(MatchRuleFlags rule) => (MatchRule & rule) != 0;

    /// <summary>The same with pitch, rules and times of a row of the table; 0: no match in particular.</summary>
    public MatchOptions WithMatchDefine(int id)
    {
        if (id == 0)
        {
            return this with
            {
                MatchDefineID = 0,
                IsOnlineSync = false,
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

        void Add(bool holds, MatchRuleFlags rule)
        {
            if (holds) rules |= rule;
        }
    }
}
