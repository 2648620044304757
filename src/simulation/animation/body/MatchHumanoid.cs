namespace Simulation;

/// <summary>A player's body in a match. Adds everything that involves the ball to `HumanoidBase`.</summary>
public sealed partial class MatchHumanoid : HumanoidBase
{
    [Scratch] readonly MatchPlayer footballer;
    [Scratch] readonly MatchTeam team;

    // Debug information about the selection of clips that touch the ball.
    [Scratch] int rejectedTouchCount;
    public int RejectedTouchCount => rejectedTouchCount;
    /// <summary>Whether the selection has fallen back to a dive that misses the ball.</summary>
    bool touchOnFixedPath;
    public bool IsHopelessDive => touchOnFixedPath && currentAnim.actionType == PlayerActionType.Deflect;
    // The last touch by a clip with a single step: the same foot cannot touch the ball again immediately.
    ulong lastSameFootTouchTime;
    FootSide lastTouchFoot;

    /// <summary>False after a placement until the next step, in which the player sees the match without delay.</summary>
    bool hasPerception;

    public MatchHumanoid(MatchPlayer player, AnimationLibrary library, int teamIndex, int modelVariant)
        : base(player, player.GetMatch(), library, teamIndex, modelVariant)
    {
        footballer = player;
        team = player.GetTeam();
    }

    public MatchPlayer GetPlayer() => footballer;

    /// <summary>Whether the current clip has yet to touch the ball.</summary>
    bool IsContactPending() => HasContactFrame() && match.GetMatchTimeMs() < currentAnim.clockMark;
    public bool HasContactFrame() => currentAnim.HasContactFrame();
    /// <summary>Clip frame that touches the ball; -1: none.</summary>
    public int GetContactFrame() => currentAnim.contactFrame;
    /// <summary>The expected position of the ball at the touch.</summary>
    public FixVector3 GetContactPoint() => currentAnim.fitTarget;

    bool IsStandingMovementClip() =>
        currentAnim.actionType == PlayerActionType.Movement
        && currentAnim.anim.GetStartSpeedRaw() < GameDefines.kIdleDribbleSwitchL
        && currentAnim.anim.GetEndSpeedRaw() < GameDefines.kIdleDribbleSwitchL;

    /// <summary>Less agile players play their clips slightly slower.</summary>
    public override FixVector3 GetEndVelocity(List<FixVector3> points) =>
        base.GetEndVelocity(points) * footballer.GetAgilityFactor();

    protected override void ResetPerception()
    {
        base.ResetPerception();
        hasPerception = false;
    }
}
