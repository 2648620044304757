namespace Simulation;

/// <summary>What a computer's and a person's controller share: how the race for the ball stands, where the player wants to run,
/// and the orders for his body that follow from both.</summary>
public partial class PlayerController : PlayerControllerBase
{
    /// <summary>Ahead of every opponent by this much, nobody needs to hurry.</summary>
    static readonly SFix reachAdvantageMargin = new(11, 10);

    /// <summary>Where the player wants to run and how fast, in m/s.</summary>
    protected FixVector3 moveDirection;
    protected SFix moveSpeed;

    // Those of his player: a controller never leaves its side.
    [Scratch] protected MatchTeam ownTeam = null!;
    [Scratch] protected MatchTeam opponentTeam = null!;

    /// <summary>What the player perceives in this step.</summary>
    [Scratch] protected MatchThreadedEvaluator evaluator = null!;

    // The race for the ball
    MatchPlayer? opponentFirstToBall;
    /// <summary>Own time to the ball, in ms.</summary>
    protected SFix reachTime;
    protected bool canPlayBall;
    protected bool canPlayBallUncontested;
    protected bool opponentCanPlayBall;
    protected bool winsBall;
    protected bool ownSideInControl;
    /// <summary>Above 1 he is there before every opponent.</summary>
    protected SFix reachAdvantage;
    protected SFix rawControlRatio;
    SFix controlFactor;
    int opponentMinReachTime;

    /// <summary>When a person took this player over, and for how many ms that shows in his run.</summary>
    protected ulong takeOverTime;
    protected uint takeOverFadeMs;

    /// <summary>How much staler than he is a keeper plays against a hard shot.</summary>
    [Scratch] protected SFix staminaOffset;

    [Scratch] readonly FixSegment pathSegmentA = new();
    [Scratch] readonly FixSegment pathSegmentB = new();

    public PlayerController(MatchSimulation match) : base(match) => ResetActionState();

    public MatchPlayer? GetMatchPlayer() => owner as MatchPlayer;
    public MatchTeam GetOwnTeam() => ownTeam;
    public MatchTeam GetOpponentTeam() => opponentTeam;
    public SFix GetControlFactor() => controlFactor;

    /// <summary>The player of an order; there always is one while a match runs.</summary>
    protected MatchPlayer Me => (MatchPlayer)owner!;
    /// <summary>The restart is his.</summary>
    protected bool IsTaker => ownTeam.GetPositioning().GetSetPieceTaker() == owner;

    public override void SetOwner(MatchPlayerBase player)
    {
        base.SetOwner(player);
        ownTeam = Me.GetTeam();
        opponentTeam = ownTeam.GetOpponent();
    }

    public override void Reset()
    {
        base.Reset();
        ResetActionState();
    }

    void ResetActionState()
    {
        takeOverFadeMs = 0;
        takeOverTime = NoTakeOver;
        moveDirection = FixVector3.NegUnitY;
        moveSpeed = SFix.kZero;
        opponentFirstToBall = null;
        crossIntent = -1;
        canPlayBall = canPlayBallUncontested = opponentCanPlayBall = winsBall = ownSideInControl = false;
        reachTime = SFix.kZero;
        reachAdvantage = SFix.kDotNine;
        rawControlRatio = SFix.kOne;
        controlFactor = SFix.kOne;
        opponentMinReachTime = 100;
    }

    /// <summary>A player sees the world late by his reaction. Who has the ball, or is sent to it, sees it as it is.</summary>
    public override void ProcessInput()
    {
        bool onBall = match.GetPossessionTeamLeadPlayer() == owner && owner!.GetTouchKind() != BallTouchKind.Accidental;
        bool sent = !onBall && ownTeam.GetSameGroupPartner() == owner;
        evaluator = match.Memory.GetEvaluatorAtTime(onBall || sent ? 0 : GetReactionDelay());
    }

    public override void Release()
    {
        base.Release();
        opponentFirstToBall = null;
        evaluator = null!;
        ownTeam = opponentTeam = null!;
    }

    /// <summary>10000 = 1 m/s</summary>
    public virtual void SetMoveIntent(FixVector3 direction, long speed)
    {
        moveDirection = direction;
        moveSpeed = ToSpeed(speed);
    }

    protected static SFix ToSpeed(long speed) => SFix.FromInt(speed) / 10000;

    /// <summary>Stand and look: at the ball, or ahead with it in his hands.</summary>
    public virtual void IssueIdleMovement(PlayerCommandList commands)
    {
        // With the ball in his hands he first turns to where it is to go.
        FixVector3 kick = match.GetHolder() == owner ? GetKickDirection(commands) : default;
        PlayerCommand command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Movement;
        command.hasDesiredDirection = true;
        command.desiredDirection = kick == default ? Me.GetFacing() : kick;
        command.desiredVelocity = GameDefines.kIdleVelocity;
        command.hasDesiredLookAt = true;
        command.desiredLookAt = match.GetHolder() == owner
            ? Me.GetPosition() + (kick == default ? moveDirection : kick) * 10
            : match.GetBall().PredictL(0).FlattenZ();
        command.isFree = false;
    }

    /// <summary>Of the kick that is ordered already.</summary>
    static FixVector3 GetKickDirection(PlayerCommandList commands)
    {
        foreach (var command in commands.commands)
            if (!command.isFree && command.kickMotion.kickPower != SFix.kZero)
                return command.kickMotion.kickDirection.FlattenZ().NormalizedOr(default);
        return default;
    }
}
