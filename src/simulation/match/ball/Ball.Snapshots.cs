namespace Simulation;

public sealed partial class Ball
{
    sealed class BallSnapshot
    {
        public bool fullPredictionPending;
        public FixVector3 position;
        public FixVector3 velocity;
        public FixQuaternion spin;
        public FixQuaternion orientation;
        public readonly FixVector3[] predictedPoints = new FixVector3[kPathPoints];
        public FixVector3 tailVelocity;
        public FixQuaternion tailSpin;
        public bool touchesNet;
        public bool highBall;
        public readonly List<FixVector3> groundPoints = new(4);
        public readonly FixVector3[] positionHistory = new FixVector3[kHistory + 1];
        public int historyCount;
        public readonly FixVector3[] sums = new FixVector3[5];
        public readonly FixVector3[] averages = new FixVector3[5];
        public PlayerActionType lastTouchKind;
        public ulong collisionNeg;
        public short touchLevel;
        public ulong touchLevelEndTime;
        public MatchPlayer? touchLevelPlayer;
        public int touchLevelTeamId;
        public MatchPlayer? throughKeepPlayer;
        public ulong throughKeepTime;
        public SFix modelPower;
        public short modelEffectType;
        public MatchPlayer? modelSourcePlayer;
        public ulong modelPowerEndTime;
        public readonly List<CarriedSkill> carriedSkills = new(4);
    }

    [Scratch] readonly SnapshotRing<BallSnapshot> snapshots = new();

    public void TakeSnapshot()
    {
        BallSnapshot s = snapshots.Push();
        s.fullPredictionPending = fullPredictionPending;
        s.position = position;
        s.velocity = velocity;
        s.spin = spin;
        s.orientation = orientation;
        predictedPoints.CopyTo(s.predictedPoints, 0);
        s.tailVelocity = tailVelocity;
        s.tailSpin = tailSpin;
        s.touchesNet = touchesNet;
        s.highBall = highBall;
        Copy(groundPoints, s.groundPoints);
        positionHistory.CopyTo(s.positionHistory, 0);
        s.historyCount = historyCount;
        sums.CopyTo(s.sums, 0);
        averages.CopyTo(s.averages, 0);
        s.lastTouchKind = lastTouchKind;
        s.collisionNeg = CollisionNeg;
        s.touchLevel = TouchLevel;
        s.touchLevelEndTime = TouchLevelEndtime;
        s.touchLevelPlayer = SetTouchLevelPlayer;
        s.touchLevelTeamId = SetTouchLevelTeamId;
        s.throughKeepPlayer = ThroughKeepPlayer;
        s.throughKeepTime = ThroughKeepTime;
        s.modelPower = ModelPower;
        s.modelEffectType = ModelEffectType;
        s.modelSourcePlayer = ModelSourcePlayer;
        s.modelPowerEndTime = ModelPowerEndTime;
        Copy(carriedSkills, s.carriedSkills);
    }

    public void RestoreSnapshot(bool oldest)
    {
        BallSnapshot s = snapshots.Peek(oldest);
        fullPredictionPending = s.fullPredictionPending;
        position = s.position;
        velocity = s.velocity;
        spin = s.spin;
        orientation = s.orientation;
        s.predictedPoints.CopyTo(predictedPoints, 0);
        tailVelocity = s.tailVelocity;
        tailSpin = s.tailSpin;
        touchesNet = s.touchesNet;
        highBall = s.highBall;
        Copy(s.groundPoints, groundPoints);
        s.positionHistory.CopyTo(positionHistory, 0);
        historyCount = s.historyCount;
        s.sums.CopyTo(sums, 0);
        s.averages.CopyTo(averages, 0);
        lastTouchKind = s.lastTouchKind;
        CollisionNeg = s.collisionNeg;
        TouchLevel = s.touchLevel;
        TouchLevelEndtime = s.touchLevelEndTime;
        SetTouchLevelPlayer = s.touchLevelPlayer;
        SetTouchLevelTeamId = s.touchLevelTeamId;
        ThroughKeepPlayer = s.throughKeepPlayer;
        ThroughKeepTime = s.throughKeepTime;
        ModelPower = s.modelPower;
        ModelEffectType = s.modelEffectType;
        ModelSourcePlayer = s.modelSourcePlayer;
        ModelPowerEndTime = s.modelPowerEndTime;
        Copy(s.carriedSkills, carriedSkills);
    }

    public void DiscardSnapshot(bool oldest) => snapshots.Drop(oldest);

    public void ClearSnapshots() => snapshots.Clear();

    static void Copy<T>(List<T> from, List<T> to)
    {
        to.Clear();
        to.AddRange(from);
    }
}
