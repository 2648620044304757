using Simulation;

namespace LuaFramework;

// Validation of teams received from other users, whose game may have been modified.
partial class ClubLineUp
{
    /// <summary>Highest value of an ability, in percent. The rules of the club allow none above it.</summary>
    const int maxAbility = 95;
    const int maxNameLength = 40;

    /// <summary>Whether a club could really have this team, so that a match can be created from it.</summary>
    public static bool IsSound(ScriptTable team)
    {
        if (team.Get<ScriptTable>("men") is not { Count: TeamData.SlotCount } men
            || team.Get<ScriptTable>("slots") is not { Count: TeamData.SlotCount } slots) return false;
        bool valid = HasValidName(team) && HasNumber(team, "crest", 1, 99)
            && new[] { "captain", "penalty", "free", "left", "right" }.All(task => HasNumber(team, task, 1, idsPerTeam - 1))
            && HasList(team, "shirts", 3, 3, 1, 99)
            && Numbers(team.Get<ScriptTable>("shirts")).All(shirt => Tables.GetTeamShirtByID(shirt) != null)
            && HasNumber(team, "style", 1, int.MaxValue) && Tables.GetTeamTacticByID(team.Get<int>("style")) != null && HasValidMoves(team)
            && (team["titles"] == null || HasList(team, "titles", 0, 9, 1, int.MaxValue)
                && Numbers(team.Get<ScriptTable>("titles")).All(one => Tables.GetClubHonourByID(one) != null));
        HashSet<int> ids = [];
        int keepers = 0;
        for (int i = 1; valid && i <= TeamData.SlotCount; i++)
        {
            if (men.Get<ScriptTable>(i) is not { } man || slots.Get<ScriptTable>(i) is not { } slot) return false;
            valid = HasValidRole(slot) && HasNumber(slot, "x", -1, 1, false) && HasNumber(slot, "y", -1, 1, false) && IsValidPlayer(man)
                && ids.Add(man.Get<int>("id"));
            if (slot.Get<int>("role") == (int)PlayerRole.GK) keepers++;
        }
        return valid && keepers == 1;
    }

    static bool HasValidMoves(ScriptTable side)
    {
        const int maxMoves = 2;
        if (side["moves"] != null && !HasList(side, "moves", 0, maxMoves, 1, short.MaxValue)) return false;
        int[] moves = [.. Numbers(side.Get<ScriptTable>("moves"))];
        return moves.Distinct().Count() == moves.Length
            && moves.All(move =>
                Tables.GetTeamBuffByID(move) is { ChangeTeamTacticRoutineGroupID.Count: 0 } buff && !IsWithoutCoach(buff))
            && (side["coach"] == null || HasNumber(side, "coach", 0, 99));
    }

    /// <summary>An unknown head is harmless: the player gets the default one.</summary>
    static bool IsValidPlayer(ScriptTable man) =>
        HasValidName(man) && HasValidRole(man) && HasNumber(man, "id", 1, idsPerTeam - 1) && HasNumber(man, "no", 1, 99) && HasNumber(man, "h", 150, 215)
            && HasNumber(man, "b", -10, 10)
        && HasNumber(man, "skin", 1, 6) && HasNumber(man, "head", 1, 99) && (man["from"] == null || HasNumber(man, "from", 0, int.MaxValue))
        && HasList(man, "a", 8, 8, 0, maxAbility)
        && (man["done"] == null || HasList(man, "done", 8, 8, 0, int.MaxValue))
        && HasNumber(man, "skill", 0, int.MaxValue)
        && (man.Get<int>("skill") == 0 || Tables.GetPlayerSkillListByID(man.Get<int>("skill")) != null)
        && HasList(man, "tech", 0, maxTechniques, lastCommonTechnique + 1, int.MaxValue)
        && Numbers(man.Get<ScriptTable>("tech")).Distinct().Count() == man.Get<ScriptTable>("tech")!.Count
        && Numbers(man.Get<ScriptTable>("tech")).All(tech => Tables.GetPlayerTechListByID(tech) != null);

    /// <summary>A player has at most three techniques of his own. Those with IDs up to 999 belong to everybody.</summary>
    const int maxTechniques = 3, lastCommonTechnique = 999;

    /// <summary>Cleans up a name that was typed or pasted, so that other games accept it.</summary>
    public static string Plain(string name) => Server.PlainText.Clean(name, maxNameLength);

    static bool HasValidName(ScriptTable one) =>
        one["name"] is string { Length: > 0 and <= maxNameLength } name && Server.PlainText.IsPlain(name);
    static bool HasValidRole(ScriptTable one) =>
        HasNumber(one, "role", 1, int.MaxValue) && Tables.GetPlayerRoleByID(one.Get<int>("role")) != null;

    static bool HasNumber(ScriptTable one, object key, double min, double max, bool isInteger = true) =>
        one[key] is double value && value >= min && value <= max && (!isInteger || value == Math.Floor(value));

    static bool HasList(ScriptTable one, string key, int minCount, int maxCount, double min, double max) =>
        one.Get<ScriptTable>(key) is { } list && list.Count >= minCount && list.Count <= maxCount
            && Enumerable.Range(1, list.Count).All(i => HasNumber(list, i, min, max));
}
