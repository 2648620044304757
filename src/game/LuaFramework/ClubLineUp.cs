using System.Globalization;
using Simulation;

namespace LuaFramework;

/// <summary>Sides as the club's scripts have them, on their way into a match, and what the match has done with them.
///
/// A man: id, no, name, role, h, b, skin, head, skill, tech {..}, a {eight abilities}, from. A side: name, club, crest, shirts
/// {..}, men {eleven, by place}, slots {eleven of role, x, y}, captain, penalty, free, left, right (ids of men), style (a row of
/// TeamTactic); maybe moves {..}, coach, trained (the move that he makes stronger), perfect (one of the men has the skill for it,
/// too), titles {rows of ClubHonour}.</summary>
public static partial class ClubLineUp
{
    /// <summary>A man's number in a match is his id behind that of his side.</summary>
    const int perSide = 10000;

    static Config.Table Tables => GameContent.Instance.Tables;

    /// <summary>A man by himself, for the menus.</summary>
    public static PlayerData Player(ScriptTable man) => Make(man, Slot(man.Get<int>("role"), 0, 0), 0, man.Get<int>("id"));

    static FormationEntry Slot(int role, double x, double y) => new()
    {
        role = (PlayerRole)role, roleId = role, roleDefine = (PlayerRoleDefine)Tables.GetPlayerRoleByID(role)!.RoleDefine,
        position = new SVector3(Fix(x), Fix(y), SFix.kZero),
    };

    static SFix Fix(double value) => SFix.Parse(value.ToString("0.####", CultureInfo.InvariantCulture));

    static PlayerData Make(ScriptTable man, FormationEntry slot, int order, int id)
    {
        string Word(string key) => Convert.ToString(man[key], CultureInfo.InvariantCulture) ?? "";
        ScriptTable? techs = man.Get<ScriptTable>("tech"), abilities = man.Get<ScriptTable>("a");
        Dictionary<string, string> row = new()
        {
            ["No"] = Word("no"), ["Name"] = Word("name"), ["Role"] = ((PlayerRole)man.Get<int>("role")).ToString(),
            ["Height"] = Word("h"),
            ["Build"] = Word("b"), ["Skin"] = Word("skin"), ["Head"] = Word("head"), ["Skill"] = Word("skill"),
            ["Techs"] = techs is { Count: > 0 }
                ? string.Join(',', Enumerable.Range(1, techs.Count).Select(i => techs.Get<int>(i))) : "-",
        };
        int place = 0;
        foreach (string ability in SquadPlayer.Abilities)
            row[ability] = (abilities?.Get<int>(++place) ?? 50).ToString(CultureInfo.InvariantCulture);
        return new SquadPlayer(row).Make(Tables, id, man.Get<int>("from"), slot, order);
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
        TacticParamTable tactics = team.GetTactics().TacticParams;
        for (int param = 0; param < style.AIConfig.Count; param++)
            tactics.SetText(((TeamTacticParam)param).ToString(),
                (style.AIConfig[param] / 100.0).ToString(CultureInfo.InvariantCulture));
        // Who runs with the ball reads numbers: he keeps to his wing, and how straight he makes for goal is a matter of style.
        tactics.SetFix(nameof(TeamTacticParam.DribbleCenterMagnet), SFix.kZero);
        tactics.SetFix(nameof(TeamTacticParam.DribbleOffensiveness),
            new SFix(style.AIConfig[(int)TeamTacticParam.DribbleOffensiveness], 100));
        int move = 0;
        foreach (int known in Numbers(side.Get<ScriptTable>("moves")).Take(team.perks.Length)) team.perks[move++] = (short)known;
        Train(team, side.Get<int>("coach"), side.Get<int>("trained"), side.Get<bool>("perfect"));
        team.ActivateClubTitle.AddRange(Numbers(side.Get<ScriptTable>("titles")));
        if (team.GetClubTitleEffect() != "") team.Wings = "Fx_wings";
        int club = side.Get<int>("club");
        ScriptTable men = side.Get<ScriptTable>("men")!, slots = side.Get<ScriptTable>("slots")!;
        if (men.Count != TeamData.SlotCount || slots.Count != TeamData.SlotCount)
            throw new ArgumentException($"{team.Name} has {men.Count} men for {slots.Count} places.");
        for (int i = 0; i < TeamData.SlotCount; i++)
        {
            ScriptTable slot = slots.Get<ScriptTable>(i + 1)!, man = men.Get<ScriptTable>(i + 1)!;
            FormationEntry entry = Slot(slot.Get<int>("role"), slot.Get<double>("x"), slot.Get<double>("y"));
            team.SetFormationEntry(i, entry);
            PlayerData player = Make(man, entry, i, IdOf(man.Get<int>("id"), index));
            // He runs further for his own town.
            if (Tables.GetClubByID(player.ClubID) != null && Tables.GetClubByID(club) != null)
                player.ActiveAddSupportClubValue(club);
            team.playerData.Add(player);
        }
        Help(team, style);
        return team;
    }

    /// <summary>Men of two clubs may have the same number. The one of the story is known to tasks and talks by his own.</summary>
    static int IdOf(int id, int side) =>
        side == 0 && id == StoryMatchDirector.OwnPlayerId ? id : perSide * (side + 1) + id;

    /// <summary>What the style is good for and what the training ground has grown to makes every man a little better.</summary>
    static void Help(TeamData team, Config.TeamTacticDefine style)
    {
        int level = team.playerData.Sum(player => player.Level) / TeamData.SlotCount;
        List<int> what = [], much = [];
        foreach (int gain in Tables.GetTeamStrategyByID(style.StrategyID)!.BuffID)
        {
            Config.TeamStrategyBuffDefine row = Tables.GetTeamStrategyBuffByID(gain)!;
            what.AddRange(row.BuffPropID);
            much.AddRange(row.BuffPropVal);
        }
        if (Tables.PlayerTrainingPhase.LastOrDefault(phase => phase.AverageLevel <= level) is { } ground)
        {
            what.AddRange(ground.PropType);
            much.AddRange(ground.PropValue);
        }
        for (int slot = 0; slot < TeamData.SlotCount; slot++)
        {
            FormationEntry entry = team.GetFormationEntry(slot);
            (entry.addPropID, entry.addPropValue) = ([.. what], [.. much]);
        }
    }

    /// <summary>The coach in charge brings his own move along, also when nobody has chosen it.</summary>
    static void Train(TeamData team, int coach, int move, bool perfect)
    {
        const int perCoach = 10000;
        if (coach == 0) return;
        int own = Tables.CoachTacticRoutine.Find(row => row.ID / perCoach == coach)?.ID % perCoach ?? 0;
        bool brings = own != 0 && !team.perks.Contains((short)own);
        team.coachData.Add(new() { DatabaseID = coach, SPTactic = brings ? own : 0 });
        team.onlineCoach[0] = coach;
        if (brings) team.CoachTacticRoutine.Add(own, new() { isActived = true });
        if (move != 0) team.CoachTacticRoutine[move] = Coached(perfect);
    }

    /// <summary>What a coach's work is worth when all four men whom his move wants play. `perfect`: one of them has the skill for
    /// it.</summary>
    public static CoachTacticRoutineInfo Coached(bool perfect)
    {
        const int stronger = 30, skilled = 1;
        CoachTacticRoutineInfo trained = new() { isActived = true, IsPerfectActived = perfect };
        Array.Fill(trained.AddPerkValue, stronger);
        Array.Fill(trained.SkillActived, perfect);
        if (perfect) Array.Fill(trained.SkillAddPerkPower, skilled);
        return trained;
    }

    static IEnumerable<int> Numbers(ScriptTable? list) => Enumerable.Range(1, list?.Count ?? 0).Select(i => list!.Get<int>(i));

    /// <summary>The next match is between these two, with the rules of that row of "MatchDefine".</summary>
    public static void Meet(TeamData home, TeamData away, int define)
    {
        // Chosen again it would forget what a story has said about it.
        if (GameSettings.Instance.MatchDefineID != define) GameSettings.Instance.SetMatchDefine(define);
        GameSettings.Instance.ClearTeamBuff();
        GameSettings.Instance.InitTeamBuffID(Moves(home), Moves(away));
        foreach (Config.TeamBuffDefine row in Tables.TeamBuff)
            if (row.ID > alone) GameSettings.Instance.InitTacticRoutineGroupAddParam([row.ID, withoutCoach, 0, 0]);
        AppFacade.Instance.GetManager<MatchDataManager>("MatchDataManager")?.Take(home, away, 0);
    }

    /// <summary>Moves that nobody coaches have rows of their own in "TeamBuff", behind this one, and so much of their strength in
    /// percent.</summary>
    const int alone = 1020, withoutCoach = 90;

    /// <summary>A perfect move brings its row itself.</summary>
    static int[] Moves(TeamData team)
    {
        const int first = 1000;
        return [.. team.CoachTacticRoutine.Where(move => !move.Value.IsPerfectActived).Select(move => move.Key),
            .. team.perks.Where(move => move > first && !team.CoachTacticRoutine.ContainsKey(move))
                .Select(move => alone + move - first)];
    }

    /// <summary>What a side did in the match that has just ended: goals, scorers, its shirt, the best man, and men by their ids
    /// with goals, cards and marks.</summary>
    public static Dictionary<string, object>? Report(int side)
    {
        if (Launch.Instance?.Match is not { } match) return null;
        MatchStatistics statistics = match.GetStatistics();
        TeamData team = statistics.GetTeamData(side);
        int percent = statistics.GetTeamPossessionPercent(0);
        return new()
        {
            ["goals"] = statistics.GetGoalCount(side), ["shirt"] = team.ShirtID,
            ["scorers"] = string.Join(", ", TeamLook.Scorers(team)),
            ["best"] = team.playerData[team.MvpIndex].DatabaseID % perSide, ["rating"] = team.MvpScore,
            ["possession"] = side == 0 ? percent : 100 - percent, ["shots"] = statistics.GetShots(side),
            ["corners"] = statistics.GetCorners(side),
            ["passes"] = statistics.GetPass(side) == 0 ? 0 : 100 * statistics.GetPassSuccess(side) / statistics.GetPass(side),
            ["men"] = team.playerData.ToDictionary(player => player.DatabaseID % perSide, player => new Dictionary<string, object>
            {
                ["goals"] = player.GoalCount, ["yellow"] = player.YellowCards, ["red"] = player.RedCards,
                ["rating"] = player.Socre,
            }),
        };
    }
}
