namespace Simulation;

// Where the stick points on the pitch: what "up" means depends on where the camera stands.
public partial class InputController
{
    // Where a free kick or corner is aimed, and the direction that "up" stands for there.
    [Scratch] FixVector3 aim;
    [Scratch] bool aimLocked;
    [Scratch] long aimAngle;

    /// <summary>When a restart begins.</summary>
    public void SetAimReference(FixVector3 direction, bool locked)
    {
        aim = direction;
        aimLocked = locked;
        aimAngle = direction.AngleToRaw(FixVector3.UnitY);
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
        bool rests = stick == default;
        var team = match.GetLocalTeam();
        var ball = match.GetBall().PredictL(0);
        long side = team.GetAttackDirection();
        switch (context.CameraMoveType)
        {
            case ECameraMove.Penaltyview:
                joystick = context.CameraSide < 1 ? new FixVector3(-stick.y, stick.x, 0) : new FixVector3(stick.y, -stick.x, 0);
                break;
            case ECameraMove.Cornerview:
                if (!aimLocked && !rests) aim = KeepOnPitch(stick.NormalizedOr(default).RotateXYRaw(aimAngle));
                joystick = aim;
                break;
            case ECameraMove.FreeKickview:
                if (!aimLocked && !rests) aim = TurnTowards(team.AttackedGoal - ball);
                joystick = aim;
                break;
            case ECameraMove.follow:
                joystick = side > 0 ? new FixVector3(stick.y, -stick.x, 0) : new FixVector3(-stick.y, stick.x, 0);
                break;
        }
    }

    /// <summary>Once a free kick or corner is being charged, its direction stands.</summary>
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
        // A little less than a quarter turn: straight up comes out slightly left of the goal.
        SFix up = new SFix(15, 10);
        SFix heading = direction.NormalizedOr(default).AngleTo(FixVector3.UnitX);
        return stick.NormalizedOr(default).RotateXY(heading - up);
    }

    /// <summary>A corner is aimed within the quarter that lies on the pitch.</summary>
    FixVector3 KeepOnPitch(FixVector3 direction)
    {
        var reference = FixVector3.UnitY.RotateXYRaw(aimAngle);
        int sideX = SFixMath.SignLong(reference.x), sideY = SFixMath.SignLong(reference.y);
        if (SFixMath.SignLong(direction.x) == sideX && SFixMath.SignLong(direction.y) == sideY) return direction;
        bool alongGoalLine = stick.x < 0 == (sideX == sideY);
        return alongGoalLine ? new FixVector3(0, sideY * 10000, 0) : new FixVector3(sideX * 10000, 0, 0);
    }
}
