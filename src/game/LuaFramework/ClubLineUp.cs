using System.Globalization;
using Simulation;

namespace LuaFramework;

/// <summary>Converts teams between the club's scripts and a match, and reports what happened in the match.
///
/// A player is a table of: id, no (shirt number), name, role, h (height), b (build), skin, head, skill, tech {..}, a {eight
/// abilities}, from (club); optionally done {training sessions in each ability}. A team: name, club, crest, shirts {..}, men
/// {eleven players, in the order of slots}, slots {eleven of role, x, y}, captain, penalty, free, left, right (player IDs of
/// the captain and of the takers of penalties, free kicks and corners), style (a row of TeamTactic); optionally moves {..},
/// coach, titles {rows of ClubHonour}, answers {rows of TeamStrategy that counter what the opponents do}.</summary>
public static partial class ClubLineUp
{
    /// <summary>A player's ID in a match is his own plus 10000 for the home team, 20000 for the away team.</summary>
    const int perSide = 10000;
    /// <summary>In "PropertyList", duel bonuses start at this ID.</summary>
    const int duelShares = 300;

    static Config.Table Tables => GameContent.Instance.Tables;

    /// <summary>A single player, for the menus.</summary>
    public static PlayerData Player(ScriptTable man) => Make(man, Slot(man.Get<int>("role"), 0, 0), 0, man.Get<int>("id"));

    /// <summary>The six values of a player's radar chart, in percent, clockwise from the top: passing, control, pace, physique,
    /// defending, and shooting or, for goalkeepers, goalkeeping.</summary>
    public static List<int> Corners(ScriptTable man)
    {
        PlayerData player = Player(man);
        Dictionary<int, Dictionary<int, int>> groups = Util.GetSixDimensionDic();
        const int last = 5, keeping = 6;
        int[] shown = [0, 1, 2, 3, 4, man.Get<int>("role") == (int)PlayerRole.GK ? keeping : last];
        return [.. shown.Select(corner => groups[corner].Sum(stat =>
            (int)(player.GetStat((PlayerProperty)stat.Key, true) * 100) * stat.Value) / groups[corner].Values.Sum())];
    }

    static FormationEntry Slot(int role, double x, double y) => new()
    {
        role = (PlayerRole)role, roleId = role, roleDefine = (PlayerRoleDefine)Tables.GetPlayerRoleByID(role)!.RoleDefine,
        position = new SVector3(Fix(x), Fix(y), SFix.kZero),
    };

    static SFix Fix(double value) => SFix.Parse(value.ToString("0.####", CultureInfo.InvariantCulture));

    /// <summary>Players under 20 have no beard yet: heads with one are replaced by a similar head without.</summary>
    static string Head(ScriptTable man)
    {
        const int grown = 20;
        if (man["head"] == null) return "";
        int head = man.Get<int>("head");
        if (man["age"] != null && man.Get<int>("age") < grown) head = head switch { 3 => 2, 5 => 4, 6 => 1, _ => head };
        return head.ToString(CultureInfo.InvariantCulture);
    }

    static PlayerData Make(ScriptTable man, FormationEntry slot, int order, int id)
    {
        string Word(string key) => Convert.ToString(man[key], CultureInfo.InvariantCulture) ?? "";
        ScriptTable? techs = man.Get<ScriptTable>("tech"), abilities = man.Get<ScriptTable>("a");
        Dictionary<string, string> row = new()
        {
            ["No"] = Word("no"), ["Name"] = Word("name"), ["Role"] = ((PlayerRole)man.Get<int>("role")).ToString(),
            ["Height"] = Word("h"),
            ["Build"] = Word("b"), ["Skin"] = Word("skin"), ["Head"] = Head(man), ["Skill"] = Word("skill"),
            ["Techs"] = techs is { Count: > 0 }
                ? string.Join(',', Enumerable.Range(1, techs.Count).Select(i => techs.Get<int>(i))) : "-",
        };
        int place = 0;
        foreach (string ability in SquadPlayer.Abilities)
            row[ability] = (abilities?.Get<int>(++place) ?? 50).ToString(CultureInfo.InvariantCulture);
        PlayerData made = new SquadPlayer(row).Make(Tables, id, man.Get<int>("from"), slot, order);
        // Some scenes are introduced by other lines when the hero of the story plays.
        if (id == StoryMatchDirector.OwnPlayerId) made.PlayerGroup = 2;
        return made;
    }

    public static TeamData Team(ScriptTable side, int index)
    {
        int ID(string task) => IdOf(side.Get<int>(task), index);
        TeamData team = new(Tables, index + 1)
        {
            Name = side.Get<string>("name") ?? "", Icon = side.Get<int>("crest"), TeamPower = 100000, TeamPowerServerInGame = 0,
            LeaderDatabaseID = ID("captain"), PenaltyPlayerDatabaseID = ID("penalty"), FreeKickPlayerDatabaseID = ID("free"),
            LeftCornerPlayerDatabaseID = ID("left"), RightCornerPlayerDatabaseID = ID("right"),
        };
        team.SetTeamShirtPool([.. Numbers(side.Get<ScriptTable>("shirts"))]);
        Config.TeamTacticDefine style = Tables.GetTeamTacticByID(side.Get<int>("style")) ?? Tables.TeamTactic[0];
        SetStyle(team, style);
        team.ActivateClubTitle.AddRange(Numbers(side.Get<ScriptTable>("titles")));
        if (team.GetClubTitleEffect() != "") team.Wings = "Fx_wings";
        int club = side.Get<int>("club");
        ScriptTable men = side.Get<ScriptTable>("men")!, slots = side.Get<ScriptTable>("slots")!;
        if (men.Count != TeamData.SlotCount || slots.Count != TeamData.SlotCount)
            throw new ArgumentException($"{team.Name} has {men.Count} players for {slots.Count} slots.");
        Train(team, side);
        for (int i = 0; i < TeamData.SlotCount; i++)
        {
            ScriptTable slot = slots.Get<ScriptTable>(i + 1)!, man = men.Get<ScriptTable>(i + 1)!;
            FormationEntry entry = Slot(slot.Get<int>("role"), slot.Get<double>("x"), slot.Get<double>("y"));
            team.SetFormationEntry(i, entry);
            PlayerData player = Make(man, entry, i, IdOf(man.Get<int>("id"), index));
            // Players are stronger for the club they support.
            if (Tables.GetClubByID(player.ClubID) != null && Tables.GetClubByID(club) != null)
                player.ActiveAddSupportClubValue(club);
            team.playerData.Add(player);
        }
        Help(team, style, side, men);
        return team;
    }

    internal static void SetStyle(TeamData team, Config.TeamTacticDefine style)
    {
        TacticParamTable tactics = team.GetTactics().TacticParams;
        for (int param = 0; param < style.AIConfig.Count; param++)
            tactics.SetText(((TeamTacticParam)param).ToString(),
                (style.AIConfig[param] / 100.0).ToString(CultureInfo.InvariantCulture));
        // The dribbling code reads numbers, not texts. Dribblers keep to their wing; how directly they head for goal depends on
        // the style.
        tactics.SetFix(nameof(TeamTacticParam.DribbleCenterMagnet), SFix.kZero);
        tactics.SetFix(nameof(TeamTacticParam.DribbleOffensiveness),
            new SFix(style.AIConfig[(int)TeamTacticParam.DribbleOffensiveness], 100));
    }

    /// <summary>Adds the team to the ID, since players of two clubs may have the same one. Tasks and dialogues know the hero of
    /// the story by his own ID.</summary>
    static int IdOf(int id, int side) =>
        side == 0 && id == StoryMatchDirector.OwnPlayerId ? id : perSide * (side + 1) + id;

    /// <summary>Applies the bonuses from the style of play, from countering the opponents, from the training ground, from the
    /// players' certificates and from their parts in the coach's move.</summary>
    static void Help(TeamData team, Config.TeamTacticDefine style, ScriptTable side, ScriptTable men)
    {
        int level = team.playerData.Sum(player => player.Level) / TeamData.SlotCount;
        IdValuePairList all = new();
        // A strategy's last buff only applies against the strategy that it counters.
        foreach (int gain in Tables.GetTeamStrategyByID(style.StrategyID)!.BuffID.SkipLast(1)) Join(gain);
        foreach (int answer in Numbers(side.Get<ScriptTable>("answers")))
            if (Tables.TeamStrategy.Find(row => row.ID == answer) is { BuffID.Count: > 0 } row) Join(row.BuffID[^1]);
        if (Tables.PlayerTrainingPhase.LastOrDefault(phase => phase.AverageLevel <= level) is { } ground)
            all.Add(ground.PropType, ground.PropValue);
        if (Tables.PlayerTrainingTeamPhase.LastOrDefault(phase => phase.AverageLevel <= level) is { PropValue: > 0 } together)
            for (var stat = PlayerGreenStat.Pass; stat <= PlayerGreenStat.Dribble; stat++)
                all.Add(duelShares + (int)stat, together.PropValue);
        var gains = new IdValuePairList[TeamData.SlotCount];
        for (int slot = 0; slot < gains.Length; slot++)
        {
            gains[slot] = Learnt(men.Get<ScriptTable>(slot + 1)!);
            gains[slot].Pairs.AddRange(all.Pairs);
        }
        HelpParts(team, men, (slot, what, much) => gains[slot].Add(what, much));
        for (int slot = 0; slot < gains.Length; slot++)
        {
            FormationEntry entry = team.GetFormationEntry(slot);
            entry.InitProp();
            entry.addPropID!.AddRange(gains[slot].Pairs.Select(gain => gain.id));
            entry.addPropValue!.AddRange(gains[slot].Pairs.Select(gain => gain.value));
        }

        void Join(int gain)
        {
            Config.TeamStrategyBuffDefine row = Tables.GetTeamStrategyBuffByID(gain)!;
            all.Add(row.BuffPropID, row.BuffPropVal);
        }
    }

    /// <summary>Certificates: an ability trained often enough gives a permanent bonus.</summary>
    static IdValuePairList Learnt(ScriptTable man)
    {
        IdValuePairList learnt = new();
        if (man.Get<ScriptTable>("done") is not { } done) return learnt;
        bool keeps = man.Get<int>("role") == (int)PlayerRole.GK;
        foreach (Config.CertificateDefine row in Tables.Certificate.Where(row => done.Get<int>(row.Type) >= row.Number))
            learnt.Add(keeps ? row.GoalKeeperPropType : row.NormalPropType, row.PropValue);
        return learnt;
    }

    static IEnumerable<int> Numbers(ScriptTable? list) => Enumerable.Range(1, list?.Count ?? 0).Select(i => list!.Get<int>(i));

    /// <summary>A team's result in the match that has just ended: goals, goals in the shoot-out, scorers, its shirt and the row
    /// of its goalkeeper's shirt, the player of the match, and goals, cards and ratings of each player by ID.</summary>
    public static Dictionary<string, object>? Report(int side) =>
        Launch.Instance?.Match is { } match ? ReportOn(match, side) : null;

    internal static Dictionary<string, object> ReportOn(MatchSimulation match, int side)
    {
        MatchStatistics statistics = match.GetStatistics();
        TeamData team = statistics.GetTeamData(side);
        PlayerData[] men = Played(side);
        PlayDataWithTag best = new();
        best.Praise(team.playerData[team.MvpIndex], [.. men, .. Played(1 - side)]);
        return new()
        {
            ["goals"] = statistics.GetGoalCount(side), ["penalties"] = statistics.ShootOut.GetScored(side),
            ["shirt"] = team.ShirtID,
            ["keeper"] = Tables.TeamShirt.Find(row => row.KeeperType == team.KeeperShirt)?.ID ?? team.ShirtID,
            ["scorers"] = string.Join(", ", TeamLook.Scorers(team)),
            ["best"] = best.playerData!.DatabaseID % perSide, ["rating"] = team.MvpScore, ["praise"] = best.tag.Keys.ToList(),
            ["men"] = men.ToDictionary(player => player.DatabaseID % perSide, player => new Dictionary<string, object>
            {
                ["goals"] = player.GoalCount, ["yellow"] = player.YellowCards, ["red"] = player.RedCards,
                ["rating"] = player.Socre,
            }),
        };

        // In small-sided matches the other players only watched.
        PlayerData[] Played(int side) =>
            [.. (side == 0 ? match.Options.MatchPlayer1 : match.Options.MatchPlayer2)
                .Select(place => statistics.GetTeamData(side).playerData[place - 1])];
    }
}
