using Simulation;

namespace LuaFramework;

/// <summary>Rehearsed moves of a team. Each coach has a move of his own, which is stronger with suitable players.</summary>
public static class CoachMoves
{
    /// <summary>IDs in the table "CoachTacticRoutine": the coach's ID * 10000 + the move's ID.</summary>
    const int rowsPerCoach = 10000;

    static Config.Table Tables => GameContent.Instance.Tables;

    /// <summary>One of the four parts in a coach's move: the roles that can play it, and the bonuses for the player. `Skill`: a
    /// skill that brings further bonuses.</summary>
    readonly record struct Part(List<int> Roles, int Skill, int Power, int SkillPower, List<int> Gain, List<int> SkillGain);

    static Part[] GetParts(Config.CoachTacticRoutineDefine row) =>
    [
        new(row.RoleRequire1, row.SkillRequire1, row.PowerBuff1, row.PowerSkillBuff1, row.StausBuff1, row.StausSkillBuff1),
        new(row.RoleRequire2, row.SkillRequire2, row.PowerBuff2, row.PowerSkillBuff2, row.StausBuff2, row.StausSkillBuff2),
        new(row.RoleRequire3, row.SkillRequire3, row.PowerBuff3, row.PowerSkillBuff3, row.StausBuff3, row.StausSkillBuff3),
        new(row.RoleRequire4, row.SkillRequire4, row.PowerBuff4, row.PowerSkillBuff4, row.StausBuff4, row.StausSkillBuff4),
    ];

    /// <summary>Assigns eleven players to the parts of a coach's own move, and returns their bonuses. `null`: the move is not
    /// this coach's own.</summary>
    public static CoachTacticRoutineInfo? Practised(int coach, int move, ScriptTable men)
    {
        if (Tables.CoachTacticRoutine.Find(row => row.ID == coach * rowsPerCoach + move) is not { } row) return null;
        Part[] parts = GetParts(row);
        int[] cast = AssignParts(parts, men);
        CoachTacticRoutineInfo routine = new()
        {
            AddPropID = row.KeyProperty1, SkillAddPropID = row.KeyProperty1,
            isActived = Array.TrueForAll(cast, index => index > 0),
        };
        routine.InitPlayerIDsArray(parts.Length);
        for (int i = 0; i < parts.Length; i++)
        {
            if (cast[i] == 0 || men.Get<ScriptTable>(cast[i]) is not { } player) continue;
            routine.PlayerIDs[i] = player.Get<int>("id");
            routine.AddPerkValue[i] = parts[i].Power;
            routine.AddGreenPropValue[i] = parts[i].Gain.FirstOrDefault();
            routine.SkillActived[i] = player.Get<int>("skill") == parts[i].Skill;
            if (!routine.SkillActived[i]) continue;
            routine.SkillAddPerkPower[i] = parts[i].SkillPower;
            routine.SkillAddGreenPropPower[i] = parts[i].SkillGain.FirstOrDefault();
        }
        routine.IsPerfectActived = routine.isActived && Array.Exists(routine.SkillActived, skilled => skilled);
        return routine;
    }

    /// <summary>Assigns players to as many parts as possible (bipartite matching). Returns for each part the number of its player
    /// in `men`, from 1, or 0 for none.</summary>
    static int[] AssignParts(Part[] parts, ScriptTable men)
    {
        var cast = new int[parts.Length];
        for (int part = 0; part < parts.Length; part++) TryAssign(part, []);
        return cast;

        bool TryAssign(int part, HashSet<int> visited)
        {
            for (int index = 1; index <= men.Count; index++)
            {
                if (men.Get<ScriptTable>(index) is not { } player || !parts[part].Roles.Exists(role => CanPlay(player, role))
                    || !visited.Add(index)) continue;
                int currentPart = Array.IndexOf(cast, index);
                if (currentPart >= 0 && !TryAssign(currentPart, visited)) continue;
                cast[part] = index;
                return true;
            }
            return false;
        }
    }

    static bool CanPlay(ScriptTable player, int role) =>
        player.Get<int>("role") is var own && (own == role || Tables.GetPlayerRoleByID(own)!.RoleAdapt.Contains(role));

    /// <summary>Gives the team its coach and the moves that the user has chosen. The coach's own move becomes active if there is
    /// a player for each part.</summary>
    internal static void Choose(TeamData team, ScriptTable source)
    {
        int coach = source.Get<int>("coach");
        List<int> moves = source.Get<List<int>>("moves") ?? [];
        if (coach != 0)
        {
            CoachData coachData = new() { DatabaseID = coach };
            team.coachData.Add(coachData);
            team.onlineCoach[0] = coach;
            foreach (int move in moves)
                if (coachData.SPTactic == 0 && Practised(coach, move, source.Get<ScriptTable>("men")!) is { } routine)
                {
                    coachData.SPTactic = move;
                    team.CoachTacticRoutine.Add(move, routine);
                }
            if (team.CoachTacticRoutine.Values.Any(routine => routine.isActived)) moves.Remove(coachData.SPTactic);
        }
        for (int i = 0; i < Math.Min(moves.Count, team.perks.Length); i++) team.perks[i] = (short)moves[i];
    }

    /// <summary>Calls `add(slot, property, value)` with the bonus of each player who has a part in the coach's own
    /// move.</summary>
    internal static void AddBonuses(TeamData team, ScriptTable men, Action<int, int, int> add)
    {
        foreach (var routine in team.CoachTacticRoutine.Values.Where(routine => routine.isActived))
            for (int i = 0; i < routine.PlayerIDs.Length; i++)
                for (int slot = 0; slot < TeamData.SlotCount; slot++)
                    if (men.Get<ScriptTable>(slot + 1)!.Get<int>("id") == routine.PlayerIDs[i])
                    {
                        add(slot, routine.AddPropID, routine.GetAddGreenPropValue(i));
                        if (routine.SkillActived[i]) add(slot, routine.SkillAddPropID, routine.SkillAddGreenPropPower[i]);
                    }
    }

    /// <summary>Returns the rows of "TeamBuff" for the team's moves. A move without its coach has a weaker row. The coach's own
    /// move is left out if a player with a required skill takes part: the simulation itself adds a row for this case.</summary>
    static int[] GetBuffs(TeamData team)
    {
        List<int> buffs = [.. team.CoachTacticRoutine.Where(move => move.Value is { isActived: true, IsPerfectActived: false })
            .Select(move => move.Key)];
        foreach (short move in team.perks)
            if (move != 0 && !team.CoachTacticRoutine.ContainsKey(move)
                && Tables.TeamBuff.Find(row => IsWithoutCoach(row) && row.TeamTacticRoutineGroupID.Contains(move)) is { } alone)
                buffs.Add(alone.ID);
        return [.. buffs];
    }

    internal static bool IsWithoutCoach(Config.TeamBuffDefine row) => row.TeamTacticRoutineEnergyFactor.Count == 3;

    internal static void Apply(TeamData home, TeamData away)
    {
        GameSettings settings = GameSettings.Instance;
        settings.ClearTeamBuff();
        foreach (Config.TeamBuffDefine row in Tables.TeamBuff.Where(IsWithoutCoach))
            settings.InitTacticRoutineGroupAddParam([row.ID, .. row.TeamTacticRoutineEnergyFactor]);
        settings.InitTeamBuffID(GetBuffs(home), GetBuffs(away));
    }
}
