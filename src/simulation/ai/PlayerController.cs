namespace Simulation;

/// What a computer's and a person's controller share: how the race for the ball stands and the orders that follow from it.
public partial class PlayerController : PlayerControllerBase, ISnapshots
{
    /// Where he wants to go, one long, and how fast in m/s.
    protected FixVector3 moveDirection = FixVector3.NegUnitY;
    protected SFix moveSpeed;

    /// When somebody else began to drive this player, and for how long his old motion fades.
    protected ulong takeOverTime = unchecked((ulong)-1000L);
    protected uint takeOverFadeMs;

    // How the race for the ball stands in this step
    protected MatchPlayer? opponentFirstToBall;
    protected SFix reachTime;
    protected int opponentMinReachTime = 100;
    protected bool canPlayBall;
    protected bool canPlayBallUncontested;
    protected bool opponentCanPlayBall;
    protected bool winsBall;
    protected bool ownSideInControl;
    protected SFix reachAdvantage = SFix.kDotNine;
    protected SFix rawControlRatio = SFix.kOne;
    protected SFix controlFactor = SFix.kOne;

    /// The world as he sees it in this step.
    [Scratch] protected MatchThreadedEvaluator? evaluator;

    public PlayerController(MatchSimulation match) : base(match) { }

    public MatchPlayer? GetMatchPlayer() => Missing.Value<MatchPlayer?>();
    public MatchTeam GetOwnTeam() => Missing.Value<MatchTeam>();
    public MatchTeam GetOpponentTeam() => Missing.Value<MatchTeam>();
    public SFix GetControlFactor() => Missing.Value<SFix>();
    public SFix GetTakeOverFade() => Missing.Value<SFix>();
    public bool IsBallOutsideOwnBoxAhead() => Missing.Value<bool>();
    public FixVector3 GetGoalSideMarkPoint(MatchPlayer opponent, long extraDistance) => Missing.Value<FixVector3>();
    public void PullTowardMarking(ref FixVector3 target, SFix weight, int opponentIndex) => Missing.Body();

    public virtual void SetMoveIntent(FixVector3 direction, long speed) => Missing.Body();
    public virtual void IssueIdleMovement(PlayerCommandList commands) => Missing.Body();
    public virtual void RefreshReachInfo() => Missing.Body();
    public void UpdateBallSituation() => Missing.Body();
    public virtual void BuildMovementCommand(PlayerCommandList commands, bool autoChase, bool urgent, bool keepOwnMove) => Missing.Body();
    public virtual void PlayBallControl(PlayerCommandList commands, bool faceAttackWhenIdle, bool limitTurn) => Missing.Body();
    public virtual void TryTrap(PlayerCommandList commands, bool faceAttackWhenIdle, bool knockOn) => Missing.Body();
    public virtual void TryInterfere(PlayerCommandList commands, bool forced) => Missing.Body();
    public virtual void TrySlidingTackle(PlayerCommandList commands, bool forced, SpecialMoveCommand specialMoves) => Missing.Body();
    public virtual void TakeSnapshot() => Missing.Body();
    public virtual void RestoreSnapshot(bool oldest) => Missing.Body();
    public virtual void DiscardSnapshot(bool oldest) => Missing.Body();
    public virtual void ClearSnapshots() => Missing.Body();

    protected virtual void IssueDeflect(PlayerCommandList commands, bool hold) => Missing.Body();
}
