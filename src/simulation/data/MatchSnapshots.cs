namespace Simulation;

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
