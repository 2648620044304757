using Simulation;

namespace Game;

// The choices that the scripts of the menus make for the next match. `GetMatchChoices` returns all of them.
partial class GameSettings
{
    /// <summary>Kinds of matches, by the numbers that scripts use.</summary>
    public const int MatchDefine_None = 0, MatchDefine_ChampionShip = 1, MatchDefine_Practice = 2, MatchDefine_RolePlay = 3,
        MatchDefine_RP3V3 = 4, MatchDefine_RP5V5 = 5, MatchDefine_RP7V7 = 6, MatchDefine_Tutorial = 7, MatchDefine_RPTeam = 8,
        MatchDefine_Challenge = 9, MatchDefine_RP2V2 = 10, MatchDefine_RP = 11, MatchDefine_RPL = 12, MatchDefine_Training = 13,
        MatchDefine_Qualify = 14, MatchDefine_Friend = 15, MatchDefine_QualifyWithRecord = 16,
        MatchDefine_ChampionShipPlayOff = 17, MatchDefine_Honor = 18, MatchDefine_Match_Gamble = 19, MatchDefine_Elite = 20,
        MatchDefine_Union_PVE = 21, MatchDefine_Union_PVP = 22;

    /// <summary>Options of the next match. Tables, clips and skills are missing: `GameContent.AddTo` adds them.</summary>
    MatchOptions options = new() { Tables = null!, Animations = null!, Rig = null!, MatchRule = MatchOptions.UsualRules };

    // Pitch, rules and times

    /// <summary>Selected row of the table `MatchDefine`. 0: none.</summary>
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

    /// <summary>Rules of the next match, as `MatchRuleFlags`. Setting it adds rules and never removes any.</summary>
    public int MatchRule
    {
        get => (int)options.MatchRule;
        set => options = options with { MatchRule = options.MatchRule | (MatchRuleFlags)value };
    }

    /// <summary>Adds rules to those of the selected row. Returns all rules.</summary>
    public int SetMatchRule(int flags)
    {
        MatchRule = flags;
        return MatchRule;
    }

    /// <summary>Shortens matches to about a minute, for automated play.</summary>
    internal static bool UsesOneMinuteMatches { get; set; }
    /// <summary>Returns the row of `MatchDefine` to use instead of `define`: a shorter match if `UsesOneMinuteMatches` is
    /// set.</summary>
    internal static int GetMatchDefineRow(int define) => UsesOneMinuteMatches && define is 1 or 6 ? 91 : define;

    /// <summary>Selects a row of the table `MatchDefine` for the next match. 0 resets what scripts have chosen for the previous
    /// match. Returns false and changes nothing if there is no such row.</summary>
    public bool SetMatchDefine(int id)
    {
        id = GetMatchDefineRow(id);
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
            Callback = null;
            return true;
        }
        options = (options with { Tables = GameContent.Instance.Tables }).WithMatchDefine(id);
        CheckGameSetting = IsFirstMatch();
        return true;
    }

    // Kind of match

    /// <summary>Kind of the next match: the results of functions of the script `MatchModule`, such as "IsOnline", by their
    /// names.</summary>
    public Dictionary<string, bool> matchTypeValue { get; set; } = [];

    /// <summary>Functions of the script `MatchModule` that `AskMatchTypes` calls.</summary>
    public static IReadOnlyList<string> CallLuaMethodName { get; set; } =
    [
        "IsTraining", "IsSkipShowFinish", "IsShowFinishOnRolePlayEnd", "IsRolePlay", "IsQualify", "IsOnline", "IsPractice",
        "IsGamble", "IsFriendMatch", "IsFirstMatch", "IsChampionShip", "IsChallenge", "IfSendGoalEventToServer",
        "IfHaveMatchTask",
    ];

    /// <summary>Fills `matchTypeValue` anew, so that the match need not call scripts.</summary>
    public void AskMatchTypes()
    {
        matchTypeValue = [];
        foreach (string name in CallLuaMethodName) GetMatchTypeFromLua(name);
    }

    /// <summary>Returns the value from `matchTypeValue`. If it is missing, calls the script function; on other threads than the
    /// main thread, which cannot call scripts, logs an error and returns false.</summary>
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

    /// <summary>Whether the next match is the user's first one.</summary>
    public bool CheckGameSetting { get; private set; }
    /// <summary>Whether the next match is a friendly against another user over the network.</summary>
    public bool IsOnlineSync { get; private set; }
    public void SetOnlineSync(bool on) => IsOnlineSync = on;

    // Teams and story

    public int team0StartScore { get; set; }
    public int team1StartScore { get; set; }

    readonly int[] teamShirtIds = new int[2];
    /// <summary>Sets the shirt that a team wears, as a row of `TeamShirt`. 0: its own first choice.</summary>
    public void SetTeamShirtID(int side, int id) => teamShirtIds[side] = id;
    public int GetTeamShirtID(int side) => teamShirtIds[side];

    /// <summary>Situation at the start, and tasks, of a match in the story or the cup. `null`: an ordinary match.</summary>
    public StoryMatchConfig? MatchBG => options.MatchBG;
    public void InitMatchBG(ScriptTable table) =>
        options = options with { IsStrategyEnabled = table.Get<bool>("TeamStrategy"), MatchBG = LineUpScripts.ReadStory(table) };

    /// <summary>Buffs of each team in the next match, as rows of the table `TeamBuff`. `null`: none.</summary>
    public IReadOnlyList<IReadOnlyList<int>>? TeamBuffID => options.TeamBuffID;
    public void InitTeamBuffID(int[] side0, int[] side1) => options = options with { TeamBuffID = [side0, side1] };

    /// <summary>Energy modifiers by buff: a factor, and the amounts added before and after multiplying.</summary>
    public IReadOnlyDictionary<int, SFix[]>? TacticRoutineGroupAddParam => options.TacticRoutineGroupAddParam;

    /// <summary>Adds an energy modifier for a team buff that has none yet. `values`: the buff's ID, a factor in percent, and the
    /// amounts added before and after multiplying.</summary>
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

    /// <summary>Returns everything that has been chosen for the next match. Tables, clips and skills are missing:
    /// `GameContent.AddTo` adds them.</summary>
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

    /// <summary>Lets the scripts simulate the rest of a match. For the parameters, see `MatchOptions.SimGameDataEx`.</summary>
    static void SimGameDataEx(int minute, int skipType)
    {
        try { Util.CallMethod("MatchModule", "SimGameDataEx", minute, skipType); }
        catch (ScriptException fault) { Log.Error(fault.Message); }
    }
}
