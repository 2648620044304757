using Simulation;

namespace Game;

// How each view goes along with play.
public sealed partial class CameraFollow
{
    MatchTeam? localTeam;
    MatchPlayer? lastControlledPlayer;
    float possessionTimer, easedAttackSign;

    protected override void OnLateUpdate()
    {
        if (stopped || Match is not { } match || match.IsGameOver()) return;
        float delta = App.Delta;
        switch (CameraMoveType)
        {
            case CameraMoveType.classic: FollowClassic(match, delta); break;
            case CameraMoveType.TV: FollowTV(delta); break;
            case CameraMoveType.dynamic: FollowDynamic(match, delta); break;
            case CameraMoveType.follow: FollowPlayer(match, delta); break;
            case CameraMoveType.entergame: Enter(); break;
            case CameraMoveType.backview: FollowFromBehindGoal(delta); break;
            case CameraMoveType.followview: FollowScorer(match, delta); break;
            case CameraMoveType.closeview: FollowClose(match, delta); break;
            case CameraMoveType.goalview: FollowFromGoal(match, delta); break;
            case CameraMoveType.Penaltyview:
                sideSign = target.Position.X < 0 ? -1 : 1;
                Node.Position = broadcastPosition = new(18 * sideSign, 6, 0);
                break;
        }
        PosSide = Node.WorldPosition.X > 0 ? 1 : -1;
    }

    void FollowClassic(MatchSimulation match, float delta)
    {
        Vector3 at = target.Position;
        float x = Math.Clamp(at.X, PosXFollow.X - 1, PosXFollow.Y + 1);
        if (match.Options.IsSmallPitch)
        {
            x = Math.Clamp(at.X, -19.5f, 19.5f);
            (RotZPositiveChangePercent, RotZNagetiveChangePercent) = (0.03f, 0.1f);
        }
        Node.Position = broadcastPosition = classicBasePosition + new Vector3(x, 0, Math.Clamp(at.Z, PosZFollow.X, PosZFollow.Y));

        float half = (float)GameDefines.pitchHalfH_Eleven, turn = classicTurn.X, fovZ = classicBaseFov;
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
        if (dynamicState) viewCamera.Fov = currentFov = Maths.Lerp(currentFov, FOVOffset + fov, FOVChangeSpeed * delta);
        else currentFov = viewCamera.Fov = classicBaseFov;
    }

    float ZoomOnPlayer(MatchSimulation match, float fovX, float fovZ, float delta)
    {
        localTeam ??= match.GetLocalTeam();
        MatchPlayer? player = localTeam.GetActiveSlotPlayer();
        bool same = player != null && player == lastControlledPlayer;
        lastControlledPlayer = player;
        possessionTimer = same ? possessionTimer + delta : 0;
        return same && possessionTimer >= PossessionTimeMax ? fovZ * (1 - FOVChangePercent_Player) : fovX;
    }

    void FollowTV(float delta)
    {
        Vector3 at = target.Position;
        broadcastPosition = tvBasePosition + new Vector3(
            Math.Clamp(at.X, PosXFollow.X, PosXFollow.Y), 0, Math.Clamp(at.Z, PosZFollow.X, PosZFollow.Y));
        float half = (float)GameDefines.pitchHalfH_Eleven, turn = tvTurn.X, fov = tvBaseFov;
        if (at.Z < 0)
        {
            float t = Math.Min(-at.Z / (half - 15), 1) * 0.33f;
            broadcastPosition.Z *= 1 + t / 1.8f;
            turn *= 1 + t;
            fov *= 1 + 1.8f * t;
        }
        else if (at.Z > 5)
        {
            float k = 1 - 0.19f * Math.Min(Math.Abs(at.Z - 10) / (half - 20), 1);
            turn *= k;
            fov *= k;
        }
        Node.Position = broadcastPosition;
        broadcastRotation.X = Maths.Lerp(broadcastRotation.X, turn, 2 * delta);
        Node.Rotation = broadcastRotation;
        viewCamera.Fov = Maths.Lerp(viewCamera.Fov, fov, 2 * delta);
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
        viewCamera.Fov = Maths.Lerp(viewCamera.Fov, 17 - 7 * across, 1.5f * delta);
        Ease(1.5f * delta);
    }

    void FollowPlayer(MatchSimulation match, float delta)
    {
        sideSign = match.GetLocalTeam().GetAttackDirection();
        int side = sideSign < 1 ? -1 : 1;
        Vector3 ball = targetball.Position, goal = new(60 * side, 0, 0);
        Vector3 from = Standing(match.GetLocalTeam().GetActiveSlotPlayer() ?? match.GetLocalTeam().GetControlledPlayer()) ?? ball, ahead = new(ball.X + side, 0, ball.Z);
        goalPosition = from + 6 * Unit(from - ahead);
        goalRotation = match.GetSetPieceType() == SetPieceType.FreeKick
            ? Look(from + 6 * Unit(from - goal), goal, 15)
            : Look(goalPosition, ahead, 15);
        goalPosition.Y = 3;
        Ease(3 * delta);
    }

    void Enter()
    {
        if (enterPath.Count == 0) return;
        float t = enterStep / (enterStepCount - 1f);
        Node.Position = broadcastPosition = enterPath[enterStep];
        Node.Rotation = Maths.Slerp(enterStart, enterEnd, t);
        viewCamera.Fov = Maths.Lerp(enterStartFov, enterEndFov, t);
        if (++enterStep >= enterStepCount) FinishEntering();
    }

    void FollowFromBehindGoal(float delta)
    {
        Vector3 at = target.Position;
        (Quaternion turn, float fov) = AimFromBehindGoal(at, true);
        if (at.X * sideSign >= 65) return;
        goalRotation = turn;
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, 8 * delta);
        viewCamera.Fov = backviewFov = Maths.Lerp(backviewFov, fov, 8 * delta);
    }

    void FollowScorer(MatchSimulation match, float delta)
    {
        if (FocusPlayer(match) is not { } player) return;
        Vector3 ball = targetball.Position, aim = new(62 * (sideSign < 1 ? -1 : 1), 0, 0);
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
        if (ball.X * match.GetTeam(0)!.GetAttackDirection() < 55) goalRotation = Look(goalPosition, ball, 2.5f);
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, 2 * delta);
    }

    void Ease(float t)
    {
        Node.Rotation = Maths.Slerp(Node.Rotation, goalRotation, t);
        Node.Position = Maths.Lerp(Node.Position, goalPosition, t);
    }
}
