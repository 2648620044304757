using System.Globalization;
using Simulation;

namespace LuaFramework;

/// <summary>Creates teams and players from tables of the scripts. Throws a `ScriptException` if a list is missing or too
/// long.</summary>
static class LineUpScripts
{
    static Config.Table Tables => GameContent.Instance.Tables;

    static int GetNumber(ScriptTable table, string key) => table.Get<double?>(key) is { } value ? (int)Math.Round(value) : 0;

    static string GetText(ScriptTable table, string key) => Convert.ToString(table[key], CultureInfo.InvariantCulture) ?? "";

    static T[] GetList<T>(ScriptTable table, string key, int maxCount = int.MaxValue)
    {
        T[] list = table.Get<T[]>(key)
            ?? throw new ScriptException($"The list \"{key}\" is missing or has entries of the wrong type.");
        return list.Length <= maxCount
            ? list : throw new ScriptException($"The list \"{key}\" has {list.Length} entries; the maximum is {maxCount}.");
    }

    static T GetValue<T>(ScriptTable table, string key) where T : struct =>
        table.Get<T?>(key) ?? throw new ScriptException($"\"{key}\" is missing or has the wrong type.");

    public static class ForTeamData
    {
        public static TeamData New(int teamDatabaseID = 0) => new(Tables, teamDatabaseID);

        /// <summary>Creates a team from a table as described in `ClubLineUp`, or from one with the fields of
        /// `TeamData`.</summary>
        public static TeamData New(ScriptTable data)
        {
            if (data["men"] != null) return ClubLineUp.Team(data, data.Get<int>("Side"));
            TeamData team = new(Tables);
            team.coachData = [.. GetList<ScriptTable>(data, "CoachData").Select(ForCoachData.New)];
            team.playerData.AddRange(GetList<ScriptTable>(data, "PlayerData", TeamData.SlotCount).Select(ForPlayerData.New));
            FormationEntry[] formation = GetList<FormationEntry>(data, "Formation", TeamData.SlotCount);
            for (int i = 0; i < formation.Length; i++) team.SetFormationEntry(i, formation[i]);
            GetList<short>(data, "perks", team.perks.Length).CopyTo(team.perks, 0);
            GetList<int>(data, "onlineCoach", team.onlineCoach.Length).CopyTo(team.onlineCoach, 0);
            (team.Name, team.Icon) = (GetText(data, "Name"), GetNumber(data, "Icon"));
            team.DatabaseID = GetNumber(data, "DatabaseID");
            team.LeaderDatabaseID = GetNumber(data, "LeaderDatabaseID");
            team.PenaltyPlayerDatabaseID = GetNumber(data, "PenaltyPlayerDatabaseID");
            team.FreeKickPlayerDatabaseID = GetNumber(data, "FreeKickPlayerDatabaseID");
            team.LeftCornerPlayerDatabaseID = GetNumber(data, "LeftCornerPlayerDatabaseID");
            team.RightCornerPlayerDatabaseID = GetNumber(data, "RightCornerPlayerDatabaseID");
            if (data["wings"] != null) team.Wings = GetText(data, "wings");
            team.SetTeamShirtPool(data.Get<List<int>>("ShirtIDPool"));
            team.TeamPower = GetNumber(data, "TeamPower");
            team.TeamPowerServerInGame = GetNumber(data, "TeamPowerServerInGame");
            team.ActivateClubTitle.AddRange(GetList<int>(data, "ActivateClubTitle"));
            foreach (var (id, routine) in data.Get<Dictionary<int, CoachTacticRoutineInfo>>("CoachTacticRoutine") ?? [])
                team.CoachTacticRoutine.Add(id, routine);
            return team;
        }
    }

    public static class ForPlayerData
    {
        /// <summary>Creates an empty player.</summary>
        public static PlayerData New() => new(Tables, 0);

        public static PlayerData New(int id) => new(Tables, id);

        /// <summary>Creates a healthy player. Only `id` is used.</summary>
        public static PlayerData New(int id, int playerType, ScriptTable? playerData, ScriptTable? basicData) =>
            new(Tables, id) { PlayerState = PlayerCondition.Normal, RPPlayerID = 0 };

        public static PlayerData New(ScriptTable data)
        {
            PlayerData player = new(Tables, GetList<SFix>(data, "whiteStats", 62), GetList<SFix>(data, "greenStats", 34),
                GetList<SFix>(data, "teamBuffStats", 35))
            {
                DatabaseID = GetNumber(data, "DatabaseID"), LastName = GetText(data, "LastName"),
                ClubID = GetNumber(data, "ClubID"), PlayerGroup = GetNumber(data, "PlayerGroup"),
                Height = GetValue<SFix>(data, "Height"), BodyType = GetValue<SFix>(data, "BodyType"),
                Headnum = GetNumber(data, "Headnum"), HeadMesh = GetText(data, "Headnum"),
                FormationOrder = GetNumber(data, "FormationOrder"), HeadIcon = GetText(data, "HeadIcon"),
                HeadIconAtlas = GetText(data, "HeadIconAtlas"), RoleList = [.. GetList<int>(data, "RoleList")],
                Level = GetNumber(data, "Level"), Number = GetText(data, "Number"), PlayerStyle = GetNumber(data, "PlayerStyle"),
                RPPlayerID = GetNumber(data, "RPPlayerID"), AdaptValue = GetNumber(data, "AdaptValue"),
                Power = GetNumber(data, "Power"), Currole = GetNumber(data, "Currole"),
            };
            Color skin = GetValue<Color>(data, "SkinColor");
            player.Skincolor = new(skin.X, skin.Y, skin.Z, skin.W);
            player.SetSkillID(GetNumber(data, "SkillID"));
            player.PreYellowCards = GetNumber(data, "PreYellowCards");
            player.SetInjuryState(GetNumber(data, "InjuryState"));
            GetList<int>(data, "PlayerDSP", player.PlayerDSP.Length).CopyTo(player.PlayerDSP, 0);
            GetList<TechSlotInfo>(data, "TechSlotInfos", player.TechSlotInfos.Length).CopyTo(player.TechSlotInfos, 0);
            return player;
        }
    }

    public static class ForCoachData
    {
        public static CoachData New(ScriptTable data) =>
            new() { DatabaseID = GetNumber(data, "DatabaseID"), SPTactic = GetNumber(data, "SPTactic") };
    }

    /// <summary>Reads the start, the end and the tasks of a story match.</summary>
    internal static StoryMatchConfig ReadStory(ScriptTable data)
    {
        int[] start = GetNumbers("StartTime");
        bool hasStart = start.Length > 3;
        return new()
        {
            Difficult = GetNumber(data, "Difficult"), EndTime = GetNumber(data, "EndTime"), InitScore = GetNumbers("InitScore"),
            PCGoalScorer = GetNumbers("PCGoalScorer"), PCGoalTime = GetNumbers("PCGoalTime"),
            NPCGoalScorer = GetNumbers("NPCGoalScorer"), NPCGoalTime = GetNumbers("NPCGoalTime"),
            StartMinute = hasStart ? start[0] : 0, StartSide = hasStart ? start[1] : -1,
            StartRestartType = hasStart ? start[2] : 1, StartTakerPosition = hasStart ? start[3] : 0,
            FreeKickSpot = start.Length == 6 ? start[4..] : null,
            TaskDefines = [.. GetTaskRows()],
            GoldTaskIcon = GetNumber(data, "GoldTaskIcon"),
            FinishCondition = GetNumber(data, "FinishCondition"), FinishParameter = GetNumbers("FinishParameter"),
            BackCondition = GetNumber(data, "BackCondition"), BackParameter = GetNumbers("BackParameter"),
            SkipCondition = GetNumber(data, "SkipCondition"), SkipParameter = GetNumbers("SkipParameter"),
            UseFunctionSkipMatch = data.Get<bool>("UseFunctionSkipMatch"),
            FunctionSkipUnlocked = Util.CallMethod("Game", "CheckClubTitleActive",
                GameDefines.GetConstant(Tables, "FunctionSkipMatch")) is [true, ..],
            SkipMatchSeconds = GameDefines.GetConstant(Tables, "SkipMatch"),
            SkipType = GetNumber(data, "SkipType"), ReduceDifficulty = data.Get<bool>("ReduceDifficulty"),
            BecomeEasy = data.Get<bool>("BecomeEasy"), BecomeHard = data.Get<bool>("BecomeHard"),
        };

        int[] GetNumbers(string key) => Util.TryGetIntArrayValue(data, key, 2)!;

        IEnumerable<Config.RPMatchTaskDefine> GetTaskRows()
        {
            foreach (string key in (string[])["Task_1", "Task_2", "Task_3"])
                if (GetNumber(data, key) is not 0 and var id && Tables.GetRPMatchTaskByID(id) is { } row) yield return row;
        }
    }
}
