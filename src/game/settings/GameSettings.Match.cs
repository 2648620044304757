using Simulation;

namespace Game;

// Options for the next match, from tables and scripts.
partial class GameSettings
{
    /// <summary>Match types, numbered as scripts use them.</summary>
    public const int MatchDefine_None = 0, MatchDefine_ChampionShip = 1, MatchDefine_Practice = 2, MatchDefine_RolePlay = 3,
        MatchDefine_RP3V3 = 4, MatchDefine_RP5V5 = 5, MatchDefine_RP7V7 = 6, MatchDefine_Tutorial = 7, MatchDefine_RPTeam = 8,
        MatchDefine_Challenge = 9, MatchDefine_RP2V2 = 10, MatchDefine_RP = 11, MatchDefine_RPL = 12, MatchDefine_Training = 13,
        MatchDefine_Qualify = 14, MatchDefine_Friend = 15, MatchDefine_QualifyWithRecord = 16,
        MatchDefine_ChampionShipPlayOff = 17, MatchDefine_Honor = 18, MatchDefine_Match_Gamble = 19, MatchDefine_Elite = 20,
        MatchDefine_Union_PVE = 21, MatchDefine_Union_PVP = 22;

    public const int MatchTag_Normal = 1, MatchTag_PreGameing = 2, MatchTag_Gameing = 3, MatchTag_Stats = 4, MatchTag_Result = 5,
        MatchTag_QuiteBattle = 6;

    // Settings keys, for scripts that keep their own counters.
    public const string Holdbox_BgMusic = prefix + "BackSound", Holdbox_TouchPage = prefix + "TouchPage",
        Holdbox_ShootPage = prefix + "ShootPage",
        Holdbox_Reserved = prefix + "Reserved", Holdbox_FatiguePage = prefix + "FatiguePage",
        Holdbox_CoachPage = prefix + "CoachPage",
        Holdbox_RoutinePage = prefix + "RoutinePage", Holdbox_DirTip = prefix + "DirTip", Holdbox_DefTip = prefix + "DefTip",
        Holdbox_ShootTip = prefix + "ShootTip", Holdbox_SprintTip = prefix + "SprintTip", Holdbox_Crossing = prefix + "Crossing",
        Holdbox_CoachModeEnableTip = prefix + "CoachModeEnableTip", Holdbox_CoachModePassTip = prefix + "CoachModePassTip",
        Holdbox_CoachModeShootTip = prefix + "CoachModeShootTip", Holdbox_CoachModeDisableTip = prefix + "CoachModeDisableTip";

    /// <summary>Pitch, rules and times of the selected `MatchDefine` row. Don't read anything else from it: the content that all
    /// matches share is missing.</summary>
    MatchOptions options = new() { Tables = null!, Animations = null!, Rig = null!, MatchRule = MatchOptions.UsualRules };
    readonly int[] teamShirtIds = new int[2];
    /// <summary>What kind of match this is: the scripts' answers by function name. Complete before a match is created, so that
    /// the match never calls scripts.</summary>
    public Dictionary<string, bool> matchTypeValue { get; set; } = [];

    /// <summary>Script functions called to fill `matchTypeValue`. Scripts may add more.</summary>
    public static IReadOnlyList<string> CallLuaMethodName { get; set; } =
    [
        "IsTraining", "IsSkipShowFinish", "IsShowFinishOnRolePlayEnd", "IsRolePlay", "IsQualify", "IsOnline", "IsPractice",
        "IsGamble", "IsFriendMatch", "IsFirstMatch", "IsChampionShip", "IsChallenge", "IfSendGoalEventToServer",
        "IfHaveMatchTask",
    ];

    public int MatchDefineID => options.MatchDefineID;
    public string MatchTypeName => options.MatchTypeName;
    public int GroundType => options.GroundType;
    public bool IsShowReferee => options.IsShowReferee;
    public long PitchWidth => options.PitchWidth;
    public long PitchHeight => options.PitchHeight;
    public long PenaltyAreaWidth => options.PenaltyAreaWidth;
    public long PenaltyAreaHeight => options.PenaltyAreaHeight;
    public long PenaltyPoint => options.PenaltyPoint;
    public long GoalWidth => options.GoalWidth;
    public long GoalHeight => options.GoalHeight;
    public long GoalDepth => options.GoalDepth;
    public long CriticalWidth => options.CriticalWidth;
    public FixVector3 CentrePoint => options.CentrePoint;
    public bool RecorderEnable => options.RecorderEnable;
    public string RecorderProcess => options.RecorderProcess;
    public bool TutorialEnable => options.TutorialEnable;
    public IReadOnlyList<int> MatchPlayer1 => options.MatchPlayer1;
    public IReadOnlyList<int> MatchPlayer2 => options.MatchPlayer2;
    public int GetMatchPlayerNum() => MatchPlayer1.Count;
    public int TimeType => options.TimeType;
    public int MatchTime => options.MatchTime;
    public int MatchTimeNormal => options.MatchTimeNormal;
    public int MatchShowTime => options.MatchShowTime;
    public int ScoreUI => options.ScoreUI;
    public int EndUI => options.EndUI;
    public bool ShowPlayerInfo => options.ShowPlayerInfo;
    public bool SkillRule => options.SkillRule;
    public bool IsStrategyEnabled => options.IsStrategyEnabled;
    public static bool IsSkillEnabled => true;
    /// <summary>Whether this was the user's first match when the row was selected.</summary>
    public bool CheckGameSetting { get; private set; }

    /// <summary>The home team, 0 or 1. Its supporters fill most of the stands.</summary>
    public int HostSide { get; set; }

    /// <summary>Setting it only adds rules; selecting another row resets them.</summary>
    public int MatchRule
    {
        get => (int)options.MatchRule;
        set => options = options with { MatchRule = options.MatchRule | (MatchRuleFlags)value };
    }

    public int SetMatchRule(int flags)
    {
        MatchRule = flags;
        return MatchRule;
    }

    /// <summary>Shortens matches to about a minute, for automated play.</summary>
    internal static bool UsesOneMinuteMatches { get; set; }
    internal static int GetRow(int define) => UsesOneMinuteMatches && define is 1 or 6 ? 91 : define;

    /// <summary>Selects a row of the table `MatchDefine`, or none with 0. Returns false and changes nothing if the row does not
    /// exist.</summary>
    public bool SetMatchDefine(int id)
    {
        id = GetRow(id);
        if (id != 0 && MainManager.Instance.Alive() is { tutorialDebug: true, recorderDefine: > 0 and var lesson }) id = lesson;
        if (id != 0 && GameContent.Instance.Tables.GetMatchDefineByID(id) == null)
        {
            Log.Error("MatchDefine not contain key : " + id);
            return false;
        }
        matchTypeValue = [];
        if (id == 0)
        {
            options = options.WithMatchDefine(0);
            IsOnlineSync = false;
            HostSide = 0;
            Callback = null;
            return true;
        }
        options = (options with { Tables = GameContent.Instance.Tables }).WithMatchDefine(id);
        CheckGameSetting = IsFirstMatch();
        return true;
    }

    /// <summary>Returns what the menus have chosen for the next match. The content that all matches share is missing.</summary>
    internal MatchOptions GetMatchChoices()
    {
        AskMatchTypes();
        return options with
        {
            IsTraining = IsTraining(),
            IsSkipShowFinish = IsSkipShowFinish(),
            IsShowFinishOnRolePlayEnd = IsShowFinishOnRolePlayEnd(),
            IsRolePlay = IsRolePlay(),
            IsQualify = IsQualify(),
            IsPractice = IsPractice(),
            IsGamble = IsGamble(),
            IsFriendMatch = IsFriendMatch(),
            IsFirstMatch = IsFirstMatch(),
            IsChampionShip = IsChampionShip(),
            IsChallenge = IsChallenge(),
            IfSendGoalEventToServer = IfSendGoalEventToServer(),
            IfHaveMatchTask = IfHaveMatchTask(),
            SimGameDataEx = SimGameDataEx,
        };
    }

    /// <summary>Calls all script functions again. Used while a match loads.</summary>
    public void AskMatchTypes()
    {
        matchTypeValue = [];
        foreach (string name in CallLuaMethodName) GetMatchTypeFromLua(name);
    }

    /// <summary>Calls the script function once and caches its answer. During a match all answers are cached; a missing one counts
    /// as no, since the match's thread cannot call scripts.</summary>
    public bool GetMatchTypeFromLua(string name)
    {
        if (matchTypeValue.TryGetValue(name, out bool known)) return known;
        if (!App.IsMainThread)
        {
            Log.Error($"The match type {name} was not requested before the match.");
            return false;
        }
        bool answer = false;
        try { answer = Util.CallMethod("MatchModule", name) is [true, ..]; }
        catch (ScriptException fault) { Log.Error(fault.Message); }
        // Replaced, not changed: another thread may be reading it.
        matchTypeValue = new(matchTypeValue) { [name] = answer };
        return answer;
    }

    public bool IsTraining() => GetMatchTypeFromLua("IsTraining");
    public bool IsSkipShowFinish() => GetMatchTypeFromLua("IsSkipShowFinish");
    public bool IsShowFinishOnRolePlayEnd() => GetMatchTypeFromLua("IsShowFinishOnRolePlayEnd");
    public bool IsRolePlay() => GetMatchTypeFromLua("IsRolePlay");
    public bool IsQualify() => GetMatchTypeFromLua("IsQualify");
    public bool IsOnline() => GetMatchTypeFromLua("IsOnline");
    public bool IsPractice() => GetMatchTypeFromLua("IsPractice");
    public bool IsGamble() => GetMatchTypeFromLua("IsGamble");
    public bool IsFriendMatch() => GetMatchTypeFromLua("IsFriendMatch");
    public bool IsFirstMatch() => GetMatchTypeFromLua("IsFirstMatch");
    public bool IsChampionShip() => GetMatchTypeFromLua("IsChampionShip");
    public bool IsChallenge() => GetMatchTypeFromLua("IsChallenge");
    public bool IfSendGoalEventToServer() => GetMatchTypeFromLua("IfSendGoalEventToServer");
    public bool IfHaveMatchTask() => GetMatchTypeFromLua("IfHaveMatchTask");

    /// <summary>Number of drills in the last lesson that ended with a goal.</summary>
    public int DrillGoals { get; internal set; }

    // Game state

    public int GetMatchTag() => (int)MatchTag;
    public bool IsMatchTagNormal() => MatchTag == GameFlowState.Normal;
    public bool IsPreGameing() => MatchTag == GameFlowState.PreGameing;
    public bool IsGameing() => MatchTag == GameFlowState.Gameing;
    public bool IsStatistics() => MatchTag == GameFlowState.Stats;

    public MatchEndType MatchEndType { get; private set; }
    public void SetMatchEndType(int type) => MatchEndType = (MatchEndType)type;

    // Set by scripts

    /// <summary>Setup of a story match.</summary>
    public StoryMatchConfig? MatchBG => options.MatchBG;
    public IReadOnlyList<IReadOnlyList<int>>? TeamBuffID => options.TeamBuffID;
    public IReadOnlyDictionary<int, SFix[]>? TacticRoutineGroupAddParam => options.TacticRoutineGroupAddParam;
    /// <summary>Script function that receives the match result.</summary>
    public ScriptFunction? Callback { get; private set; }
    public void SetCallback(ScriptFunction? callback) => Callback = callback;

    static void SimGameDataEx(int minute, int skipType)
    {
        try { Util.CallMethod("MatchModule", "SimGameDataEx", minute, skipType); }
        catch (ScriptException fault) { Log.Error(fault.Message); }
    }

    /// <summary>Changes the result that is reported, when a developer has entered another one.</summary>
    internal Func<MatchResultReport, MatchResultReport>? OverrideResult { get; set; }

    internal void CallBack(params object[] values)
    {
        try { Callback?.Invoke(values); }
        catch (ScriptException fault) { Log.Error(fault.Message); }
    }

    /// <summary>Passes the result to the script: goals of both teams, rating and goals of the user's own footballer (-1: did not
    /// play), and three tasks (1: completed).</summary>
    internal void ReportResult(MatchSimulation match)
    {
        if (Callback == null) return;
        IReadOnlyList<StoryTaskEntry> tasks = match.GetStoryDirector()?.GetTasks() ?? [];
        bool Done(int task) => task < tasks.Count && tasks[task].completed;
        MatchResultReport report =
            match.GetStatistics().GetResultReport(match.GetLocalTeam().GetIndex(), Done(0), Done(1), Done(2));
        if (OverrideResult is { } overrideResult) report = overrideResult(report);
        CallBack(report.Goals0, report.Goals1, report.AvatarScore, report.AvatarGoals, report.Task1 ? 1 : 0, report.Task2 ? 1 : 0,
            report.Task3 ? 1 : 0);
    }

    /// <summary>Whether the next match is a friendly against another user over the network.</summary>
    public bool IsOnlineSync { get; private set; }
    public void SetOnlineSync(bool on) => IsOnlineSync = on;
    /// <summary>Whether graphics were simplified automatically. The settings screen explains it until the user picks a
    /// quality.</summary>
    public bool GuidePlayerSetting { get; private set; }
    public void SetGuidPlayerSetting(bool on) => GuidePlayerSetting = on;

    /// <summary>Whether the clock of the running match advances. Online matches never stop theirs, since two machines would not
    /// do so at the same step.</summary>
    public bool IsTimeEclipse
    {
        get => Launch.Instance.Alive()?.Match is not { IsClockPaused: true };
        set
        {
            if (Launch.Instance.Alive() is { Online: null } launch) launch.Queue(match => match.IsClockPaused = !value);
        }
    }

    public void SetMatchSetting() => IsTimeEclipse = true;
    public int team0StartScore { get; set; }
    public int team1StartScore { get; set; }

    public void InitMatchBG(ScriptTable table) =>
        options = options with { IsStrategyEnabled = table.Get<bool>("TeamStrategy"), MatchBG = LineUpScripts.Story(table) };

    public void InitTeamBuffID(int[] side0, int[] side1) => options = options with { TeamBuffID = [side0, side1] };

    /// <summary>Adds an energy modifier for a team buff. `values`: its ID, a factor in percent, and the amounts that are added
    /// before and after multiplying. Only the first modifier of a buff counts.</summary>
    public void InitTacticRoutineGroupAddParam(int[] values)
    {
        if (values.Length != 4)
        {
            MatchDebugLog.Log("InitTacticRoutineGroupAddParam Error");
            return;
        }
        Dictionary<int, SFix[]> groups = new(TacticRoutineGroupAddParam ?? new Dictionary<int, SFix[]>());
        groups.TryAdd(values[0], [new SFix(values[1], 100), values[2], values[3]]);
        options = options with { TacticRoutineGroupAddParam = groups };
    }

    public void ClearTeamBuff() => options = options with { TeamBuffID = null, TacticRoutineGroupAddParam = null };

    public void SetTeamShirtID(int side, int id) => teamShirtIds[side] = id;
    public int GetTeamShirtID(int side) => teamShirtIds[side];

    /// <summary>Heights of name, icon and stamina bar above a player: own team and opponents. Only Y is used.</summary>
    public Vector3 NamePos { get; set; } = new(0, PlayerHeadBar.NameHeight, 0);
    public Vector3 OppoNamePos { get; set; } = new(0, PlayerHeadBar.OtherNameHeight, 0);
    public Vector3 TagPos { get; set; } = new(0, PlayerHeadBar.TagHeight, 0);
    public Vector3 BarPos { get; set; } = new(0, PlayerHeadBar.BarHeight, 0);
    public Vector3 OppoBarPos { get; set; } = new(0, PlayerHeadBar.OtherBarHeight, 0);
}
