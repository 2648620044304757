using Simulation;

namespace LuaFramework;

// Coaches: each has a set move of his own, which works better with the right players.
partial class ClubLineUp
{
    /// <summary>A row ID of "CoachTacticRoutine" is coach * 10000 + move.</summary>
    const int perCoach = 10000;

    /// <summary>One of the four roles in a move: who can play it and what it brings him.</summary>
    readonly record struct Part(List<int> Roles, int Skill, int Power, int SkillPower, List<int> Gain, List<int> SkillGain);

    static Part[] PartsOf(Config.CoachTacticRoutineDefine row) =>
    [
        new(row.RoleRequire1, row.SkillRequire1, row.PowerBuff1, row.PowerSkillBuff1, row.StausBuff1, row.StausSkillBuff1),
        new(row.RoleRequire2, row.SkillRequire2, row.PowerBuff2, row.PowerSkillBuff2, row.StausBuff2, row.StausSkillBuff2),
        new(row.RoleRequire3, row.SkillRequire3, row.PowerBuff3, row.PowerSkillBuff3, row.StausBuff3, row.StausSkillBuff3),
        new(row.RoleRequire4, row.SkillRequire4, row.PowerBuff4, row.PowerSkillBuff4, row.StausBuff4, row.StausSkillBuff4),
    ];

    /// <summary>How well these eleven players perform a coach's own move: who plays which part in it, and the bonus for that.
    /// Null if the move is not his.</summary>
    public static CoachTacticRoutineInfo? Practised(int coach, int move, ScriptTable men)
    {
        if (Tables.CoachTacticRoutine.Find(row => row.ID == coach * perCoach + move) is not { } row) return null;
        Part[] parts = PartsOf(row);
        int[] does = Cast(parts, men);
        CoachTacticRoutineInfo made = new()
        {
            AddPropID = row.KeyProperty1, SkillAddPropID = row.KeyProperty1, isActived = Array.TrueForAll(does, man => man > 0),
        };
        made.InitPlayerIDsArray(parts.Length);
        for (int i = 0; i < parts.Length; i++)
        {
            if (does[i] == 0 || men.Get<ScriptTable>(does[i]) is not { } man) continue;
            made.PlayerIDs[i] = man.Get<int>("id");
            made.AddPerkValue[i] = parts[i].Power;
            made.AddGreenPropValue[i] = parts[i].Gain.FirstOrDefault();
            made.SkillActived[i] = man.Get<int>("skill") == parts[i].Skill;
            if (!made.SkillActived[i]) continue;
            made.SkillAddPerkPower[i] = parts[i].SkillPower;
            made.SkillAddGreenPropPower[i] = parts[i].SkillGain.FirstOrDefault();
        }
        made.IsPerfectActived = made.isActived && Array.Exists(made.SkillActived, skilled => skilled);
        return made;
    }

    /// <summary>Assigns players to parts by bipartite matching, so that a player who fits several parts gives way to one who fits
    /// only one of them. Returns for each part the player's position in the list, or 0.</summary>
    static int[] Cast(Part[] parts, ScriptTable men)
    {
        var does = new int[parts.Length];
        for (int part = 0; part < parts.Length; part++) Find(part, []);
        return does;

        bool Find(int part, HashSet<int> tried)
        {
            for (int man = 1; man <= men.Count; man++)
            {
                if (men.Get<ScriptTable>(man) is not { } one || !parts[part].Roles.Exists(role => CanPlay(one, role))
                    || !tried.Add(man)) continue;
                int other = Array.IndexOf(does, man);
                if (other >= 0 && !Find(other, tried)) continue;
                does[part] = man;
                return true;
            }
            return false;
        }
    }

    static bool CanPlay(ScriptTable man, int role) =>
        man.Get<int>("role") is var own && (own == role || Tables.GetPlayerRoleByID(own)!.RoleAdapt.Contains(role));

    /// <summary>Gives the team the moves it has chosen. Its coach's own move is active by itself, and stronger, as soon as all
    /// players for it are on the pitch.</summary>
    static void Train(TeamData team, ScriptTable side)
    {
        int coach = side.Get<int>("coach");
        List<int> moves = [.. Numbers(side.Get<ScriptTable>("moves"))];
        if (coach != 0)
        {
            CoachData inCharge = new() { DatabaseID = coach };
            team.coachData.Add(inCharge);
            team.onlineCoach[0] = coach;
            foreach (int move in moves)
                if (inCharge.SPTactic == 0 && Practised(coach, move, side.Get<ScriptTable>("men")!) is { } made)
                {
                    inCharge.SPTactic = move;
                    team.CoachTacticRoutine.Add(move, made);
                }
            if (team.CoachTacticRoutine.Values.Any(made => made.isActived)) moves.Remove(inCharge.SPTactic);
        }
        for (int i = 0; i < Math.Min(moves.Count, team.perks.Length); i++) team.perks[i] = (short)moves[i];
    }

    /// <summary>Players with a part in the coach's move get a bonus on the ability that it needs.</summary>
    static void HelpParts(TeamData team, ScriptTable men, Action<int, int, int> add)
    {
        foreach (var made in team.CoachTacticRoutine.Values.Where(made => made.isActived))
            for (int i = 0; i < made.PlayerIDs.Length; i++)
                for (int slot = 0; slot < TeamData.SlotCount; slot++)
                    if (men.Get<ScriptTable>(slot + 1)!.Get<int>("id") == made.PlayerIDs[i])
                    {
                        add(slot, made.AddPropID, made.GetAddGreenPropValue(i));
                        if (made.SkillActived[i]) add(slot, made.SkillAddPropID, made.SkillAddGreenPropPower[i]);
                    }
    }

    /// <summary>Rows of "TeamBuff" for the team's moves. A perfectly performed move is left out, since it brings a row of its
    /// own; a move without its coach is worth less.</summary>
    static int[] BuffsOf(TeamData team)
    {
        List<int> buffs = [.. team.CoachTacticRoutine.Where(move => move.Value is { isActived: true, IsPerfectActived: false })
            .Select(move => move.Key)];
        foreach (short move in team.perks)
            if (move != 0 && !team.CoachTacticRoutine.ContainsKey(move)
                && Tables.TeamBuff.Find(row => IsAlone(row) && row.TeamTacticRoutineGroupID.Contains(move)) is { } alone)
                buffs.Add(alone.ID);
        return [.. buffs];
    }

    static bool IsAlone(Config.TeamBuffDefine row) => row.TeamTacticRoutineEnergyFactor.Count == 3;

    internal static void TellMoves(TeamData home, TeamData away)
    {
        GameSettings settings = GameSettings.Instance;
        settings.ClearTeamBuff();
        foreach (Config.TeamBuffDefine row in Tables.TeamBuff.Where(IsAlone))
            settings.InitTacticRoutineGroupAddParam([row.ID, .. row.TeamTacticRoutineEnergyFactor]);
        settings.InitTeamBuffID(BuffsOf(home), BuffsOf(away));
    }
}
