namespace Simulation;

/// <summary>A side whose input comes over the network, from a recording or from a test: directions arrive as they are on the
/// pitch.</summary>
public sealed class RemoteInputController : InputController
{
    /// <summary>`remoteAutoMode`: the computer takes over when this side's person does nothing, on both machines at the same
    /// step. Who wants no help steers from the start.</summary>
    public RemoteInputController(bool remoteAutoMode = true) : base(ControllerKind.Remote, "remote")
    {
        AutoMode = remoteAutoMode;
        RequestManualMode(!remoteAutoMode);
    }

    /// <summary>Both machines have to be told the same.</summary>
    public void SetRemoteAutoMode(bool helps) => AutoMode = helps;

    public override void SetJoystick(long x, long y) => SetDirection(new FixVector3(x, y, 0));

    /// <summary>Pages and recordings on this machine must not count here: the other machine does not have them.</summary>
    public override void Sample(in InputContext context)
    {
        UpdateAutoMode(default);
        UpdateButtonTimers();
    }
}
