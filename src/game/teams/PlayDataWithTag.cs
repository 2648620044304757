using Simulation;

namespace LuaFramework;

/// <summary>A player after a match, with tags for what he did best. A tag is the key of a text.</summary>
public sealed class PlayDataWithTag : ResettableItem
{
    /// <summary>Maximum number of tags per player.</summary>
    const int maxTags = 2;

    /// <summary>Tags for the player with the most assists, saves and so on in both teams. The most valuable tag comes
    /// first.</summary>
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

    /// <summary>Sets the player and the tags that he has earned. `all`: the players of both teams who took part.</summary>
    public void SetPlayer(PlayerData player, IReadOnlyCollection<PlayerData> all)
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
