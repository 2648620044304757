namespace Simulation;

/// <summary>A command for the next action of a body. After filling in a command from a list, set `isFree` to false: until then,
/// the list treats it as unused.</summary>
public sealed class PlayerCommand
{
    /// <summary>Whether the list that owns the command can reuse it. Not copied along with the command.</summary>
    [NoSnapshot] public bool isFree;
    public PlayerActionType actionType = PlayerActionType.Movement;

    /// <summary>Whether the direction, speed and look-at point below affect the choice of a clip.</summary>
    public bool hasDesiredDirection;
    /// <summary>Horizontal, in pitch coordinates.</summary>
    public FixVector3 desiredDirection;
    /// <summary>For `Interfere`: whether to use only clips in the best direction.</summary>
    internal TriState bestDirectionOnly = TriState.Dynamic;
    /// <summary>In m/s.</summary>
    public SFix desiredVelocity;
    public bool hasDesiredLookAt;
    /// <summary>A point on the ground.</summary>
    public FixVector3 desiredLookAt;

    public bool hasKickMotion;
    public readonly PlayerPairMotion kickMotion = new();
    public BallTouchOutcome touchOutcome;
    /// <summary>For `Sliding`: whether to slide only if the player can reach the ball.</summary>
    internal bool mustMeetBall;

    internal bool hasTripType;
    internal int tripType = 1;
    internal bool hasBumpDirection;
    internal SVector3 bumpDirection;

    /// <summary>Whether to use only clips whose property "specialvar1" is `specialVar1` or missing. `hasSpecialVar2` does the
    /// same for "specialvar2", but only works together with this one.</summary>
    internal bool hasSpecialVar1;
    internal int specialVar1;
    internal bool hasSpecialVar2;
    internal int specialVar2;

    internal SpecialMoveCommand specialMoves;
    /// <summary>Milliseconds that a kick button has been held. Not reset by `Release`.</summary>
    [Scratch] public int holdTime;
    /// <summary>Describes the command in reports for the server.</summary>
    [Scratch] internal string debug = "";
    internal TechniqueActivationRecord? buffState;

    internal void Release()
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
        mustMeetBall = false;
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

    internal void CopyFrom(PlayerCommand other)
    {
        CopyPlan.CopyAll(other, this);
        (holdTime, debug) = (other.holdTime, other.debug);
    }
}

/// <summary>Commands for a player, in the order in which his body tries them. Entries are reused.</summary>
public sealed class PlayerCommandList
{
    internal readonly List<PlayerCommand> commands = new(8);

    /// <summary>Returns an entry to fill in. Until its `isFree` is cleared, the next call returns the same one.</summary>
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

    internal void ReleaseAll()
    {
        foreach (var command in commands) command.Release();
    }
}
