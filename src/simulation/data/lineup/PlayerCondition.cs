namespace Simulation;

/// Form of the day.
public enum PlayerCondition
{
    None,
    VeryGood,
    Good,
    Normal,
    Bad,
    VeryBad,
}
