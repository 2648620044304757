namespace Simulation;

/// <summary>Form of the day.</summary>
public enum PlayerCondition
{
    None,
    VeryGood,
    Good,
    Normal,
    Bad,
    VeryBad,
}
