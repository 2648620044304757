namespace Simulation;

/// <summary>The body of a footballer in a match: what `HumanoidBase` does, and all that has to do with the ball.</summary>
public sealed partial class MatchHumanoid : HumanoidBase
{
    [Scratch] readonly MatchPlayer footballer;
    [Scratch] readonly MatchTeam team;

    // What the choice of clips that touch the ball leaves behind, for whoever looks for a fault.
    [Scratch] int rejectedTouchCount;
    public int RejectedTouchCount => rejectedTouchCount;
    /// <summary>It fell back on a dive past the ball.</summary>
    bool touchOnFixedPath;
    public bool DivesInVain => touchOnFixedPath && currentAnim.actionType == PlayerActionType.Deflect;
    // The last touch in a single step: the same foot cannot follow at once.
    ulong lastSameFootTouchTime;
    FootSide lastTouchFoot;

    /// <summary>False from a placement until the next step: then the player sees the match without delay.</summary>
    bool hasPerception;

    public MatchHumanoid(MatchPlayer player, AnimationLibrary library, int teamIndex, int mode)
        : base(player, player.GetMatch(), library, teamIndex, mode)
    {
        footballer = player;
        team = player.GetTeam();
    }

    public MatchPlayer GetPlayer() => footballer;

    /// <summary>The running clip has yet to touch the ball.</summary>
    bool IsContactPending() => HasContactFrame() && match.GetMatchTimeMs() < currentAnim.clockMark;
    public bool HasContactFrame() => currentAnim.HasContactFrame();
    /// <summary>-1: the running clip touches no ball.</summary>
    public int GetContactFrame() => currentAnim.contactFrame;
    /// <summary>Where the running clip is to meet the ball.</summary>
    public FixVector3 GetContactPoint() => currentAnim.fitTarget;

    bool IsStandingMovementClip() =>
        currentAnim.actionType == PlayerActionType.Movement
        && currentAnim.anim.GetStartSpeedRaw() < GameDefines.kIdleDribbleSwitchL
        && currentAnim.anim.GetEndSpeedRaw() < GameDefines.kIdleDribbleSwitchL;

    /// <summary>Agile players play their clips at full pace, others a little slower.</summary>
    public override FixVector3 GetEndVelocity(List<FixVector3> points) =>
        base.GetEndVelocity(points) * footballer.GetAgilityFactor();

    protected override void ForgetPerception()
    {
        base.ForgetPerception();
        hasPerception = false;
    }
}
