using System.Globalization;
using Simulation;

namespace LuaFramework;

/// <summary>Creates the teams of a match from tables of the club's scripts.
///
/// Fields of a player: `id`, `no` (shirt number), `name`, `role`, `h` (height in cm), `b` (build), `skin`, `head`, `skill`,
/// `tech` (list of techniques), `a` (eight abilities), `from` (club); optionally `age`, and `done` (number of training sessions
/// for each ability).
///
/// Fields of a team: `name`, `club`, `crest`, `shirts` (list), `men` (eleven players), `slots` (for each of them his `role`, `x`
/// and `y`), `captain`, `penalty`, `free`, `left`, `right` (IDs of the captain and of the takers of penalties, free kicks, and
/// corners from the left and right), `style` (row of TeamTactic); optionally `moves` (list), `coach`, `titles` (rows of
/// ClubHonour), `answers` (rows of TeamStrategy that counter the opponents' style).</summary>
public static class ClubLineUp
{
    /// <summary>Added to a player's ID for a match: once in the home team, twice in the away team. So no two players have the
    /// same ID.</summary>
    internal const int IdsPerTeam = 10000;
    /// <summary>ID of the first duel bonus in the table "PropertyList".</summary>
    const int firstDuelBonus = 300;

    static Config.Table Tables => GameContent.Instance.Tables;

    /// <summary>Creates a single player, for the menus.</summary>
    public static PlayerData Player(ScriptTable table) =>
        CreatePlayer(table, CreateEntry(table.Get<int>("role"), 0, 0), 0, table.Get<int>("id"));

    /// <summary>Returns the six values of a player's radar chart, in percent, clockwise from the top: passing, control, pace,
    /// physique, defending, and shooting (goalkeepers: goalkeeping).</summary>
    public static List<int> Corners(ScriptTable table)
    {
        PlayerData player = Player(table);
        Dictionary<int, Dictionary<int, int>> groups = Util.GetSixDimensionDic();
        const int shooting = 5, goalkeeping = 6;
        int[] groupIds = [0, 1, 2, 3, 4, table.Get<int>("role") == (int)PlayerRole.GK ? goalkeeping : shooting];
        return [.. groupIds.Select(corner => groups[corner].Sum(stat =>
            (int)(player.GetStat((PlayerProperty)stat.Key, true) * 100) * stat.Value) / groups[corner].Values.Sum())];
    }

    static FormationEntry CreateEntry(int role, double x, double y) => new()
    {
        role = (PlayerRole)role, roleId = role, roleDefine = (PlayerRoleDefine)Tables.GetPlayerRoleByID(role)!.RoleDefine,
        position = new SVector3(ToFix(x), ToFix(y), SFix.kZero),
    };

    static SFix ToFix(double value) => SFix.Parse(value.ToString("0.####", CultureInfo.InvariantCulture));

    /// <summary>Returns the player's head. A player under 20 gets a similar one without a beard.</summary>
    static string GetHead(ScriptTable table)
    {
        const int beardAge = 20;
        if (table["head"] == null) return "";
        int head = table.Get<int>("head");
        if (table["age"] != null && table.Get<int>("age") < beardAge) head = head switch { 3 => 2, 5 => 4, 6 => 1, _ => head };
        return head.ToString(CultureInfo.InvariantCulture);
    }

    static PlayerData CreatePlayer(ScriptTable table, FormationEntry slot, int order, int id)
    {
        string GetText(string key) => Convert.ToString(table[key], CultureInfo.InvariantCulture) ?? "";
        ScriptTable? abilities = table.Get<ScriptTable>("a");
        Dictionary<string, string> row = new()
        {
            ["No"] = GetText("no"), ["Name"] = GetText("name"), ["Role"] = ((PlayerRole)table.Get<int>("role")).ToString(),
            ["Height"] = GetText("h"),
            ["Build"] = GetText("b"), ["Skin"] = GetText("skin"), ["Head"] = GetHead(table), ["Skill"] = GetText("skill"),
            ["Techs"] = table.Get<int[]>("tech") is { Length: > 0 } techs ? string.Join(',', techs) : "-",
        };
        int index = 0;
        foreach (string ability in SquadPlayer.Abilities)
            row[ability] = (abilities?.Get<int>(++index) ?? 50).ToString(CultureInfo.InvariantCulture);
        PlayerData player = new SquadPlayer(row).CreatePlayer(Tables, id, table.Get<int>("from"), slot, order);
        // Group 2 marks the hero of the story: some lessons have a variant for teams with him.
        if (id == StoryMatchDirector.OwnPlayerId) player.PlayerGroup = 2;
        return player;
    }

    public static TeamData Team(ScriptTable table, int index)
    {
        int ID(string task) => GetMatchId(table.Get<int>(task), index);
        TeamData team = new(Tables, index + 1)
        {
            Name = table.Get<string>("name") ?? "", Icon = table.Get<int>("crest"), TeamPower = 100000, TeamPowerServerInGame = 0,
            LeaderDatabaseID = ID("captain"), PenaltyPlayerDatabaseID = ID("penalty"), FreeKickPlayerDatabaseID = ID("free"),
            LeftCornerPlayerDatabaseID = ID("left"), RightCornerPlayerDatabaseID = ID("right"),
        };
        team.SetTeamShirtPool(table.Get<int[]>("shirts") ?? []);
        Config.TeamTacticDefine style = Tables.GetTeamTacticByID(table.Get<int>("style")) ?? Tables.TeamTactic[0];
        SetStyle(team, style);
        team.ActivateClubTitle.AddRange(table.Get<int[]>("titles") ?? []);
        if (team.GetClubTitleEffect() != "") team.Wings = "Fx_wings";
        int club = table.Get<int>("club");
        ScriptTable men = table.Get<ScriptTable>("men")!, slots = table.Get<ScriptTable>("slots")!;
        if (men.Count != TeamData.SlotCount || slots.Count != TeamData.SlotCount)
            throw new ArgumentException($"{team.Name} has {men.Count} players for {slots.Count} slots.");
        CoachMoves.Choose(team, table);
        for (int i = 0; i < TeamData.SlotCount; i++)
        {
            ScriptTable slotTable = slots.Get<ScriptTable>(i + 1)!, playerTable = men.Get<ScriptTable>(i + 1)!;
            FormationEntry entry =
                CreateEntry(slotTable.Get<int>("role"), slotTable.Get<double>("x"), slotTable.Get<double>("y"));
            team.SetFormationEntry(i, entry);
            PlayerData player = CreatePlayer(playerTable, entry, i, GetMatchId(playerTable.Get<int>("id"), index));
            // Players get a bonus in the club that they support.
            if (Tables.GetClubByID(player.ClubID) != null && Tables.GetClubByID(club) != null)
                player.ActiveAddSupportClubValue(club);
            team.playerData.Add(player);
        }
        AddBonuses(team, style, table, men);
        return team;
    }

    internal static void SetStyle(TeamData team, Config.TeamTacticDefine style)
    {
        TacticParamTable tactics = team.GetTactics().TacticParams;
        for (int param = 0; param < style.AIConfig.Count; param++)
            tactics.SetText(((TeamTacticParam)param).ToString(),
                (style.AIConfig[param] / 100.0).ToString(CultureInfo.InvariantCulture));
        // The simulation reads these two parameters as numbers: how much dribblers are drawn from their wing to the middle (0: as
        // little as possible), and how directly they run at the goal.
        tactics.SetFix(nameof(TeamTacticParam.DribbleCenterMagnet), SFix.kZero);
        tactics.SetFix(nameof(TeamTacticParam.DribbleOffensiveness),
            new SFix(style.AIConfig[(int)TeamTacticParam.DribbleOffensiveness], 100));
    }

    /// <summary>Returns a player's ID in the match, which differs between the teams. The hero of the story keeps his own ID, by
    /// which tasks and dialogues know him.</summary>
    static int GetMatchId(int id, int team) =>
        team == 0 && id == StoryMatchDirector.OwnPlayerId ? id : IdsPerTeam * (team + 1) + id;

    /// <summary>Gives the players their bonuses: for the style of play, for countering the opponents' style, for the average
    /// level of the team, for abilities that they have trained often (certificates), and for their parts in the coach's
    /// move.</summary>
    static void AddBonuses(TeamData team, Config.TeamTacticDefine style, ScriptTable table, ScriptTable men)
    {
        int averageLevel = team.playerData.Sum(player => player.Level) / TeamData.SlotCount;
        IdValuePairList teamBonuses = new();
        // The last buff of a strategy only counts against the strategy that it counters.
        foreach (int buff in Tables.GetTeamStrategyByID(style.StrategyID)!.BuffID.SkipLast(1)) AddBuff(buff);
        foreach (int answer in table.Get<int[]>("answers") ?? [])
            if (Tables.TeamStrategy.Find(row => row.ID == answer) is { BuffID.Count: > 0 } row) AddBuff(row.BuffID[^1]);
        if (Tables.PlayerTrainingPhase.LastOrDefault(phase => phase.AverageLevel <= averageLevel) is { } playerTraining)
            teamBonuses.Add(playerTraining.PropType, playerTraining.PropValue);
        if (Tables.PlayerTrainingTeamPhase.LastOrDefault(phase => phase.AverageLevel <= averageLevel)
            is { PropValue: > 0 } teamTraining)
            for (var stat = PlayerGreenStat.Pass; stat <= PlayerGreenStat.Dribble; stat++)
                teamBonuses.Add(firstDuelBonus + (int)stat, teamTraining.PropValue);
        var bonuses = new IdValuePairList[TeamData.SlotCount];
        for (int slot = 0; slot < bonuses.Length; slot++)
        {
            bonuses[slot] = GetCertificates(men.Get<ScriptTable>(slot + 1)!);
            bonuses[slot].Pairs.AddRange(teamBonuses.Pairs);
        }
        CoachMoves.AddBonuses(team, men, (slot, property, value) => bonuses[slot].Add(property, value));
        for (int slot = 0; slot < bonuses.Length; slot++)
        {
            FormationEntry entry = team.GetFormationEntry(slot);
            entry.InitProp();
            entry.addPropID!.AddRange(bonuses[slot].Pairs.Select(gain => gain.id));
            entry.addPropValue!.AddRange(bonuses[slot].Pairs.Select(gain => gain.value));
        }

        void AddBuff(int buff)
        {
            Config.TeamStrategyBuffDefine row = Tables.GetTeamStrategyBuffByID(buff)!;
            teamBonuses.Add(row.BuffPropID, row.BuffPropVal);
        }
    }

    /// <summary>Returns a player's permanent bonuses, which he gets for training an ability often enough.</summary>
    static IdValuePairList GetCertificates(ScriptTable table)
    {
        IdValuePairList bonuses = new();
        if (table.Get<ScriptTable>("done") is not { } done) return bonuses;
        bool isGoalkeeper = table.Get<int>("role") == (int)PlayerRole.GK;
        foreach (Config.CertificateDefine row in Tables.Certificate.Where(row => done.Get<int>(row.Type) >= row.Number))
            bonuses.Add(isGoalkeeper ? row.GoalKeeperPropType : row.NormalPropType, row.PropValue);
        return bonuses;
    }
}
