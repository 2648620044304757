namespace Simulation;

/// Turns a person's buttons and stick into what his player does.
public sealed partial class HumanPlayerController : PlayerController
{
    readonly InputController inputController;
    int chargeMs;

    public HumanPlayerController(MatchSimulation match, InputController inputController) : base(match) =>
        this.inputController = inputController;

    public InputController GetInputController() => inputController;
    /// How long the button of a kick has been held.
    public int ChargeMs => chargeMs;

    public bool RefreshRecordedStep(int index) => Missing.Value<bool>();
}
