namespace Simulation;

/// The run that an off-ball target may include.
public enum OffBallRunKind { None, ForwardRun, CrossRun }

/// Plays a footballer for the computer, and for a person who lets him.
public partial class AiPlayerController : PlayerController
{
    public AiPlayerController(MatchSimulation match) : base(match) { }

    /// The person who lets the computer play: his buttons are wishes. Set anew in every step.
    [Scratch] public InputController? InputController { get; set; }

    public void CreateBrains() => Missing.Body();
    public FixVector3 ComputeOffBallTarget(MatchThreadedEvaluator evaluator, FixVector3 target, OffBallRunKind run) =>
        Missing.Value<FixVector3>();
    public long ChooseRunSpeed(long wanted) => Missing.Value<long>();
}
