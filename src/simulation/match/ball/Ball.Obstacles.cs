namespace Simulation;

// Collisions with the goal frame and the advertising boards. The predicted path ignores them.
public sealed partial class Ball
{
    static readonly SFix kPostContactDistance = postRadius + GameDefines.kBallRadius;
    static readonly SFix kNormalWeight = new(11, 10);

    /// <summary>Distance of the boards from the centre of the pitch, and their height, in m.</summary>
    static readonly SFix kBoardX = new(6306, 100);
    static readonly SFix kBoardY = new(402, 10);
    static readonly SFix kBoardHeight = new(117, 100);

    bool CollideGoalFrame()
    {
        bool hit = false;
        SFix reach = kPostContactDistance * 10000;
        int sideX = SFixMath.SignLong(workPosition.x);

        if (SFix.FromInt(workPosition.z) < (defines.goalHeight + GameDefines.kBallRadius + postRadius) * 10000)
        {
            FixVector3 onGround = workPosition.FlattenZ();
            FixVector3 corner = new(defines.pitchHalfWL, defines.goalHalfWidthL, 0);
            if (SFix.FromInt((onGround.Abs() - corner).Magnitude()) < reach)
            {
                FixVector3 post = new(sideX * corner.x, SFixMath.SignLong(workPosition.y) * corner.y, 0);
                FixVector3 normal = (onGround - post).NormalizedOr(new FixVector3(-sideX * 10000, 0, 0));
                workPosition = (post + normal * kPostContactDistance).WithZ(workPosition.z.ToMetres().FromMetres());
                workVelocity = Deflect(workVelocity.FlattenZ(), normal).WithZ(workVelocity.z);
                hit = true;
            }
        }

        FixVector3 upright = workPosition.WithY(0);
        FixVector3 edge = new(defines.pitchHalfWL, 0, defines.goalHeightL);
        if (SFix.FromInt((upright.Abs() - edge).Magnitude()) < reach
            && SFix.FromInt(Math.Abs(workPosition.y)) < SFix.FromInt(defines.goalHalfWidthL) + reach)
        {
            FixVector3 bar = new(sideX * edge.x, 0, edge.z);
            FixVector3 normal = (upright - bar).NormalizedOr(new FixVector3(0, 0, -sideX * 10000));
            workPosition = (bar + normal * kPostContactDistance).WithY(workPosition.y.ToMetres().FromMetres());
            workVelocity = Deflect(workVelocity.WithY(0), normal).WithY(workVelocity.y);
            hit = true;
        }
        return hit;
    }

    /// <summary>Bounces the ball off post or crossbar with four fifths of its speed.</summary>
    static FixVector3 Deflect(FixVector3 velocity, FixVector3 normal)
    {
        FixVector3 direction = (velocity.NormalizedOr(normal) + normal * kNormalWeight).Normalized();
        return direction * velocity.Magnitude() * 8 / 10 / 10000;
    }

    bool CollideBoards()
    {
        if (workPosition.z.ToMetres() > kBoardHeight + GameDefines.kBallRadius) return false;
        SFix edgeX = Math.Abs(workPosition.x).ToMetres() + GameDefines.kBallRadius;
        SFix edgeY = Math.Abs(workPosition.y).ToMetres() + GameDefines.kBallRadius;
        if (edgeX < kBoardX - SFix.kHalf && edgeY < kBoardY - SFix.kHalf) return false;

        if (SFix.Abs(edgeX - kBoardX) <= SFix.kDotOne && workPosition.x * workVelocity.x > 0)
            workVelocity = workVelocity.WithX(-workVelocity.x);
        else if (SFix.Abs(edgeY - kBoardY) <= SFix.kDotOne && workPosition.y * workVelocity.y > 0)
            workVelocity = workVelocity.WithY(-workVelocity.y);
        else
            return false;
        workVelocity *= SFix.kDotFour;
        return true;
    }
}
