namespace Simulation;

/// <summary>How AI players shoot. In eleven-a-side matches, a whole defence stands in front of the goal.</summary>
readonly record struct ShotHabits
{
    /// <summary>Distance from the goal within which a player thinks of shooting, 10000 = 1 m.</summary>
    internal long Range { get; init; }
    /// <summary>Chance per opportunity that a player with enough space shoots from further away.</summary>
    internal SFix FromFar { get; init; }
    /// <summary>Chance per opportunity that he shoots before looking for a teammate.</summary>
    internal SFix Eager { get; init; }
    /// <summary>Range of a random height, in metres, that is added to the height of the shot at the goal. The better the player,
    /// the lower he shoots.</summary>
    internal (SFix Least, SFix Most) Lift { get; init; }
    /// <summary>Maximum excess power of a shot from inside the penalty area, and what is added outside.</summary>
    internal SFix WildInBox { get; init; }
    internal SFix WildOutside { get; init; }
    /// <summary>Chance that a shot goes past the post. It is higher outside the penalty area.</summary>
    internal SFix ShootsWide { get; init; }
    internal SFix HeadsWide { get; init; }

    static readonly ShotHabits elevens = new()
    {
        Range = 150000, FromFar = new(20, 1000), WildInBox = SFix.kHalf, WildOutside = SFix.kDotFour,
        ShootsWide = SFix.kDotTwo, HeadsWide = SFix.kDotTwo, Eager = SFix.kDotOne, Lift = (-SFix.kDotSix, new(175, 100)),
    };
    static readonly ShotHabits small = new()
    {
        Range = 160000, FromFar = new(8, 1000),
    };

    internal static ShotHabits Of(MatchSimulation match) => match.Options.IsSmallPitch ? small : elevens;
}
