namespace Simulation;

/// The match's own state at one step. Times in ms.
public sealed class MatchSnapshot
{
    public uint randomState;
    public ulong matchClock;
    public ulong runningTime;
    public ulong stepClock;
    public ulong stoppedTime;
    public MatchPlayer? lastPasser;
    public int previousOwnerId;
    public MatchPlayer? ballOwner;
    public MatchPlayer? ballHolder;
    public int attackingSide = -1;
    public ulong goalCelebrationTime;
    public bool isPlayback;
    public bool ballInPlay;
    public bool inputEnabled;
    public bool playStopped;
    public SetPieceType setPieceType;
    public bool goalScored;
    public bool ballInGoal;
    public readonly CircularBuffer<SFix> balanceWindow = new(600);
    public SFix balanceSum;
    public uint lastDeflectionTime;
    public ulong historyBaseTime;
    public FixVector3 ballPositionBefore;
    public readonly int[] lastTouchSide = new int[4];
    public int possessionSide;
    public int controlSide;
    public PlayerPairEvent? pairEvent;
}

public sealed class ControlSlotSnapshot
{
    public MatchPlayer? player;
}

public sealed class AiControllerSnapshot
{
    /// Direction of the last order to move, and its speed (10000 = 1 m/s).
    public FixVector3 moveVector;
    public long moveSpeed;

    /// The last thing he chose to do with the ball, and where it aimed.
    public PlayerActionType lastActionType;
    public FixVector3 lastActionTarget;
}

public sealed class PlayerControllerSnapshot
{
    public FixVector3 moveDirection;
    public SFix moveSpeed;
    public MatchPlayer? opponentFirstToBall;
    public SFix reachTime;
    public ulong takeOverTime;
    public uint takeOverFadeMs;
    public bool canPlayBall;
    public bool canPlayBallUncontested;
    public bool opponentCanPlayBall;
    public bool winsBall;
    public bool ownSideInControl;
    public SFix reachAdvantage;
    public SFix rawControlRatio;
    public SFix controlFactor;
    public int opponentMinReachTime;
    public bool SaveAlert;
}

/// Whether the ball was in the net at one step of a replay.
public struct BallNetSample
{
    public ulong time;
    public bool ballInNet;
}
