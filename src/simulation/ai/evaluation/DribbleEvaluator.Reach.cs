namespace Simulation;

/// <summary>The time a runner needs to a point, in ms: until he can touch a ball there, and until he has arrived.</summary>
public readonly record struct ReachTimes(int contact, int arrival);

/// <summary>A runner's current movement, and values that all estimates for him share. `topSpeed` per second.</summary>
public readonly struct Runner
{
    public readonly FixVector3 start, velocity;
    /// <summary>Head start over `start`: 10 cm for his foot and 10 ms of running. Zero for slow runners.</summary>
    public readonly FixVector3 lead;
    public readonly long topSpeed, speed;

    public Runner(FixVector3 start, FixVector3 velocity, long topSpeed)
    {
        this.start = start;
        this.velocity = velocity;
        this.topSpeed = topSpeed;
        speed = velocity.Magnitude();
        if (!IsSlow) lead = velocity * 10000 / speed / 10 + velocity / 100;
    }

    /// <summary>Upper bound for the distance at which he can touch or reach anything within `ms`, whatever direction he runs in
    /// now.</summary>
    public long GetMaxReach(int ms) =>
        10100 + topSpeed / 5 + speed / 5 + speed * Math.Min(ms, 700) / 1000 + topSpeed * 85 / 100 * (ms + 1) / 1000;

    public bool IsSlow => speed < 18000;
}

// How soon a runner gets to a point. Called thousands of times per step, so it uses integers only and allocates nothing.
public static partial class DribbleEvaluator
{
    /// <summary>Distances within which he has arrived, or can touch the ball.</summary>
    const long kArrivalRadius = 2800, kContactRadius = 8999;
    /// <summary>How long it takes until the old movement has faded and the new run is at full speed.</summary>
    const int kTurnMs = 700;
    const long kFarthestRun = 100000000;

    public static ReachTimes EstimateInterceptTime(FixVector3 start, FixVector3 velocity, FixVector3 target, long topSpeed,
        bool longRange, int limit) => EstimateInterceptTime(new Runner(start, velocity, topSpeed), target, longRange, limit);

    /// <summary>`longRange`: calculates exactly over longer distances. `limit`: the available time in ms, -1 if
    /// unlimited.</summary>
    public static ReachTimes EstimateInterceptTime(in Runner runner, FixVector3 target, bool longRange, int limit)
    {
        var toTarget = target - runner.start;
        long squared = toTarget.SqrMagnitude();
        if (squared >= GetFullRange(longRange) * GetFullRange(longRange))
        {
            int quick = EstimateQuickly(runner, target);
            return new(quick - 200, quick);
        }

        var velocity = runner.velocity;
        long speed = runner.speed;
        var from = runner.start + (runner.IsSlow ? toTarget * 10000 / toTarget.Magnitude() / 10 : runner.lead);
        var fromTarget = from - target;
        long length = fromTarget.Magnitude();
        // Above 0 when he runs away from the point.
        long radialSpeed = length == 0 ? speed : FixVector3.Dot(fromTarget, velocity) * 10000 / length;
        long afterStep = Math.Abs(length + radialSpeed / 100);
        if (afterStep < kArrivalRadius)
        {
            int now = (int)Math.Min(toTarget.Magnitude() * 10 / kArrivalRadius, 10);
            return new(now, now);
        }

        long runSpeed = runner.topSpeed * 85 / 100;
        long a = runSpeed - radialSpeed, b = -1400 * radialSpeed;
        int turnLimit = limit == -1 ? kTurnMs : Math.Min(limit, kTurnMs);
        bool touchesEarly = true;
        int early = 0;
        if (afterStep >= kContactRadius)
        {
            int root = SolveWithin(a, b, (kContactRadius - length) * 1400000, turnLimit);
            touchesEarly = root >= 1 && root < turnLimit;
            if (touchesEarly) early = root;
        }

        int time = SolveWithin(a, b, (kArrivalRadius - length) * 1400000, kTurnMs);
        bool arrivesTurning = time is >= 0 and <= kTurnMs;
        time = arrivesTurning ? time / 10 * 10 : kTurnMs;
        if (limit != -1 && time > limit) return ArriveLate(runner, target, limit, touchesEarly ? early : -1);

        ReachTimes times;
        if (arrivesTurning)
        {
            times = RunWhileTurning(runner, from, target, ref time, limit, touchesEarly ? early : -1);
        }
        else
        {
            long left = (from + velocity * kTurnMs / 2000 - target).Magnitude();
            times = new(touchesEarly ? early : time + RunTime(left - kContactRadius, runSpeed),
                time + RunTime(left - runSpeed * kTurnMs / 2000 - kArrivalRadius, runSpeed));
        }
        return limit != -1 && time > limit ? ArriveLate(runner, target, limit, touchesEarly ? early : -1) : times;
    }

    /// <summary>Simulates the turn from `time` on, in steps of 10 ms: the old movement fades while he speeds up in the new
    /// direction. `early`: when he touches the ball if already known, else -1.</summary>
    static ReachTimes RunWhileTurning(in Runner runner, FixVector3 from, FixVector3 target, ref int time, int limit, int early)
    {
        var velocity = runner.velocity;
        long runSpeed = runner.topSpeed * 85 / 100;
        var drift = velocity * time;
        var at = from + drift / 1000 - drift / kTurnMs * time / 2000;
        long run = runSpeed * time / kTurnMs * time / 2000;
        long arrivalReach = kArrivalRadius + run, contactReach = kContactRadius + run;
        for (; ; time += 10)
        {
            long pace = time * 10000 / kTurnMs;
            if (pace >= 10000)
            {
                long left = (at - target).Magnitude();
                return new(early != -1 ? early : time + RunTime(left - contactReach, runSpeed),
                    time + RunTime(left - arrivalReach, runSpeed));
            }
            at = new(at.x + velocity.x * (10000 - pace) / 1000000, at.y + velocity.y * (10000 - pace) / 1000000, at.z);
            long gained = runSpeed * 10 * pace / 10000000;
            arrivalReach += gained;
            if ((target - at).SqrMagnitude() < arrivalReach * arrivalReach || limit != -1 && time > limit)
                return new(Math.Max(early, 0), time);
            contactReach += gained;
        }
    }

    /// <summary>Quick check whether `EstimateInterceptTime` would say that he cannot be there within `ms` nor, with
    /// `touchCounts`, touch the ball. Needs neither a root nor a division. False in cases of doubt.</summary>
    public static bool IsCertainlyLate(in Runner runner, in FixVector3 target, bool longRange, int ms, bool touchCounts)
    {
        // Divides lengths by 16, so that their fourth powers fit into a long.
        const int shift = 4, margin = 400, slowLead = 1000;
        long x = target.x - runner.start.x, y = target.y - runner.start.y;
        if (x * x + y * y >= GetFullRange(longRange) * GetFullRange(longRange))
        {
            long farX = x - runner.velocity.x / 5, farY = y - runner.velocity.y / 5;
            long run = runner.topSpeed * (ms + (touchCounts ? 202 : 2)) / 1333 + 2;
            return farX * farX + farY * farY > run * run;
        }

        // `EstimateInterceptTime` truncates times to multiples of 10.
        int turning = Math.Min(ms, kTurnMs) + 12;
        long runSpeed = runner.topSpeed * 85 / 100;
        long radius = (touchCounts ? kContactRadius : kArrivalRadius) + margin + (runner.IsSlow ? slowLead : 0);
        long offsetX = runner.lead.x - x, offsetY = runner.lead.y - y;
        if (ms >= kTurnMs)
        {
            long leftX = offsetX + runner.velocity.x * kTurnMs / 2000, leftY = offsetY + runner.velocity.y * kTurnMs / 2000;
            long reach = Math.Max(kArrivalRadius + runSpeed * kTurnMs / 2000, kContactRadius) + margin + slowLead
                + runSpeed * (ms - kTurnMs) / 1000;
            if (leftX * leftX + leftY * leftY <= reach * reach) return false;
        }
        if (!touchCounts)
        {
            // While he turns he drifts on. Everything that he can reach by then lies in a circle around the middle of that drift.
            const int stepsOff = 600;
            long drift = 1000 * turning - turning * turning * 1000 / (2 * kTurnMs);
            long middleX = offsetX + runner.velocity.x * drift / 2000000, middleY = offsetY + runner.velocity.y * drift / 2000000;
            long around = radius + stepsOff + runSpeed * turning * turning / (2000 * kTurnMs) + runner.speed * drift / 2000000;
            if (middleX * middleX + middleY * middleY > around * around) return true;
        }
        offsetX >>= shift;
        offsetY >>= shift;
        long squared = offsetX * offsetX + offsetY * offsetY;
        long near = radius >> shift;
        if (squared <= near * near) return false;
        long along = offsetX * (runner.velocity.x >> shift) + offsetY * (runner.velocity.y >> shift);
        long closing = along * (1400 * turning + turning * turning) / 1400000;
        long reached = near + (runSpeed * turning * turning / 1400000 >> shift);
        long left = squared + closing;
        return left > 0 && left * left > reached * reached * squared;
    }

    /// <summary>The result for a runner who does not arrive within `limit`. `contact`: when he touches the ball on the way, else
    /// -1.</summary>
    static ReachTimes ArriveLate(in Runner runner, FixVector3 target, int limit, int contact)
    {
        int late = Math.Max(EstimateQuickly(runner, target), 2 * limit + 220);
        return new(contact == -1 ? late : contact, late);
    }

    /// <summary>Longer runs are only estimated.</summary>
    static long GetFullRange(bool longRange) => longRange ? 480001 : 160001;

    /// <summary>Runs from his position in 200 ms at three quarters of his top speed.</summary>
    static int EstimateQuickly(in Runner runner, FixVector3 target) =>
        (int)SFixMath.Div((target - (runner.start + runner.velocity / 5)).Magnitude() * 1333, runner.topSpeed);

    static int RunTime(long distance, long speed) =>
        (int)SFixMath.Div(Math.Min(Math.Max(0, distance), kFarthestRun) * 1000, speed);

    /// <summary>Like `SolveSmallestRoot`, but returns -1 if the result would exceed `limit`. Most runners do not arrive in time,
    /// and this saves the root.</summary>
    static int SolveWithin(long a, long b, long c, int limit)
    {
        // Roots are truncated, so this checks a slightly later time.
        long bound = limit + 4;
        return a != 0 && c < 0 && (a * bound + b) * bound + c < 0 ? -1 : SolveSmallestRoot(a, b, c);
    }

    /// <summary>The smallest t ≥ 1 with a·t² + b·t + c = 0, or -1 if there is none.</summary>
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

    /// <summary>Slows down a pass that would run past a receiver who cannot get there in time.</summary>
    public static FixVector3 FitPassSpeedToReceiver(FixVector3 ballVelocity, FixVector3 target, MatchPlayer passer,
        MatchPlayer receiver)
    {
        long distance = FixVector3.Distance(target, passer.GetPosition());
        int arrival =
            EstimateInterceptTime(receiver.GetPosition(), receiver.GetVelocity(), target, receiver.GetTopSpeedL(),
                true, -1).arrival;
        SFix time = SFix.FromInt(arrival + 100) + (SFix.kOne - SFixMath.InverseLerpLong(distance, 30000, 150000)) * 100;
        SFix speed = SFix.FromInt(ballVelocity.Magnitude())
            * (SFix.kOne - SFix.kDotThree * SFixMath.InverseLerpLong(distance, 0, 100000));
        long travel = (long)(speed * (time / 1000));
        if (travel <= distance) return ballVelocity;
        return ballVelocity * SFix.Clamp(SFix.FromInt(distance) / travel, SFix.kDotEight, SFix.kOne);
    }
}
