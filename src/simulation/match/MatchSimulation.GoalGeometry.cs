namespace Simulation;

public sealed partial class MatchSimulation
{
    [Scratch] GoalGeometry? goalGeometry;

    public GoalGeometry GoalGeometry =>
        goalGeometry ??= new(Options.PitchWidth, Options.PitchHeight, Options.GoalWidth, Options.GoalHeight);
}
