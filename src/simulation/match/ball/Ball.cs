namespace Simulation;

/// <summary>The match ball: its physics, and its path over the next three seconds, predicted in steps of 10 ms as if nobody
/// touched it. The match sees the ball at point 0 of that path; the physics state (`position`, `velocity`, `spin`) is one step
/// ahead, at point 1.</summary>
public sealed partial class Ball : Undoable
{
    public const int kPathPoints = 300;
    public const int kStepMs = 10;
    const int kHistory = (int)GameDefines.kBallHistorySizeMS / kStepMs;

    /// <summary>Vertical speed after a bounce: the speed before it times `bounceRestitution`, minus `bounceLoss` in
    /// m/s.</summary>
    static readonly SFix bounceRestitution = new(62, 100);
    static readonly SFix bounceLoss = new(6, 100);
    /// <summary>Quadratic air drag, per metre.</summary>
    static readonly SFix airDragFactor = new(15, 1000);
    static readonly SFix rollingDrag = new(9, 100);
    /// <summary>In m/s².</summary>
    static readonly SFix rollingDeceleration = SFix.kDotSix;
    static readonly SFix gravity = new(-981, 100);
    /// <summary>Height above the grass, in m, up to which the ground slows the ball.</summary>
    static readonly SFix groundBand = new(25, 1000);
    static readonly SFix postRadius = new(7, 100);
    /// <summary>Radius that converts rolling speed to spin, in m. It is larger than the ball's, so that the ball spins less than
    /// a real one.</summary>
    static readonly SFix rotationRadius = SFix.kHalf;

    /// <summary>Multipliers for how hard a dribbler pushes the ball ahead of him: `fdpFactor` when he sprints or accelerates,
    /// `dpFactor` when he walks or slows down, `idleFactor` when he stands.</summary>
    public static readonly SFix fdpFactor = new(125, 100);
    public static readonly SFix dpFactor = new(130, 100);
    public static readonly SFix idleFactor = new(12, 10);

    [Scratch] readonly IBallMatch match;
    [Scratch] readonly GameDefines defines;

    FixVector3 position;
    FixVector3 velocity;
    /// <summary>Rotation per step of 10 ms.</summary>
    FixQuaternion spin = FixQuaternion.identity;
    FixQuaternion orientation = FixQuaternion.identity;

    readonly FixVector3[] predictedPoints = new FixVector3[kPathPoints];
    FixVector3 tailVelocity;
    FixQuaternion tailSpin = FixQuaternion.identity;
    bool fullPredictionPending = true;
    bool netTouched;

    /// <summary>Whether the ball will rise above three metres, or has risen above them, and has not landed yet.</summary>
    bool isHighBall;
    /// <summary>Predicted landing points of a high ball.</summary>
    internal readonly List<FixVector3> groundPoints = new(4);

    /// <summary>Ring buffer with one position per step, and the running sums and averages over the last 0.5, 1, 2, 3 and 4
    /// s.</summary>
    readonly FixVector3[] positionHistory = new FixVector3[kHistory + 1];
    int historyCount;
    static readonly int[] kWindows = [50, 100, 200, 300, 400];
    readonly FixVector3[] positionSums = new FixVector3[5];
    readonly FixVector3[] positionAverages = new FixVector3[5];

    PlayerActionType lastTouchKind;

    public Ball(IBallMatch match)
    {
        this.match = match;
        defines = match.Defines;
        touchRights = new TouchRights(match);
        CalculatePrediction(true);
    }

    /// <summary>Match time until which the ball passes through bodies.</summary>
    internal ulong CollisionNeg { get; set; }

    public FixVector3 CurrentPos() => predictedPoints[0];

    /// <summary>Predicted position in `ms` milliseconds.</summary>
    public FixVector3 PredictL(int ms) => predictedPoints[ms < 0 ? 0 : Math.Min(ms, 2990) / kStepMs];

    /// <summary>Like `PredictL`, in metres.</summary>
    internal SVector3 Predict(int ms) => PredictL(ms).ToSVector3();

    internal void GetPredictionArray(FixVector3[] points) => predictedPoints.CopyTo(points, 0);

    public FixVector3 GetMovementL() => velocity;

    /// <summary>Current velocity in m/s.</summary>
    internal SVector3 GetMovement() => velocity.ToSVector3();

    /// <summary>Average position over the last 500, 1000, 2000, 3000 or 4000 ms.</summary>
    internal FixVector3 GetAveragePosition(uint ms) =>
        positionAverages[ms switch { <= 500 => 0, <= 1000 => 1, <= 2000 => 2, <= 3000 => 3, _ => 4 }];

    public PlayerActionType GetBallTouchType() => lastTouchKind;

    /// <summary>Whether a net pushed the ball in the last step.</summary>
    public bool BallTouchesNet => netTouched;

    /// <summary>Whether the ball is slower than 16 m/s, like most headers and lobs: players nearby have time to jump for
    /// it.</summary>
    internal bool IsSlow
    {
        get
        {
            const long slow = 160000;
            return GetMovementL().SqrMagnitude() < slow * slow;
        }
    }

    public void SetPosition(FixVector3 position)
    {
        this.position = position;
        velocity = default;
        ResetHistory(position);
    }

    /// <summary>Puts the ball at rest on this spot of the pitch.</summary>
    public void ResetSituation(SVector3 spot)
    {
        fullPredictionPending = true;
        velocity = default;
        tailVelocity = default;
        tailSpin = FixQuaternion.identity;
        spin = FixQuaternion.identity;
        position = FixVector3.FromSVector3(spot + new SVector3(0, 0, GameDefines.kBallRadius));
        Array.Fill(predictedPoints, position);
        boundsStepsLeft = 0;
        ResetHistory(position);
        orientation = FixQuaternion.identity;
        lastTouchKind = PlayerActionType.None;
        isHighBall = false;
        groundPoints.Clear();
        CollisionNeg = 0;
        touchRights.Reset();
        ClearViewState();
    }

    void ResetHistory(FixVector3 point)
    {
        if (historyCount == 0) return;
        positionHistory[0] = point;
        historyCount = 1;
        Array.Fill(positionSums, point);
        Array.Fill(positionAverages, point);
    }
}
