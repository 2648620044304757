namespace Simulation;

/// <summary>A player as somebody sees him: where he is, or where he will be as far as it can be told.</summary>
public readonly record struct PlayerImage(MatchPlayer Player, int Side, PlayerRole Role, FixVector3 Position,
    FixVector3 Velocity);
