namespace Simulation;

/// <summary>The buttons of the match panel. Some share a position and change with possession.</summary>
public enum ControlButtonSlot
{
    Sprint_Offense, Pass_Offense, Shot_Offense, Through_Offense, Pressure_Defense, Switch_Defense, Sliding_Defense,
    Sprint_Defense,
    EControlBtnSize,
}
