using System.Globalization;
using Simulation;

namespace LuaFramework;

/// <summary>Creates teams and players from tables of the scripts. Throws a `ScriptException` if a list is missing or too
/// long.</summary>
static class LineUpScripts
{
    static Config.Table Tables => GameContent.Instance.Tables;

    static int Number(ScriptTable table, string key) => table.Get<double?>(key) is { } value ? (int)Math.Round(value) : 0;

    static string Text(ScriptTable table, string key) => Convert.ToString(table[key], CultureInfo.InvariantCulture) ?? "";

    static T[] List<T>(ScriptTable table, string key, int maxCount = int.MaxValue)
    {
        T[] list = table.Get<T[]>(key)
            ?? throw new ScriptException($"The list \"{key}\" is missing or has entries of the wrong type.");
        return list.Length <= maxCount
            ? list : throw new ScriptException($"The list \"{key}\" has {list.Length} entries; the maximum is {maxCount}.");
    }

    static T Value<T>(ScriptTable table, string key) where T : struct =>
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
            team.coachData = [.. List<ScriptTable>(data, "CoachData").Select(ForCoachData.New)];
            team.playerData.AddRange(List<ScriptTable>(data, "PlayerData", TeamData.SlotCount).Select(ForPlayerData.New));
            FormationEntry[] formation = List<FormationEntry>(data, "Formation", TeamData.SlotCount);
            for (int i = 0; i < formation.Length; i++) team.SetFormationEntry(i, formation[i]);
            List<short>(data, "perks", team.perks.Length).CopyTo(team.perks, 0);
            List<int>(data, "onlineCoach", team.onlineCoach.Length).CopyTo(team.onlineCoach, 0);
            (team.Name, team.DatabaseID, team.Icon) = (Text(data, "Name"), Number(data, "DatabaseID"), Number(data, "Icon"));
            team.LeaderDatabaseID = Number(data, "LeaderDatabaseID");
            team.PenaltyPlayerDatabaseID = Number(data, "PenaltyPlayerDatabaseID");
            team.FreeKickPlayerDatabaseID = Number(data, "FreeKickPlayerDatabaseID");
            team.LeftCornerPlayerDatabaseID = Number(data, "LeftCornerPlayerDatabaseID");
            team.RightCornerPlayerDatabaseID = Number(data, "RightCornerPlayerDatabaseID");
            if (data["wings"] != null) team.Wings = Text(data, "wings");
            team.SetTeamShirtPool(data.Get<List<int>>("ShirtIDPool"));
            (team.TeamPower, team.TeamPowerServerInGame) = (Number(data, "TeamPower"), Number(data, "TeamPowerServerInGame"));
            team.ActivateClubTitle.AddRange(List<int>(data, "ActivateClubTitle"));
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
            PlayerData player = new(Tables, List<SFix>(data, "whiteStats", 62), List<SFix>(data, "greenStats", 34),
                List<SFix>(data, "teamBuffStats", 35))
            {
                DatabaseID = Number(data, "DatabaseID"), LastName = Text(data, "LastName"), ClubID = Number(data, "ClubID"),
                PlayerGroup = Number(data, "PlayerGroup"), Height = Value<SFix>(data, "Height"),
                Headnum = Number(data, "Headnum"), HeadMesh = Text(data, "Headnum"), BodyType = Value<SFix>(data, "BodyType"),
                FormationOrder = Number(data, "FormationOrder"), HeadIcon = Text(data, "HeadIcon"),
                HeadIconAtlas = Text(data, "HeadIconAtlas"), RoleList = [.. List<int>(data, "RoleList")],
                Level = Number(data, "Level"), Number = Text(data, "Number"), PlayerStyle = Number(data, "PlayerStyle"),
                RPPlayerID = Number(data, "RPPlayerID"), AdaptValue = Number(data, "AdaptValue"), Power = Number(data, "Power"),
                Currole = Number(data, "Currole"),
            };
            Color skin = Value<Color>(data, "SkinColor");
            player.Skincolor = new(skin.X, skin.Y, skin.Z, skin.W);
            player.SetSkillID(Number(data, "SkillID"));
            player.PreYellowCards = Number(data, "PreYellowCards");
            player.SetInjuryState(Number(data, "InjuryState"));
            List<int>(data, "PlayerDSP", player.PlayerDSP.Length).CopyTo(player.PlayerDSP, 0);
            List<TechSlotInfo>(data, "TechSlotInfos", player.TechSlotInfos.Length).CopyTo(player.TechSlotInfos, 0);
            return player;
        }
    }

    public static class ForCoachData
    {
        public static CoachData New(ScriptTable data) =>
            new() { DatabaseID = Number(data, "DatabaseID"), SPTactic = Number(data, "SPTactic") };
    }

    /// <summary>Reads the start, the end and the tasks of a story match.</summary>
    internal static StoryMatchConfig Story(ScriptTable data)
    {
        int[] start = Ints("StartTime");
        bool hasStart = start.Length > 3;
        return new()
        {
            Difficult = Number(data, "Difficult"), EndTime = Number(data, "EndTime"), InitScore = Ints("InitScore"),
            PCGoalScorer = Ints("PCGoalScorer"), PCGoalTime = Ints("PCGoalTime"), NPCGoalScorer = Ints("NPCGoalScorer"),
            NPCGoalTime = Ints("NPCGoalTime"), StartMinute = hasStart ? start[0] : 0, StartSide = hasStart ? start[1] : -1,
            StartRestartType = hasStart ? start[2] : 1, StartTakerPosition = hasStart ? start[3] : 0,
            FreeKickSpot = start.Length == 6 ? start[4..] : null,
            TaskDefines = [.. TaskRows()],
            GoldTaskIcon = Number(data, "GoldTaskIcon"),
            FinishCondition = Number(data, "FinishCondition"), FinishParameter = Ints("FinishParameter"),
            BackCondition = Number(data, "BackCondition"), BackParameter = Ints("BackParameter"),
            SkipCondition = Number(data, "SkipCondition"), SkipParameter = Ints("SkipParameter"),
            UseFunctionSkipMatch = data.Get<bool>("UseFunctionSkipMatch"),
            FunctionSkipUnlocked = Util.CallMethod("Game", "CheckClubTitleActive",
                GameDefines.GetConstant(Tables, "FunctionSkipMatch")) is [true, ..],
            SkipMatchSeconds = GameDefines.GetConstant(Tables, "SkipMatch"),
            SkipType = Number(data, "SkipType"), ReduceDifficulty = data.Get<bool>("ReduceDifficulty"),
            BecomeEasy = data.Get<bool>("BecomeEasy"), BecomeHard = data.Get<bool>("BecomeHard"),
        };

        int[] Ints(string key) => Util.TryGetIntArrayValue(data, key, 2)!;

        IEnumerable<Config.RPMatchTaskDefine> TaskRows()
        {
            foreach (string key in (string[])["Task_1", "Task_2", "Task_3"])
                if (Number(data, key) is not 0 and var id && Tables.GetRPMatchTaskByID(id) is { } row) yield return row;
        }
    }
}
