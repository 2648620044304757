namespace Simulation;

/// The match's own state at one step. Times in ms.
public sealed class MatchSnapshot
{
    public uint randomState;
    public ulong slowMotionEndTime;
    public SFix timeRate;
    public bool slowMotionKind;
    public ulong matchClock;
    public ulong runningTime;
    public ulong stepClock;
    public ulong stoppedTime;
    public int stepCount;
    public MatchPlayer? lastPasser;
    public int previousOwnerId;
    public MatchPlayer? ballOwner;
    public MatchPlayer? ballHolder;
    public int attackingSide = -1;
    public ulong goalCelebrationTime;
    public bool isPlayback;
    public MatchPeriod period;
    public bool ballInPlay;
    public bool inputEnabled;
    public bool playStopped;
    public SetPieceType setPieceType;
    public bool goalScored;
    public bool ballInGoal;
    public int scoringSide;
    public MatchPlayer? scorer;
    public readonly CircularBuffer<SFix> balanceWindow = new(600);
    public SFix balanceSum;
    public uint lastDeflectionTime;
    public ulong historyBaseTime;
    public FixVector3 ballPositionBefore;
    public readonly int[] lastTouchSide = new int[4];
    public int possessionSide;
    public int controlSide;
    public SFix aiLevel;
    public SFix baseAiLevel;
    public bool hasPairEvent;
    public readonly PlayerPairEvent pairEvent = new();
}
