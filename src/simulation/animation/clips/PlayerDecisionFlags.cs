namespace Simulation;

/// <summary>A body's query to the clip library. `Reset` turns all filters off, but does not clear all of their values.</summary>
public sealed class PlayerDecisionFlags
{
    public bool useActionType;
    public PlayerActionType actionType;

    /// <summary>The foot that the body steps on next. No query uses it yet.</summary>
    public bool useNextFoot;
    public FootSide nextFoot;
    public bool useForcedFoot;
    public FootSide strongFoot = FootSide.Right;

    /// <summary>The direction to look in, in body coordinates.</summary>
    public bool useTargetOffset;
    public FixVector3 targetOffset;

    public bool allowLastDitch;

    public bool useGait;
    public bool exactGait;
    public bool strictIdleStart;
    public bool noSprintFromDribble;
    public bool bracketStartSpeed;
    /// <summary>Gait at the start of the clip.</summary>
    public Gait gait;
    public bool useEndGait;
    public Gait endGait;

    public BallTouchOutcome touchOutcome;

    /// <summary>The direction that the body faces, relative to its direction of travel.</summary>
    public bool useDirection;
    public FixVector3 direction;
    public bool strictDirection;
    public bool checkTurnDirection;

    public bool useIncomingBallDirection;
    public FixVector3 incomingBallDirection;
    /// <summary>The direction that the ball is meant to go, in body coordinates.</summary>
    public bool useBallDirection;
    public FixVector3 ballDirection;

    public bool useTripType;
    public int tripType;
    public bool excludeSprint;

    /// <summary>The player's skill, which some clips require; 0: none.</summary>
    public int skill;

    public string outgoingRetainState = "";
    public string outgoingSpecialState = "";
    public string incomingRetainState = "";
    public string incomingSpecialState = "";

    /// <summary>-1: any.</summary>
    public int specialVar1 = -1;
    public int specialVar2 = -1;

    public void Reset()
    {
        useActionType = useNextFoot = useForcedFoot = useTargetOffset = allowLastDitch = false;
        useGait = exactGait = strictIdleStart = noSprintFromDribble = bracketStartSpeed = useEndGait = false;
        useDirection = strictDirection = checkTurnDirection = false;
        useIncomingBallDirection = useBallDirection = useTripType = excludeSprint = false;
        nextFoot = FootSide.Left;
        strongFoot = FootSide.Right;
        touchOutcome = BallTouchOutcome.Normal;
        outgoingRetainState = outgoingSpecialState = incomingRetainState = incomingSpecialState = "";
        specialVar1 = specialVar2 = -1;
        skill = 0;
    }
}
