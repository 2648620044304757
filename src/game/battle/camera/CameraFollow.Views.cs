using Simulation;

namespace Game;

// Starts each view.
public sealed partial class CameraFollow
{
    const int enterStepCount = 40;
    const float enterStartFov = 25, enterEndFov = 17, followFov = 40, goalviewFov = 48, closeviewFov = 30;
    /// <summary>How far the dynamic view follows the ball to both sides of the centre spot, in metres.</summary>
    const int dynamicReach = 40;
    /// <summary>Distance behind the goal line of the point that replays aim at when they show the goal.</summary>
    const float behindGoal = 9;
    static readonly Vector3 enterPoint = new(0, 18, -60.5f), tvBasePosition = new(0, 19, -60), dynamicPosition = new(0, 18, -65);
    static readonly Quaternion enterStartRotation = Euler(20, 0), classicBaseRotation = Euler(17.5f, 0),
        tvBaseRotation = Euler(16.5f, 0), dynamicTurn = Euler(17, 0);

    readonly List<Vector3> enterPath = [];
    int enterStep;
    Quaternion enterEndRotation = classicBaseRotation;

    int sideSign = 1;
    Vector3 goalPosition, broadcastPosition, tvAim, tvSpeed;
    float tvSpread = 21;
    Quaternion goalRotation = Quaternion.Identity, broadcastRotation = classicBaseRotation;
    float currentFov = 17, backviewFov = 12, dynamicFov = 17;
    Vector3 classicBasePosition = enterPoint;
    float classicBaseFov = 17;

    Vector3 ClassicPosition => Match?.Options.IsSmallPitch == true ? new(0, 18, -55) : enterPoint;

    /// <summary>Starts the camera's flight to the kick-off.</summary>
    public void EnterGame()
    {
        Vector3 end;
        (end, enterEndRotation) = StoredView switch
        {
            ECameraMove.TV => (tvBasePosition, tvBaseRotation),
            ECameraMove.dynamic => (dynamicPosition, dynamicTurn),
            _ => (ClassicPosition, classicBaseRotation),
        };
        enterPath.Clear();
        // Ease in, by the cube of the time.
        for (int i = 0; i < enterStepCount; i++)
        {
            float t = i / (enterStepCount - 1f);
            enterPath.Add(Vector3.Lerp(enterPoint, end, t * t * t));
        }
        enterStep = 0;
        dynamicState = true;
        CameraMoveType = ECameraMove.entergame;
        ApplyClipPlanes();
        bool begins = Match?.Options.MatchBG is not { } story || story.StartMinute is 0 or 45 or 90 or 105;
        if (!begins || Launch.Instance?.Lesson?.SkipKickOff == true) SkipStartingAnim();
    }

    /// <summary>Jumps to the end of the flight in the next tick.</summary>
    public void SkipStartingAnim()
    {
        if (CameraMoveType != ECameraMove.entergame) return;
        enterStep = enterStepCount - 1;
    }

    void FinishEntering()
    {
        // Independent of the view in which the flight ended: replays may use the classic position in any match.
        classicBasePosition = ClassicPosition;
        broadcastRotation = enterEndRotation;
        currentFov = classicBaseFov = Match?.Options.IsSmallPitch == true ? 16 : 17;
        CameraMoveType = CameraDefaultType;
        if (CameraMoveType == ECameraMove.follow) (viewCamera.Fov, isCut) = (followFov, true);
        ApplyClipPlanes();
        enterStep = 0;
        enterPath.Clear();
    }

    /// <summary>Ignored if the view needs a player to look at and there is none.</summary>
    public void ChangeViewType(ECameraMove type, bool makeDefault)
    {
        viewRotation = null;
        if (Match is { } match && !SetUp(type, match)) return;
        if (type is not (ECameraMove.none or ECameraMove.entergame or ECameraMove.max)) CameraMoveType = type;
        if (makeDefault && IsForPlay(type)) CameraDefaultType = type;
        if (IsForPlay(type)) Cut();
        ApplyClipPlanes();
    }

    internal static bool IsForPlay(ECameraMove type) =>
        type is ECameraMove.classic or ECameraMove.TV or ECameraMove.dynamic or ECameraMove.follow;

    bool SetUp(ECameraMove type, MatchSimulation match) => type switch
    {
        _ when IsForPlay(type) => SetUpForPlay(type, match),
        ECameraMove.backview or ECameraMove.followview or ECameraMove.closeview or ECameraMove.goalview =>
            SetUpReplay(type, match),
        _ => SetUpSetPiece(type, match),
    };

    bool SetUpForPlay(ECameraMove type, MatchSimulation match)
    {
        Vector3 ball = targetball.Position;
        switch (type)
        {
            case ECameraMove.classic:
                Node.Rotation = broadcastRotation = classicBaseRotation;
                viewCamera.Fov = currentFov = 17;
                break;
            case ECameraMove.dynamic:
                ball = targetball.WorldPosition;
                float depth = GetFraction(ball.Z, -30, 30),
                    x = (2 * GetFraction(ball.X, -dynamicReach, dynamicReach) - 1) * dynamicReach * (1 - depth / 2);
                Node.Position = dynamicPosition with { X = x };
                (Node.Rotation, dynamicFov) = DynamicLens(depth, GetFraction(x, -30, 30));
                viewCamera.Fov = dynamicFov;
                break;
            case ECameraMove.follow:
                if (GetGroundPosition(match.GetPossessionPlayer()) is not { } carrier) return false;
                sideSign = match.GetLocalTeam().GetAttackDirection();
                goalPosition = carrier + 3 * Unit(carrier - ball);
                goalRotation = Look(goalPosition, ball, 15);
                goalPosition.Y = 2.5f;
                ApplyView(followFov);
                break;
        }
        return true;
    }

    bool SetUpReplay(ECameraMove type, MatchSimulation match)
    {
        sideSign = EventDirection(match);
        if (type == ECameraMove.backview)
        {
            goalPosition = new((GoalLine + 14) * sideSign, 8, 0);
            (goalRotation, backviewFov) = AimFromBehindGoal(target.Position, false);
            ApplyView(backviewFov);
            return true;
        }
        if (FocusPlayer(match) is not { } scorer) return false;
        Vector3 ball = targetball.Position;
        switch (type)
        {
            case ECameraMove.followview:
                goalPosition = scorer + FollowViewOff1 * Unit(scorer - ball);
                goalRotation = Look(goalPosition, ball, FollowViewRotX1);
                goalPosition.Y = FollowViewPosY1;
                ApplyView(followFov);
                break;
            case ECameraMove.closeview:
                goalPosition = GetClosePosition(ball, match);
                goalRotation = AimClose(match);
                ApplyView(closeviewFov);
                break;
            case ECameraMove.goalview:
                goalPosition = GetPositionInNet(match, scorer.Z > 0 ? -1 : 1, ball);
                goalRotation = Maths.Look(LimitHeight(ball) - goalPosition);
                ApplyView(GetGoalViewFov(ball));
                break;
        }
        return true;
    }

    /// <summary>Camera position in the net: well inside the post opposite the scorer, or elsewhere if a player or a post hides
    /// the ball from there.</summary>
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

    static bool IsHidden(Vector3 ball, Vector3 from)
    {
        const float wide = 0.8f, beside = 1.5f;
        Vector3 offset = Flat(ball - from), along = Unit(offset);
        return Launch.Instance?.Scene?.Players.Any(player =>
        {
            float far = Vector3.Dot(Flat(player.GroundPosition - from), along);
            return far > 0 && far < offset.Length() - beside
                && (Flat(player.GroundPosition - from) - along * far).Length() < wide;
        }) == true;
    }

    bool SetUpSetPiece(ECameraMove type, MatchSimulation match)
    {
        Vector3 spot = match.GetBall().PredictL(0).ToSceneVector();
        switch (type)
        {
            case ECameraMove.Cornerview:
                int sx = spot.X < 0 ? -1 : 1, sz = spot.Z < 0 ? -1 : 1;
                Node.Position = spot + new Vector3(5 * sx, 6.5f, 15 * sz);
                Node.Rotation = Euler(15, 20 * sx * sz + 90 * (sz + 1));
                viewCamera.Fov = 30;
                break;
            case ECameraMove.FreeKickview:
                sideSign = match.GetLocalTeam().GetAttackDirection();
                Vector3 goal = new(GoalLine * sideSign, 0, 0);
                spot += 12 * Unit(spot - goal);
                goalPosition = spot with { Y = 3 };
                goalRotation = Look(spot, goal, 8);
                ApplyView(20);
                break;
            case ECameraMove.Penaltyview:
                RestartState restart = match.GetReferee().GetRestartState();
                if (restart.active) sideSign = restart.position.x >= 0 ? 1 : -1;
                Node.Rotation = Euler(10, 90 * sideSign);
                viewCamera.Fov = 15;
                break;
        }
        return true;
    }

    void ApplyView(float fov)
    {
        Node.Rotation = goalRotation;
        Node.Position = goalPosition;
        viewCamera.Fov = fov;
    }

    (Quaternion, float) AimFromBehindGoal(Vector3 at, bool keepInPitch)
    {
        // `target` lags behind a hard shot, but the goal must be visible in time.
        float ahead = Math.Max(at.X * sideSign, targetball.WorldPosition.X * sideSign);
        float near = Math.Clamp((ahead - GoalLine + 48) / 50, 0, 1), farthest = GoalLine - 18;
        float x = keepInPitch ? Math.Clamp(at.X, -farthest, farthest) : at.X;
        return (Euler(5 + 18 * near, Degrees(MathF.Atan2(at.Z, goalPosition.X - x)) - 90), 12 + 22 * near);
    }

    /// <summary>Aims past the shooter at the goal or, for other events, at the player concerned.</summary>
    Quaternion AimClose(MatchSimulation match)
    {
        const float hips = 0.9f;
        return TargetGoal != 0 && FocusPlayer(match) is { } player ? Maths.Look(player with { Y = hips } - goalPosition)
            : Euler(8, -Degrees(MathF.Atan2(goalPosition.Z, goalPosition.X - (GoalLine + behindGoal) * sideSign)) - 90);
    }

    /// <summary>Position of the close view: behind the ball and the shooter, and slightly to the side, so that neither hides the
    /// goal.</summary>
    Vector3 GetClosePosition(Vector3 ball, MatchSimulation match)
    {
        const float behind = 8.5f, high = 3, middle = 3, aside = 2;
        float last = Math.Min(ball.X * sideSign, (FocusPlayer(match) ?? ball).X * sideSign);
        float z = ball.Z is > 0 and < middle ? ball.Z - aside : ball.Z is > -middle and <= 0 ? ball.Z + aside : ball.Z;
        return new((last - behind) * sideSign, high, z);
    }

    /// <summary>Rotation and field of view of the dynamic view. Both arguments range from 0 to 1: `depth` from the near to the
    /// far touchline, `along` from the left to the right goal.</summary>
    static (Quaternion Rotation, float Fov) DynamicLens(float depth, float along) =>
        (Euler(21 - 8 * depth, (2 * along - 1) * 10), 17 - 7 * depth);
}
