namespace Simulation;

/// <summary>What a lesson's recorder does while a match is played.</summary>
public enum MatchRecorderState { None, Playing, Paused, Prepare, Recording, Guide }
