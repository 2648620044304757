namespace Simulation;

/// <summary>Groups of pitch areas that code asks for. The data adds more.</summary>
public enum PitchAreaGroup { AttackedHalf = 1, OwnHalf = 2, Forbidden = 3, CrossPass = 9 }
