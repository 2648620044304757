namespace Simulation;

/// The run that an off-ball target may include.
public enum OffBallRunKind { None, ForwardRun, CrossRun }

/// Plays a footballer for the computer, and for a person who lets him.
public partial class AiPlayerController : PlayerController
{
    public AiPlayerController(MatchSimulation match) : base(match) { }

    public void CreateBrains() => Missing.Body();
    public FixVector3 ComputeOffBallTarget(MatchThreadedEvaluator evaluator, FixVector3 target, OffBallRunKind run) =>
        Missing.Value<FixVector3>();
    public long ChooseRunSpeed(long wanted) => Missing.Value<long>();
}
