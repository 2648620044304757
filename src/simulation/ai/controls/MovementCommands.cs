namespace Simulation;

/// <summary>Adds commands that move a player.</summary>
static class MovementCommands
{
    /// <summary>Adds a command for the caller to complete. It is ignored until the caller sets `isFree` to false. `speed` in
    /// m/s.</summary>
    public static PlayerCommand BeginCommand(this PlayerCommandList commands, PlayerActionType action, FixVector3 direction,
        SFix speed)
    {
        var command = commands.AcquireCommand();
        command.actionType = action;
        command.hasDesiredDirection = true;
        command.desiredDirection = direction;
        command.desiredVelocity = speed;
        return command;
    }

    public static void LookAt(this PlayerCommand command, FixVector3 point)
    {
        command.hasDesiredLookAt = true;
        command.desiredLookAt = point;
    }

    public static void AddMovement(this PlayerCommandList commands, FixVector3 direction, SFix speed, FixVector3 lookAt)
    {
        var command = commands.BeginCommand(PlayerActionType.Movement, direction, speed);
        command.LookAt(lookAt);
        command.isFree = false;
    }

    /// <summary>Adds a command to play a special clip. `clip`: the clip's property `specialvar1`. If the clip does not fit the
    /// player's speed, the next command counts instead.</summary>
    public static void AddSpecialClip(this PlayerCommandList commands, int clip, FixVector3 direction, SFix speed)
    {
        var command = commands.BeginCommand(PlayerActionType.Special, direction, speed);
        command.hasSpecialVar1 = true;
        command.specialVar1 = clip;
        command.isFree = false;
    }

    public static void AddReaction(this PlayerCommandList commands, Reaction reaction, FixVector3 direction, SFix speed) =>
        commands.AddSpecialClip((int)reaction, direction, speed);
}
