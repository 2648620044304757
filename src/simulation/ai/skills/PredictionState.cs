namespace Simulation;

/// Whether something that is shown has happened for good or only in a forecast that may be undone.
public enum PredictionState
{
    Normal,
    PredictHappen,
    Happened,
}
