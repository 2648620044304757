namespace Simulation;

/// <summary>Controller for input from a server, a recording or a test. Its directions are already those on the pitch.</summary>
public sealed class RemoteInputController : InputController
{
    /// <summary>`remoteAutoMode`: whether the AI takes over while this team's user is idle. Otherwise the user has control from
    /// the start.</summary>
    internal RemoteInputController(bool remoteAutoMode = true) : base(ControllerKind.Remote, "remote")
    {
        AutoMode = remoteAutoMode;
        RequestManualMode(!remoteAutoMode);
    }

    /// <summary>Sets whether the AI takes over while the user is idle. Must be called with the same value on both
    /// machines.</summary>
    public void SetRemoteAutoMode(bool autoMode) => AutoMode = autoMode;

    public override void SetJoystick(long x, long y) => SetDirection(new FixVector3(x, y, 0));

    /// <summary>Samples the input regardless of the screen and the lessons of this machine, because the other machine does not
    /// know them.</summary>
    public override void Sample(in InputContext context)
    {
        if (match?.IsNetplay == true) PreventTimeWasting(match);
        UpdateAutoMode(default);
        UpdateButtonTimers();
    }

    /// <summary>Presses the pass button for a user who waits too long with a restart or with the ball in the goalkeeper's hands.
    /// Normally the user's own game has already pressed it, but a modified game might not.</summary>
    void PreventTimeWasting(MatchSimulation match)
    {
        const ulong tolerance = 5000, maxHoldMs = 3000, pressMs = 600, repeatMs = 2600;
        if (!match.IsHoldFlagSet() || match.GetPossessionPlayer()?.GetHumanController()?.GetInputController() != this) return;
        ulong now = match.GetMatchTimeMs();
        ulong due = match.IsPlayStopped() ? match.GetReferee().GetRestartState().takeDeadline
            : match.GetHolder() is { } keeper && keeper.IsGoalkeeper()
                ? now - (ulong)keeper.Reach.GetFlagHeldTime() + maxHoldMs : 0;
        if (due == 0 || now < due + tolerance) return;
        for (int i = 0; i < kButtons; i++) buttons[i] = false;
        SetButton(ButtonFunction.e_ButtonFunction_ShortPass, (now - due) % repeatMs <= pressMs);
    }
}
