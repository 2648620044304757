namespace Simulation;

/// <summary>Commands that move a player without the ball.</summary>
static class MovementCommands
{
    /// <summary>`speed` in m/s.</summary>
    public static void AddMovement(this PlayerCommandList commands, FixVector3 direction, SFix speed, FixVector3 lookAt)
    {
        var command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Movement;
        command.hasDesiredDirection = true;
        command.desiredDirection = direction;
        command.desiredVelocity = speed;
        command.hasDesiredLookAt = true;
        command.desiredLookAt = lookAt;
        command.isFree = false;
    }

    /// <summary>Adds a clip that is only played if it fits his speed. Otherwise the next command counts. `clip`: its
    /// `specialvar1`.</summary>
    public static void AddSpecialClip(this PlayerCommandList commands, int clip, FixVector3 direction, SFix speed)
    {
        var command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Special;
        command.hasSpecialVar1 = true;
        command.specialVar1 = clip;
        command.hasDesiredDirection = true;
        command.desiredDirection = direction;
        command.desiredVelocity = speed;
        command.isFree = false;
    }

    public static void AddReaction(this PlayerCommandList commands, Reaction reaction, FixVector3 direction, SFix speed) =>
        commands.AddSpecialClip((int)reaction, direction, speed);
}
