namespace Simulation;

/// <summary>One wish for what a body should do next. Whoever fills it clears `isFree` last.</summary>
public sealed class PlayerCommand
{
    /// <summary>Belongs to the list that it lives in: no copy takes it over.</summary>
    [ByHand] public bool isFree;
    public PlayerActionType actionType = PlayerActionType.Movement;

    /// <summary>Direction, speed and look-at point below steer the choice of a clip.</summary>
    public bool hasDesiredDirection;
    /// <summary>On the pitch, without height.</summary>
    public FixVector3 desiredDirection;
    /// <summary>For `Interfere`: only clips of the one best direction.</summary>
    public TriState bestDirectionOnly = TriState.Dynamic;
    /// <summary>m/s</summary>
    public SFix desiredVelocity;
    public bool hasDesiredLookAt;
    /// <summary>A point on the ground.</summary>
    public FixVector3 desiredLookAt;

    public bool hasKickMotion;
    public readonly PlayerPairMotion kickMotion = new();
    public BallTouchOutcome touchOutcome;
    /// <summary>For `Sliding`: he stays on his feet until he gets to the ball.</summary>
    public bool mustMeetBall;

    public bool hasTripType;
    public int tripType = 1;
    public bool hasBumpDirection;
    public SVector3 bumpDirection;

    /// <summary>Must fit the clip's own "specialvar1" and "specialvar2".</summary>
    public bool hasSpecialVar1;
    public int specialVar1;
    public bool hasSpecialVar2;
    public int specialVar2;

    public SpecialMoveCommand specialMoves;
    /// <summary>ms that a kick button has been held; survives `Release`.</summary>
    [Scratch] public int holdTime;
    /// <summary>What the reports for the server say about this wish.</summary>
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

    public void CopyFrom(PlayerCommand other)
    {
        CopyPlan.CopyAll(other, this);
        (holdTime, debug) = (other.holdTime, other.debug);
    }
}

/// <summary>The wishes of one player in the order in which his body tries them. Entries are used again and again.</summary>
public sealed class PlayerCommandList
{
    public readonly List<PlayerCommand> commands = new(8);

    /// <summary>An entry to fill. Until its `isFree` is cleared, the next call hands out the same one.</summary>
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
