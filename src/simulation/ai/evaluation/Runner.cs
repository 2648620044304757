namespace Simulation;

/// <summary>The time a runner needs to reach a point, in ms: until he can touch a ball there, and until he has arrived.</summary>
public readonly record struct ReachTimes(int contact, int arrival);

/// <summary>Calculates how soon a player gets to a point, given his current movement: for 0.7 s the old movement fades while he
/// speeds up in the new direction, then he runs at 85 % of his top speed. Used thousands of times per step, so it calculates with
/// integers only and allocates nothing. Speeds per second.</summary>
public readonly struct Runner
{
    /// <summary>Distances within which the runner has arrived, or can touch the ball.</summary>
    const long kArrivalRadius = 2800, kContactRadius = 8999;
    /// <summary>Time until the old movement has faded and the new run is at full speed.</summary>
    const int kTurnMs = 700;
    const long kFarthestRun = 100000000;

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

    bool IsSlow => speed < 18000;
    long RunSpeed => topSpeed * 85 / 100;

    /// <summary>Returns an upper bound for the distance at which the runner can touch or reach anything within `ms`, whatever
    /// direction he runs in now.</summary>
    public long GetMaxReach(int ms) =>
        10100 + topSpeed / 5 + speed / 5 + speed * Math.Min(ms, kTurnMs) / 1000 + RunSpeed * (ms + 1) / 1000;

    /// <summary>Returns how soon the runner gets to `target`. `longRange`: calculates runs of up to 48 m exactly, instead of up
    /// to 16 m; longer ones are estimated. `limit`: the available time in ms, -1 if unlimited.</summary>
    public ReachTimes GetReachTimes(FixVector3 target, bool longRange, int limit)
    {
        var toTarget = target - start;
        long squared = toTarget.SqrMagnitude();
        if (squared >= GetExactRange(longRange) * GetExactRange(longRange))
        {
            int quick = EstimateArrival(target);
            return new(quick - 200, quick);
        }

        var from = start + (IsSlow ? toTarget * 10000 / toTarget.Magnitude() / 10 : lead);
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

        // Distances that he covers while he turns are quadratic in time.
        long a = RunSpeed - radialSpeed, b = -2 * kTurnMs * radialSpeed;
        int contact = 0;
        if (afterStep >= kContactRadius)
        {
            int turnLimit = limit == -1 ? kTurnMs : Math.Min(limit, kTurnMs);
            contact = SolveWithin(a, b, (kContactRadius - length) * 2000 * kTurnMs, turnLimit);
            if (contact < 1 || contact >= turnLimit) contact = -1;
        }

        int time = SolveWithin(a, b, (kArrivalRadius - length) * 2000 * kTurnMs, kTurnMs);
        bool arrivesTurning = time is >= 0 and <= kTurnMs;
        time = arrivesTurning ? time / 10 * 10 : kTurnMs;
        if (limit != -1 && time > limit) return GetLateTimes(target, limit, contact);

        ReachTimes times;
        if (arrivesTurning)
        {
            times = RunWhileTurning(from, target, ref time, limit, contact);
        }
        else
        {
            long left = (from + velocity * kTurnMs / 2000 - target).Magnitude();
            times = new(contact != -1 ? contact : time + GetRunTime(left - kContactRadius),
                time + GetRunTime(left - RunSpeed * kTurnMs / 2000 - kArrivalRadius));
        }
        return limit != -1 && time > limit ? GetLateTimes(target, limit, contact) : times;
    }

    /// <summary>Simulates the turn from `time` on, in steps of 10 ms: the old movement fades while he speeds up in the new
    /// direction. `contact`: when he touches the ball if already known, else -1.</summary>
    ReachTimes RunWhileTurning(FixVector3 from, FixVector3 target, ref int time, int limit, int contact)
    {
        long runSpeed = RunSpeed;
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
                if (contact == -1) contact = time + GetRunTime(left - contactReach);
                return new(contact, time + GetRunTime(left - arrivalReach));
            }
            at = new(at.x + velocity.x * (10000 - pace) / 1000000, at.y + velocity.y * (10000 - pace) / 1000000, at.z);
            long gained = runSpeed * 10 * pace / 10000000;
            arrivalReach += gained;
            if ((target - at).SqrMagnitude() < arrivalReach * arrivalReach || limit != -1 && time > limit)
                return new(Math.Max(contact, 0), time);
            contactReach += gained;
        }
    }

    /// <summary>Returns whether the runner certainly cannot arrive within `ms` and, if `touchCounts` is set, cannot touch the
    /// ball either. False in cases of doubt. Faster than `GetReachTimes`, as it needs neither a root nor a division.</summary>
    public bool IsCertainlyLate(in FixVector3 target, bool longRange, int ms, bool touchCounts)
    {
        // Divides lengths by 16, so that their fourth powers fit into a long.
        const int shift = 4, margin = 400, slowLead = 1000;
        long x = target.x - start.x, y = target.y - start.y;
        if (x * x + y * y >= GetExactRange(longRange) * GetExactRange(longRange))
        {
            long farX = x - velocity.x / 5, farY = y - velocity.y / 5;
            long run = topSpeed * (ms + (touchCounts ? 202 : 2)) / 1333 + 2;
            return farX * farX + farY * farY > run * run;
        }

        // Allows for `GetReachTimes`, which truncates times to multiples of 10.
        int turning = Math.Min(ms, kTurnMs) + 12;
        long runSpeed = RunSpeed;
        long radius = (touchCounts ? kContactRadius : kArrivalRadius) + margin + (IsSlow ? slowLead : 0);
        long offsetX = lead.x - x, offsetY = lead.y - y;
        if (ms >= kTurnMs)
        {
            long leftX = offsetX + velocity.x * kTurnMs / 2000, leftY = offsetY + velocity.y * kTurnMs / 2000;
            long reach = Math.Max(kArrivalRadius + runSpeed * kTurnMs / 2000, kContactRadius) + margin + slowLead
                + runSpeed * (ms - kTurnMs) / 1000;
            if (leftX * leftX + leftY * leftY <= reach * reach) return false;
        }
        if (!touchCounts)
        {
            // While he turns he drifts on. Everything that he can reach by then lies in a circle around the middle of that drift.
            const int stepsOff = 600;
            long drift = 1000 * turning - turning * turning * 1000 / (2 * kTurnMs);
            long middleX = offsetX + velocity.x * drift / 2000000, middleY = offsetY + velocity.y * drift / 2000000;
            long around = radius + stepsOff + runSpeed * turning * turning / (2000 * kTurnMs) + speed * drift / 2000000;
            if (middleX * middleX + middleY * middleY > around * around) return true;
        }
        offsetX >>= shift;
        offsetY >>= shift;
        long squared = offsetX * offsetX + offsetY * offsetY;
        long near = radius >> shift;
        if (squared <= near * near) return false;
        long along = offsetX * (velocity.x >> shift) + offsetY * (velocity.y >> shift);
        long closing = along * (2 * kTurnMs * turning + turning * turning) / (2000 * kTurnMs);
        long reached = near + (runSpeed * turning * turning / (2000 * kTurnMs) >> shift);
        long left = squared + closing;
        return left > 0 && left * left > reached * reached * squared;
    }

    /// <summary>Returns the times of a runner who does not arrive within `limit`. `contact`: when he touches the ball on the way,
    /// else -1.</summary>
    ReachTimes GetLateTimes(FixVector3 target, int limit, int contact)
    {
        int late = Math.Max(EstimateArrival(target), 2 * limit + 220);
        return new(contact == -1 ? late : contact, late);
    }

    /// <summary>Returns the length up to which runs are calculated exactly: 48 or 16 m. Longer ones are estimated.</summary>
    static long GetExactRange(bool longRange) => longRange ? 480001 : 160001;

    /// <summary>Estimates the time to `target`: from where the runner will be in 200 ms, at three quarters of his top
    /// speed.</summary>
    int EstimateArrival(FixVector3 target) =>
        (int)SFixMath.Div((target - (start + velocity / 5)).Magnitude() * 1333, topSpeed);

    int GetRunTime(long distance) => (int)SFixMath.Div(Math.Min(Math.Max(0, distance), kFarthestRun) * 1000, RunSpeed);

    /// <summary>Returns the smallest positive root of a·t² + b·t + c, or -1 if there is none within `limit`. Most runners do not
    /// arrive in time, and this check saves them the square root.</summary>
    static int SolveWithin(long a, long b, long c, int limit)
    {
        // Roots are truncated, so this checks a slightly later time.
        long bound = limit + 4;
        return a != 0 && c < 0 && (a * bound + b) * bound + c < 0 ? -1 : DribbleEvaluator.SolveSmallestRoot(a, b, c);
    }
}
