using Simulation;

namespace LuaFramework;

/// <summary>Checks line-ups received from other users, whose game may have been modified.</summary>
public static class LineUpCheck
{
    /// <summary>Highest allowed value of an ability, in percent.</summary>
    const int maxAbility = 95;
    const int maxNameLength = 40;
    const int maxPlayerId = ClubLineUp.IdsPerTeam - 1;

    static Config.Table Tables => GameContent.Instance.Tables;

    /// <summary>Returns whether a club can have this team under the rules of the game.</summary>
    public static bool IsValid(ScriptTable team)
    {
        if (team.Get<ScriptTable>("men") is not { Count: TeamData.SlotCount } men
            || team.Get<ScriptTable>("slots") is not { Count: TeamData.SlotCount } slots) return false;
        bool valid = HasValidName(team) && HasNumber(team, "crest", 1, 99)
            && new[] { "captain", "penalty", "free", "left", "right" }.All(task => HasNumber(team, task, 1, maxPlayerId))
            && HasList(team, "shirts", 3, 3, 1, 99)
            && team.Get<int[]>("shirts")!.All(shirt => Tables.GetTeamShirtByID(shirt) != null)
            && HasNumber(team, "style", 1, int.MaxValue) && Tables.GetTeamTacticByID(team.Get<int>("style")) != null
            && HasValidMoves(team)
            && (team["titles"] == null || HasList(team, "titles", 0, 9, 1, int.MaxValue)
                && team.Get<int[]>("titles")!.All(honour => Tables.GetClubHonourByID(honour) != null));
        HashSet<int> ids = [];
        int keepers = 0;
        for (int i = 1; valid && i <= TeamData.SlotCount; i++)
        {
            if (men.Get<ScriptTable>(i) is not { } player || slots.Get<ScriptTable>(i) is not { } slot) return false;
            valid = HasValidRole(slot) && HasNumber(slot, "x", -1, 1, false) && HasNumber(slot, "y", -1, 1, false)
                && IsValidPlayer(player) && ids.Add(player.Get<int>("id"));
            if (slot.Get<int>("role") == (int)PlayerRole.GK) keepers++;
        }
        return valid && keepers == 1;
    }

    static bool HasValidMoves(ScriptTable team)
    {
        const int maxMoves = 2;
        if (team["moves"] != null && !HasList(team, "moves", 0, maxMoves, 1, short.MaxValue)) return false;
        int[] moves = team.Get<int[]>("moves") ?? [];
        return moves.Distinct().Count() == moves.Length
            && moves.All(move => Tables.GetTeamBuffByID(move) is { ChangeTeamTacticRoutineGroupID.Count: 0 } buff
                && !CoachMoves.IsWithoutCoach(buff))
            && (team["coach"] == null || HasNumber(team, "coach", 0, 99));
    }

    /// <summary>Returns whether a player's values are allowed. Heads are not checked, because unknown ones are
    /// replaced.</summary>
    static bool IsValidPlayer(ScriptTable player) =>
        HasValidName(player) && HasValidRole(player)
        && HasNumber(player, "id", 1, maxPlayerId) && HasNumber(player, "no", 1, 99)
        && HasNumber(player, "h", 150, 215) && HasNumber(player, "b", -10, 10)
        && HasNumber(player, "skin", 1, 6) && HasNumber(player, "head", 1, 99)
        && (player["from"] == null || HasNumber(player, "from", 0, int.MaxValue))
        && HasList(player, "a", 8, 8, 0, maxAbility)
        && (player["done"] == null || HasList(player, "done", 8, 8, 0, int.MaxValue))
        && HasNumber(player, "skill", 0, int.MaxValue)
        && (player.Get<int>("skill") == 0 || Tables.GetPlayerSkillListByID(player.Get<int>("skill")) != null)
        && HasList(player, "tech", 0, maxTechniques, lastCommonTechnique + 1, int.MaxValue)
        && player.Get<int[]>("tech")! is var techs && techs.Distinct().Count() == techs.Length
        && techs.All(tech => Tables.GetPlayerTechListByID(tech) != null);

    /// <summary>`maxTechniques`: how many techniques a player can learn. `lastCommonTechnique`: techniques up to this ID are
    /// known to every player.</summary>
    const int maxTechniques = 3, lastCommonTechnique = 999;

    /// <summary>Removes characters that `IsValid` would reject from a name that the user has typed or pasted.</summary>
    public static string Plain(string name) => Server.PlainText.Clean(name, maxNameLength);

    static bool HasValidName(ScriptTable table) =>
        table["name"] is string { Length: > 0 and <= maxNameLength } name && Server.PlainText.IsPlain(name);
    static bool HasValidRole(ScriptTable table) =>
        HasNumber(table, "role", 1, int.MaxValue) && Tables.GetPlayerRoleByID(table.Get<int>("role")) != null;

    static bool HasNumber(ScriptTable table, object key, double min, double max, bool isInteger = true) =>
        table[key] is double value && value >= min && value <= max && (!isInteger || value == Math.Floor(value));

    static bool HasList(ScriptTable table, string key, int minCount, int maxCount, double min, double max) =>
        table.Get<ScriptTable>(key) is { } list && list.Count >= minCount && list.Count <= maxCount
            && Enumerable.Range(1, list.Count).All(i => HasNumber(list, i, min, max));
}
