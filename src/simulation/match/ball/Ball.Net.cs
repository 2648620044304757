namespace Simulation;

// Collisions with the goal nets. The predicted path ignores them.
public sealed partial class Ball
{
    /// <summary>Fraction of the speed perpendicular to the net that is left after a step.</summary>
    static readonly SFix netDamping = new(85, 100);
    /// <summary>How strongly the net pushes the ball back, in m/s per step for each metre that it is stretched.</summary>
    static readonly SFix netStiffness = SFix.kDotThree;
    /// <summary>Added stiffness for each metre that the net is stretched.</summary>
    static readonly SFix kNetTautness = SFix.FromInt(3);
    /// <summary>Stretch in metres at which the ball would lose all its outward speed.</summary>
    static readonly SFix kNetGive = SFix.FromInt(3);
    /// <summary>Fraction of the speed parallel to the net that is left after a step.</summary>
    static readonly SFix kNetFriction = new(9, 10);

    void ApplyGoalNet()
    {
        netTouched = false;
        long behindLine = Math.Abs(workPosition.x) - defines.pitchHalfWL;
        if (behindLine <= kPostContactDistance.FromMetres()) return;
        FixVector3 stretch = match.IsBallInGoal() || EnteredThroughMouth() ? GetStretchFromInside() : GetStretchFromOutside();
        if (stretch == default) return;

        netTouched = true;
        // Near the posts, the sides and the roof are tied to the frame and give less.
        SFix tautness = SFix.kOne - SFix.FromInt(SFixMath.ClampLong(2 * behindLine, 0, 10000)) / 10000;
        SFix stiffness = netStiffness + tautness * 3;
        bool dropsDown = stretch.z == 0 && workVelocity.z < 0;
        workVelocity = new FixVector3(
            GetSpeedInNet(workVelocity.x, stretch.x, netStiffness),
            GetSpeedInNet(workVelocity.y, stretch.y, stiffness),
            dropsDown ? workVelocity.z : GetSpeedInNet(workVelocity.z, stretch.z, stiffness));
    }

    /// <summary>Whether the ball has just entered through the goal mouth. The match registers a goal only after the ball's step,
    /// and by then a hard shot is already in the net.</summary>
    bool EnteredThroughMouth()
    {
        FixVector3 before = workPosition - workVelocity * (2 * kStepMs) / 1000;
        return Math.Abs(before.x) < defines.pitchHalfWL + GoalLineGeometry.OverLineDistance
            && Math.Abs(before.y) < defines.goalHalfWidthL && before.z < defines.goalHeightL;
    }

    /// <summary>Returns how far a ball inside the goal stretches the back (x), a side (y) and the roof (z) of the net. The signs
    /// are the directions.</summary>
    FixVector3 GetStretchFromInside() => new(
        SFixMath.SignLong(workPosition.x) * Math.Max(0, GameDefines.kBallRadiusL - DistanceToBackNet),
        SFixMath.SignLong(workPosition.y) * Math.Max(0, GameDefines.kBallRadiusL - DistanceToSideNet),
        Math.Max(0, GameDefines.kBallRadiusL - DistanceToRoofNet));

    /// <summary>Returns how far a ball outside the goal presses the net in. It touches only the nearest of back, side and
    /// roof.</summary>
    FixVector3 GetStretchFromOutside()
    {
        long nearest = Math.Min(DistanceToBackNet, Math.Min(DistanceToSideNet, DistanceToRoofNet));
        long depth = nearest + GameDefines.kBallRadiusL;
        if (depth <= 0) return default;
        if (nearest == DistanceToRoofNet) return new(0, 0, -depth);
        return nearest == DistanceToSideNet ? new(0, -SFixMath.SignLong(workPosition.y) * depth, 0)
            : new(-SFixMath.SignLong(workPosition.x) * depth, 0, 0);
    }

    // Distance of the ball's centre from each part of the net; negative outside the goal.
    long DistanceToBackNet => defines.pitchHalfWL + defines.goalDepthL - Math.Abs(workPosition.x);
    long DistanceToSideNet => defines.goalHalfWidthL - Math.Abs(workPosition.y);
    long DistanceToRoofNet => defines.goalHeightL - workPosition.z;

    /// <summary>Returns the speed along one axis after a step in the net. If the net is not stretched along this axis, it only
    /// causes friction.</summary>
    static long GetSpeedInNet(long speed, long stretch, SFix stiffness)
    {
        if (stretch == 0) return (long)(SFix.FromInt(speed) * kNetFriction);
        SFix metres = SFix.Min(Math.Abs(stretch).ToMetres(), SFix.kOne), remaining = SFix.FromInt(speed) * netDamping;
        if (Math.Sign(speed) == Math.Sign(stretch)) remaining *= SFix.kOne - metres / kNetGive;
        return (long)(remaining - metres * (stiffness + metres * kNetTautness) * 10000 * Math.Sign(stretch));
    }
}
