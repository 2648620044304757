using Simulation;

namespace LuaFramework;

/// <summary>A player after a match, with tags for his achievements. The tags are text keys.</summary>
public sealed class PlayDataWithTag : ResettableItem
{
    /// <summary>Users would not read more.</summary>
    const int maxTags = 2;

    /// <summary>Achievements of the player who did something most often, the rarest first.</summary>
    static readonly (string Tag, Func<PlayerData, int> Count)[] achievements =
    [
        ("MostAssists", player => player.Assists), ("MostSaves", player => player.Saves), ("MostSteals", player => player.Steals),
        ("MostDribbles", player => player.DribbleSuccess), ("MostPasses", player => player.PassSuccess),
    ];

    public PlayerData? playerData;
    public readonly Dictionary<string, bool> tag = [];

    public void AddTag(string name) => tag.TryAdd(name, true);
    public void RemoveTag(string name) => tag.Remove(name);

    public override void Reset()
    {
        playerData = null;
        tag.Clear();
        base.Reset();
    }

    /// <summary>Adds the tags that `player` has earned. `all`: everybody who played, on both teams.</summary>
    public void Praise(PlayerData player, IReadOnlyCollection<PlayerData> all)
    {
        Reset();
        (playerData, isFree) = (player, false);
        if (player.GoalCount > 2) AddTag("HatTrick");
        else if (player.GoalCount == 2) AddTag("TwoGoals");
        if (player.FormationRole == (int)PlayerRole.GK && player.SaveFails == 0) AddTag("NoGoalAgainst");
        foreach (var (name, count) in achievements)
            if (count(player) > 1 && all.All(other => other == player || count(other) < count(player))) AddTag(name);
        while (tag.Count > maxTags) RemoveTag(tag.Keys.Last());
    }
}
