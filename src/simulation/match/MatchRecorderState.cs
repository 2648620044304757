namespace Simulation;

/// What a lesson's recorder does while a match is played.
public enum MatchRecorderState { None, Playing, Paused, Prepare, Recording, Guide }
