namespace Simulation;

/// <summary>How the computer's men shoot. With eleven a side a whole defence stands before the goal.</summary>
readonly record struct ShotHabits
{
    /// <summary>So near the goal he thinks of a shot, in tenths of a millimetre.</summary>
    internal long Range { get; init; }
    /// <summary>How often somebody far out has a go when there is room, each time he could.</summary>
    internal SFix FromFar { get; init; }
    /// <summary>How often he shoots before he looks for a team-mate, each time he could.</summary>
    internal SFix Eager { get; init; }
    /// <summary>The better he shoots, the lower the ball comes to the goal. So much is added, at least and at most, in
    /// metres.</summary>
    internal (SFix Least, SFix Most) Lift { get; init; }
    /// <summary>How much too hard the ball is hit at most in the box, and what is added outside.</summary>
    internal SFix WildInBox { get; init; }
    internal SFix WildOutside { get; init; }
    /// <summary>How often he shoots past the post, from outside the box more.</summary>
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
