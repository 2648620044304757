namespace Simulation;

/// <summary>A player's form on the day.</summary>
public enum PlayerCondition
{
    None,
    VeryGood,
    Good,
    Normal,
    Bad,
    VeryBad,
}
