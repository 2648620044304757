using Simulation;

namespace Game;

/// <summary>A view in which replays show a shot or another event.</summary>
abstract class ReplayView(CameraFollow camera) : CameraView(camera)
{
    /// <summary>Metres behind the goal line at which replays aim when they show the goal.</summary>
    protected const float behindGoal = 9;

    protected Vector3 Ball => Camera.targetball.Position;

    public override bool Begin(MatchSimulation match)
    {
        sideSign = Camera.GetEventDirection();
        if (Camera.GetFocusPosition(match) is not { } player) return false;
        ApplyView(Aim(match, player));
        return true;
    }

    /// <summary>Sets `targetPosition` and `targetRotation`. Returns the field of view.</summary>
    protected abstract float Aim(MatchSimulation match, Vector3 player);
}

/// <summary>Looks down at play from behind the goal.</summary>
sealed class BehindGoalView(CameraFollow camera) : ReplayView(camera)
{
    float backviewFov = 12;

    public override bool Begin(MatchSimulation match)
    {
        sideSign = Camera.GetEventDirection();
        ApplyView(Aim(match, default));
        return true;
    }

    protected override float Aim(MatchSimulation match, Vector3 player)
    {
        targetPosition = new((GoalLine + 14) * sideSign, 8, 0);
        (targetRotation, backviewFov) = AimFromBehindGoal(Camera.target.Position, false);
        return backviewFov;
    }

    public override void Follow(MatchSimulation match, float delta)
    {
        Vector3 at = Camera.target.Position;
        (Quaternion turn, float fov) = AimFromBehindGoal(at, true);
        // Ignore a ball that has flown past the camera.
        const float past = 12, pace = 8;
        if (at.X * sideSign >= GoalLine + past) return;
        targetRotation = turn;
        Node.Rotation = Maths.Slerp(Node.Rotation, targetRotation, pace * delta);
        Fov = backviewFov = Maths.Lerp(backviewFov, fov, pace * delta);
    }

    (Quaternion, float) AimFromBehindGoal(Vector3 at, bool keepInPitch)
    {
        // Use the ball's position if it is ahead: `target` lags behind a hard shot, but the goal must be visible in time.
        float ahead = Math.Max(at.X * sideSign, Camera.targetball.WorldPosition.X * sideSign);
        float near = Math.Clamp((ahead - GoalLine + 48) / 50, 0, 1), farthest = GoalLine - 18;
        float x = keepInPitch ? Math.Clamp(at.X, -farthest, farthest) : at.X;
        return (Euler(5 + 18 * near, Degrees(MathF.Atan2(at.Z, targetPosition.X - x)) - 90), 12 + 22 * near);
    }
}

/// <summary>Follows the ball from behind the scorer.</summary>
sealed class BehindScorerView(CameraFollow camera) : ReplayView(camera)
{
    protected override float Aim(MatchSimulation match, Vector3 player)
    {
        targetPosition = player + Camera.FollowViewOff1 * Unit(player - Ball);
        targetRotation = Look(targetPosition, Ball, Camera.FollowViewRotX1);
        targetPosition.Y = Camera.FollowViewPosY1;
        return BehindPlayerView.followFov;
    }

    public override void Follow(MatchSimulation match, float delta)
    {
        if (Camera.GetFocusPosition(match) is not { } player) return;
        float distance = Camera.FollowViewOff1, pitch = Camera.FollowViewRotX1;
        Vector3 ball = Ball, aim = new((GoalLine + behindGoal) * (sideSign < 1 ? -1 : 1), 0, 0);
        targetPosition = player + distance * Unit(player - ball);
        Quaternion toBall = Look(targetPosition, ball, pitch), toGoal = Look(player + distance * Unit(player - aim), aim, pitch);
        // Look between ball and goal, closer to the ball the further apart they are.
        const float forAngle = 0.9f, min = 0.1f, max = 0.8f;
        Vector3 point = Vector3.Lerp(aim, ball, Math.Clamp(forAngle * Math.Abs(toBall.Y - toGoal.Y), min, max));
        targetPosition = player + distance * Unit(player - point);
        targetRotation = Look(targetPosition, point, pitch);
        targetPosition.Y = Camera.FollowViewPosY1;
        targetPosition.Z += Camera.FollowViewOffset3;
        MoveTowardsTarget(delta);
    }
}

/// <summary>Stands behind the ball and the shooter, and slightly to the side, so that neither hides the goal.</summary>
sealed class CloseView(CameraFollow camera) : ReplayView(camera)
{
    const float closeviewFov = 30;

    protected override float Aim(MatchSimulation match, Vector3 player)
    {
        const float behind = 8.5f, high = 3, middle = 3, aside = 2;
        float last = Math.Min(Ball.X * sideSign, player.X * sideSign);
        float z = Ball.Z is > 0 and < middle ? Ball.Z - aside : Ball.Z is > -middle and <= 0 ? Ball.Z + aside : Ball.Z;
        targetPosition = new((last - behind) * sideSign, high, z);
        // Look past the shooter at the goal or, for other events, at the player concerned.
        const float hips = 0.9f;
        targetRotation = Camera.TargetGoal != 0 ? Maths.Look(player with { Y = hips } - targetPosition)
            : Euler(8, -Degrees(MathF.Atan2(targetPosition.Z, targetPosition.X - (GoalLine + behindGoal) * sideSign)) - 90);
        return closeviewFov;
    }

    public override void Follow(MatchSimulation match, float delta)
    {
        const float pace = 1.5f;
        sideSign = Camera.GetEventDirection();
        Fov = Aim(match, Camera.GetFocusPosition(match) ?? Ball);
        MoveTowardsTarget(pace * delta);
    }
}

/// <summary>Looks at the ball from inside the net, then at the scorer.</summary>
sealed class NetView(CameraFollow camera) : ReplayView(camera)
{
    const float goalviewFov = 48;

    protected override float Aim(MatchSimulation match, Vector3 player)
    {
        targetPosition = GetPositionInNet(match, player.Z > 0 ? -1 : 1, Ball);
        targetRotation = Maths.Look(LimitHeight(Ball) - targetPosition);
        return GetFov(Ball);
    }

    public override void Follow(MatchSimulation match, float delta)
    {
        const float chest = 1.2f, around = 8.5f, pace = 2, paceToScorer = 4;
        // Once the ball is past the goal line, look at the scorer instead.
        bool isIn = Ball.X * sideSign >= (float)match.Defines.pitchHalfW;
        Vector3? scorer = isIn ? Camera.GetFocusPosition(match) : null;
        // If nobody scored, don't turn to a player who is hidden by others.
        if (scorer is { } shooter && !match.GetRestartFlag() && IsHidden(shooter, targetPosition)) return;
        Vector3 aim = scorer is { } scorerPosition ? scorerPosition with { Y = chest } : LimitHeight(Ball);
        if (!isIn || scorer != null) targetRotation = Maths.Look(aim - targetPosition);
        Node.Rotation = Maths.Slerp(Node.Rotation, targetRotation, (isIn ? paceToScorer : pace) * delta);
        if (!isIn) Fov = Maths.Lerp(Fov, GetFov(Ball), pace * delta);
        if (scorer == null) return;
        float fov = 2 * Degrees(MathF.Atan(around / 2 / Vector3.Distance(aim, targetPosition)));
        Fov = Maths.Lerp(Fov, Math.Min(goalviewFov, fov), paceToScorer * delta);
    }

    /// <summary>Returns a position well inside the post opposite the scorer, or elsewhere if a player or a post hides the ball
    /// from there.</summary>
    Vector3 GetPositionInNet(MatchSimulation match, float side, Vector3 ball)
    {
        const float behind = 1.7f, high = 1.7f, besidePost = 1;
        float half = (float)match.Defines.goalHalfWidth;
        foreach (float part in (ReadOnlySpan<float>)[0.7f, 0.1f, -0.5f])
        {
            Vector3 from = new((GoalLine + behind) * sideSign, high, half * part * side);
            float onLine = float.Lerp(from.Z, ball.Z, behind / Math.Max(behind, Math.Abs(ball.X - from.X)));
            if (Math.Abs(onLine) < half - besidePost && !IsHidden(ball, from)) return from;
        }
        return new((GoalLine + behind) * sideSign, high, half * 0.7f * side);
    }

    bool IsHidden(Vector3 ball, Vector3 from)
    {
        const float wide = 0.8f, beside = 1.5f;
        Vector3 offset = Flat(ball - from), along = Unit(offset);
        return Camera.Scene?.Players.Any(player =>
        {
            float far = Vector3.Dot(Flat(player.GroundPosition - from), along);
            return far > 0 && far < offset.Length() - beside
                && (Flat(player.GroundPosition - from) - along * far).Length() < wide;
        }) == true;
    }

    /// <summary>Returns the field of view: narrow for long shots, wide for a ball close to the goal.</summary>
    float GetFov(Vector3 ball)
    {
        const float visibleHeight = 8, minFov = 20;
        float fov = 2 * Degrees(MathF.Atan(visibleHeight / 2 / Vector3.Distance(ball, targetPosition)));
        return Math.Clamp(fov, minFov, goalviewFov);
    }

    /// <summary>Limits the height that the camera looks at: above the bar there is only sky, so such a shot leaves the
    /// image.</summary>
    Vector3 LimitHeight(Vector3 ball)
    {
        const float steepest = 0.14f;
        return ball with { Y = Math.Min(ball.Y, targetPosition.Y + steepest * Flat(ball - targetPosition).Length()) };
    }
}
