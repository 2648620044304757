using Simulation;

namespace Content;

/// <summary>The property list follows from the statistics that players have: each can change by a value or by a share of
/// itself.</summary>
static class PropertyRows
{
    const int Shares = 100, Green = 200;
    const int Absolute = 1, Relative = 2;

    public static void Add(Config.Table table)
    {
        foreach ((int type, int offset) in new[] { (Absolute, 0), (Relative, Shares) })
        {
            for (var stat = PlayerProperty.TechShortPass; stat < PlayerProperty.Num; stat++)
                table.PropertyList.Add(Row(offset + (int)stat, stat.ToString(), (int)stat, type, stat));
            for (var stat = PlayerGreenStat.Pass; stat < PlayerGreenStat.Num; stat++)
                table.PropertyList.Add(Row(Green + offset + (int)stat, stat.ToString(), (int)stat, type, PlayerProperty.None));
        }
        table.PropertyList.Sort((a, b) => a.ID.CompareTo(b.ID));
    }

    static Config.PropertyListDefine Row(int id, string name, int number, int type, PlayerProperty ability) => new()
    {
        ID = id,
        PropertyName = name,
        PropertyNum = number,
        NameText = "Property" + name,
        PropertyType = type,
        StatType = ability is > PlayerProperty.None and < PlayerProperty.PropSize ? 1 : 0,
        StatFactor = 100,
        RoleType = ability is >= PlayerProperty.KeeperKicking and <= PlayerProperty.KeeperCatch ? 1 : 0,
    };
}
