namespace Simulation;

// Bodies are on their way.
public static partial class BallBodyContact
{
    /// Velocity of the ball after a touch that takes skill; the spins go to `Ball.SetRotation`.
    public static SVector3 ComputeControlledDribbleTouch(MatchSimulation match, MatchPlayer player, SVector3 bodyPosition,
        SFix facing, SFix pushHeading, SVector3 bodyEndVelocity, ClipPlayback playback, int frame, HumanoidMotionState state,
        SVector3 positionOffset, ref SFix spinX, ref SFix spinY) => Missing.Value<SVector3>();

    /// The same without an error. `extraLead` in metres.
    public static SVector3 ComputeDribbleTouch(Ball ball, MatchPlayer player, SVector3 bodyPosition,
        SFix facing, SFix pushHeading, SVector3 bodyEndVelocity, ClipPlayback playback, int frame, HumanoidMotionState state,
        ref SFix spinX, ref SFix spinY, SFix extraLead) => Missing.Value<SVector3>();

    public static void ComputeTouchErrorFactors(MatchSimulation match, MatchPlayer player, SVector3 positionOffset,
        out SFix distanceFactor, out SFix heightFactor, out SFix ballMovementFactor)
    {
        distanceFactor = heightFactor = ballMovementFactor = default;
        Missing.Body();
    }

    /// Where the ball lies best for a body that runs at `speed` and turns by `turn`.
    public static SVector3 GetDribbleBallOffset(SFix speed, SFix turn, SFix ballHeight) => Missing.Value<SVector3>();

    public static SVector3 ComputeKick(MatchSimulation match, MatchPlayer player, ClipPlayback playback,
        HumanoidMotionState state, SVector3 positionOffset, ref SFix spinX, ref SFix spinY, ref SFix spinZ) =>
        Missing.Value<SVector3>();

    public static void ApplyHeaderScatter(ref FixVector3 velocity, MatchPlayer player) => Missing.Body();

    public static SFix GetPassQuality(MatchSimulation match, MatchPlayer? passer, MatchPlayer? receiver) => Missing.Value<SFix>();
}
