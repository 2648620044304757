namespace Simulation;

/// <summary>A player's position and velocity, as other players perceive them.</summary>
public readonly record struct PlayerImage(MatchPlayer Player, int Side, PlayerRole Role, FixVector3 Position,
    FixVector3 Velocity);
