namespace Simulation;

// Moves the ball and maintains its predicted path. As long as nothing disturbs the ball, each step shifts the path by one point
// and computes only a new last point.
public sealed partial class Ball
{
    /// <summary>Height from which a ball counts as high until it lands.</summary>
    const long kHighBall = 30000;

    // Working state of the simulation; it has no meaning between calls.
    [Scratch] FixVector3 workPosition;
    [Scratch] FixVector3 workVelocity;
    [Scratch] FixQuaternion workSpin;
    [Scratch] FixQuaternion workOrientation;
    [Scratch] bool goalBound;

    /// <summary>Bounding rectangles on the ground for the six parts of the path, half a second each. They include
    /// `kStepsMeasured` more points, so that they stay valid for as many steps unless something disturbs the ball.</summary>
    const int kPathParts = 6, kPartPoints = kPathPoints / kPathParts, kStepsMeasured = 10;
    [Scratch] readonly (long Left, long Right, long Low, long High)[] pathParts = new (long, long, long, long)[kPathParts];
    [Scratch] int measuredStepsLeft;

    /// <summary>Time in ms up to which the path is certainly out of the player's reach, so that callers need not test every
    /// point. For most players that is the whole path.</summary>
    public int GetOutOfReachMs(in Runner runner)
    {
        if (measuredStepsLeft <= 0) MeasurePath();
        for (int part = 0; part < kPathParts; part++)
        {
            var ground = pathParts[part];
            long x = Math.Max(0, Math.Max(ground.Left - runner.start.x, runner.start.x - ground.Right));
            long y = Math.Max(0, Math.Max(ground.Low - runner.start.y, runner.start.y - ground.High));
            long farthest = runner.FarthestIn((part + 1) * kPartPoints * kStepMs);
            if (x * x + y * y <= farthest * farthest) return part * kPartPoints * kStepMs;
        }
        return kPathPoints * kStepMs;
    }

    void MeasurePath()
    {
        for (int part = 0; part < kPathParts; part++)
        {
            pathParts[part] = (long.MaxValue, long.MinValue, long.MaxValue, long.MinValue);
            int start = part * kPartPoints, end = Math.Min(start + kPartPoints + kStepsMeasured, kPathPoints);
            for (int k = start; k < end; k++) Widen(ref pathParts[part], predictedPoints[k]);
        }
        measuredStepsLeft = kStepsMeasured;
    }

    static void Widen(ref (long Left, long Right, long Low, long High) ground, in FixVector3 point)
    {
        ground.Left = Math.Min(ground.Left, point.x);
        ground.Right = Math.Max(ground.Right, point.x);
        ground.Low = Math.Min(ground.Low, point.y);
        ground.High = Math.Max(ground.High, point.y);
    }

    /// <summary>Extends the rectangles after the path has shifted: only its first two points and the last one are new.</summary>
    void KeepPathMeasured()
    {
        measuredStepsLeft--;
        Widen(ref pathParts[0], predictedPoints[0]);
        Widen(ref pathParts[0], predictedPoints[1]);
        Widen(ref pathParts[^1], predictedPoints[^1]);
    }

    public override void RestoreSnapshot(bool oldest)
    {
        base.RestoreSnapshot(oldest);
        measuredStepsLeft = 0;
    }

    /// <summary>Called once per step of the match.</summary>
    public void Process()
    {
        goalBound = false;
        CalculatePrediction(fullPredictionPending);
        if (goalBound) match.OnGoalBound();
        fullPredictionPending = false;

        positionHistory[historyCount++ % positionHistory.Length] = position;
        UpdateAverages();

        ulong now = match.GetMatchTimeMs();
        if (TouchLevel > 0 && TouchLevelEndtime < now) SetBallTouchState(0, null, 0);
        if (ThroughKeepTime != 0 && ThroughKeepTime < now)
        {
            ThroughKeepPlayer = null;
            ThroughKeepTime = 0;
        }
        if (ModelPower > SFix.kZero && ModelPowerEndTime < now) ResetModelPower();
    }

    /// <summary>Moves the ball by one step. `full`: something has disturbed it, so the whole path has to be computed
    /// again.</summary>
    void CalculatePrediction(bool full)
    {
        workPosition = position;
        workOrientation = orientation;
        workVelocity = velocity;
        workSpin = spin;
        if (predictedPoints[0] == workPosition) full = true;
        predictedPoints[0] = workPosition;
        int watchedGoal = GetGoalInRange();

        if (workPosition.z < 0 && highBall && groundPoints.Count > 0) groundPoints.RemoveAt(0);
        if (full) groundPoints.Clear();

        if (SimulateStep(true)) full = true;
        predictedPoints[1] = workPosition;
        velocity = workVelocity;
        spin = workSpin;
        position = workPosition;
        orientation = workOrientation;
        DetectLanding();

        if (full) PredictWholePath();
        else MovePathUp(watchedGoal);
        tailVelocity = workVelocity;
        tailSpin = workSpin;
    }

    /// <summary>The goal that the team in possession attacks, as the sign of x, once the ball is level with its penalty area;
    /// otherwise 0.</summary>
    int GetGoalInRange()
    {
        int attack = match.GetAttackedSide();
        return attack != 0 && defines.pitchHalfWL - defines.boxWidthL < workPosition.x * attack ? attack : 0;
    }

    void PredictWholePath()
    {
        measuredStepsLeft = 0;
        FixVector3 earlier = default, before = workVelocity;
        for (int k = 2; k < kPathPoints; k++)
        {
            SimulateStep(false);
            predictedPoints[k] = workPosition;
            DetectLanding();
            if (k > 2 && workVelocity == earlier && workPosition == predictedPoints[k - 2] && FallsStraight)
            {
                RestFrom(k, before);
                break;
            }
            (earlier, before) = (before, workVelocity);
        }
    }

    /// <summary>Shifts the path by one point; only the last one is new.</summary>
    void MovePathUp(int watchedGoal)
    {
        Array.Copy(predictedPoints, 3, predictedPoints, 2, kPathPoints - 3);
        if (watchedGoal != 0 && PathEndsInGoal(watchedGoal)) goalBound = true;
        workPosition = predictedPoints[kPathPoints - 2];
        workVelocity = tailVelocity;
        workSpin = tailSpin;
        SimulateStep(false);
        predictedPoints[kPathPoints - 1] = workPosition;
        DetectLanding();
        KeepPathMeasured();
    }

    /// <summary>Fills the rest of the path of a ball that has come to rest: rounding makes it alternate between two points
    /// forever. `before`: its velocity at the other point.</summary>
    void RestFrom(int point, FixVector3 before)
    {
        for (int k = point + 1; k < kPathPoints; k++) predictedPoints[k] = predictedPoints[k - 2];
        workPosition = predictedPoints[kPathPoints - 1];
        if ((kPathPoints - 1 - point) % 2 == 1) workVelocity = before;
    }

    bool PathEndsInGoal(int side)
    {
        long line = defines.pitchHalfWL + GameDefines.kGoalLineOffset;
        for (int k = 2; k < kPathPoints - 1; k++)
            if (Math.Abs(predictedPoints[k].x) > line && Math.Abs(predictedPoints[k - 1].x) < line)
                return match.CrossesGoalMouth(predictedPoints[k - 1], predictedPoints[k], side);
        return false;
    }

    void DetectLanding()
    {
        if (workPosition.z > kHighBall) highBall = true;
        else if (highBall && workPosition.z < GameDefines.kBallRadiusL)
        {
            highBall = false;
            groundPoints.Add(workPosition.FlattenZ());
        }
    }

    void UpdateAverages()
    {
        for (int i = 0; i < kWindows.Length; i++)
        {
            int window = kWindows[i];
            if (historyCount > window) sums[i] -= positionHistory[(historyCount - window - 1) % positionHistory.Length];
            sums[i] += position;
            averages[i] = sums[i] / Math.Min(historyCount, window);
        }
    }
}
