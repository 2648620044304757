namespace Simulation;

/// <summary>How a body moves over the pitch.</summary>
public enum Gait { Idle, Dribble, Walk, Sprint }

public enum FootSide { Left, Right }
