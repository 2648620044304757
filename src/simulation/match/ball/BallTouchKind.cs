namespace Simulation;

public enum BallTouchKind
{
    IntentionalKicked = 0,
    IntentionalNonkicked = 1,
    Accidental = 2,
    None = 3,
    Size = 4,
}
