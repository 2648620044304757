namespace Simulation;

// The nets of both goals. Only the real step meets them; the path ahead does not know them.
public sealed partial class Ball
{
    /// <summary>What a net leaves of the speed across it in a step, and how hard it pushes back for each metre that it is drawn
    /// out.</summary>
    static readonly SFix netDamping = new(85, 100);
    static readonly SFix netStiffness = SFix.kDotThree;
    /// <summary>Each metre makes it stiffer by so much, and so many metres are the most that it gives.</summary>
    static readonly SFix kNetTautness = SFix.FromInt(3);
    static readonly SFix kNetGive = SFix.FromInt(3);
    /// <summary>What it leaves in a step of the speed along it.</summary>
    static readonly SFix kNetRub = new(9, 10);

    void ApplyGoalNet()
    {
        netTouched = false;
        long behindLine = Math.Abs(workPosition.x) - defines.pitchHalfWL;
        if (behindLine <= (long)(kReach * 10000)) return;
        FixVector3 drawn = match.IsBallInGoal() || ComesThroughMouth() ? DrawnFromInside() : DrawnFromOutside();
        if (drawn == default) return;

        netTouched = true;
        // Near the posts sides and roof are tied.
        SFix tied = SFix.kOne - SFix.FromInt(SFixMath.ClampLong(2 * behindLine, 0, 10000)) / 10000;
        SFix stiffness = netStiffness + tied * 3;
        bool dropsDown = drawn.z == 0 && workVelocity.z < 0;
        workVelocity = new FixVector3(
            InNet(workVelocity.x, drawn.x, netStiffness),
            InNet(workVelocity.y, drawn.y, stiffness),
            dropsDown ? workVelocity.z : InNet(workVelocity.z, drawn.z, stiffness));
    }

    /// <summary>The match counts a goal only after the ball's step, and a hard shot is in the net by then.</summary>
    bool ComesThroughMouth()
    {
        FixVector3 before = workPosition - workVelocity * (2 * kStepMs) / 1000;
        return Math.Abs(before.x) < defines.pitchHalfWL + GoalGeometry.BehindLine
            && Math.Abs(before.y) < defines.goalHalfWidthL && before.z < defines.goalHeightL;
    }

    /// <summary>How far the ball has drawn out back, side and roof, and to where.</summary>
    FixVector3 DrawnFromInside() => new(
        SFixMath.SignLong(workPosition.x) * Math.Max(0, GameDefines.kBallRadiusL - ToBack),
        SFixMath.SignLong(workPosition.y) * Math.Max(0, GameDefines.kBallRadiusL - ToSide),
        Math.Max(0, GameDefines.kBallRadiusL - ToRoof));

    /// <summary>Into the goal: the ball lies against the one of the three that it is nearest to.</summary>
    FixVector3 DrawnFromOutside()
    {
        long nearest = Math.Min(ToBack, Math.Min(ToSide, ToRoof)), depth = nearest + GameDefines.kBallRadiusL;
        if (depth <= 0) return default;
        if (nearest == ToRoof) return new(0, 0, -depth);
        return nearest == ToSide ? new(0, -SFixMath.SignLong(workPosition.y) * depth, 0)
            : new(-SFixMath.SignLong(workPosition.x) * depth, 0, 0);
    }

    // From the ball's middle; negative when it is beyond.
    long ToBack => defines.pitchHalfWL + defines.goalDepthL - Math.Abs(workPosition.x);
    long ToSide => defines.goalHalfWidthL - Math.Abs(workPosition.y);
    long ToRoof => defines.goalHeightL - workPosition.z;

    /// <summary>What one step leaves of a speed. A net that is not drawn out this way only rubs on the ball.</summary>
    static long InNet(long speed, long drawn, SFix stiffness)
    {
        if (drawn == 0) return (long)(SFix.FromInt(speed) * kNetRub);
        SFix far = SFix.Min(SFix.FromInt(Math.Abs(drawn)) / 10000, SFix.kOne), left = SFix.FromInt(speed) * netDamping;
        if (Math.Sign(speed) == Math.Sign(drawn)) left *= SFix.kOne - far / kNetGive;
        return (long)(left - far * (stiffness + far * kNetTautness) * 10000 * Math.Sign(drawn));
    }
}
