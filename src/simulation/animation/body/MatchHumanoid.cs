namespace Simulation;

/// <summary>A player's body in a match: a `HumanoidBase` that also plays the ball. `ClipSelector` and `ContactPlanner` choose the
/// clips for that, and `BallStriker` carries out the touch.</summary>
public sealed partial class MatchHumanoid : HumanoidBase
{
    [Scratch] readonly MatchPlayer footballer;
    [Scratch] readonly MatchTeam team;
    readonly ClipSelector selector;
    readonly ContactPlanner contacts;
    readonly BallStriker striker;

    /// <summary>The match as the player sees it in this step: with some delay when he defends. Looked up on first use, because
    /// most steps do not need it.</summary>
    MatchThreadedEvaluator Perceived => perceived ??= match.Perception.GetEvaluatorAtTime(GetPerceptionDelay());
    [Scratch] MatchThreadedEvaluator? perceived;

    /// <summary>Whether the last clip that was chosen to play the ball is a dive that misses it.</summary>
    bool touchOnFixedPath;
    // Time and foot of the last touch by a clip with a single footfall, see `IsSameFootRetouch`.
    ulong lastSameFootTouchTime;
    FootSide lastTouchFoot;

    /// <summary>Whether the player sees the match with a delay. False in the first step after a placement.</summary>
    bool isPerceptionDelayed;

    internal MatchHumanoid(MatchPlayer player, AnimationLibrary library, int teamIndex, int modelVariant)
        : base(player, player.GetMatch(), library, teamIndex, modelVariant)
    {
        footballer = player;
        team = player.GetTeam();
        selector = new ClipSelector(this, candidates);
        contacts = new ContactPlanner(this, candidates, paths);
        striker = new BallStriker(this);
    }

    internal MatchPlayer GetPlayer() => footballer;

    /// <summary>Whether the current clip will still touch the ball.</summary>
    bool IsContactPending() => HasContactFrame() && match.GetMatchTimeMs() < currentAnim.clockMark;
    public bool HasContactFrame() => currentAnim.HasContactFrame();
    /// <summary>Returns the clip frame that touches the ball; -1: none.</summary>
    public int GetContactFrame() => currentAnim.contactFrame;
    /// <summary>Returns the expected position of the ball at the touch.</summary>
    public FixVector3 GetContactPoint() => currentAnim.fitTarget;

    // For debugging.
    public int RejectedTouchCount => contacts.RejectedTouchCount;
    public bool IsHopelessDive => touchOnFixedPath && currentAnim.actionType == PlayerActionType.Deflect;

    bool IsStandingMovementClip() =>
        currentAnim.actionType == PlayerActionType.Movement
        && currentAnim.anim.GetStartSpeedRaw() < GameDefines.kIdleDribbleSwitchL
        && currentAnim.anim.GetEndSpeedRaw() < GameDefines.kIdleDribbleSwitchL;

    /// <summary>Whether the clip would touch the ball with the same foot as a touch less than 0.4 s ago.</summary>
    internal bool IsSameFootRetouch(AnimClip clip)
    {
        const ulong sameFootTouchWindowMs = 400;
        return clip.Info.steps == 1 && clip.Foot == lastTouchFoot
            && match.GetMatchTimeMs() - lastSameFootTouchTime <= sameFootTouchWindowMs;
    }

    /// <summary>Returns the height at which the player touches a ball that an average player touches at `height`.</summary>
    internal long ScaleHeight(long height) =>
        (long)(footballer.GetPlayerData().Height * height / GameDefines.kDefaultPlayerHeight);

    /// <summary>Returns the velocity at the end of the clip. Less agile players play their clips slightly slower.</summary>
    internal override FixVector3 GetEndVelocity(List<FixVector3> points) =>
        base.GetEndVelocity(points) * footballer.GetAgilityFactor();

    // The ball as the player sees it

    internal FixVector3 PredictBall(uint ms) => Perceived.GetPredictedPosition(ms, player);
    /// <summary>Predicts the position of the ball from the movement of the dribbler, for tackles.</summary>
    internal FixVector3 PredictDribbledBall(uint ms) => DribbleEvaluator.PredictDribble(footballer, Perceived, ms);

    protected override void ResetPerception() => isPerceptionDelayed = false;
}
