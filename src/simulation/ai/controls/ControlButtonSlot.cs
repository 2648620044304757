namespace Simulation;

/// <summary>Buttons of the match panel. Some share a position: one appears while attacking, the other while defending.</summary>
public enum ControlButtonSlot
{
    Sprint_Offense, Pass_Offense, Shot_Offense, Through_Offense, Pressure_Defense, Switch_Defense, Sliding_Defense,
    Sprint_Defense,
    EControlBtnSize,
}
