namespace Simulation;

/// A football match. It moves in steps of 10 ms: `ApplyFrameInput`, a snapshot if the step may have to be undone, `Step`.
/// Times are in ms of simulated time, sides are 0 and 1, -1 means none.
public sealed partial class MatchSimulation : ISnapshots, ILineUpMatch
{
    // What everything in the match reaches through it
    public readonly MatchOptions Options;
    [Scratch] public readonly GameDefines Defines;
    [Scratch] public readonly PitchAreaManager Areas;
    [Scratch] public readonly GoalGeometry Goals;
    [Scratch] public readonly MatchSignals View;
    public readonly SimRandom Random;
    public readonly MatchTriggerEventHub Events = new();
    [Scratch] public readonly MatchScratch Scratch = new();

    public Config.Table Tables => Options.Tables;
    public Rig Rig => Options.Rig;

    // Who takes part
    readonly MatchTeam[] teams;
    readonly MatchOfficialsCrew officialsCrew;
    readonly MatchReferee referee;
    readonly IStoryDirector? storyDirector;
    readonly Ball ball;
    readonly MatchStatistics statistics;
    /// The pad of the person in front of this screen.
    [Scratch] readonly InputController ownController = new();
    /// One speaks for each side when both come from outside.
    readonly InputController[] sideControllers = [new RemoteInputController(), new RemoteInputController()];

    // Clocks
    /// Shown time; a period sets it to its start.
    ulong matchClock;
    /// Time with the clock running, over all periods.
    ulong runningTime;
    /// Counts every step.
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
    bool isSetting;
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
    /// A shot that waits for the keeper.
    PlayerPairEvent? pairEvent;
    uint lastDeflectionTime;
    FixVector3 ballPositionBefore;

    /// How the last 600 steps leaned, and their sum.
    readonly CircularBuffer<SFix> balanceWindow = new(600);
    SFix balanceSum;

    /// What players saw: one evaluator for each step, newest first.
    readonly List<MatchThreadedEvaluator> evaluatorHistory = new(64);
    /// Nobody looks back beyond this time.
    ulong historyBaseTime;

    // Strength of the computer's players
    SFix aiLevel;
    SFix baseAiLevel;
    readonly bool easeEnabled;
    readonly bool hardenEnabled;
    [Scratch] readonly SFix[] easeFactors = new SFix[5];
    [Scratch] readonly SFix[] hardenFactors = new SFix[4];

    /// Who sits in front of this screen changes nothing in the match.
    [Scratch] int userSide;
    /// Both sides are driven from outside.
    bool netplayMode;

    [Scratch] readonly SFix[] collisionResultFactors = new SFix[7];
    [Scratch] readonly ulong minute30Time;
    [Scratch] readonly ulong minute60Time;

    /// The line-ups belong to the match from now on.
    public MatchSimulation(MatchOptions options, TeamData home, TeamData away)
    {
        Options = options;
        Defines = new GameDefines(options);
        Areas = new PitchAreaManager(options, Defines);
        Goals = new GoalGeometry(options.PitchWidth, options.PitchHeight, options.GoalWidth, options.GoalHeight);
        Random = new SimRandom(options.Seed);
        View = new MatchSignals(() => stepClock);
        Events.Init(this);
        netplayMode = options.IsOnlineSync;
        userSide = options.UserSide;
        home.Match = away.Match = this;
        statistics = new MatchStatistics(home, away);
        for (int i = 0; i < 3; i++) GetInputController(i).SetMatch(this);

        timeRate = NormalTimeRate;
        ball = new Ball(this);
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
            easeEnabled = story.BecomeEasy;
            hardenEnabled = story.BecomeHard;
        }
        if (options.IfHaveMatchTask) storyDirector = options.MakeStoryDirector?.Invoke(this);
        if (options.IsChampionShip && !netplayMode)
        {
            easeEnabled = GetConstant("PVP_X1") == 1;
            hardenEnabled = GetConstant("PVP_X2") == 1;
        }
        if (easeEnabled || hardenEnabled)
        {
            for (int i = 0; i < easeFactors.Length; i++) easeFactors[i] = new SFix(GetConstant($"BecomeEasy{i + 1}"), 100);
            for (int i = 0; i < hardenFactors.Length; i++) hardenFactors[i] = new SFix(GetConstant($"BecomeHard{i + 1}"), 100);
        }
        for (int i = 0; i < collisionResultFactors.Length; i++)
            collisionResultFactors[i] = SFix.Parse(Tables.GetCByVariable($"CollisionResultFactor{i + 1}")?.Value);

        ulong tenMinutes = (ulong)SFixMath.Div(180000, Defines.kMatchTimeSpeed) * 10;
        minute30Time = tenMinutes;
        minute60Time = tenMinutes * 2;

        SetAIDifficulty(options.AILevel);
        foreach (var team in teams)
        {
            foreach (var player in team.GetPlayers())
            {
                player.GetPlayerData().SetFormationRole((int)player.GetFormationEntry().role);
                player.Activate(options.Animations);
            }
        }
        ballOwner = teams[0].GetPlayerAt(0);
        BindInputControllers();
        Random.SetState(options.Seed);
    }

    int GetConstant(string name) => GameDefines.GetConstant(Tables, name);

    /// A scene of a story may begin with goals on the board.
    void ApplyStoryGoals(StoryMatchConfig story, bool notify)
    {
        int local = GetLocalTeam().GetIndex();
        Apply(local, story.PCGoalScorer, story.PCGoalTime);
        Apply(1 - local, story.NPCGoalScorer, story.NPCGoalTime);

        void Apply(int side, int[] scorers, int[] minutes)
        {
            const int avatarSlot = 99, avatarId = 1000;
            for (int i = 0; i < story.InitScore[side]; i++)
            {
                statistics.AddGoalCount(side);
                int slot = i < scorers.Length ? scorers[i] : 0;
                var player = slot == avatarSlot ? teams[side].GetPlayerByDatabaseId(avatarId)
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
                    QueueLuaCall("Network", "MatchGoalNotify", side, player.GetPlayerData().DatabaseID, side, (uint)stepClock);
            }
        }
    }
}
