namespace Simulation;

/// <summary>Whether a source attracts or repels the player.</summary>
public enum InfluenceKind { Attract, Repel }

/// <summary>Whether a source has the same strength everywhere or fades with distance.</summary>
public enum InfluenceFalloff { Constant, Variable }

/// <summary>A point on the pitch that attracts or repels a player. `radius`, in metres, and `exponent` define how a variable
/// source fades.</summary>
public readonly record struct InfluenceSource(FixVector3 position, InfluenceKind kind, InfluenceFalloff falloff, SFix exponent,
    SFix weight, SFix radius)
{
    public static InfluenceSource Pull(FixVector3 position, SFix weight) =>
        new(position, InfluenceKind.Attract, InfluenceFalloff.Constant, SFix.kOne, weight, SFix.kZero);

    public static InfluenceSource FadingPull(FixVector3 position, SFix weight, SFix radius, SFix exponent) =>
        new(position, InfluenceKind.Attract, InfluenceFalloff.Variable, exponent, weight, radius);

    public static InfluenceSource FadingPush(FixVector3 position, SFix weight, SFix radius, SFix exponent) =>
        new(position, InfluenceKind.Repel, InfluenceFalloff.Variable, exponent, weight, radius);
}
