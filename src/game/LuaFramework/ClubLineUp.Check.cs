using Simulation;

namespace LuaFramework;

// Validation of teams received from other users, whose game may have been modified.
partial class ClubLineUp
{
    /// <summary>Highest value of an ability, in percent. The rules of the club allow none above it.</summary>
    const int best = 95;
    const int longestName = 40;

    /// <summary>Whether a club could really have this team, so that a match can be created from it.</summary>
    public static bool IsSound(ScriptTable side)
    {
        if (side.Get<ScriptTable>("men") is not { Count: TeamData.SlotCount } men
            || side.Get<ScriptTable>("slots") is not { Count: TeamData.SlotCount } slots) return false;
        bool sound = IsName(side) && Has(side, "crest", 1, 99)
            && new[] { "captain", "penalty", "free", "left", "right" }.All(task => Has(side, task, 1, perSide - 1))
            && List(side, "shirts", 3, 3, 1, 99)
            && Numbers(side.Get<ScriptTable>("shirts")).All(shirt => Tables.GetTeamShirtByID(shirt) != null)
            && Has(side, "style", 1, int.MaxValue) && Tables.GetTeamTacticByID(side.Get<int>("style")) != null && KnowsMoves(side)
            && (side["titles"] == null || List(side, "titles", 0, 9, 1, int.MaxValue)
                && Numbers(side.Get<ScriptTable>("titles")).All(one => Tables.GetClubHonourByID(one) != null));
        HashSet<int> known = [];
        int keepers = 0;
        for (int i = 1; sound && i <= TeamData.SlotCount; i++)
        {
            if (men.Get<ScriptTable>(i) is not { } man || slots.Get<ScriptTable>(i) is not { } slot) return false;
            sound = IsRole(slot) && Has(slot, "x", -1, 1, false) && Has(slot, "y", -1, 1, false) && IsMan(man)
                && known.Add(man.Get<int>("id"));
            if (slot.Get<int>("role") == (int)PlayerRole.GK) keepers++;
        }
        return sound && keepers == 1;
    }

    static bool KnowsMoves(ScriptTable side)
    {
        const int most = 2;
        if (side["moves"] != null && !List(side, "moves", 0, most, 1, short.MaxValue)) return false;
        int[] moves = [.. Numbers(side.Get<ScriptTable>("moves"))];
        return moves.Distinct().Count() == moves.Length
            && moves.All(move =>
                Tables.GetTeamBuffByID(move) is { ChangeTeamTacticRoutineGroupID.Count: 0 } buff && !IsAlone(buff))
            && (side["coach"] == null || Has(side, "coach", 0, 99));
    }

    /// <summary>An unknown head is harmless: the player gets the default one.</summary>
    static bool IsMan(ScriptTable man) =>
        IsName(man) && IsRole(man) && Has(man, "id", 1, perSide - 1) && Has(man, "no", 1, 99) && Has(man, "h", 150, 215)
            && Has(man, "b", -10, 10)
        && Has(man, "skin", 1, 6) && Has(man, "head", 1, 99) && (man["from"] == null || Has(man, "from", 0, int.MaxValue))
        && List(man, "a", 8, 8, 0, best)
        && (man["done"] == null || List(man, "done", 8, 8, 0, int.MaxValue))
        && Has(man, "skill", 0, int.MaxValue)
        && (man.Get<int>("skill") == 0 || Tables.GetPlayerSkillListByID(man.Get<int>("skill")) != null)
        && List(man, "tech", 0, mostTechniques, everybodys + 1, int.MaxValue)
        && Numbers(man.Get<ScriptTable>("tech")).Distinct().Count() == man.Get<ScriptTable>("tech")!.Count
        && Numbers(man.Get<ScriptTable>("tech")).All(tech => Tables.GetPlayerTechListByID(tech) != null);

    /// <summary>A player has at most three techniques of his own. Those with IDs up to 999 belong to everybody.</summary>
    const int mostTechniques = 3, everybodys = 999;

    /// <summary>Cleans up a name that was typed or pasted, so that other games accept it.</summary>
    public static string Plain(string name) => Server.PlainText.Of(name, longestName);

    static bool IsName(ScriptTable one) =>
        one["name"] is string { Length: > 0 and <= longestName } name && Server.PlainText.IsPlain(name);
    static bool IsRole(ScriptTable one) =>
        Has(one, "role", 1, int.MaxValue) && Tables.GetPlayerRoleByID(one.Get<int>("role")) != null;

    static bool Has(ScriptTable one, object key, double least, double most, bool whole = true) =>
        one[key] is double value && value >= least && value <= most && (!whole || value == Math.Floor(value));

    static bool List(ScriptTable one, string key, int fewest, int longest, double least, double most) =>
        one.Get<ScriptTable>(key) is { } list && list.Count >= fewest && list.Count <= longest
            && Enumerable.Range(1, list.Count).All(i => Has(list, i, least, most));
}
