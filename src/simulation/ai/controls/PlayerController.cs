namespace Simulation;

/// <summary>Base of the controllers for AI players and users' players. Keeps track of the race for the ball and of the direction
/// in which the player wants to run, and creates the movement and ball commands that follow from both.</summary>
public abstract partial class PlayerController : PlayerControllerBase
{
    /// <summary>From this `reachAdvantage` on, the player need not hurry to the ball.</summary>
    static readonly SFix kComfortableAdvantage = new(11, 10);

    /// <summary>Below this `BallContest.RawControlRatio`, the team is about to lose the ball. Players near the ball then react to
    /// the current ratio instead of the smoothed one.</summary>
    static readonly SFix kBallAlmostLost = SFix.kDotFour;

    /// <summary>Desired running direction, and speed in m/s.</summary>
    protected FixVector3 moveDirection;
    protected SFix moveSpeed;

    // The team of `owner` and its opponents. They never change, since a controller always stays with the same team.
    [Scratch] protected MatchTeam ownTeam = null!;
    [Scratch] protected MatchTeam opponentTeam = null!;

    /// <summary>The match as the player perceives it in this step.</summary>
    [Scratch] protected MatchThreadedEvaluator evaluator = null!;

    // The race for the ball
    MatchPlayer? opponentFirstToBall;
    /// <summary>Time that this player needs to reach the ball, in ms.</summary>
    protected SFix reachTime;
    protected bool canPlayBall;
    protected bool canPlayBallUncontested;
    protected bool opponentCanPlayBall;
    protected bool winsBall;
    protected bool ownSideInControl;
    /// <summary>The opponents' time to the ball divided by this player's. Above 1, he gets there first.</summary>
    protected SFix reachAdvantage;
    protected SFix rawControlRatio;
    SFix controlFactor;
    int opponentMinReachTime;

    /// <summary>Match time at which a user took over this player, and how long his running is assisted after that, in
    /// ms.</summary>
    protected ulong takeOverTime;
    protected uint takeOverFadeMs;

    [Scratch] readonly FixSegment pathSegmentA = new();
    [Scratch] readonly FixSegment pathSegmentB = new();

    protected PlayerController(MatchSimulation match) : base(match) => ResetActionState();

    public MatchPlayer? GetMatchPlayer() => owner as MatchPlayer;
    public MatchTeam GetOwnTeam() => ownTeam;
    public MatchTeam GetOpponentTeam() => opponentTeam;
    public SFix GetControlFactor() => controlFactor;

    /// <summary>`owner` as a footballer. Never null while a match runs.</summary>
    protected MatchPlayer Me => (MatchPlayer)owner!;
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

    /// <summary>Chooses the snapshot through which the player perceives the match in this step. It is as old as his reaction
    /// time, but up to date for the player on the ball and for the receiver of a pass.</summary>
    public override void ProcessInput()
    {
        bool onBall = match.GetPossessionTeamLeadPlayer() == owner && owner!.GetTouchKind() != BallTouchKind.Accidental;
        bool isReceiver = !onBall && ownTeam.GetSameGroupPartner() == owner;
        evaluator = match.Perception.GetEvaluatorAtTime(onBall || isReceiver ? 0 : GetReactionDelay());
    }

    public void RefreshReachInfo()
    {
        opponentFirstToBall = opponentTeam.GetFirstToBall();
        reachTime = Me.Reach.GetReachTime();
    }

    public void UpdateBallSituation()
    {
        MatchPlayer me = Me;
        canPlayBall = me.Reach.CanPlayBall;
        canPlayBallUncontested = me.Reach.IsFirstToBall;
        ownSideInControl = match.GetControlSide() == ownTeam.GetIndex();
        opponentCanPlayBall = opponentTeam.CanPlayBall();
        opponentMinReachTime = opponentTeam.GetMinReachTime();
        reachAdvantage = SFix.FromInt(opponentMinReachTime + 200) / (reachTime + SFix.FromInt(200));
        rawControlRatio = ownTeam.GetRawControlRatio();
        controlFactor = ownTeam.GetSmoothedControlRatio();
        if (rawControlRatio < kBallAlmostLost)
        {
            FixVector3 ball = match.GetBall().PredictL(300).FlattenZ();
            SFix smoothedWeight = SFixMath.InverseLerpLong(FixVector3.Distance(ball, me.GetPosition()), 30000, 200000);
            smoothedWeight *= smoothedWeight;
            controlFactor = controlFactor * smoothedWeight + rawControlRatio * (SFix.kOne - smoothedWeight);
        }
        winsBall = canPlayBall && reachAdvantage >= SFix.kOne;
    }

    public override void Release()
    {
        base.Release();
        opponentFirstToBall = null;
        evaluator = null!;
        ownTeam = opponentTeam = null!;
    }

    /// <summary>Sets the desired running direction and speed (10000 = 1 m/s).</summary>
    protected void SetMoveIntent(FixVector3 direction, long speed)
    {
        moveDirection = direction;
        moveSpeed = ToSpeed(speed);
    }

    protected static SFix ToSpeed(long speed) => speed.ToMetres();

    /// <summary>Adds a command to stand still and look at the ball, or ahead if the player holds it in his hands.</summary>
    protected void IssueIdleMovement(PlayerCommandList commands)
    {
        // With the ball in his hands, he first turns in the direction of his kick.
        FixVector3 kick = match.GetHolder() == owner ? GetKickDirection(commands) : default;
        commands.AddMovement(kick == default ? Me.GetFacing() : kick, GameDefines.kIdleVelocity, match.GetHolder() == owner
            ? Me.GetPosition() + (kick == default ? moveDirection : kick) * 10
            : match.GetBall().PredictL(0).FlattenZ());
    }

    /// <summary>Returns the direction of the kick among the commands, or zero if there is none.</summary>
    static FixVector3 GetKickDirection(PlayerCommandList commands)
    {
        foreach (var command in commands.commands)
            if (!command.isFree && command.kickMotion.kickPower != SFix.kZero)
                return command.kickMotion.kickDirection.FlattenZ().NormalizedOr(default);
        return default;
    }
}
