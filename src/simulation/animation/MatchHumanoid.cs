namespace Simulation;

/// The body of a footballer in a match: what `HumanoidBase` does, and all that has to do with the ball.
public partial class MatchHumanoid : HumanoidBase
{
    protected readonly MatchTeam team = null!;

    protected int rejectedTouchCount;
    protected bool touchOnFixedPath;
    protected FixVector3 leftAnklePosition, leftAnkleVelocity, rightAnklePosition, rightAnkleVelocity;
    protected bool ankleSampleValid;
    protected ulong lastSameFootTouchTime;
    protected FootSide lastTouchFoot;

    public MatchHumanoid(MatchPlayer player, AnimationLibrary library, int teamIndex, int mode)
        : base(player, null!, library, teamIndex, mode) { }

    public MatchPlayer GetPlayer() => Missing.Value<MatchPlayer>();
    public bool IsContactPending() => Missing.Value<bool>();
    public bool HasContactFrame() => currentAnim.HasContactFrame();
    /// -1: none
    public int GetContactFrame() => currentAnim.contactFrame;
    public FixVector3 GetContactPoint() => currentAnim.fitTarget;
    public bool IsStandingMovementClip() => Missing.Value<bool>();
    /// Stands with the ball in his hands.
    public void StartHoldingIdle() => Missing.Body();
}
