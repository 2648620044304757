using Simulation;

namespace Game;

/// <summary>The match in its scene: sets it up, advances it once per tick, and ends it.</summary>
public sealed class Launch : Component
{
    const string firstMatchKey = AppConst.AppPrefix + "FirstTimeEnterGame";

    /// <summary>At lower frame rates, each tick plays more steps.</summary>
    public const int TargetFrameRate = 60;

    public static Launch? Instance { get; private set; }

    /// <summary>Whether the match was started by the menus' scripts, which are told the result.</summary>
    public static bool IsFromMenus => Instance?.Setup.Choices != null;

    /// <summary>On while lessons are debugged: steps run on the main thread.</summary>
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
    public PlayerInput Controls { get; } = new();
    /// <summary>`null`: the match is played on this machine only.</summary>
    public OnlineMatch? Online => input?.OnlineSession?.Online;
    /// <summary>Round-trip time to the server in ms.</summary>
    public int Ping => Online == null ? 0 : MainManager.Instance.Alive()?.PingTime ?? 0;
    /// <summary>Runs the lesson, if this match is one.</summary>
    internal MatchRecorder? Lesson => input?.Lesson;
    /// <summary>Records scenes for lessons. `null` in online matches and without a user.</summary>
    internal SceneRecorder? SceneRecorder => input?.SceneRecorder;
    /// <summary>Displays a lesson's instructions.</summary>
    internal ILessonPanel? LessonPanel { get; set; }

    /// <summary>Setup progress from 0 to 1.</summary>
    public float Progress { get; private set; }
    /// <summary>Whether the match could not be created; the log says why.</summary>
    public bool Failed => setupRoutine is { IsDone: true } && Progress < 1;
    /// <summary>Whether play has started; stays true while paused.</summary>
    public bool IsPlaying { get; private set; }
    /// <summary>Whether the user has paused the match.</summary>
    public bool IsPaused { get; set; }
    /// <summary>Whether a menu is open over the match, which then gets the key presses.</summary>
    public bool HasMenu { get; set; }
    public bool HasEnded { get; private set; }
    /// <summary>Maximum number of steps per tick. 0 holds the match, for lessons.</summary>
    public int ProcessNum { get; set; } = 3;
    /// <summary>Ticks played so far. Tests calculate the expected match time from it.</summary>
    public long Ticks { get; private set; }

    /// <summary>Raised when the match is set up and its players are on the pitch, before play begins.</summary>
    internal event Action<MatchSimulation>? MatchReady;
    /// <summary>Raised once when the match has ended, for its views.</summary>
    internal event Action<MatchEndType>? Ended;

    /// <summary>Updates after all other components.</summary>
    public override int Order => 1000;

    /// <summary>Queues a change to the match, made between two steps.</summary>
    public void Queue(Action<MatchSimulation> operation) => runner?.Queue(operation);

    /// <summary>Writes everything played so far to the recording of this match.</summary>
    internal void FlushRecording() => input?.FlushRecording();

    // Setup

    protected override void OnCreate()
    {
        Instance = this;
        Node.Add<MatchAudioMgr>().Listen(Signals);
        Signals.On(MatchSignalKind.ScriptCall, this,
            signal => Util.CallMethod(signal.Text, signal.Text2, signal.Record as object[] ?? []));
        Signals.On(MatchSignalKind.MatchEnds, this, signal => SendMessage(NotiConst.Match_End, (int)signal.A));
        Signals.On(MatchSignalKind.PauseWindow, this, signal =>
        {
            // Reconnecting to an online match also replays time-outs that ended long ago.
            if (Match!.IsSetting()) SendMessage(NotiConst.Match_Pause, (int)signal.A);
        });
        worker = new(RunSteps);
        App.TickBegins += worker.Wait;
        App.TickEnds += BeginSteps;
        App.Quits += worker.Stop;
    }

    /// <summary>Loads the match. Then play begins; in a match from the menus only when they call `GameStart`.</summary>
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
        creation = Task.Run(() => Setup.CreateMatch(input.Source));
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
            // Half a team per tick is fast enough not to be noticed.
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
        // An online match begins when the other machine has loaded it, too.
        if (Online != null) Online.ReportLoading(100);
        else if (canBegin) GameStart();
    }

    /// <summary>Starts play, or lets it start as soon as the match is set up.</summary>
    public void GameStart()
    {
        canBegin = true;
        if (Match == null || IsPlaying) return;
        ApplyLightCulling();
        Scene!.Camera.EnterGame();
        MatchAudioMgr.Instance?.GameStart();
        MainManager.Instance.Alive()?.SendMatchLog("GameStart");
        NotifyFirstTimeEnterGame();
        // Collect the garbage of loading now, not during an attack. The second collection moves the survivors to the oldest
        // generation, which later minor collections skip.
        GC.Collect();
        GC.Collect();
        Match.FrameClock.Restart();
        IsPlaying = true;
        // A local match pauses while the window is minimised; an online match continues.
        App.PausesWhenMinimised = Online == null;
        // Online matches have to exchange input before the first step.
        if (Online != null) return;
        // The first steps and the panels' reaction to them are the slowest; run them now, while no frame is due.
        BeginSteps();
        worker.Wait();
    }

    /// <summary>Removes the shadows of people beside the pitch at the lowest quality.</summary>
    static void ApplyLightCulling()
    {
        const int lowestQuality = 2, bystanderLayer = 2;
        if (GameSettings.Instance.QualitySettings == lowestQuality && App.FindByTag("MainLight")?.Find<Light>() is { } sun)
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
            // Still carries out queued operations, such as a restart of the match.
            runner.BeginTick();
            return;
        }
        qualityWatchdog.WatchFrameRate();
        if (IsPaused)
        {
            Controls.IgnoreHeldKeys();
            return;
        }
        input!.Update(HasMenu, Ticks > 0);
        runner.BeginTick();
        // Steps that only catch up are not shown.
        if (!runner.IsCatchingUp) Scene!.PresentFrame();
        Ticks++;
    }

    /// <summary>Plays the steps of this tick on the worker thread, while the frame is drawn.</summary>
    void BeginSteps()
    {
        if (!IsPlaying || IsPaused || runner == null) return;
        // `TickRate` is fixed per match. If the application's rate was reduced later, each tick runs more steps.
        runner.StepsPerTick = input!.LimitSteps(ProcessNum) * Match!.Options.TickRate / App.Rate;
        if (IsTutorialDebug) RunSteps();
        else worker.Run();
    }

    void RunSteps()
    {
        try { runner?.RunSteps(); }
        catch (Exception fault) { Log.Error("TeamThreadError", fault); }
    }

    /// <summary>Whether the computer plays for a team while its user presses nothing. In a local match the settings decide;
    /// online, both machines must change it at the same step, which the server chooses.</summary>
    public void SetRemoteAutoMode(int side, bool auto)
    {
        if (side == Match?.GetUserSide()) Online?.RequestHelp(auto);
    }

    /// <summary>Reacts to an opponent whose inputs are late, or who has disconnected. See `OnlineSession.SetDelayMode`.</summary>
    public void SetDelayMode(int level, int waitValue) => input?.OnlineSession?.SetDelayMode(level, waitValue);

    // End

    /// <summary>The user gives up. In an online match the scripts are told, and the server reports the end to both
    /// machines.</summary>
    public void ForceMatchEnd()
    {
        if (Match == null || HasEnded) return;
        // Logged to learn when users give up.
        MainManager.Instance.Alive()?.SendMatchLog($"GiveUp {LuaHelper.GetMatchDataManager()?.GetFormatMatchTimeMs()}");
        if (Match.Options.IsOnline)
            Util.CallMethod("Network", "MatchEventNotify", (int)MatchEventCode.GivenUp, 0, 0, (uint)Match.GetMatchTimeMs(), 0);
        if (Online is { Result: null, IsAlone: false } online)
        {
            online.GiveUp();
            return;
        }
        // Sent as at any other end, so that a result entered by a developer still counts.
        SendMessage(NotiConst.Match_End, (int)MatchEndType.MatchForceEnd);
        EndMatch(MatchEndType.MatchForceEnd);
    }

    /// <summary>Runs between two ticks, so event handlers may read the final statistics.</summary>
    public void EndMatch(MatchEndType reason)
    {
        // Giving up ends the match, whose own signal then gets here again.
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
        // A match that is still being created is released as soon as it exists.
        creation?.ContinueWith(static created => created.Result.Dispose(), CancellationToken.None,
            TaskContinuationOptions.OnlyOnRanToCompletion | TaskContinuationOptions.ExecuteSynchronously, TaskScheduler.Default);
        (creation, input, runner, Match, Scene) = (null, null, null, null, null);
        if (Instance == this) Instance = null;
    }

    static void SendMessage(string message, object? body = null) => AppFacade.Instance.SendMessageCommand(message, body);
}
