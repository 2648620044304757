namespace Simulation;

// The forces of one physics step. Their order and their rounding are part of the deterministic result.
public sealed partial class Ball
{
    /// <summary>Height of the ball's centre from which the ground no longer affects it.</summary>
    static readonly long kGroundEffectTop = (GameDefines.kBallRadius + groundBand).FromMetres();
    static readonly long kBounceLossRaw = bounceLoss.FromMetres();
    static readonly SFix kGravityStep = SFix.FromRaw(gravity.rawValue * kStepMs / 1000 * 10000);
    /// <summary>Maximum rotation per step in radians, just under a quarter turn.</summary>
    static readonly SFix kMaxSpin = SFix.kPi * new SFix(49, 100);
    static readonly SFix kMinSpin = -SFix.kPi * new SFix(49, 100);
    /// <summary>Limit for the change of the spin in a bounce, in rad/s, in addition to the limit for a rolling ball.</summary>
    static readonly SFix kBounceSpin = SFix.FromInt(4) * SFix.kPi;
    /// <summary>Speed at which the Magnus effect ends (70 m/s). It is strongest at half this speed.</summary>
    const long kMaxMagnusSpeed = 700000;

    /// <summary>Sets the spin from angular velocities in rad/s. `blend` 0 keeps the old spin, 1 replaces it.</summary>
    internal void SetRotation(SFix x, SFix y, SFix z, SFix blend, bool recompute)
    {
        FixQuaternion target = FixQuaternion.SetAngleAxis(ClampSpin(x / 100), SVector3.SVm100)
            * FixQuaternion.SetAngleAxis(ClampSpin(y / 100), SVector3.SV010)
            * FixQuaternion.SetAngleAxis(ClampSpin(z / 100), SVector3.SV001);
        spin = spin.Slerp(blend, target);
        if (recompute) CalculatePrediction(true);
    }

    static SFix ClampSpin(SFix angle) => SFix.Clamp(angle, kMinSpin, kMaxSpin);

    /// <summary>Whether the ball moves only vertically and without spin, like the predicted path of a ball in a goalkeeper's
    /// hands.</summary>
    bool IsInFreeFall => workVelocity.x == 0 && workVelocity.y == 0 && workSpin.IsIdentity;

    /// <summary>Moves a ball in free fall by one step. Faster than `SimulateStep`, with the same result.</summary>
    void SimulateFreeFall()
    {
        long down = (long)(SFix.FromInt(workVelocity.z) + kGravityStep);
        SFix speed = Math.Abs(down).ToMetres();
        speed -= airDragFactor * speed * speed * kStepMs / 1000;
        workVelocity = new FixVector3(0, 0, 10000 * Math.Sign(down)) * speed;
        GroundContact();
        workPosition += workVelocity * kStepMs / 1000;
    }

    /// <summary>Moves the working state by one step. `isReal`: false for the predicted path, which ignores obstacles. Returns
    /// whether an obstacle has deflected the ball.</summary>
    bool SimulateStep(bool isReal)
    {
        if (!isReal && IsInFreeFall)
        {
            SimulateFreeFall();
            return false;
        }
        workVelocity = workVelocity.WithZ((long)(SFix.FromInt(workVelocity.z) + kGravityStep));
        ApplyAirDrag();
        SFix bounce = GroundContact();
        if (isReal && bounce > SFix.kDot01) ReportImpact(BallObstacle.Grass, bounce);

        SFix height = SFix.Clamp(
            (workPosition.z.ToMetres() - GameDefines.kBallRadius) / groundBand, SFix.kZero, SFix.kOne);
        SFix ground = SFix.Clamp(SFix.kOne - SFixMath.SmoothRatio(height), SFix.kZero, SFix.kOne);
        if (workPosition.z < kGroundEffectTop) ApplyRollingFriction(ground);

        bool isDeflected = isReal && CollideObstacles();

        if (workPosition.z <= kGroundEffectTop) SteerSpinToRolling(ground, bounce);
        workSpin.ToEulerAnglesRaw(out long x, out long y, out long z);
        ApplyMagnus(new FixVector3(x, y, z));

        workPosition += workVelocity * kStepMs / 1000;

        // Nothing needs the ball's orientation further along the predicted path.
        if (!isReal) return false;
        FixQuaternion turn = FixQuaternion.FromEulerAngles(
            SFix.FromInt(x) / 10000, SFix.FromInt(y) / 10000, SFix.FromInt(z) / 10000);
        workOrientation = (turn * workOrientation).Normalized();
        return isDeflected;
    }

    /// <summary>Lets the ball collide with goal frame, boards and net. Returns whether it has bounced off: a net only slows
    /// it.</summary>
    bool CollideObstacles()
    {
        SFix speed = SFix.FromInt(workVelocity.Magnitude()) / 200000;
        bool wasInNet = netTouched, hitsFrame = CollideGoalFrame();
        if (hitsFrame) ReportImpact(BallObstacle.GoalFrame, speed);
        bool hitsBoards = CollideBoards();
        if (hitsBoards) ReportImpact(BallObstacle.Boards, speed);
        ApplyGoalNet();
        if (netTouched && !wasInNet) ReportImpact(BallObstacle.Net, speed);
        return hitsFrame || hitsBoards;
    }

    /// <summary>Reports that the ball has hit something. `force`: from 0 to 1.</summary>
    void ReportImpact(BallObstacle what, SFix force) => match.OnBallHits(what, force);

    void ApplyAirDrag()
    {
        SFix speed = workVelocity.Magnitude().ToMetres();
        speed -= airDragFactor * speed * speed * kStepMs / 1000;
        workVelocity = workVelocity.NormalizedOr(default) * speed;
    }

    /// <summary>Bounces the ball off the ground. Returns the strength of the impact: 0 for none, 1 from 12.5 m/s.</summary>
    SFix GroundContact()
    {
        const long softImpact = 5000, hardImpact = 125000;
        SFix bounce = SFix.kZero;
        if (workPosition.z >= GameDefines.kBallRadiusL) return bounce;
        if (workVelocity.z < 0)
        {
            bounce = SFixMath.InverseLerpLong(-workVelocity.z - softImpact, 0, hardImpact - softImpact);
            long up = (long)(SFix.FromInt(-workVelocity.z) * bounceRestitution);
            workVelocity = workVelocity.WithZ(Math.Max(up - kBounceLossRaw, 0));
        }
        workPosition = workPosition.WithZ(GameDefines.kBallRadiusL);
        return bounce;
    }

    void ApplyRollingFriction(SFix ground)
    {
        FixVector3 horizontal = workVelocity.FlattenZ();
        SFix speed = horizontal.Magnitude().ToMetres();
        speed -= rollingDrag * ground * speed * speed * kStepMs / 1000;
        speed -= rollingDeceleration * ground * kStepMs / 1000;
        speed = SFix.Clamp(speed, SFix.kZero, SFix.FromInt(100000));
        workVelocity = (horizontal.NormalizedOr(default) * speed).WithZ(workVelocity.z);
    }

    /// <summary>Turns the spin towards rolling in the direction of travel, as the contact with the grass does.</summary>
    void SteerSpinToRolling(SFix ground, SFix bounce)
    {
        SFix x = (-workVelocity.y).ToMetres() / rotationRadius;
        SFix y = workVelocity.x.ToMetres() / rotationRadius;
        FixQuaternion target = FixQuaternion.SetAngleAxis(ClampSpin(x * SFix.kDot01), SVector3.SV100)
            * FixQuaternion.SetAngleAxis(ClampSpin(y * SFix.kDot01), SVector3.SV010);
        FixQuaternion change = workSpin.RotationTo(target).Normalized();

        SFix angle = SFix.FromInt(Math.Abs(change.AngleTo(FixQuaternion.identity) * 100)) / 10000;
        SFix limit = SFix.kPi * ground;
        if (bounce > SFix.kZero) limit += kBounceSpin;
        if (angle > limit)
        {
            SFix ratio = limit / angle;
            if (ratio < SFix.kOne) change = change.ScaleAngle(ratio);
        }
        workSpin = (change * workSpin).Normalized();
    }

    /// <summary>Applies the Magnus effect: spin bends the path of a flying ball. `turn`: rotation per step.</summary>
    void ApplyMagnus(FixVector3 turn)
    {
        // Acceleration in m/s² for a spin of one radian per step
        const int maxAcceleration = 30;
        SFix strength = SFix.Sin(SFixMath.InverseLerpLong(workVelocity.Magnitude(), 0, kMaxMagnusSpeed) * SFix.kPi);
        FixVector3 direction = workVelocity.NormalizedOr(default) * (strength * strength) * maxAcceleration;
        workVelocity += FixVector3.Cross(direction, -turn) * kStepMs / 1000;
    }
}
