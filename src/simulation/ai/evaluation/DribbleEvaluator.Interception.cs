namespace Simulation;

/// <summary>A run to the ball. `Speed` in m/s. `LookAt`: the point that the player looks at. `Time`: when he meets the ball, in
/// ms from now.</summary>
public readonly record struct PlannedRun(FixVector3 Direction, SFix Speed, FixVector3 LookAt, uint Time);

/// <summary>The best point found so far where a runner can meet the ball. Not about dribbling, despite the name. Times in ms from
/// now.</summary>
struct DribbleBestOption()
{
    const int none = -10;

    public SFix score = -10000;
    /// <summary>When the runner can be at the meeting point.</summary>
    public int reachTime = none;
    /// <summary>When the ball is at the meeting point.</summary>
    public int ballTime = none;
    public long ballHeight = 10000;

    public readonly bool IsFound => ballTime != none;
}

// Where and when a runner can meet the ball.
public static partial class DribbleEvaluator
{
    const uint kLastPrediction = 2990;
    const long kHighBall = 10000;

    /// <summary>Returns how soon a player gets to `target`. See `Runner.GetReachTimes`.</summary>
    public static ReachTimes EstimateInterceptTime(FixVector3 start, FixVector3 velocity, FixVector3 target, long topSpeed,
        bool longRange, int limit) => new Runner(start, velocity, topSpeed).GetReachTimes(target, longRange, limit);

    /// <summary>Returns the smallest t ≥ 1 with a·t² + b·t + c = 0, or -1 if there is none.</summary>
    internal static int SolveSmallestRoot(long a, long b, long c)
    {
        long discriminant = b * b - 4 * a * c;
        if (discriminant < 0) return -1;
        if (a == 0) return (int)SFixMath.Div(-c, b);
        long root = SFixMath.IntSqrt(discriminant);
        long first = SFixMath.Div((-b - root) / 2, a), second = SFixMath.Div((root - b) / 2, a);
        if (first < 1) return second < 1 ? -1 : (int)second;
        return (int)(second < 1 ? first : Math.Min(first, second));
    }

    /// <summary>Plans a run to the ball that suits the requested direction and speed (in m/s). `urgency`: above 0 the earliest
    /// meeting point wins, from 1 on even if it takes a header.</summary>
    public static PlannedRun PlanBallInterception(MatchThreadedEvaluator evaluator, MatchPlayer player,
        FixVector3 requestedDirection, SFix requestedSpeed, SFix urgency)
    {
        var position = player.GetPosition();
        var desired = SnapDirectionToBallPath(requestedDirection, evaluator, player);
        uint start = Math.Clamp(player.Reach.GetReachTime(), 40, kLastPrediction);
        if (LeavesPitch(player.GetMatch(), evaluator.GetPredictedPosition(start, player))) start = 80;

        var best = SearchInterceptionTime(evaluator, player, start, desired, desired * requestedSpeed, urgency);
        int time = best.IsFound ? best.ballTime : (int)kLastPrediction;
        var meeting = evaluator.GetPredictedPosition((uint)time, player);
        bool isHigh = (best.IsFound ? best.ballHeight : meeting.z) > kHighBall;
        var direction = (meeting.FlattenZ() - position).NormalizedOr(player.GetFacing());
        SFix speed = GetNeededSpeed(player, time, best.IsFound ? best.reachTime : time, isHigh);

        // He watches a high ball. Otherwise he looks up to 45 degrees away from the ball, towards the requested direction.
        var toBall = (evaluator.GetPredictedPosition(20, player).FlattenZ() - position).NormalizedOr(desired);
        var bend = desired;
        if (isHigh) bend = toBall;
        else if (time >= 100 && AnimationLibrary.GetSpeedClassA(speed) != Gait.Idle)
            bend = desired.GetClamped2D(toBall, direction);
        SFix eighthTurn = SFix.kPi / 4;
        var look = toBall.RotateXY(SFix.Clamp(bend.AngleTo(toBall), -eighthTurn, eighthTurn));
        return new(direction, speed, position + look * 10, (uint)time);
    }

    /// <summary>Returns the speed, in m/s, at which the player arrives together with the ball. `arrival`: when he would arrive at
    /// top speed. He runs a little faster than necessary to a high ball, but slows down for it in the end.</summary>
    static SFix GetNeededSpeed(MatchPlayer player, int time, int arrival, bool isHigh)
    {
        const int slowsDownMs = 700, smoothFromMs = 250;
        SFix factor = SFix.kOne;
        if (isHigh)
        {
            if (time < slowsDownMs)
                factor = SFixMath.SineEaseBlend(SFixMath.InverseLerpLong(arrival, 0, slowsDownMs), SFix.kOne);
            factor *= new SFix(12, 10);
        }
        long topSpeed = player.GetTopSpeedL();
        long needed = (long)(SFix.FromInt(topSpeed) * factor * arrival / time);
        SFix speed = SFixMath.ClampLong(needed, 0, topSpeed).ToMetres();
        return time <= smoothFromMs ? speed : speed * new SFix(97, 100) + player.GetMoveStateVelocity() * new SFix(3, 100);
    }

    static bool LeavesPitch(MatchSimulation match, FixVector3 point) =>
        Math.Abs(point.x) > match.Defines.pitchHalfWL - 2000 || Math.Abs(point.y) > match.Defines.pitchHalfHL - 2000;

    /// <summary>Searches the ball's path for the best meeting point, in large steps while the runner is far behind the
    /// ball.</summary>
    static DribbleBestOption SearchInterceptionTime(MatchThreadedEvaluator evaluator, MatchPlayer player, uint start,
        FixVector3 desired, FixVector3 aim, SFix urgency)
    {
        bool earliest = urgency > SFix.kZero;
        long ceiling = urgency >= SFix.kOne ? (long)(player.GetPlayerData().Height * 100 * new SFix(105, 100)) : kHighBall;
        var position = player.GetPosition();
        long topSpeed = player.GetTopSpeedL();
        var runner = new Runner(position, player.GetVelocity(), topSpeed);
        uint reachTime = player.Reach.GetReachTime();
        var ballDirection =
            ((evaluator.GetPredictedPosition(reachTime + 10, player)
                - evaluator.GetPredictedPosition(reachTime, player)).FlattenZ()
            * 100).NormalizedOr(desired);
        var nearestOnPath = ProjectOntoPredictedPath(evaluator, position, player);

        var best = new DribbleBestOption();
        int step = 10;
        for (int time = (int)start; time < GameDefines.kBallPredictionSizeMS; time += step)
        {
            var point = evaluator.GetPredictedPosition((uint)time, player);
            bool isLast = LeavesPitch(player.GetMatch(), point);
            if (!isLast && point.z >= ceiling) continue;
            // His run is measured on the ground, however high the ball is by then.
            var meeting = point.FlattenZ();
            int arrival = runner.GetReachTimes(meeting, true, time).arrival;
            step = 10 * (int)SFixMath.ClampLong((long)(SFix.Round(new SFix(5, 100) * (arrival - time)) - 5), 1, 10);
            if (arrival <= time)
            {
                var direction = (meeting - position).NormalizedOr(default);
                // The ball moves away from him, or he would have to wait for it: later points cannot be better.
                if (FixVector3.Dot(direction, ballDirection) > 0 || SFix.FromInt(reachTime) / time < SFix.kDotSix)
                    isLast |= point.z < kHighBall;
                SFix score = earliest ? SFix.kOne - SFixMath.InverseLerpLong(time, 0, 5000) : ScoreRun(direction, meeting);
                if (score > best.score || isLast && !best.IsFound)
                    best = new() { score = score, ballTime = time, reachTime = arrival, ballHeight = point.z };
            }
            if (!isLast) continue;
            if (!best.IsFound) best = new() { ballTime = time, reachTime = time, ballHeight = point.z };
            break;
        }
        return best;

        // Rates how well the run to a point matches the requested one, and how close the point is to the spot on the ball's path
        // nearest to the runner.
        SFix ScoreRun(FixVector3 direction, FixVector3 point)
        {
            var run = direction.WithLength(GameplayTuning.GetRunSpeed(FixVector3.Distance(point, position), topSpeed));
            long speedFit = 10000 - SFixMath.InverseLerpScaled(FixVector3.Distance(aim, run), 0, topSpeed);
            SFix turn = SFix.Abs(desired.AngleTo(run.NormalizedOr(desired)));
            SFix turnFit = SFix.kOne - SFixMath.InverseLerp(turn, SFix.kZero, SFix.kPiOver2);
            long fit = (long)((SFix.FromInt(4 * speedFit) + turnFit * 60000) / 10);
            long lineFit = 10000 - SFixMath.InverseLerpScaled(FixVector3.Distance(nearestOnPath, point), 0, 160000);
            return SFix.FromInt(fit) / 10000 + SFix.kDotOne * lineFit / 10000;
        }
    }

    /// <summary>Rounds a direction to one of 16 relative to the ball's path.</summary>
    static FixVector3 SnapDirectionToBallPath(FixVector3 direction, MatchThreadedEvaluator evaluator, MatchPlayer player)
    {
        var path = evaluator.GetPredictedPosition(0, player).FlattenZ() - evaluator.GetPredictedPosition(1000, player).FlattenZ();
        SFix heading = path.NormalizedOr(direction).HeadingAngle();
        var local = direction.RotateXY(-heading);
        SFix snapped = SFix.Round(local.HeadingAngle() / SFix.kPiTimes2 * 16) / 16 * SFix.kPiTimes2;
        return FixVector3.UnitX.RotateXY(snapped).NormalizedOr(local).RotateXY(heading);
    }

    /// <summary>Returns the point nearest to `point` on the line along which the ball moves in the next second.</summary>
    static FixVector3 ProjectOntoPredictedPath(MatchThreadedEvaluator evaluator, FixVector3 point, MatchPlayer player)
    {
        var path = player.GetMatch().Scratch.segmentScratch;
        var from = evaluator.GetPredictedPosition(0, player).FlattenZ();
        var to = evaluator.GetPredictedPosition(1000, player).FlattenZ();
        path.SetPoint(0, from);
        path.SetPoint(1, to);
        return from + (to - from) * path.ProjectionParameter(point);
    }

    /// <summary>Plans a simple run to where the ball will be in a third of a second. `speedHint`: how fast the player would like
    /// to run, in m/s.</summary>
    public static PlannedRun EstimateRunToPrediction(MatchThreadedEvaluator evaluator, MatchPlayer player, SFix speedHint)
    {
        var position = player.GetPosition();
        var facing = player.GetFacing();
        var toBall = evaluator.GetPredictedPosition(330, player).FlattenZ() - position;
        long distance = toBall.Magnitude();
        // Close to the ball he keeps his direction.
        SFix turn = distance < 4000 ? SFix.Sqrt(SFixMath.InverseLerpLong(distance, 2000, 4000)) : SFix.kOne;
        var direction = (toBall.NormalizedOr(facing) * turn + facing * (SFix.kOne - turn)).NormalizedOr(facing);

        SFix speedFactor = SFix.kDotSeven
            + SFix.kDotThree * SFixMath.InverseLerp(speedHint, GameDefines.kDribbleVelocity, GameDefines.kSprintVelocity);
        SFix speed =
            ((long)(SFix.FromInt(distance) * GameDefines.kDistanceToVelocityMultiplier * speedFactor)).ToMetres();
        if (speed >= GameDefines.kDribbleVelocity)
        {
            // Moves the speed closer to the usual one of a gait.
            speed = SFix.Clamp(speedHint, speed, speed + 8);
            SFix gait = AnimationLibrary.QuantizeToGaitVelocity(speed);
            if (gait < speed) speed = SFix.kDotNine * speed + SFix.kDotOne * gait;
            gait = AnimationLibrary.QuantizeToGaitVelocity(speed);
            if (gait > speed) speed = SFix.kDotOne * speed + SFix.kDotNine * gait;
        }
        return new(direction, speed, position + direction * 10, player.Reach.GetReachTime());
    }
}
