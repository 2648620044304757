using Simulation;

namespace Game;

/// <summary>Loads a match, advances it once per tick, and ends it. All components that show the match get it from here. For the
/// order of events, see "From the menus to a match" in CONTRIBUTING.md.</summary>
public sealed class Launch : Component
{
    const string firstMatchKey = AppConst.AppPrefix + "FirstTimeEnterGame";

    /// <summary>Ticks per second for which a match is created. At 30 ticks per second, each tick plays more steps.</summary>
    public const int TargetFrameRate = 60;

    public static Launch? Instance { get; private set; }

    /// <summary>Whether the match was started from the menus, whose scripts get the result.</summary>
    public static bool IsFromMenus => Instance?.Setup.Choices != null;

    /// <summary>Whether a developer debugs lessons. The match then runs on the main thread.</summary>
    static bool IsTutorialDebug => MainManager.Instance.Alive() is { tutorialDebug: true };

    readonly QualityWatchdog qualityWatchdog = new();
    MatchWorker worker = null!;
    Task<MatchSimulation>? creation;
    InputChain? input;
    MatchRunner? runner;
    Routine? setupRoutine;
    bool canBegin;

    internal MatchSetup Setup { get; private set; } = null!;
    public MatchSimulation? Match { get; private set; }
    public MatchSignalHub Signals { get; } = new();
    public MatchScene? Scene { get; private set; }
    public LocalUserInput Controls { get; } = new();
    /// <summary>The online match. `null` in a local match.</summary>
    public OnlineMatch? Online => input?.OnlineSession?.Online;
    /// <summary>Round-trip time to the server in ms.</summary>
    public int Ping => Online == null ? 0 : MainManager.Instance.Alive()?.PingTime ?? 0;
    /// <summary>Runs the lesson. `null` in all other matches.</summary>
    internal MatchRecorder? Lesson => input?.Lesson;
    /// <summary>Records scenes for new lessons. `null` in online matches and without a user.</summary>
    internal SceneRecorder? SceneRecorder => input?.SceneRecorder;
    /// <summary>Displays the instructions of a lesson.</summary>
    internal ILessonPanel? LessonPanel { get; set; }

    /// <summary>Loading progress from 0 to 1.</summary>
    public float Progress { get; private set; }
    /// <summary>Whether the match could not be created. The log says why.</summary>
    public bool Failed => setupRoutine is { IsDone: true } && Progress < 1;
    /// <summary>Whether play has begun. Also true while the match is paused.</summary>
    public bool IsPlaying { get; private set; }
    /// <summary>Whether the user has paused the match.</summary>
    public bool IsPaused { get; set; }
    /// <summary>Whether a menu is open over the match, which then gets the key presses.</summary>
    public bool IsMenuOpen { get; set; }
    public bool HasEnded { get; private set; }
    /// <summary>Maximum number of steps per tick. 0: the match stands still, for lessons.</summary>
    public int ProcessNum { get; set; } = 3;
    /// <summary>Number of ticks since play began, without pauses.</summary>
    public long Ticks { get; private set; }

    /// <summary>Raised when the match and its views are loaded, before play begins.</summary>
    internal event Action<MatchSimulation>? MatchReady;
    /// <summary>Raised once, when the match has ended.</summary>
    internal event Action<MatchEndType>? Ended;

    /// <summary>Runs after all other components.</summary>
    public override int Order => 1000;

    /// <summary>Queues a change to the match, which is made between two steps.</summary>
    public void Queue(Action<MatchSimulation> operation) => runner?.Queue(operation);

    /// <summary>Writes all input so far to the recording of this match.</summary>
    internal void FlushRecording() => input?.FlushRecording();

    // Loading

    protected override void OnCreate()
    {
        Instance = this;
        Node.Add<MatchAudioMgr>().Listen(Signals);
        Signals.On(MatchSignalKind.ScriptCall, this,
            signal => Util.CallMethod(signal.Text, signal.Text2, signal.Record as object[] ?? []));
        Signals.On(MatchSignalKind.MatchEnds, this, signal => SendMessage(NotiConst.Match_End, (int)signal.A));
        Signals.On(MatchSignalKind.PauseWindow, this, signal =>
        {
            // Ignore signals of earlier time-outs, which a user who reconnects to an online match also gets.
            if (Match!.IsSetting()) SendMessage(NotiConst.Match_Pause, (int)signal.A);
        });
        worker = new(RunSteps);
        App.TickBegins += worker.Wait;
        App.TickEnds += BeginSteps;
        App.Quits += worker.Stop;
    }

    /// <summary>Starts to load a match. Play begins as soon as it is loaded; if the match was started from the menus, not before
    /// they call `GameStart`.</summary>
    internal void InitGame(MatchSetup setup)
    {
        Setup = setup;
        canBegin = !IsFromMenus;
        setupRoutine = Run(MatchSetupRoutine());
    }

    IEnumerator<Wait> MatchSetupRoutine()
    {
        // 1. The simulation, on another thread
        MatchAudioMgr.Instance?.InitAuido();
        input = new(Setup, Controls);
        IMatchInput source = input.Source;
        creation = Task.Run(() => Setup.CreateMatch(source));
        yield return creation;
        if (creation.IsFaulted)
        {
            Log.Error($"Cannot create the match: {creation.Exception!.GetBaseException()}");
            yield break;
        }
        Progress = 0.75f;
        MatchSimulation match = creation.Result;
        for (int side = 0; side < 2; side++)
            match.GetStatistics().GetTeamData(side).OwnGoalText = LTLocalization.GetText("OwnGoal");

        // 2. The models of the players, hidden until they are in position
        MatchScene scene = new(match);
        Node figures = new("players") { Active = false };
        foreach (float part in scene.CreatePlayers(figures))
        {
            Progress = 0.75f + part * 0.17f;
            // Half a team per tick: frames are still drawn often enough for a smooth progress bar.
            if (scene.Players.Count % 11 == 0) yield return Wait.NextTick;
        }

        // 3. Input and views
        runner = input.Connect(this, match, scene.Camera);
        scene.PrepareReplay(runner, Signals, this);
        scene.Effects = PlayerEffects.Make(match, scene, Signals);
        BallView.Make(match, scene, Signals);
        scene.Director = MatchDirector.Make(scene, match, Signals);
        foreach (MatchComponent part in App.Scene.All<MatchComponent>()) part.Begin(this);
        (Match, Scene) = (match, scene);
        MatchReady?.Invoke(match);

        // 4. The first frames
        figures.Active = true;
        if (App.HasWindow && Camera.Main is { } camera)
        {
            RenderWarmUp warmUp = RenderWarmUp.Make(camera, scene);
            yield return Wait.Until(() => !warmUp.IsAlive);
        }
        Progress = 1;
        // An online match begins when both machines have loaded it.
        if (Online != null) Online.ReportLoading(100);
        else if (canBegin) GameStart();
    }

    /// <summary>Begins play. If the match is still loading, play begins as soon as it is loaded.</summary>
    public void GameStart()
    {
        canBegin = true;
        if (Match == null || IsPlaying) return;
        ApplyLightCulling();
        Scene!.Camera.EnterGame();
        MatchAudioMgr.Instance?.GameStart();
        MainManager.Instance.Alive()?.SendMatchLog("GameStart");
        NotifyFirstTimeEnterGame();
        // Collect the garbage of loading now, because a collection during play would be visible. The second call moves what
        // remains to the oldest generation, which small collections skip.
        GC.Collect();
        GC.Collect();
        Match.FrameClock.Restart();
        IsPlaying = true;
        // A local match pauses while the window is minimised. An online match cannot.
        App.PausesWhenMinimised = Online == null;
        // An online match cannot play its first step yet: both machines first exchange input.
        if (Online != null) return;
        // The first steps are the slowest, also for the panels that react to them. Play them now, before the first frame.
        BeginSteps();
        worker.Wait();
    }

    /// <summary>Turns off the shadows of people beside the pitch, if the graphics quality is "Fast".</summary>
    static void ApplyLightCulling()
    {
        const int fastGraphics = 2, bystanderLayer = 2;
        if (GameSettings.Instance.QualitySettings == fastGraphics && App.FindByTag("MainLight")?.Find<Light>() is { } sun)
            sun.Layers &= ~(1 << bystanderLayer);
    }

    static void NotifyFirstTimeEnterGame()
    {
        if (Settings.Has(firstMatchKey)) return;
        Settings.Set(firstMatchKey, 1);
        SendMessage(NotiConst.First_Time_Enter_Game, true);
    }

    // Ticks

    protected override void OnUpdate()
    {
        BallAverage.Ins?.Process();
        if (Online?.HasBegun == true && !IsPlaying) GameStart();
        if (!IsPlaying || runner == null) return;
        if (Match!.IsGameOver())
        {
            // Runs queued operations, for example one that restarts the match.
            runner.BeginTick();
            return;
        }
        qualityWatchdog.WatchFrameRate();
        if (IsPaused)
        {
            Controls.IgnoreHeldKeys();
            return;
        }
        input!.Update(IsMenuOpen, Ticks > 0);
        runner.BeginTick();
        // While an online match catches up with the other machine, nothing is drawn.
        if (!runner.IsCatchingUp) Scene!.PresentFrame();
        Ticks++;
    }

    /// <summary>Lets the match thread play the steps of this tick, while the frame is drawn.</summary>
    void BeginSteps()
    {
        if (!IsPlaying || IsPaused || runner == null) return;
        // A match is created for `TickRate` ticks per second. If the application now runs at fewer, each tick plays more steps.
        runner.StepsPerTick = input!.LimitSteps(ProcessNum) * Match!.Options.TickRate / App.Rate;
        if (IsTutorialDebug) RunSteps();
        else worker.Run();
    }

    void RunSteps()
    {
        try { runner?.RunSteps(); }
        catch (Exception fault) { Log.Error("TeamThreadError", fault); }
    }

    /// <summary>Asks the server to change whether the computer plays for the user's team while the user presses nothing. The
    /// change takes effect at the same step on both machines. Does nothing in a local match, which reads this from the
    /// settings.</summary>
    public void SetRemoteAutoMode(int side, bool auto)
    {
        if (side == Match?.GetUserSide()) Online?.RequestHelp(auto);
    }

    /// <summary>Handles an opponent whose input is late, or who has disconnected. See `OnlineSession.SetDelayMode`.</summary>
    public void SetDelayMode(int level, int waitValue) => input?.OnlineSession?.SetDelayMode(level, waitValue);

    // End

    /// <summary>Ends the match because the user gives up. In an online match, asks the server to end it on both
    /// machines.</summary>
    public void ForceMatchEnd()
    {
        if (Match == null || HasEnded) return;
        // The report shows developers when users give up.
        MainManager.Instance.Alive()?.SendMatchLog($"GiveUp {LuaHelper.GetMatchDataManager()?.GetFormatMatchTimeMs()}");
        if (Match.Options.IsOnline)
            Util.CallMethod("Network", "MatchEventNotify", (int)MatchEventCode.GivenUp, 0, 0, (uint)Match.GetMatchTimeMs(), 0);
        if (Online is { Result: null, IsAlone: false } online)
        {
            online.GiveUp();
            return;
        }
        // Notify the panels first, as when a match ends normally: on the debug panel, a developer may have entered another score,
        // which then replaces the real one.
        SendMessage(NotiConst.Match_End, (int)MatchEndType.MatchForceEnd);
        EndMatch(MatchEndType.MatchForceEnd);
    }

    /// <summary>Ends the match, stores the result, and reports it to the menus.</summary>
    public void EndMatch(MatchEndType reason)
    {
        // Ending the match sends a signal, whose handler calls this method again. Ignore that call.
        if (runner == null || HasEnded) return;
        HasEnded = true;
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Stats);
        GameSettings.Instance.SetMatchEndType((int)reason);
        runner.End(reason);
        GameSettings.Instance.ReportResult(Match!);
        Scene!.Camera.SetStop(true);
        Ended?.Invoke(reason);
        if (!IsFromMenus) return;
        Scene.Director!.ShowCrowd();
        Util.CallMethod("Network", "OnCSGameResult", reason != MatchEndType.MatchEnd, (int)reason,
            TeamReport.Create(Match!, 0), TeamReport.Create(Match!, 1));
    }

    protected override void OnDestroy()
    {
        App.TickBegins -= worker.Wait;
        App.TickEnds -= BeginSteps;
        App.Quits -= worker.Stop;
        worker.Stop();
        IsPlaying = App.PausesWhenMinimised = false;
        input?.Dispose();
        // Releases the match even if it is still being created.
        creation?.ContinueWith(static created => created.Result.Dispose(), CancellationToken.None,
            TaskContinuationOptions.OnlyOnRanToCompletion | TaskContinuationOptions.ExecuteSynchronously, TaskScheduler.Default);
        (creation, input, runner, Match, Scene) = (null, null, null, null, null);
        if (Instance == this) Instance = null;
    }

    static void SendMessage(string message, object? body = null) => AppFacade.Instance.SendMessageCommand(message, body);
}
