using Simulation;

namespace Game;

// How each view goes along with play.
public sealed partial class CameraFollow
{
    MatchPlayer? lastControlledPlayer;
    float possessionTimer, easedAttackSign;

    /// <summary>What the pictures from the stand leave in front of the ball, towards the goal that is attacked, in
    /// metres.</summary>
    const float room = 4;
    /// <summary>So much more, as soon as somebody swings his leg for a long ball.</summary>
    const float longRoom = 8;
    /// <summary>Above 1 the camera is ahead of a ball that runs on.</summary>
    const float anticipation = 1.5f;
    Vector3 trail;
    float easedRoom, goalmouth;
    /// <summary>How far it turns after the ball, in degrees, and where it would look by itself.</summary>
    Vector2 chase;
    Quaternion? own;
    /// <summary>Of `FOVOffset`, what it has come nearer by now.</summary>
    float zoom;

    protected override void OnLateUpdate()
    {
        if (stopped || Match is not { } match || match.IsGameOver()) return;
        float delta = cut ? 10 : App.Delta;
        // Only by now the ball is shown where it has been put.
        if (cut) BallAverage.Ins?.Reset();
        cut = false;
        if (own is { } rotation) Node.Rotation = rotation;
        own = null;
        zoom = Maths.Lerp(zoom, FOVOffset, FOVChangeSpeed * delta);
        switch (CameraMoveType)
        {
            case ECameraMove.classic: FollowClassic(match, delta); break;
            case ECameraMove.TV: FollowTV(match, delta); break;
            case ECameraMove.dynamic: FollowDynamic(match, delta); break;
            case ECameraMove.follow: FollowPlayer(match, delta); break;
            case ECameraMove.entergame: Enter(); break;
            case ECameraMove.backview: FollowFromBehindGoal(delta); break;
            case ECameraMove.followview: FollowScorer(match, delta); break;
            case ECameraMove.closeview: FollowClose(match, delta); break;
            case ECameraMove.goalview: FollowFromGoal(match, delta); break;
            case ECameraMove.Penaltyview:
                sideSign = target.Position.X < 0 ? -1 : 1;
                Node.Position = broadcastPosition = new((GoalLine - 35) * sideSign, 6, 0);
                break;
        }
        PosSide = Node.WorldPosition.X > 0 ? 1 : -1;
        if (IsForPlay(CameraMoveType)) HoldBall(match, delta);
        else if (CameraMoveType is ECameraMove.followview or ECameraMove.closeview) Carry();
    }

    readonly PerlinNoise hand = new(2, 0.7f, 0.9f, 1);

    /// <summary>Among the men it is carried on a shoulder, and never quite at rest.</summary>
    void Carry()
    {
        own = Node.Rotation;
        Vector3 angles = Maths.ToAngles(Node.Rotation);
        float now = (float)App.Now;
        Node.Rotation = Euler(angles.X + hand.Get(now, 0.5f), angles.Y + hand.Get(now, 9.5f));
    }

    /// <summary>A high ball or a quick one may leave the middle of the picture, but not the picture.</summary>
    void HoldBall(MatchSimulation match, float delta)
    {
        // Beside it there must be room for who plays it.
        const float high = 0.86f, low = 0.6f, wide = 0.74f;
        // What flies past the camera is gone.
        const float tooNear = 5;
        own = Node.Rotation;
        Vector3 at = Vector3.Transform(targetball.WorldPosition - Node.Position, Quaternion.Conjugate(Node.Rotation));
        float half = MathF.Tan(viewCamera.Fov * MathF.PI / 360), across = half * App.Width / App.Height;
        // Before a corner the men are what matters, and nobody runs after a ball that is out.
        bool isOut = Math.Abs(targetball.WorldPosition.X) > GoalLine + 4;
        bool follows = at.Z > tooNear && !isOut
            && match.GetReferee().GetRestartState() is not { active: true, kind: SetPieceType.Corner };
        Vector2 beyond = follows ? new(Beyond(at.X / at.Z, across * wide), Beyond(at.Y / at.Z, half * high)) : default;
        // However high it flies, the grass below it stays in the picture: the stand plays no football.
        Vector3 below = Vector3.Transform(Flat(targetball.WorldPosition) - Node.Position, Quaternion.Conjugate(Node.Rotation));
        beyond.Y = Math.Min(beyond.Y, Math.Max(0, Degrees(MathF.Atan(below.Y / below.Z) + MathF.Atan(half * low))));
        chase = Maths.Lerp(chase, beyond, 8 * delta);
        Vector3 angles = Maths.ToAngles(Node.Rotation);
        Node.Rotation = Euler(angles.X - chase.Y, angles.Y + chase.X);

        static float Beyond(float way, float most) => Degrees(MathF.Atan(way) - MathF.Atan(Math.Clamp(way, -most, most)));
    }

    /// <summary>The calm point is behind a ball that runs. Whoever watches wants to see where it goes.</summary>
    Vector3 LookAhead(MatchSimulation match, float delta)
    {
        trail = Maths.Lerp(trail, Flat(targetball.WorldPosition - target.Position), 2.2f * delta);
        // After a goal the others have the ball, but it lies in the net.
        float attack = match.GetRestartFlag() ? EventDirection(match)
            : match.GetTeam(match.GetControlSide())?.GetAttackDirection() ?? 0;
        float ahead = match.GetPossessionPlayer()?.BrainMark == true ? room + longRoom : room;
        easedRoom = Maths.Lerp(easedRoom, attack * ahead, delta);
        // A corner is aimed at the men before the goal.
        RestartState restart = match.GetReferee().GetRestartState();
        bool corner = restart.active && restart.kind == SetPieceType.Corner;
        goalmouth = Maths.Lerp(goalmouth, corner ? 0.65f : 0, (corner ? 3 : 0.9f) * delta);
        Vector3 at = target.Position + trail * anticipation;
        return new(at.X + easedRoom, 0, at.Z * (1 - goalmouth));
    }

    void FollowClassic(MatchSimulation match, float delta)
    {
        Vector3 at = LookAhead(match, delta);
        float x = Math.Clamp(at.X, PosXFollow.X - 1, PosXFollow.Y + 1);
        if (match.Options.IsSmallPitch)
        {
            x = Math.Clamp(at.X, -19.5f, 19.5f);
            (RotZPositiveChangePercent, RotZNagetiveChangePercent) = (0.03f, 0.1f);
        }
        Node.Position = broadcastPosition = classicBasePosition + new Vector3(x, 0, Math.Clamp(at.Z, PosZFollow.X, PosZFollow.Y));

        float half = (float)GameDefines.pitchHalfH_Eleven, turn = classicBaseRotation.X, fovZ = classicBaseFov;
        if (at.Z < -1)
        {
            float t = Math.Min((-1 - at.Z) / (half - 6), 1);
            turn *= 1 + t * (RotZNagetiveChangePercent + 0.01f);
            fovZ *= 1 + t * (2 * RotZNagetiveChangePercent - 0.2f);
        }
        else if (at.Z > 5)
        {
            float t = Math.Min((at.Z - 5) / (half - 10), 1);
            turn *= 1 - t * (RotZPositiveChangePercent + 0.04f);
            fovZ *= 1 - t * (RotZPositiveChangePercent + 0.1f);
        }
        broadcastRotation.X = Maths.Lerp(broadcastRotation.X, turn, RotZChangeSpeed * delta);
        Node.Rotation = broadcastRotation;

        float fovX = fovZ, width = (float)match.Defines.pitchHalfW;
        if (at.X < FOVChangePos.X || at.X > FOVChangePos.Y)
            fovX *= 1 - Math.Min((Math.Abs(at.X) - FOVChangePos.Y) / (width - FOVChangePos.Y), 1) * FOVChangePercent_Pos;
        float fov = Math.Min(fovX, ZoomOnPlayer(match, fovX, fovZ, delta));
        currentFov = dynamicState ? Maths.Lerp(currentFov, FOVOffset + fov, FOVChangeSpeed * delta) : classicBaseFov;
        viewCamera.Fov = currentFov;
    }

    float ZoomOnPlayer(MatchSimulation match, float fovX, float fovZ, float delta)
    {
        MatchPlayer? player = match.GetLocalTeam().GetActiveSlotPlayer();
        bool same = player != null && player == lastControlledPlayer;
        lastControlledPlayer = player;
        possessionTimer = same ? possessionTimer + delta : 0;
        return same && possessionTimer >= PossessionTimeMax ? fovZ * (1 - FOVChangePercent_Player) : fovX;
    }

    /// <summary>Stands high beside the halfway line and turns after play: at the ends the stands behind the goals are
    /// seen.</summary>
    void FollowTV(MatchSimulation match, float delta)
    {
        Vector3 at = LookAhead(match, delta);
        float tvEnd = GoalLine - 7;
        at = new(Math.Clamp(at.X, -tvEnd, tvEnd), 0, Math.Clamp(at.Z, -24, 15));
        tvAim = Maths.Damp(tvAim, at, ref tvSpeed, 0.5f, delta);
        // Restarts from the goal and the centre spot go far.
        RestartState restart = match.GetReferee().GetRestartState();
        bool far = restart.active && !match.GetRestartFlag() && restart.kind is SetPieceType.GoalKick or SetPieceType.KickOff;
        tvSpread = Maths.Lerp(tvSpread, far ? 28 : 19.5f - 2.5f * Math.Abs(tvAim.X) / tvEnd, (far ? 2 : 0.8f) * delta);
        Node.Position = broadcastPosition = tvBasePosition + new Vector3(0.45f * tvAim.X, 0, 0);
        Vector3 way = tvAim + new Vector3(0, tvSpread * 0.07f, 0) - Node.Position;
        Node.Rotation = Maths.Look(way);
        viewCamera.Fov = 2 * Degrees(MathF.Atan(tvSpread / 2 / way.Length())) + zoom;
    }

    void FollowDynamic(MatchSimulation match, float delta)
    {
        Vector3 ball = targetball.WorldPosition;
        float attack = match.GetTeam(match.GetControlSide())?.GetAttackDirection() ?? 0;
        easedAttackSign = Maths.Lerp(easedAttackSign, attack, 1.5f * delta);
        float along = Part(ball.X, -40, 40), across = Part(ball.Z, -20, 15);
        float x = (2 * along - 1) * 40 * (1 - Part(ball.Z, -30, 30) / 3) + 4 * along * easedAttackSign;
        goalPosition = new(x, 20, -71);
        goalRotation = Euler(21 - 8 * across, (2 * along - 1) * 10);
        dynamicFov = Maths.Lerp(dynamicFov, 17 - 7 * across, 1.5f * delta);
        viewCamera.Fov = dynamicFov + zoom;
        Ease(1.5f * delta);
    }

    /// <summary>Along the pitch, always the same way, so that the keys keep their meaning: behind the man who is steered, and
    /// behind the ball. Where nobody steers, the ball is enough.</summary>
    void FollowPlayer(MatchSimulation match, float delta)
    {
        RestartState restart = match.GetReferee().GetRestartState();
        // Until everybody is put in his place, as he was before the whistle: sides may change, and the men come to a corner.
        bool stands = !restart.active || match.GetMatchTimeMs() > restart.startTime;
        if (stands) sideSign = match.GetLocalTeam().GetAttackDirection();
        Vector3 at = LookAhead(match, delta);
        at.X = Math.Clamp(at.X, -GoalLine, GoalLine);
        bool waits = stands && restart is { active: true, kind: SetPieceType.Corner };
        if (waits) LookAtCorner(restart.position.ToSceneVector());
        cornerLeft = waits ? flight : cornerLeft - delta;
        if (cornerLeft <= 0)
        {
            if (match.GetUserSide() < 0) LookBehindBall(at);
            else LookBehindMan(match, at);
        }
        // A ball that is played back must not roll out under the camera.
        bool backs = (Node.Position.X - goalPosition.X) * sideSign > 3;
        // Calmly away from a corner.
        float pace = Math.Clamp(1.5f - 2 * cornerLeft, 1.5f, 4);
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, pace * delta);
        Node.Position = Maths.Damp(Node.Position, goalPosition, ref followSpeed, backs ? 0.12f : 1 / pace, delta);
        // So near by it takes more to be noticed.
        viewCamera.Fov = followFov + 2 * zoom;
    }

    /// <summary>Inside the boards, beside the pitch and behind the goals.</summary>
    const float boards = 38, end = 59;
    /// <summary>Seconds until a corner has come down among the men; so long it is shown as before the kick.</summary>
    const float flight = 1.1f;
    float cornerLeft;
    Vector3 followSpeed;

    void LookBehindBall(Vector3 at)
    {
        Vector3 goal = new(75 * sideSign, 0, 0);
        goalPosition = at - 17 * Unit(goal - at);
        goalPosition = new(Math.Clamp(goalPosition.X, -end, end), 5.5f, Math.Clamp(goalPosition.Z, -boards, boards));
        goalRotation = Maths.Look(at + 3 * Unit(goal - at) + new Vector3(0, 0.8f, 0) - goalPosition);
    }

    void LookBehindMan(MatchSimulation match, Vector3 at)
    {
        MatchTeam team = match.GetLocalTeam();
        Vector3 man = Standing(team.GetActiveSlotPlayer() ?? team.GetControlledPlayer()) ?? at;
        float apart = Math.Abs(man.Z - at.Z), last = Math.Min(man.X * sideSign, at.X * sideSign), across = (man.Z + at.Z) / 2;
        float from = Math.Max(last - 9 - 0.7f * apart, -end);
        // From behind the own goal over the crossbar, not through the net, and down at the men before it. A goal kick goes far.
        float above = Math.Clamp((-from - GoalLine) * 0.6f, 0, 3.5f);
        bool isFar = match.GetReferee().GetRestartState() is { active: true, kind: SetPieceType.GoalKick };
        goalPosition = new(from * sideSign, 5 + 0.1f * apart + above, Math.Clamp(across, -boards, boards));
        // A little towards the goal.
        goalRotation = Maths.Look(new Vector3((from + (isFar ? 18 : 20 - above)) * sideSign, 0, 0.85f * across) - goalPosition);
    }

    /// <summary>The flag at one edge of the picture, the far post at the other. Before the own goal from behind it: up must not
    /// mean back for who defends.</summary>
    void LookAtCorner(Vector3 flag)
    {
        int half = Math.Sign(flag.X);
        bool isOwn = half != sideSign;
        goalPosition = isOwn ? new(flag.X + 6.5f * half, 9, -0.42f * flag.Z) : new(flag.X - 38 * half, 7, 0.35f * flag.Z);
        Vector3 middle = isOwn ? new(flag.X - 11 * half, 0, 0.25f * flag.Z) : new(flag.X, 0, 0.37f * flag.Z);
        goalRotation = Maths.Look(middle - goalPosition);
    }

    void Enter()
    {
        if (enterPath.Count == 0) return;
        float t = enterStep / (enterStepCount - 1f);
        Node.Position = broadcastPosition = enterPath[enterStep];
        Node.Rotation = Maths.Slerp(enterStartRotation, enterEndRotation, t);
        viewCamera.Fov = Maths.Lerp(enterStartFov, enterEndFov, t);
        if (++enterStep >= enterStepCount) FinishEntering();
    }

    void FollowFromBehindGoal(float delta)
    {
        Vector3 at = target.Position;
        (Quaternion turn, float fov) = AimFromBehindGoal(at, true);
        if (at.X * sideSign >= GoalLine + 12) return;
        goalRotation = turn;
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, 8 * delta);
        viewCamera.Fov = backviewFov = Maths.Lerp(backviewFov, fov, 8 * delta);
    }

    void FollowScorer(MatchSimulation match, float delta)
    {
        if (FocusPlayer(match) is not { } player) return;
        Vector3 ball = targetball.Position, aim = new((GoalLine + 9) * (sideSign < 1 ? -1 : 1), 0, 0);
        goalPosition = player + FollowViewOff1 * Unit(player - ball);
        Quaternion toBall = Look(goalPosition, ball, FollowViewRotX1);
        Quaternion toGoal = Look(player + FollowViewOff1 * Unit(player - aim), aim, FollowViewRotX1);
        // Between ball and goal, nearer to the ball the further they are apart.
        Vector3 point = Vector3.Lerp(aim, ball, Math.Clamp(0.9f * Math.Abs(toBall.Y - toGoal.Y), 0.1f, 0.8f));
        goalPosition = player + FollowViewOff1 * Unit(player - point);
        goalRotation = Look(goalPosition, point, FollowViewRotX1);
        goalPosition.Y = FollowViewPosY1;
        goalPosition.Z += FollowViewOffset3;
        Ease(delta);
    }

    void FollowClose(MatchSimulation match, float delta)
    {
        sideSign = EventDirection(match);
        Vector3 ball = targetball.Position;
        if (Math.Abs(ball.X) < 55) goalPosition.X = 0.8f * ball.X;
        goalPosition.Y = 3;
        goalPosition.Z = BesideMiddle(ball.Z);
        goalRotation = AimAtGoal();
        viewCamera.Fov = 40;
        Ease(1.5f * delta);
    }

    void FollowFromGoal(MatchSimulation match, float delta)
    {
        Vector3 ball = targetball.Position;
        const float chest = 1.2f, around = 5.5f;
        // What comes in it lets fly past, and looks who is glad about it.
        bool isIn = ball.X * sideSign >= (float)match.Defines.pitchHalfW;
        Vector3 aim = isIn && FocusPlayer(match) is { } scorer ? scorer with { Y = chest } : ball;
        if (!isIn || aim != ball) goalRotation = Maths.Look(aim - goalPosition);
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, (isIn ? 4 : 2) * delta);
        if (!isIn || aim == ball) return;
        float fov = 2 * Degrees(MathF.Atan(around / 2 / Vector3.Distance(aim, goalPosition)));
        viewCamera.Fov = Maths.Lerp(viewCamera.Fov, Math.Min(goalviewFov, fov), 4 * delta);
    }

    void Ease(float t)
    {
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, t);
        Node.Position = Maths.Lerp(Node.Position, goalPosition, t);
    }
}
