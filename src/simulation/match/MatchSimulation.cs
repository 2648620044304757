namespace Simulation;

/// <summary>A football match. It moves in steps of 10 ms: `ApplyFrameInput`, a snapshot if the step may have to be undone,
/// `Step`. Times are in ms of simulated time, sides are 0 and 1, -1 means none.</summary>
public sealed partial class MatchSimulation : Undoable, ILineUpMatch
{
    // What everything in the match reaches through it
    public readonly MatchOptions Options;
    [Scratch] public readonly GameDefines Defines;
    [Scratch] public readonly PitchAreaManager Areas;
    [Scratch] public readonly GoalGeometry Goals;
    [Scratch] public readonly MatchSignals View;
    [Scratch] public readonly MatchEventNotifier Notifier;
    public readonly SimRandom Random;
    public readonly MatchTriggerEventHub Events = new();
    [Scratch] public readonly MatchScratch Scratch = new();
    [Scratch] public readonly MatchObjectPools Pools = new();

    public Config.Table Tables => Options.Tables;
    public Rig Rig => Options.Rig;

    // Who takes part
    readonly MatchTeam[] teams;
    readonly MatchOfficialsCrew officialsCrew;
    readonly MatchReferee referee;
    [ByHand] readonly StoryMatchDirector? storyDirector;
    readonly Ball ball;
    readonly MatchStatistics statistics;

    // What it consists of
    [Scratch] public readonly MatchPace Pace;
    [Scratch] public readonly MatchFrameClock FrameClock = new();
    public readonly Difficulty Difficulty;
    /// <summary>What players have seen.</summary>
    public readonly MatchMemory Memory;
    /// <summary>The shot that waits for the keeper.</summary>
    public readonly PlayerPairEvent PairEvent;
    public readonly PlayBalance Balance = new();
    [Scratch] public readonly SyncReports SyncReports;
    readonly BallDeflections deflections;
    [Scratch] readonly BodyCollisions collisions;

    // Whose buttons steer
    /// <summary>The pad of the person in front of this screen.</summary>
    [Scratch] readonly InputController ownController = new();
    /// <summary>One speaks for each side when both come from outside.</summary>
    readonly InputController[] sideControllers;

    // Clocks
    /// <summary>Shown time; a period sets it to its start.</summary>
    ulong shownClock;
    /// <summary>Time with the clock running, over all periods.</summary>
    ulong runningTime;
    /// <summary>Counts every step.</summary>
    ulong stepClock;
    ulong stoppedTime;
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
    [ByHand] bool isSetting;
    [ByHand] bool gameOver;

    // Who has the ball
    readonly int[] lastTouchSide = [-1, -1, -1, -1];
    int possessionSide = -1;
    int controlSide = -1;
    MatchPlayer? lastPasser;
    int previousOwnerId = -1;
    /// <summary>The dribbler; stays while the ball is loose.</summary>
    MatchPlayer? ballOwner;
    /// <summary>Has the ball in his hands.</summary>
    MatchPlayer? ballHolder;
    int attackingSide = -1;
    FixVector3 ballPositionBefore;

    /// <summary>When the last restart was taken. Nobody looks back beyond it.</summary>
    ulong historyBaseTime;

    /// <summary>Who sits in front of this screen changes nothing in the match.</summary>
    [Scratch] int userSide;
    /// <summary>Both sides are driven from outside.</summary>
    [ByHand] bool netplayMode;

    [Scratch] readonly ulong minute30Time;
    [Scratch] readonly ulong minute60Time;

    /// <summary>The line-ups belong to the match from now on.</summary>
    public MatchSimulation(MatchOptions options, TeamData home, TeamData away)
    {
        Options = options;
        Defines = new GameDefines(options);
        Areas = new PitchAreaManager(options, Defines);
        Goals = new GoalGeometry(options.PitchWidth, options.PitchHeight, options.GoalWidth, options.GoalHeight);
        Random = new SimRandom(options.Seed);
        View = new MatchSignals(() => stepClock);
        Notifier = new MatchEventNotifier(this);
        Events.Init(this);
        netplayMode = options.IsOnlineSync;
        userSide = options.UserSide;
        // They may have played before.
        home.Reset();
        away.Reset();
        home.Match = away.Match = this;
        statistics = new MatchStatistics(home, away);
        sideControllers = [new RemoteInputController(options.HelpsIdle[0]), new RemoteInputController(options.HelpsIdle[1])];
        for (int i = 0; i < 3; i++) GetInputController(i).SetMatch(this);

        Pace = new MatchPace(this);
        Difficulty = new Difficulty(this);
        Memory = new MatchMemory(this);
        PairEvent = new PlayerPairEvent(this);
        SyncReports = new SyncReports(this);
        ball = new Ball(this);
        deflections = new BallDeflections(this);
        collisions = new BodyCollisions(this);
        // Each side looks at the other while it is made.
        teams = new MatchTeam[2];
        teams[0] = new MatchTeam(0, this, home);
        teams[1] = new MatchTeam(1, this, away);
        teams[0].CreatePlayers(options.MatchPlayer1);
        teams[1].CreatePlayers(options.MatchPlayer2);
        officialsCrew = new MatchOfficialsCrew(this);
        referee = new MatchReferee(this);

        if (options.MatchBG is { } story)
        {
            referee.BeginStoryRestart(story);
            ApplyStoryGoals(story, notify: true);
        }
        if (options is { IfHaveMatchTask: true, MatchBG: { } tasks }) storyDirector = new(this, tasks);

        minute30Time = Defines.GetMatchTimeByShowTime(30);
        minute60Time = minute30Time * 2;

        foreach (var team in teams)
            foreach (var player in team.GetPlayers()) player.Activate(options.Animations);
        ballOwner = teams[0].GetPlayerAt(0);
        BindInputControllers();
        Random.SetState(options.Seed);
    }

    /// <summary>A scene of a story may begin with goals on the board.</summary>
    void ApplyStoryGoals(StoryMatchConfig story, bool notify)
    {
        Apply(localSide, story.PCGoalScorer, story.PCGoalTime);
        Apply(otherSide, story.NPCGoalScorer, story.NPCGoalTime);

        void Apply(int side, int[] scorers, int[] minutes)
        {
            const int avatarSlot = 99;
            for (int i = 0; i < story.InitScore[side]; i++)
            {
                statistics.AddGoalCount(side);
                int slot = i < scorers.Length ? scorers[i] : 0;
                var player = slot == avatarSlot ? teams[side].GetPlayerByDatabaseId(StoryMatchDirector.OwnPlayerId)
                    : slot >= 1 && slot <= teams[side].GetPlayers().Count ? teams[side].GetPlayerAt(slot - 1)
                    : null;
                if (player == null)
                {
                    MatchDebugLog.Log("找不到位置 {0} 对应的球员", slot); // nobody at this place
                    continue;
                }
                player.GetPlayerData().AddGoalCount(0);
                teams[side].GetTeamData().AddGoal(player.GetLastName(), i < minutes.Length ? minutes[i] : 0);
                if (notify && Options.IsOnline)
                    Notifier.QueueLuaCall("Network", "MatchGoalNotify", side, player.GetPlayerData().DatabaseID, side,
                        (uint)stepClock);
            }
        }
    }
}
