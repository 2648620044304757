namespace Simulation;

/// <summary>State of a lesson's recorder during a match.</summary>
public enum MatchRecorderState { None, Playing, Paused, Prepare, Recording, Guide }
