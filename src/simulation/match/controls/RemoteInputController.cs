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
        if (match?.HasExtraLocalController() == true) PlayOn(match);
        UpdateAutoMode(default);
        UpdateButtonTimers();
    }

    /// <summary>His own game presses for him when he waits too long with a restart or with the ball in his keeper's hands. One
    /// that has been changed would not.</summary>
    void PlayOn(MatchSimulation match)
    {
        const ulong patience = 5000, keeperHolds = 3000, press = 600, again = 2600;
        if (!match.IsHoldFlagSet() || match.GetPossessionPlayer()?.GetHumanController()?.GetInputController() != this) return;
        ulong now = match.GetMatchTimeMs();
        ulong due = match.IsPlayStopped() ? match.GetReferee().GetRestartState().takeDeadline
            : match.GetHolder() is { } keeper && keeper.IsGoalkeeper()
                ? now - (ulong)keeper.Reach.GetFlagHeldTime() + keeperHolds : 0;
        if (due == 0 || now < due + patience) return;
        for (int i = 0; i < kButtons; i++) buttons[i] = false;
        SetButton(ButtonFunction.e_ButtonFunction_ShortPass, (now - due) % again <= press);
    }
}
