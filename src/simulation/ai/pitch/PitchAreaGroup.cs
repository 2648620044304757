namespace Simulation;

/// <summary>Groups of pitch areas that the code refers to. The tables define more. `Forbidden` is the penalty area.</summary>
public enum PitchAreaGroup { AttackedHalf = 1, OwnHalf = 2, Forbidden = 3, CrossPass = 9 }
