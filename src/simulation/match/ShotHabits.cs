namespace Simulation;

/// <summary>How the computer's men shoot. With eleven a side a whole defence stands before the goal.</summary>
readonly record struct ShotHabits
{
    /// <summary>So near the goal he thinks of a shot, in tenths of a millimetre.</summary>
    internal long Range { get; init; }
    /// <summary>How often somebody far out has a go when there is room, each time he could.</summary>
    internal SFix FromFar { get; init; }
    /// <summary>How much too hard the ball is hit at most in the box, and what is added outside.</summary>
    internal SFix WildInBox { get; init; }
    internal SFix WildOutside { get; init; }
    /// <summary>How near the post he aims: 1 is as near as a person.</summary>
    internal SFix Care { get; init; }

    static readonly ShotHabits elevens = new()
    {
        Range = 150000, FromFar = new(20, 1000), WildInBox = new(120, 100), WildOutside = SFix.kOne, Care = new(77, 100),
    };
    static readonly ShotHabits small = new()
    {
        Range = 160000, FromFar = new(8, 1000), Care = SFix.kOne,
    };

    internal static ShotHabits Of(MatchSimulation match) => match.Options.IsSmallPitch ? small : elevens;
}
