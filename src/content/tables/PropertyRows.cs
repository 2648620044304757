using Simulation;

namespace Content;

/// <summary>Generates the property list from the players' statistics. Each statistic has two rows: one changes it by an absolute
/// value, one by a percentage.</summary>
static class PropertyRows
{
    const int relativeOffset = 100, greenOffset = 200;
    const int absolute = 1, relative = 2;

    /// <summary>Abilities behind each corner of a player's radar chart, clockwise from the top. For goalkeepers the seventh entry
    /// replaces the sixth. All other abilities form a last group without a corner; hidden statistics belong to none.</summary>
    static readonly PlayerProperty[][] corners =
    [
        [PlayerProperty.TechShortPass, PlayerProperty.TechHighPass, PlayerProperty.TechCrossing, PlayerProperty.TechKick,
            PlayerProperty.TechCurve],
        [PlayerProperty.TechBallControl, PlayerProperty.TechDribble],
        [PlayerProperty.PhyVelocity, PlayerProperty.PhyAcceleration],
        [PlayerProperty.PhyJump, PlayerProperty.Phystrength],
        [PlayerProperty.TechStandingTackle, PlayerProperty.TechSlidingTackle, PlayerProperty.TechMarking,
            PlayerProperty.TechIntercept],
        [PlayerProperty.TechShot, PlayerProperty.TechLongShot],
        [PlayerProperty.KeeperSave, PlayerProperty.KeeperReflexes],
    ];

    public static void Add(Config.Table table)
    {
        foreach ((int type, int idOffset) in new[] { (absolute, 0), (relative, relativeOffset) })
        {
            for (var stat = PlayerProperty.TechShortPass; stat < PlayerProperty.Num; stat++)
                table.PropertyList.Add(Row(idOffset + (int)stat, stat.ToString(), (int)stat, type, stat));
            for (var stat = PlayerGreenStat.Pass; stat < PlayerGreenStat.Num; stat++)
                table.PropertyList.Add(Row(greenOffset + idOffset + (int)stat, stat.ToString(), (int)stat, type,
                    PlayerProperty.None));
        }
        table.PropertyList.Sort((a, b) => a.ID.CompareTo(b.ID));
    }

    static Config.PropertyListDefine Row(int id, string name, int number, int type, PlayerProperty ability)
    {
        int corner = Array.FindIndex(corners, abilities => abilities.Contains(ability));
        return new()
        {
            ID = id,
            PropertyName = name,
            PropertyNum = number,
            NameText = "Property" + name,
            PropertyType = type,
            StatType = ability is <= PlayerProperty.None or >= PlayerProperty.PropSize ? 0
                : corner < 0 ? corners.Length + 1 : corner + 1,
            PropertyValue = corner < 0 ? 0 : 100 / corners[corner].Length,
            StatFactor = 100,
            RoleType = ability is >= PlayerProperty.KeeperKicking and <= PlayerProperty.KeeperCatch ? 1 : 0,
        };
    }
}
