using Simulation;

namespace LuaFramework;

/// <summary>A player after a match, with tags for his achievements. The tags are text keys.</summary>
public sealed class PlayDataWithTag : ResettableItem
{
    /// <summary>Users would not read more.</summary>
    const int mostTags = 2;

    /// <summary>Achievements of the player who did something most often, the rarest first.</summary>
    static readonly (string Tag, Func<PlayerData, int> Count)[] deeds =
    [
        ("MostAssists", man => man.Assists), ("MostSaves", man => man.Saves), ("MostSteals", man => man.Steals),
        ("MostDribbles", man => man.DribbleSuccess), ("MostPasses", man => man.PassSuccess),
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

    /// <summary>Adds the tags that `man` has earned. `all`: everybody who played, on both teams.</summary>
    public void Praise(PlayerData man, IReadOnlyCollection<PlayerData> all)
    {
        Reset();
        (playerData, isFree) = (man, false);
        if (man.GoalCount > 2) AddTag("HatTrick");
        else if (man.GoalCount == 2) AddTag("TwoGoals");
        if (man.FormationRole == (int)PlayerRole.GK && man.SaveFails == 0) AddTag("NoGoalAgainst");
        foreach (var (name, count) in deeds)
            if (count(man) > 1 && all.All(other => other == man || count(other) < count(man))) AddTag(name);
        while (tag.Count > mostTags) RemoveTag(tag.Keys.Last());
    }
}
