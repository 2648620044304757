namespace Simulation;

// After a goal: the picture that everybody remembers.
public sealed partial class AiPlayerController
{
    /// What clips call these, as `specialvar1`.
    enum Joy { Wings = 10, Knees = 11, Fist = 12, Sorrow = 13 }

    /// The scorer runs to the corner flag with his arms wide and ends on his knees or with a fist in the air, his team-mates run
    /// to him, the others hold their heads.
    void MoveAfterGoal(PlayerCommandList commands)
    {
        const ulong run = 1100;
        const long far = 400000, atHisSide = 25000;
        var position = Me.GetPosition();
        var heading = Me.GetRunDirection();
        var scorer = Team.GetBallHolder();
        bool rejoices = match.GetEventSide() == Team.GetIndex() && scorer != null;
        if (!rejoices)
        {
            if (match.GetEventSide() != Team.GetIndex() && Me.GetPlayerIndex() % 3 != 0)
                Show(commands, Joy.Sorrow, heading, GameDefines.kIdleVelocity);
            AddMovement(commands, heading, GameDefines.kIdleVelocity, BallOnGround);
            return;
        }

        var defines = match.Defines;
        bool scored = scorer == owner;
        long side = scorer!.GetPosition().y >= 0 ? 1 : -1;
        var flag = new FixVector3(Team.GetAttackDirection() * (defines.pitchHalfWL - 30000),
            side * (defines.pitchHalfHL - 30000), 0);
        var way = (scored ? flag : scorer.GetPosition()) - position;
        long distance = way.Magnitude();
        var direction = way.NormalizedOr(heading);
        bool arrives = scored ? match.CelebrationTime > run || distance < atHisSide : distance < atHisSide;
        bool knees = (scorer.GetPlayerIndex() + match.GetStatistics().GetGoalCount(Team.GetIndex())) % 2 == 0;
        if (arrives)
            Show(commands, scored && knees && Me.GetMoveState() != Gait.Idle ? Joy.Knees : Joy.Fist, direction,
                GameDefines.kIdleVelocity);
        // Who is too far away for a hug throws up his fist where he is.
        else if (distance > far) Show(commands, Joy.Fist, direction, GameDefines.kIdleVelocity);
        else Show(commands, Joy.Wings, direction, GameDefines.kSprintVelocity);
        AddMovement(commands, direction, arrives || distance > far ? GameDefines.kIdleVelocity : GameDefines.kSprintVelocity,
            position + direction * 10);
    }

    /// Only where a clip fits his pace; else he does what comes after it.
    static void Show(PlayerCommandList commands, Joy joy, FixVector3 direction, SFix speed)
    {
        var command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Special;
        command.hasSpecialVar1 = true;
        command.specialVar1 = (int)joy;
        command.hasDesiredDirection = true;
        command.desiredDirection = direction;
        command.desiredVelocity = speed;
        command.isFree = false;
    }
}
