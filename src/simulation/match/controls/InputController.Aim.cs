namespace Simulation;

// Converts the stick's direction to the pitch. What "up" means depends on the camera.
public partial class InputController
{
    // Direction in which a free kick or corner is aimed, and the direction that "up" on the stick stands for.
    [Scratch] FixVector3 aim;
    [Scratch] bool aimLocked;
    [Scratch] long aimAngle;

    /// <summary>Sets the direction in which a restart is aimed when it begins. `locked`: the user cannot change it.</summary>
    internal void SetAimReference(FixVector3 direction, bool locked)
    {
        aim = direction;
        aimLocked = locked;
        aimAngle = direction.AngleToRaw(FixVector3.UnitY);
    }

    /// <summary>Aims a free kick or penalty at the goal line, and a corner into the penalty area, until the user moves the
    /// stick.</summary>
    internal void BeginAiming(SetPieceType kind)
    {
        var ball = match!.GetBall().PredictL(0);
        if (kind is SetPieceType.FreeKick or SetPieceType.Penalty)
            SetAimReference(match.GetLocalTeam().GetAttackDirection() > 0 ? FixVector3.UnitX : FixVector3.NegUnitX, false);
        else if (kind == SetPieceType.Corner)
            SetAimReference(new FixVector3(-50000 * SFixMath.SignLong(ball.x), -150000 * SFixMath.SignLong(ball.y), 0)
                .NormalizedOr(default), false);
    }

    void UpdateJoystick(in InputContext context)
    {
        joystick = stick;
        hasRawDirection = stick != default;
        if (match != null) ApplyCameraOrientation(context, match);
        IsMoving = joystick != default;
        joystick = joystick.NormalizedOr(default);
    }

    void ApplyCameraOrientation(in InputContext context, MatchSimulation match)
    {
        LockAim(match);
        bool isIdle = stick == default;
        var team = match.GetLocalTeam();
        var ball = match.GetBall().PredictL(0);
        long side = team.GetAttackDirection();
        switch (context.CameraMoveType)
        {
            case ECameraMove.Penaltyview:
                joystick = context.CameraSide < 1 ? new FixVector3(-stick.y, stick.x, 0) : new FixVector3(stick.y, -stick.x, 0);
                break;
            case ECameraMove.Cornerview:
                if (!aimLocked && !isIdle) aim = KeepOnPitch(stick.NormalizedOr(default).RotateXYRaw(aimAngle));
                joystick = aim;
                break;
            case ECameraMove.FreeKickview:
                if (!aimLocked && !isIdle) aim = TurnTowards(team.AttackedGoal - ball);
                joystick = aim;
                break;
            case ECameraMove.follow:
                joystick = side > 0 ? new FixVector3(stick.y, -stick.x, 0) : new FixVector3(-stick.y, stick.x, 0);
                break;
        }
    }

    /// <summary>Locks the direction of a free kick or corner as soon as the user begins to charge the kick.</summary>
    void LockAim(MatchSimulation match)
    {
        if (!match.IsPlayStopped() || match.GetControlSide() != match.GetLocalTeam().GetIndex()) return;
        if (match.GetSetPieceType() is not (SetPieceType.Corner or SetPieceType.FreeKick)) return;
        var player = match.GetLocalTeam().GetActiveSlotPlayer();
        bool kicked = player != null && player.HasPlannedTouch() && !player.IsPlannedTouchAhead();
        if (!kicked && player?.GetHumanController()?.ChargeMs > 0) aimLocked = true;
    }

    FixVector3 TurnTowards(FixVector3 direction)
    {
        // Slightly less than a quarter turn, so that straight up aims slightly to the left of the goal.
        SFix up = new SFix(15, 10);
        SFix heading = direction.NormalizedOr(default).AngleTo(FixVector3.UnitX);
        return stick.NormalizedOr(default).RotateXY(heading - up);
    }

    /// <summary>Limits the direction of a corner to the quadrant that lies on the pitch.</summary>
    FixVector3 KeepOnPitch(FixVector3 direction)
    {
        var reference = FixVector3.UnitY.RotateXYRaw(aimAngle);
        int sideX = SFixMath.SignLong(reference.x), sideY = SFixMath.SignLong(reference.y);
        if (SFixMath.SignLong(direction.x) == sideX && SFixMath.SignLong(direction.y) == sideY) return direction;
        bool alongGoalLine = stick.x < 0 == (sideX == sideY);
        return alongGoalLine ? new FixVector3(0, sideY * 10000, 0) : new FixVector3(sideX * 10000, 0, 0);
    }
}
