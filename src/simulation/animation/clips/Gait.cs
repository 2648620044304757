namespace Simulation;

/// <summary>Speed classes of a moving body, from slow to fast.</summary>
public enum Gait { Idle, Dribble, Walk, Sprint }

enum FootSide { Left, Right }
