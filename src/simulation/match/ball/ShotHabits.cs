namespace Simulation;

/// <summary>How AI players shoot. The values for eleven a side allow for a whole defence in front of the goal.</summary>
readonly record struct ShotHabits
{
    /// <summary>Distance from the goal within which a player thinks of shooting, 10000 = 1 m.</summary>
    internal long Range { get; init; }
    /// <summary>Chance per opportunity that a player with enough space shoots from further away.</summary>
    internal SFix LongShotChance { get; init; }
    /// <summary>Chance per opportunity that he shoots before looking for a teammate.</summary>
    internal SFix EarlyShotChance { get; init; }
    /// <summary>Range of a random height, in metres, that is added to the height of the shot at the goal. The better the player,
    /// the lower he shoots.</summary>
    internal (SFix Min, SFix Max) RandomHeight { get; init; }
    /// <summary>Maximum fraction by which a shot is hit too hard. `ExcessPowerOutside` is added outside the penalty
    /// area.</summary>
    internal SFix ExcessPower { get; init; }
    internal SFix ExcessPowerOutside { get; init; }
    /// <summary>Chance that a shot goes past the post. It is higher outside the penalty area.</summary>
    internal SFix WideShotChance { get; init; }
    internal SFix WideHeaderChance { get; init; }

    static readonly ShotHabits elevenASide = new()
    {
        Range = 150000, LongShotChance = new(20, 1000), ExcessPower = SFix.kHalf, ExcessPowerOutside = SFix.kDotFour,
        WideShotChance = SFix.kDotTwo, WideHeaderChance = SFix.kDotTwo, EarlyShotChance = SFix.kDotOne,
        RandomHeight = (-SFix.kDotSix, new(175, 100)),
    };
    static readonly ShotHabits smallPitch = new()
    {
        Range = 160000, LongShotChance = new(8, 1000),
    };

    internal static ShotHabits Of(MatchSimulation match) => match.Options.IsSmallPitch ? smallPitch : elevenASide;
}
