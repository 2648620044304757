namespace Simulation;

// Moves the ball and maintains its predicted path. As long as nothing disturbs the ball, each step shifts the path by one point
// and computes only a new last point.
public sealed partial class Ball
{
    /// <summary>Height from which a ball counts as high until it lands, 10000 = 1 m.</summary>
    const long kHighBall = 30000;

    // Working state of the simulation; it has no meaning between calls.
    [Scratch] FixVector3 workPosition;
    [Scratch] FixVector3 workVelocity;
    [Scratch] FixQuaternion workSpin;
    [Scratch] FixQuaternion workOrientation;
    [Scratch] bool isGoalBound;

    /// <summary>Bounding rectangles on the ground for the six sections of the path, half a second each. They include the next
    /// `kBoundsValidSteps` points, so that they stay valid for that number of steps unless something disturbs the ball.</summary>
    const int kPathSections = 6, kSectionPoints = kPathPoints / kPathSections, kBoundsValidSteps = 10;
    [Scratch] readonly (long Left, long Right, long Low, long High)[] pathBounds = new (long, long, long, long)[kPathSections];
    [Scratch] int boundsStepsLeft;

    /// <summary>Returns the time in ms up to which the path is certainly out of a player's reach, so that callers can skip these
    /// points. For most players this is the whole path.</summary>
    internal int GetOutOfReachMs(in Runner runner)
    {
        if (boundsStepsLeft <= 0) ComputePathBounds();
        for (int section = 0; section < kPathSections; section++)
        {
            var bounds = pathBounds[section];
            long x = Math.Max(0, Math.Max(bounds.Left - runner.start.x, runner.start.x - bounds.Right));
            long y = Math.Max(0, Math.Max(bounds.Low - runner.start.y, runner.start.y - bounds.High));
            long farthest = runner.GetMaxReach((section + 1) * kSectionPoints * kStepMs);
            if (x * x + y * y <= farthest * farthest) return section * kSectionPoints * kStepMs;
        }
        return kPathPoints * kStepMs;
    }

    void ComputePathBounds()
    {
        for (int section = 0; section < kPathSections; section++)
        {
            pathBounds[section] = (long.MaxValue, long.MinValue, long.MaxValue, long.MinValue);
            int start = section * kSectionPoints, end = Math.Min(start + kSectionPoints + kBoundsValidSteps, kPathPoints);
            for (int k = start; k < end; k++) Extend(ref pathBounds[section], predictedPoints[k]);
        }
        boundsStepsLeft = kBoundsValidSteps;
    }

    static void Extend(ref (long Left, long Right, long Low, long High) bounds, in FixVector3 point)
    {
        bounds.Left = Math.Min(bounds.Left, point.x);
        bounds.Right = Math.Max(bounds.Right, point.x);
        bounds.Low = Math.Min(bounds.Low, point.y);
        bounds.High = Math.Max(bounds.High, point.y);
    }

    /// <summary>Adds the new points to the rectangles after the path has shifted: the first two, which are now simulated instead
    /// of predicted, and the last one.</summary>
    void ExtendPathBounds()
    {
        boundsStepsLeft--;
        Extend(ref pathBounds[0], predictedPoints[0]);
        Extend(ref pathBounds[0], predictedPoints[1]);
        Extend(ref pathBounds[^1], predictedPoints[^1]);
    }

    public override void RestoreSnapshot(bool oldest)
    {
        base.RestoreSnapshot(oldest);
        boundsStepsLeft = 0;
    }

    /// <summary>Moves the ball by one step of the match, and predicts its path.</summary>
    public void Process()
    {
        isGoalBound = false;
        CalculatePrediction(fullPredictionPending);
        if (isGoalBound) match.OnGoalBound();
        fullPredictionPending = false;

        positionHistory[historyCount++ % positionHistory.Length] = position;
        UpdateAverages();
        touchRights.Expire();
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

        if (workPosition.z < 0 && isHighBall && groundPoints.Count > 0) groundPoints.RemoveAt(0);
        if (full) groundPoints.Clear();

        if (SimulateStep(true)) full = true;
        predictedPoints[1] = workPosition;
        velocity = workVelocity;
        spin = workSpin;
        position = workPosition;
        orientation = workOrientation;
        DetectLanding();

        if (full) PredictWholePath();
        else ShiftPath(watchedGoal);
        tailVelocity = workVelocity;
        tailSpin = workSpin;
    }

    /// <summary>Returns the goal that the team in possession attacks, as the sign of x, once the ball is level with its penalty
    /// area; otherwise 0.</summary>
    int GetGoalInRange()
    {
        int attack = match.GetAttackDirection();
        return attack != 0 && defines.pitchHalfWL - defines.boxWidthL < workPosition.x * attack ? attack : 0;
    }

    void PredictWholePath()
    {
        boundsStepsLeft = 0;
        FixVector3 earlier = default, before = workVelocity;
        for (int k = 2; k < kPathPoints; k++)
        {
            SimulateStep(false);
            predictedPoints[k] = workPosition;
            DetectLanding();
            if (k > 2 && workVelocity == earlier && workPosition == predictedPoints[k - 2] && IsInFreeFall)
            {
                FillRestingPath(k, before);
                break;
            }
            (earlier, before) = (before, workVelocity);
        }
    }

    /// <summary>Shifts the predicted path by one point and predicts a new last one. `watchedGoal`: goal for which `isGoalBound`
    /// is updated, as the sign of x; 0: none.</summary>
    void ShiftPath(int watchedGoal)
    {
        Array.Copy(predictedPoints, 3, predictedPoints, 2, kPathPoints - 3);
        if (watchedGoal != 0 && PathCrossesGoalMouth(watchedGoal)) isGoalBound = true;
        workPosition = predictedPoints[kPathPoints - 2];
        workVelocity = tailVelocity;
        workSpin = tailSpin;
        SimulateStep(false);
        predictedPoints[kPathPoints - 1] = workPosition;
        DetectLanding();
        ExtendPathBounds();
    }

    /// <summary>Fills the rest of the path of a ball that has come to rest: rounding makes it alternate between two points
    /// forever. `before`: its velocity at the other point.</summary>
    void FillRestingPath(int point, FixVector3 before)
    {
        for (int k = point + 1; k < kPathPoints; k++) predictedPoints[k] = predictedPoints[k - 2];
        workPosition = predictedPoints[kPathPoints - 1];
        if ((kPathPoints - 1 - point) % 2 == 1) workVelocity = before;
    }

    bool PathCrossesGoalMouth(int side)
    {
        long line = defines.pitchHalfWL + GameDefines.kGoalLineOffset;
        for (int k = 2; k < kPathPoints - 1; k++)
            if (Math.Abs(predictedPoints[k].x) > line && Math.Abs(predictedPoints[k - 1].x) < line)
                return match.CrossesGoalMouth(predictedPoints[k - 1], predictedPoints[k], side);
        return false;
    }

    void DetectLanding()
    {
        if (workPosition.z > kHighBall) isHighBall = true;
        else if (isHighBall && workPosition.z < GameDefines.kBallRadiusL)
        {
            isHighBall = false;
            groundPoints.Add(workPosition.FlattenZ());
        }
    }

    void UpdateAverages()
    {
        for (int i = 0; i < kWindows.Length; i++)
        {
            int window = kWindows[i];
            if (historyCount > window) positionSums[i] -= positionHistory[(historyCount - window - 1) % positionHistory.Length];
            positionSums[i] += position;
            positionAverages[i] = positionSums[i] / Math.Min(historyCount, window);
        }
    }
}
