namespace Simulation;

/// <summary>A body's query to the clip library. `Reset` turns all filters off, but does not clear all of their values.</summary>
public sealed class PlayerDecisionFlags
{
    public bool useActionType;
    public PlayerActionType actionType;

    /// <summary>Whether to look for clips that step on `nextFoot` first. No query uses this yet.</summary>
    internal bool useNextFoot;
    internal FootSide nextFoot;
    internal bool useForcedFoot;
    internal FootSide strongFoot = FootSide.Right;

    /// <summary>Whether to filter by `targetOffset`: the direction to look in, in body coordinates.</summary>
    public bool useTargetOffset;
    public FixVector3 targetOffset;

    internal bool allowLastDitch;

    public bool useGait;
    public bool exactGait;
    internal bool strictIdleStart;
    internal bool noSprintFromDribble;
    public bool bracketStartSpeed;
    /// <summary>Gait at the start of the clip.</summary>
    public Gait gait;
    internal bool useEndGait;
    internal Gait endGait;

    internal BallTouchOutcome touchOutcome;

    /// <summary>Whether to filter by `direction`: the direction that the body faces, relative to its direction of
    /// travel.</summary>
    public bool useDirection;
    public FixVector3 direction;
    public bool strictDirection;
    public bool checkTurnDirection;

    internal bool useIncomingBallDirection;
    internal FixVector3 incomingBallDirection;
    /// <summary>Whether to filter by `ballDirection`: the direction that the ball is meant to go, in body coordinates.</summary>
    public bool useBallDirection;
    public FixVector3 ballDirection;

    public bool useTripType;
    public int tripType;
    internal bool excludeSprint;

    /// <summary>The player's skill, which some clips require; 0: none.</summary>
    internal int skill;

    internal string outgoingRetainState = "";
    internal string outgoingSpecialState = "";
    public string incomingRetainState = "";
    internal string incomingSpecialState = "";

    /// <summary>Required value of the clip property "specialvar1"; -1: any.</summary>
    internal int specialVar1 = -1;
    internal int specialVar2 = -1;

    internal void Reset()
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
