namespace Simulation;

/// A football match. It moves in steps of 10 ms: `ApplyFrameInput`, a snapshot if the step may have to be undone, `Step`.
/// Times are in ms of simulated time, sides are 0 and 1, -1 means none.
public sealed partial class MatchSimulation : ISnapshots, ILineUpMatch
{
    // What everything in the match reaches through it
    public readonly MatchOptions Options;
    public readonly GameDefines Defines;
    public readonly PitchAreaManager Areas;
    public readonly MatchSignals View;
    public readonly SimRandom Random;
    public readonly MatchTriggerEventHub Events;
    [Scratch] public readonly MatchObjectPools Pools;
    [Scratch] public readonly MatchScratch Scratch = new();

    public Config.Table Tables => Options.Tables;
    public Rig Rig => Options.Rig;

    // Who takes part
    readonly MatchStatistics statistics;
    readonly MatchTeam[] teams = new MatchTeam[2];
    readonly MatchOfficialsCrew officialsCrew;
    readonly MatchReferee referee;
    readonly StoryMatchDirector? storyDirector;
    readonly Ball ball;
    /// First the user's own, then one that speaks for each side when both come from outside.
    readonly List<InputController> controllers;

    // Clocks
    /// Shown time; a period sets it to its start.
    ulong matchClock;
    /// Time with the clock running, over all periods.
    ulong runningTime;
    /// Counts every step.
    ulong stepClock;
    ulong stoppedTime;
    ulong snapshotClock;
    ulong goalCelebrationTime;

    // Flow
    bool isPlayback;
    MatchPeriod period;
    bool ballInPlay;
    bool inputEnabled;
    bool playStopped;
    SetPieceType setPieceType;
    bool goalScored;
    bool ballInGoal;
    int scoringSide = -1;
    MatchPlayer? scorer;
    bool gameOver;

    // Who has the ball
    readonly int[] lastTouchSide = [-1, -1, -1, -1];
    int possessionSide = -1;
    int controlSide = -1;
    MatchPlayer? lastPasser;
    int previousOwnerId = -1;
    /// The dribbler; stays while the ball is loose.
    MatchPlayer? ballOwner;
    /// Has the ball in his hands.
    MatchPlayer? ballHolder;
    int attackingSide = -1;
    PlayerPairEvent? pairEvent;
    uint lastDeflectionTime;
    FixVector3 ballPositionBefore;

    /// How the last 600 steps leaned, and their sum.
    readonly CircularBuffer<SFix> balanceWindow;
    SFix balanceSum;

    // What players saw: one evaluator for each step, newest first
    readonly List<MatchThreadedEvaluator> evaluatorHistory = new(64);
    readonly List<MatchThreadedEvaluator> evaluatorSpares = new(64);
    /// Nobody looks back beyond this time.
    ulong historyBaseTime;

    // Strength of the computer's players
    SFix aiLevel;
    SFix baseAiLevel;
    readonly SFix[] easeFactors = new SFix[5];
    readonly SFix[] hardenFactors = new SFix[4];
    readonly bool easeEnabled;
    readonly bool hardenEnabled;

    // Network
    bool netplayMode;
    [Scratch] bool predicting;
    [Scratch] bool predictionAllowed;
    [Scratch] bool inputRecheckActive;

    readonly SFix[] collisionResultFactors = new SFix[7];
    readonly ulong minute30Time;
    readonly ulong minute60Time;
}
