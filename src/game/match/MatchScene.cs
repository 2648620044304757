using Simulation;

namespace Game;

/// <summary>Shows players, officials, ball and nets of a match. Copies their state from the simulation once per tick, while no
/// steps are played.</summary>
public sealed class MatchScene
{
    /// <summary>Time in ms after a goal that is still recorded for replays. It includes the start of the celebration.</summary>
    const ulong recordedAfterGoal = 2000;

    readonly MatchSimulation match;
    readonly BallVisualState ballState;
    readonly List<MatchPlayerView> players = [];
    readonly List<MatchOfficialView> officials = [];
    readonly GhostEffect ballTrail;
    readonly Color[] colours = new Color[2];
    ulong goalTime;

    public IReadOnlyList<MatchPlayerView> Players => players;
    /// <summary>The referee, then his two linesmen. Empty in a match without officials.</summary>
    public IReadOnlyList<MatchOfficialView> Officials => officials;
    public Node Ball { get; }
    public CameraFollow Camera { get; } = CameraFollow.Instance!;
    internal MatchDirector? Director { get; set; }
    /// <summary>`null` in a match without officials.</summary>
    public MatchOfficialView? Referee => officials.Count > 0 ? officials[0] : null;
    internal GoalNets? Nets { get; }
    public GoalReplay? Replay { get; private set; }
    internal PlayerEffects? Effects { get; set; }

    /// <summary>Match time that is currently shown, in ms.</summary>
    public float PresentTime { get; private set; }

    internal MatchScene(MatchSimulation match)
    {
        this.match = match;
        Ball = App.Find("Ball") ?? new Node("Ball");
        Ball.Scale = GameDefines.kBallNormalScale;
        ballState = new(Ball, "ball");
        ballTrail = Ball.Find<GhostEffect>() ?? Ball.Add<GhostEffect>();
        for (int side = 0; side < 2; side++) colours[side] = MatchEffectSpawner.GetColour(match.GetTeam(side)!);
        if (App.Find("Court_New") is { } court) Nets = new(court);
    }

    /// <summary>Creates the models of all players and officials, one per iteration. Returns the progress from 0 to 1.</summary>
    internal IEnumerable<float> CreatePlayers(Node parent)
    {
        for (int side = 0; side < 2; side++)
            foreach (MatchPlayer player in match.GetTeam(side)!.GetPlayers())
            {
                players.Add(MatchPlayerView.Make(player, parent));
                yield return players.Count / 25f;
            }
        MatchOfficialsCrew crew = match.GetOfficialsCrew();
        if (!crew.IsEnabled) yield break;
        List<MatchPlayerBase> figures = [];
        match.CollectOfficials(figures);
        foreach (MatchOfficial official in figures.Cast<MatchOfficial>()) officials.Add(MatchOfficialView.Make(official, parent));
        yield return 1;
    }

    internal void PrepareReplay(MatchRunner runner, MatchSignalHub signals, Component owner)
    {
        Replay = new(this, runner);
        signals.On(MatchSignalKind.PassSound, owner, signal => Replay.RememberPass(signal.Time));
        signals.On(MatchSignalKind.ShotSound, owner, signal => Replay.RememberShot(signal.Time, signal.Player));
        signals.On(MatchSignalKind.Foul, owner,
            signal => Replay.RememberFoul(signal.Time - (ulong)signal.B, signal.OtherPlayer));
        signals.On(MatchSignalKind.Goal, owner, signal =>
        {
            goalTime = signal.Time;
            Replay.RememberGoal(signal.Time);
        });
        signals.On(MatchSignalKind.BallSound, owner, signal =>
        {
            if ((BallObstacle)signal.B == BallObstacle.GoalFrame) Nets?.HitFrame(signal.Time, signal.A / 100f);
        });
        signals.On(MatchSignalKind.SituationBegins, owner, _ => Replay.Reset());
        signals.On(MatchSignalKind.ReplayBegins, owner, _ =>
        {
            Replay.Begin();
            ShowLiveEffects(false);
        });
        signals.On(MatchSignalKind.ReplayEnds, owner, _ =>
        {
            Replay.End();
            ShowLiveEffects(true);
            BallAverage.Ins?.Reset();
        });
    }

    /// <summary>Shows or hides the effects of the live match. Replays show effects of their own.</summary>
    void ShowLiveEffects(bool show)
    {
        Effects?.ShowLive(show);
        foreach (MatchPlayerView player in players)
        {
            player.GetHumanoidInfo().ShowEffectAndTalenRoot(show);
            player.GetHumanoidInfo().ReplayEffectRoot.Find<ReplayEffectPosRotHold>()?.Show(!show);
            if (!show) player.HideOpponentMark();
        }
    }

    /// <summary>Returns the colour for a team's lines and lights on the grass.</summary>
    internal Color GetColour(int side) => colours[side];

    public MatchPlayerView? Find(MatchPlayer player) => players.Find(view => view.Player == player);
    internal MatchOfficialView? Find(MatchOfficial official) => officials.Find(view => view.Figure == official);

    /// <summary>Returns a player's position on the ground, as displayed.</summary>
    internal Vector3 GetGroundPosition(MatchPlayer player) =>
        (Find(player)?.GroundPosition ?? player.GetPosition().ToSceneVector()) with { Y = 0 };

    bool IsCelebrationOver =>
        goalTime != 0 && match.GetRestartFlag() && match.GetMatchTimeMs() - goalTime > recordedAfterGoal;

    /// <summary>Shows the current state of the match, or the next frame of a replay.</summary>
    internal void PresentFrame()
    {
        MatchOfficialsCrew crew = match.GetOfficialsCrew();
        if (match.IsPlayback()) Replay?.Process();
        else
        {
            float now = (float)match.Pace.GetPresentTime();
            // Match time stands still during tutorial pages and explanations of a lesson, so there is nothing to record for
            // replays.
            bool moves = now != PresentTime;
            PresentTime = now;
            if (moves && !IsCelebrationOver) Replay?.RecordReplayFrame((ulong)now, match.GetBall().BallTouchesNet);
            PreparePresentation(crew);
            FetchPresentation(crew);
            Ball ball = match.GetBall();
            ballState.Apply(ball.ViewPosition, ball.ViewOrientation);
            ballTrail._OpenAfterImage = ball.TouchLevel > 0;
            Nets?.DeformGoalNets(ball.BallTouchesNet, Ball.WorldPosition, PresentTime);
            foreach (MatchPlayerView player in players) player.Show(PresentTime);
        }
        // The ball's trail belongs to a skill in live play, so replays hide it.
        if (match.IsPlayback()) ballTrail._OpenAfterImage = false;
        crew.UpdateVisibility();
        for (int i = 0; i < officials.Count; i++)
            officials[i].Show(PresentTime,
                crew.Visibility != OfficialsVisibility.Paused && (i == 0 || crew.Visibility == OfficialsVisibility.Normal));
    }

    /// <summary>Copies the state of the last step to the buffers between which `FetchPresentation` interpolates.</summary>
    void PreparePresentation(MatchOfficialsCrew crew)
    {
        ulong step = match.GetMatchTimeMs();
        match.GetBall().PreparePutBuffers(step);
        match.GetTeam(0)!.PreparePutBuffers(step);
        match.GetTeam(1)!.PreparePutBuffers(step);
        crew.BeginFrame(step);
    }

    /// <summary>Interpolates between the last two steps, for the match time that is shown now.</summary>
    void FetchPresentation(MatchOfficialsCrew crew)
    {
        ulong now = (ulong)match.Pace.GetPresentTime();
        match.GetBall().FetchPutBuffers(now);
        match.GetTeam(0)!.FetchPutBuffers(now);
        match.GetTeam(1)!.FetchPutBuffers(now);
        crew.EndFrame(match.GetMatchTimeMs());
    }
}
