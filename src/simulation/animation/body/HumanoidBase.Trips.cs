namespace Simulation;

// Falls and stumbles after collisions.
public partial class HumanoidBase
{
    /// <summary>Makes the body stumble (`tripType` 1) or fall (2 or 3) in the next step. Ignored if the player holds the ball or
    /// his current clip cannot be interrupted. `direction`: unit vector of the trip.</summary>
    internal void RequestTrip(FixVector3 direction, int tripType)
    {
        if (match.GetHolder() == player || currentAnim.HasSpecialState() || interruption != InterruptionReason.None
            || currentAnim.actionType == PlayerActionType.Sliding)
            return;
        // The only trip that can interrupt another one is a fall after a stumble.
        if (currentAnim.actionType == PlayerActionType.Trip && (tripType < 2 || currentAnim.anim.Info.tripType != 1)) return;
        interruption = InterruptionReason.Trip;
        this.tripType = tripType;
        tripDirection = direction;
    }

    /// <summary>Adds a command for the trip. For falls, also adds commands for the other types of trip, in case no clip
    /// fits.</summary>
    void AddTripCommands(PlayerCommandList list, int tripType)
    {
        FillTripCommand(list.AcquireCommand(), tripDirection, tripType);
        if (tripType == 1) return;
        FillTripCommand(list.AcquireCommand(), tripDirection, tripType == 3 ? 2 : 3);
        FillTripCommand(list.AcquireCommand(), tripDirection, 1);
    }

    void FillTripCommand(PlayerCommand command, FixVector3 direction, int tripType)
    {
        command.actionType = PlayerActionType.Trip;
        command.hasDesiredDirection = false;
        command.hasBumpDirection = true;
        command.bumpDirection = direction.ToSVector3();
        command.hasTripType = true;
        command.tripType = tripType;
        command.desiredVelocity = motion.speed;
        command.isFree = false;
    }

    void FillContinueMovementCommand(PlayerCommand command, SFix speed)
    {
        command.actionType = PlayerActionType.Movement;
        command.hasDesiredDirection = true;
        command.hasDesiredLookAt = true;
        command.desiredVelocity = speed;
        command.desiredDirection = motion.direction;
        command.desiredLookAt = motion.position + motion.direction * 10;
        command.isFree = false;
    }
}
