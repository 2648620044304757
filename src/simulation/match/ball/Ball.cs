namespace Simulation;

/// <summary>The ball. It knows where it is and, in steps of 10 ms, where it will be for the next three seconds unless somebody
/// touches it. What the match calls the ball's position is point 0 of that path; the physical state stands at point 1.</summary>
public sealed partial class Ball : Undoable
{
    public const int kPathPoints = 300;
    public const int kStepMs = 10;
    const int kHistory = (int)GameDefines.kBallHistorySizeMS / kStepMs;

    /// <summary>Speed that a bounce keeps, and what it takes off after that, in m/s.</summary>
    static readonly SFix bounceRestitution = new(62, 100);
    static readonly SFix bounceLoss = new(6, 100);
    /// <summary>Drag by the square of the speed, per metre.</summary>
    static readonly SFix airDragFactor = new(15, 1000);
    static readonly SFix rollingDrag = new(9, 100);
    /// <summary>m/s²</summary>
    static readonly SFix rollingDeceleration = SFix.kDotSix;
    static readonly SFix gravity = new(-981, 100);
    /// <summary>Up to this height above the grass the ground still holds the ball back, in m.</summary>
    static readonly SFix groundBand = new(25, 1000);
    static readonly SFix postRadius = new(7, 100);
    /// <summary>Turns speed along the ground into spin, in m. Larger than the ball, which therefore spins calmly.</summary>
    static readonly SFix rotationRadius = SFix.kHalf;

    /// <summary>How far a dribbler plays the ball ahead of him, by his gait.</summary>
    public static readonly SFix fdpFactor = new(125, 100);
    public static readonly SFix dpFactor = new(130, 100);
    public static readonly SFix idleFactor = new(12, 10);

    [Scratch] readonly IBallMatch match;
    [Scratch] readonly GameDefines defines;

    FixVector3 position;
    FixVector3 velocity;
    /// <summary>The turn the ball makes in one step.</summary>
    FixQuaternion spin = FixQuaternion.identity;
    FixQuaternion orientation = FixQuaternion.identity;

    readonly FixVector3[] predictedPoints = new FixVector3[kPathPoints];
    FixVector3 tailVelocity;
    FixQuaternion tailSpin = FixQuaternion.identity;
    bool fullPredictionPending = true;
    bool netTouched;

    /// <summary>The computed path rose above three metres and has not come down yet.</summary>
    bool highBall;
    /// <summary>Where a high ball will land.</summary>
    public readonly List<FixVector3> groundPoints = new(4);

    /// <summary>Where the ball was, each step in place of the oldest, and what the means of the last 0.5, 1, 2, 3 and 4 s are
    /// made of.</summary>
    readonly FixVector3[] positionHistory = new FixVector3[kHistory + 1];
    int historyCount;
    static readonly int[] kWindows = [50, 100, 200, 300, 400];
    readonly FixVector3[] sums = new FixVector3[5];
    readonly FixVector3[] averages = new FixVector3[5];

    PlayerActionType lastTouchKind;

    public Ball(IBallMatch match)
    {
        this.match = match;
        defines = match.Defines;
        CalculatePrediction(true);
        SetBallTouchState(0, null, 0);
    }

    /// <summary>Up to this match time the ball does not bounce off bodies.</summary>
    public ulong CollisionNeg { get; set; }

    public FixVector3 CurrentPos() => predictedPoints[0];

    /// <summary>Where the ball will be in so many milliseconds.</summary>
    public FixVector3 PredictL(int ms) => predictedPoints[ms < 0 ? 0 : Math.Min(ms, 2990) / kStepMs];

    /// <summary>The same in metres.</summary>
    public SVector3 Predict(int ms) => PredictL(ms).ToSVector3();

    public void GetPredictionArray(FixVector3[] points) => predictedPoints.CopyTo(points, 0);

    public FixVector3 GetMovementL() => velocity;

    /// <summary>In m/s.</summary>
    public SVector3 GetMovement() => velocity.ToSVector3();

    /// <summary>The middle of where the ball was in the last milliseconds; knows 500, 1000, 2000, 3000 and 4000.</summary>
    public FixVector3 GetAveragePosition(uint ms) =>
        averages[ms switch { <= 500 => 0, <= 1000 => 1, <= 2000 => 2, <= 3000 => 3, _ => 4 }];

    public PlayerActionType GetBallTouchType() => lastTouchKind;

    /// <summary>A net pushed the ball in the last step.</summary>
    public bool BallTouchesNet => netTouched;

    /// <summary>Headers and lobs: whoever stands near has time to leap.</summary>
    public bool IsSlow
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

    /// <summary>The ball rests on this spot of the pitch.</summary>
    public void ResetSituation(SVector3 spot)
    {
        fullPredictionPending = true;
        velocity = default;
        tailVelocity = default;
        tailSpin = FixQuaternion.identity;
        spin = FixQuaternion.identity;
        position = FixVector3.FromSVector3(spot + new SVector3(0, 0, GameDefines.kBallRadius));
        Array.Fill(predictedPoints, position);
        measuredStepsLeft = 0;
        ResetHistory(position);
        orientation = FixQuaternion.identity;
        lastTouchKind = PlayerActionType.None;
        highBall = false;
        groundPoints.Clear();
        CollisionNeg = 0;
        SetBallTouchState(0, null, 0);
        ThroughKeepPlayer = null;
        ThroughKeepTime = 0;
        ResetModelPower();
        ClearAddSkill();
        ClearPutBuffers();
    }

    void ResetHistory(FixVector3 point)
    {
        if (historyCount == 0) return;
        positionHistory[0] = point;
        historyCount = 1;
        Array.Fill(sums, point);
        Array.Fill(averages, point);
    }
}
