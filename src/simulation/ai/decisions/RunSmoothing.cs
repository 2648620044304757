namespace Simulation;

/// <summary>Smooths runs without the ball. Target positions shift all the time, and a player who followed every change
/// immediately would start, stop and turn several times a second. The further away the ball is, the fewer changes he
/// follows.</summary>
public struct RunSmoothing
{
    /// <summary>The shortest distance that is worth running.</summary>
    const long kMinRun = 10000;

    /// <summary>The position that the player last wanted to reach.</summary>
    FixVector3 lastTarget;
    /// <summary>Match time until which the player hesitates to set off again, because he has just stopped.</summary>
    ulong restUntil;

    /// <summary>Returns the vector to `target`. `distance`: how far the player should still run, from which the caller derives
    /// his speed. 0 if it is not worth running.</summary>
    public FixVector3 GetRunVector(MatchPlayer me, FixVector3 target, out long distance)
    {
        const long maxTolerance = 40000;
        const ulong restMs = 1200;
        // Goalkeepers react to each change up to a greater distance from the ball, and also to smaller changes.
        bool isKeeper = me.IsGoalkeeper();
        long near = isKeeper ? 350000 : 120000, far = isKeeper ? 500000 : 250000;
        long minTolerance = isKeeper ? 7000 : 20000;
        int brakingMs = isKeeper ? 200 : 300;
        var match = me.GetMatch();
        var position = me.GetPosition();
        SFix calm = SFixMath.InverseLerpLong(FixVector3.Distance(position, match.GetBall().PredictL(0).FlattenZ()), near, far);

        if (calm == SFix.kZero)
        {
            // Near the ball he reacts to every change.
            lastTarget = target;
            distance = FixVector3.Distance(target, position);
            return AvoidBallHolder(me, target - position);
        }
        target += GetSpacingOffset(me);
        var toTarget = target - position;
        bool movesOn = FixVector3.Dot(target - lastTarget, toTarget) > 0;
        lastTarget = target;
        distance = toTarget.Magnitude();

        var velocity = me.GetVelocity();
        long speed = velocity.Magnitude(), approach = FixVector3.Dot(toTarget.NormalizedOr(default), velocity);
        if (speed < GameDefines.kIdleDribbleSwitchL || approach <= 0)
        {
            // The player neither sets off nor turns back for a short distance, especially if he has just arrived.
            long tolerance = minTolerance + (long)(calm * (maxTolerance - minTolerance));
            if (match.GetMatchTimeMs() < restUntil) tolerance *= 2;
            if (distance < tolerance) distance = 0;
        }
        else
        {
            // He brakes before he arrives, unless his target moves further away.
            distance = Math.Max(movesOn ? kMinRun : 0, distance - approach * brakingMs / 1000);
        }
        if (distance < kMinRun && speed >= GameDefines.kIdleDribbleSwitchL) restUntil = match.GetMatchTimeMs() + restMs;
        return AvoidBallHolder(me, toTarget);
    }

    /// <summary>Changes a run so that it leads around a goalkeeper who holds the ball in his hands. Otherwise players would bump
    /// into him.</summary>
    static FixVector3 AvoidBallHolder(MatchPlayer me, FixVector3 toTarget)
    {
        const long range = 45000;
        if (me.GetMatch().GetHolder() is not { } holder || holder == me) return toTarget;
        var toHolder = holder.GetPosition() - me.GetPosition();
        if (toHolder.SqrMagnitude() > range * range) return toTarget;
        var holderDirection = toHolder.NormalizedOr(default);
        return toTarget - holderDirection.WithLength(Math.Max(FixVector3.Dot(toTarget, holderDirection), 0));
    }

    /// <summary>Returns how far a player steps aside: away from a teammate in the same position, and to arm's length from an
    /// opponent.</summary>
    static FixVector3 GetSpacingOffset(MatchPlayer me)
    {
        const long minSpacing = 30000, armsLength = 17000;
        var position = me.GetPosition();
        var teammate = DribbleEvaluator.FindNearestTeamPlayer(me.GetTeam(), position, false, me);
        var aside = teammate == null ? default : KeepAway(position - teammate.GetPosition(), minSpacing);
        var opponent = me.FindNearestOpponent();
        return opponent == null ? aside : aside + KeepAway(position - opponent.GetPosition(), armsLength);

        static FixVector3 KeepAway(FixVector3 offset, long distance) =>
            offset.SqrMagnitude() < distance * distance ? offset.NormalizedOr(default).WithLength(minSpacing) : default;
    }

    /// <summary>Returns a speed that fits the current gait if `speed` is only slightly too low or too high for it. Small changes
    /// of speed then do not change the gait.</summary>
    public static long KeepGait(Gait gait, long speed)
    {
        var (min, max) = gait switch
        {
            Gait.Dribble => (GameDefines.kIdleDribbleSwitchL, GameDefines.kDribbleWalkSwitchL),
            Gait.Walk => (GameDefines.kDribbleWalkSwitchL, GameDefines.kWalkSprintSwitchL),
            Gait.Sprint => (GameDefines.kWalkSprintSwitchL, GameDefines.kSprintVelocityL),
            _ => (0, 0),
        };
        if (max == 0) return speed;
        bool isSameGait = speed >= min * 8 / 10 && speed <= max * 12 / 10;
        return isSameGait ? SFixMath.ClampLong(speed, min + 1, max - 1) : speed;
    }
}
