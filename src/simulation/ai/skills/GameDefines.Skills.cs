using System.Globalization;

namespace Simulation;

public sealed partial class GameDefines
{
    /// <summary>Fraction of the opponent's defence that is subtracted from an attribute.</summary>
    public SFix PersonalDefenseFactor { get; private set; }
    /// <summary>Limits of the factor by which players' green stats (`PlayerGreenStat`) change a loss of stamina.</summary>
    public SFix DamagePercentMin { get; private set; }
    public SFix DamagePercentMax { get; private set; }
    /// <summary>Value of `PlayerData.AdaptValue` for players who are out of position.</summary>
    public int UnadaptRoleDevalue { get; private set; }
    /// <summary>Minimum speed of a ball that costs stamina, in m/s.</summary>
    public int FatigueDamageMinSpeed { get; private set; }
    /// <summary>Shots that fly for longer than this, in seconds, cost the goalkeeper no stamina.</summary>
    public int ShotFatigueValid { get; private set; }

    void InitSkills(Config.Table tables)
    {
        PersonalDefenseFactor = new SFix(GetConstant(tables, "PersonalDefenseFactor"), 100);
        UnadaptRoleDevalue = GetConstant(tables, "unadaptRole_devalue");
        FatigueDamageMinSpeed = GetFatigueDamageMinSpeed(tables);
        ShotFatigueValid = GetConstant(tables, "ShotFatigueValid");

        const string region = "DamegePercentRegion";
        string text = tables.GetCByVariable(region)?.Value ?? "";
        string[] parts = text.Split('|');
        if (parts.Length != 2 || !int.TryParse(parts[0], NumberStyles.Integer, CultureInfo.InvariantCulture, out int min)
            || !int.TryParse(parts[1], NumberStyles.Integer, CultureInfo.InvariantCulture, out int max))
            throw new FormatException(
                $"Table C: the constant \"{region}\" must be two whole numbers such as 80|120, not \"{text}\".");
        DamagePercentMin = new SFix(min, 100);
        DamagePercentMax = new SFix(max, 100);
    }

    /// <summary>Returns this constant, or a default value for older tables without it.</summary>
    static int GetFatigueDamageMinSpeed(Config.Table tables)
    {
        const string name = "FatigueDamageMinSpeed";
        const int defaultSpeed = 12;
        string? text = tables.GetCByVariable(name)?.Value;
        if (int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int speed)) return speed;
        MatchDebugLog.LogError($"Table C: the constant \"{name}\" must be a whole number, not \"{text}\". Using {defaultSpeed}.");
        return defaultSpeed;
    }
}
