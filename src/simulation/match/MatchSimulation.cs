namespace Simulation;

/// <summary>A football match. It advances in steps of 10 ms: `ApplyFrameInput`, a snapshot if the step may have to be rolled
/// back, then `Step`. Times are in ms of simulated time; teams are 0 and 1, and -1 means none.</summary>
public sealed partial class MatchSimulation : Undoable, ILineUpMatch
{
    // Options and services for all parts of the match
    public readonly MatchOptions Options;
    [Scratch] public readonly GameDefines Defines;
    [Scratch] public readonly PitchAreaManager Areas;
    [Scratch] internal readonly GoalLineGeometry Goals;
    [Scratch] public readonly MatchSignals Signals;
    [Scratch] public readonly MatchEventNotifier Notifier;
    public readonly SimRandom Random;
    public readonly MatchTriggerEventHub Events = new();
    [Scratch] internal readonly MatchScratch Scratch = new();
    [Scratch] public readonly MatchObjectPools Pools = new();

    public Config.Table Tables => Options.Tables;
    public Rig Rig => Options.Rig;

    // Participants
    readonly MatchTeam[] teams;
    readonly MatchOfficialsCrew officialsCrew;
    readonly MatchReferee referee;
    [NoSnapshot] readonly StoryMatchDirector? storyDirector;
    readonly Ball ball;
    readonly MatchStatistics statistics;

    // Subsystems
    [Scratch] public readonly MatchPace Pace;
    [Scratch] public readonly MatchFrameClock FrameClock = new();
    public readonly Difficulty Difficulty;
    /// <summary>Past steps as the players have seen them.</summary>
    public readonly PerceptionHistory Perception;
    /// <summary>The last shot on target, until it is clear whether the goalkeeper has saved it.</summary>
    internal readonly PlayerPairEvent PendingSave;
    internal readonly PlayBalance PlayBalance;
    [Scratch] public readonly SyncReports SyncReports;
    readonly BallDeflections deflections;
    [Scratch] readonly BodyCollisions collisions;

    readonly RemoteInputController[] teamControllers;

    // State of play
    readonly MatchClock clock = new();
    readonly GoalCelebration celebration;
    MatchPeriod period;
    bool ballInPlay;
    bool inputEnabled;
    bool playStopped;
    SetPieceType setPieceType;
    readonly GoalDetector goalDetector;
    [NoSnapshot] bool isSetting;
    [NoSnapshot] bool gameOver;
    public readonly Possession Possession;
    /// <summary>Position of the ball in the last step.</summary>
    FixVector3 ballPositionBefore;
    /// <summary>Match time at which the last restart was taken. Players remember nothing from before it.</summary>
    ulong lastRestartTime;

    /// <summary>Team of the user at this machine; -1: none. Must not influence the match, since it differs between
    /// machines.</summary>
    [Scratch] int userSide;
    [NoSnapshot] bool netplayMode;

    /// <summary>Creates a match. Its line-ups must not be in another match at the same time.</summary>
    public MatchSimulation(MatchOptions options, TeamData home, TeamData away)
    {
        Options = options;
        Defines = new GameDefines(options);
        Areas = new PitchAreaManager(options, Defines);
        Goals = new GoalLineGeometry(options.PitchWidth, options.PitchHeight, options.GoalWidth, options.GoalHeight);
        Random = new SimRandom(options.Seed);
        celebration = new GoalCelebration(this);
        goalDetector = new GoalDetector(this);
        Possession = new Possession(this);
        Signals = new MatchSignals(() => clock.StepClock);
        Notifier = new MatchEventNotifier(this);
        Events.Init(this);
        netplayMode = options.IsOnline;
        userSide = options.UserSide;
        // The line-ups may have been in a match before.
        home.Reset();
        away.Reset();
        home.Match = away.Match = this;
        statistics = new MatchStatistics(home, away);
        teamControllers = [new(options.AutoMode[0]), new(options.AutoMode[1])];
        foreach (var controller in GetControllers()) controller.SetMatch(this);

        Pace = new MatchPace(this);
        Difficulty = new Difficulty(this);
        Perception = new PerceptionHistory(this);
        PendingSave = new PlayerPairEvent(this);
        PlayBalance = new PlayBalance(this);
        SyncReports = new SyncReports(this);
        ball = new Ball(this);
        deflections = new BallDeflections(this);
        collisions = new BodyCollisions(this);
        // The array must exist first, because the constructors of the teams access it.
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
            StoryMatchDirector.ApplyStoryGoals(this, story, notify: true);
        }
        if (options is { IfHaveMatchTask: true, MatchBG: { } tasks }) storyDirector = new(this, tasks);

        foreach (var team in teams)
            foreach (var player in team.GetPlayers()) player.Activate(options.Animations);
        Possession.Owner = teams[0].GetPlayerAt(0);
        BindInputControllers();
        Random.SetState(options.Seed);
    }
}
