using Simulation;

namespace Game;

/// <summary>Runs the match in its scene. Steps are calculated on a separate thread while the frame is drawn; the thread is idle
/// during ticks, so that all components may read the match then.</summary>
public sealed partial class Launch : Component
{
    const string firstMatchKey = AppConst.AppPrefix + "FirstTimeEnterGame";

    public static Launch? Instance { get; private set; }

    /// <summary>At lower frame rates, each tick plays more steps.</summary>
    public const int TargetFrameRate = 60;

    MatchRunner? runner;
    bool fromMenus, canBegin = true;
    MatchInputRecorder? inputRecorder;
    Routine? setupRoutine;

    public MatchSimulation? Match { get; private set; }
    public MatchSignalHub Signals { get; } = new();
    public MatchScene? Scene { get; private set; }
    public PlayerInput Controls { get; } = new();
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

    /// <summary>Raised when the match is set up and its players are on the pitch, before play begins.</summary>
    internal event Action<MatchSimulation>? MatchReady;

    /// <summary>Displays a lesson's instructions.</summary>
    internal ILessonPanel? LessonPanel { get; set; }

    /// <summary>Runs the lesson, if this match is one.</summary>
    internal MatchRecorder? Lesson { get; private set; }

    /// <summary>Can record the user's input, in lessons and in all other local matches.</summary>
    internal MatchRecorder? Recorder { get; private set; }

    /// <summary>Queues a change to the match, made between two steps.</summary>
    public void Queue(Action<MatchSimulation> operation) => runner?.Queue(operation);

    /// <summary>Updates after all other components.</summary>
    public override int Order => 1000;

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
        StartWorker();
        App.TickBegins += WaitForWorker;
        App.TickEnds += ReleaseWorker;
        App.Quits += StopWorker;
    }

    protected override void OnStart()
    {
        if (!fromMenus) setupRoutine = Run(MatchSetupRoutine(MatchSetup.Next));
    }

    /// <summary>Called by the menus: prepares the match. Play begins with `GameStart`.</summary>
    public void InitGame(int mySide, int aiDifficulty, bool opponentAuto, uint seed)
    {
        (fromMenus, canBegin) = (true, false);
        if (!isThreaded) mySide = MainManager.Instance.debugSideID;
        MatchSetup setup = MatchSetup.Next with { UserSide = mySide, AILevel = aiDifficulty, Seed = seed, StartAt = 0 };
        setupRoutine = Run(MatchSetupRoutine(MatchSetup.Next = WithConnection(setup, opponentAuto)));
    }

    IEnumerator<Wait> MatchSetupRoutine(MatchSetup setup)
    {
        MatchAudioMgr.Instance?.InitAuido();
        GameSettings.Instance.AskMatchTypes();
        IMatchInput input = MakeInput(setup);
        Task<MatchSimulation> creation = Task.Run(() => MakeMatch(setup, input));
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
        MatchScene scene = new(match);
        // Hidden until the players are in position.
        Node figures = new("players") { Active = false };
        foreach (float part in scene.CreatePlayers(figures))
        {
            Progress = 0.75f + part * 0.17f;
            // Half a team per tick is fast enough not to be noticed.
            if (scene.Players.Count % 11 == 0) yield return Wait.NextTick;
        }
        Connect(setup, match, scene, input);
        MatchReady?.Invoke(match);
        figures.Active = true;
        if (App.HasWindow && Camera.Main is { } camera)
        {
            RenderWarmUp warmUp = RenderWarmUp.Make(camera, scene);
            yield return Wait.Until(() => !warmUp.IsAlive);
        }
        Progress = 1;
        // An online match begins when the other machine has loaded it, too.
        if (Online != null) Online.Loaded(100);
        else if (canBegin) GameStart();
    }

    /// <summary>Connects the match to its input and its views.</summary>
    void Connect(MatchSetup setup, MatchSimulation match, MatchScene scene, IMatchInput input)
    {
        if (match.Options.RecorderEnable && setup.UserSide >= 0 && LessonPanel != null)
            input = MakeLesson(match, input, LessonPanel);
        if (Lesson == null && setup.UserSide >= 0 && setup.Connection == null && LessonPanel != null)
            input = Recorder = new(input, Controls, LessonPanel, Queue);
        runner = MakeRunner(match, setup, input);
        scene.PrepareReplay(runner, Signals, this);
        scene.Effects = PlayerEffects.Make(match, scene, Signals);
        BallView.Make(match, scene, Signals);
        if (CameraFollow.Instance is { } camera) MatchDirector.Make(camera.Node, scene, match);
        Controls.Attach(match);
        (Match, Scene) = (match, scene);
    }

    IMatchInput MakeLesson(MatchSimulation match, IMatchInput input, ILessonPanel panel)
    {
        MatchRecorder lesson = new(input, Controls, panel, Queue);
        if (!lesson.Init(match)) return input;
        Signals.On(MatchSignalKind.Goal, this, signal => lesson.Show(signal));
        Signals.On(MatchSignalKind.KickSound, this, signal => lesson.Show(signal));
        return Lesson = Recorder = lesson;
    }

    /// <summary>The user's controls or a recording, wrapped to be recorded where possible.</summary>
    IMatchInput MakeInput(MatchSetup setup)
    {
        IMatchInput input = Controls;
        if (setup.Recording != null) (setup.Recording.NextInput, input) = (input, setup.Recording);
        // The file format has no room for clubs and other machines.
        bool isLesson = GameContent.Instance.Tables.GetMatchDefineByID(setup.Define)?.RecorderProcess is { Length: > 0 };
        if (setup.UserSide < 0 || Settings.File == null || setup.Teams != null || setup.Connection != null || isLesson)
            return input;
        try { return inputRecorder = new MatchInputRecorder(input, setup, MatchInputRecorder.LastFile); }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            Log.Warn($"This match is not being recorded: {fault.Message}");
            return input;
        }
    }

    /// <summary>Writes everything played so far to the file.</summary>
    internal void FlushRecording() => inputRecorder?.Flush();

    internal static MatchSimulation MakeMatch(MatchSetup setup, IMatchInput? input = null)
    {
        GameContent content = GameContent.Instance;
        MatchOptions options = content.Options(setup.Seed).WithMatchDefine(setup.Define);
        options = options with
        {
            UserSide = setup.UserSide,
            TickRate = TargetFrameRate,
            AILevel = setup.AILevel,
            TutorialEnable = options.TutorialEnable || setup.IsTutorial,
            IsTraining = setup.IsTraining,
            IsOnline = setup.Connection != null,
            IsOnlineSync = setup.Connection != null,
            AutoMode = setup.HelpsIdle,
            MatchRule = options.MatchRule | setup.Rules,
        };
        if (setup.Minute > 0) options = options with { MatchBG = new() { StartMinute = setup.Minute, StartRestartType = 6 } };
        // Two machines that play the same match don't know each other's menus.
        if (setup.Teams != null && setup.Connection == null) options = GameSettings.Instance.AddMenuChoices(options);
        TeamData[] teams = setup.Teams ?? [content.LineUp(setup.Home), content.LineUp(setup.Away)];
        if (setup.KnowsMoves)
            foreach (TeamData team in teams) (team.perks[0], team.perks[1], team.perks[2]) = (1001, 1002, 1003);
        if (setup.Tries != "") Array.ForEach(teams, team => GiveToAll(team, setup.Tries));
        PlayerKit.ChooseKits(teams[0], teams[1], content.Tables, setup.Teams != null);
        MatchSimulation match = new(options, teams[0], teams[1]);
        if (setup.StartAt > 0)
        {
            MatchRunner fastForward = new(match, setup.Recording == null ? null : input);
            fastForward.RunUntil(setup.StartAt);
            while (!fastForward.NeedsInput && !match.IsGameOver()) fastForward.Tick();
        }
        return match;
    }

    /// <summary>For trying things out: gives every player this skill instead of his own, this technique, or this
    /// effect.</summary>
    static void GiveToAll(TeamData team, string name)
    {
        Config.Table tables = GameContent.Instance.Tables;
        Config.PlayerSkillListDefine? skill = tables.PlayerSkillList.Find(row => row.Name == name);
        Config.PlayerTechListDefine? technique = tables.PlayerTechList.Find(row => row.Name == name);
        for (int i = 0; i < TeamData.SlotCount; i++)
        {
            FormationEntry entry = team.GetFormationEntry(i);
            entry.skillID = skill?.ID ?? 0;
            if (technique != null)
            {
                entry.InitTechID();
                entry.addTechIDs!.Add(technique.ID);
            }
            else if (skill == null)
            {
                entry.InitFxName();
                entry.addFxName!.Add(name);
            }
        }
    }

    /// <summary>Starts play, or lets it start as soon as the match is set up.</summary>
    public void GameStart()
    {
        canBegin = true;
        if (Match == null || IsPlaying) return;
        ApplyLightCulling();
        CameraFollow.Instance?.EnterGame();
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
        ReleaseWorker();
        WaitForWorker();
    }

    /// <summary>At the lowest quality, only players cast shadows, not the people beside the pitch.</summary>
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

    protected override void OnDestroy()
    {
        App.TickBegins -= WaitForWorker;
        App.TickEnds -= ReleaseWorker;
        App.Quits -= StopWorker;
        StopWorker();
        Controls.Detach();
        inputRecorder?.Dispose();
        IsPlaying = App.PausesWhenMinimised = false;
        LeaveOnline();
        Lesson = null;
        Match?.Dispose();
        Match = null;
        Scene = null;
        runner = null;
        if (Instance == this) Instance = null;
    }
}
