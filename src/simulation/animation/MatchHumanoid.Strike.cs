namespace Simulation;

public partial class MatchHumanoid
{
    /// Plays the ball at the planned touch.
    void StrikeBall() => Missing.Body();
}
