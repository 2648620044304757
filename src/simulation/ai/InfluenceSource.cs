namespace Simulation;

public enum InfluenceKind { Attract, Repel }

/// Whether distance weakens a source.
public enum InfluenceFalloff { Constant, Variable }

/// Something that draws a player or keeps him away. The radius is in metres; only variable sources use it and the exponent.
public readonly record struct InfluenceSource(
    FixVector3 position, InfluenceKind kind, InfluenceFalloff falloff, SFix exponent, SFix weight, SFix radius);
