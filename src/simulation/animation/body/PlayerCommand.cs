namespace Simulation;

/// One wish for what a body should do next. Whoever fills it clears `isFree` last.
public sealed class PlayerCommand
{
    public bool isFree;
    public PlayerActionType actionType = PlayerActionType.Movement;

    /// Direction, speed and look-at point below steer the choice of a clip.
    public bool hasDesiredDirection;
    /// On the pitch, without height.
    public FixVector3 desiredDirection;
    /// For `Interfere`: only clips of the one best direction.
    public TriState bestDirectionOnly = TriState.Dynamic;
    /// m/s
    public SFix desiredVelocity;
    public bool hasDesiredLookAt;
    /// A point on the ground.
    public FixVector3 desiredLookAt;

    public bool hasKickMotion;
    public readonly PlayerPairMotion kickMotion = new();
    public BallTouchOutcome touchOutcome;

    public bool hasTripType;
    public int tripType = 1;
    public bool hasBumpDirection;
    public SVector3 bumpDirection;

    /// Must fit the clip's own "specialvar1" and "specialvar2".
    public bool hasSpecialVar1;
    public int specialVar1;
    public bool hasSpecialVar2;
    public int specialVar2;

    public SpecialMoveCommand specialMoves;
    /// ms that a kick button has been held; survives `Release`.
    [Scratch] public int holdTime;
    /// What the reports for the server say about this wish.
    [Scratch] public string debug = "";
    public TechniqueActivationRecord? buffState;

    public void Release()
    {
        isFree = true;
        actionType = PlayerActionType.Movement;
        hasDesiredDirection = false;
        desiredDirection = default;
        bestDirectionOnly = TriState.Dynamic;
        desiredVelocity = default;
        hasDesiredLookAt = false;
        desiredLookAt = default;
        hasKickMotion = false;
        kickMotion.Reset();
        touchOutcome = BallTouchOutcome.Normal;
        hasTripType = false;
        tripType = 1;
        hasBumpDirection = false;
        bumpDirection = default;
        hasSpecialVar1 = false;
        specialVar1 = 0;
        hasSpecialVar2 = false;
        specialVar2 = 0;
        specialMoves = SpecialMoveCommand.None;
        debug = "";
        buffState = null;
    }

    /// Everything but `isFree`, which belongs to the list an entry lives in.
    public void CopyFrom(PlayerCommand other)
    {
        actionType = other.actionType;
        hasDesiredDirection = other.hasDesiredDirection;
        desiredDirection = other.desiredDirection;
        bestDirectionOnly = other.bestDirectionOnly;
        desiredVelocity = other.desiredVelocity;
        hasDesiredLookAt = other.hasDesiredLookAt;
        desiredLookAt = other.desiredLookAt;
        hasKickMotion = other.hasKickMotion;
        kickMotion.CopyFrom(other.kickMotion);
        touchOutcome = other.touchOutcome;
        hasTripType = other.hasTripType;
        tripType = other.tripType;
        hasBumpDirection = other.hasBumpDirection;
        bumpDirection = other.bumpDirection;
        hasSpecialVar1 = other.hasSpecialVar1;
        specialVar1 = other.specialVar1;
        hasSpecialVar2 = other.hasSpecialVar2;
        specialVar2 = other.specialVar2;
        specialMoves = other.specialMoves;
        holdTime = other.holdTime;
        debug = other.debug;
        buffState = other.buffState;
    }
}

/// The wishes of one player in the order in which his body tries them. Entries are used again and again.
public sealed class PlayerCommandList
{
    public readonly List<PlayerCommand> commands = new(8);

    /// An entry to fill. Until its `isFree` is cleared, the next call hands out the same one.
    public PlayerCommand AcquireCommand()
    {
        foreach (var command in commands)
        {
            if (!command.isFree) continue;
            command.buffState?.Reset();
            command.buffState = null;
            return command;
        }
        var added = new PlayerCommand();
        commands.Add(added);
        return added;
    }

    public void ReleaseAll()
    {
        foreach (var command in commands) command.Release();
    }
}
