using Simulation;

namespace Game;

/// <summary>The match in its scene. Its steps run on a thread of their own while the picture is drawn; during a tick that thread
/// rests, so everybody may look at the match then.</summary>
public sealed partial class Launch : Component
{
    const string firstMatchKey = AppConst.AppPrefix + "FirstTimeEnterGame";

    public static Launch? Instance { get; private set; }

    /// <summary>With fewer pictures a second each tick plays more steps.</summary>
    public const int TargetFrameRate = 60;

    MatchRunner? runner;
    bool fromMenus, mayBegin = true;
    MatchTape? recorder;
    Routine? setUp;

    public MatchSimulation? Match { get; private set; }
    public MatchSignalHub Signals { get; } = new();
    public MatchScene? Scene { get; private set; }
    public PlayerInput Controls { get; } = new();
    /// <summary>From 0 to 1 while the match is set up.</summary>
    public float Progress { get; private set; }
    /// <summary>The match could not be made; the log says why.</summary>
    public bool Failed => setUp is { Done: true } && Progress < 1;
    /// <summary>Play runs, or would if nobody had paused it.</summary>
    public bool IsPlaying { get; private set; }
    /// <summary>The person has stopped the match; the picture stands.</summary>
    public bool IsPaused { get; set; }

    /// <summary>Somebody looks into a menu over the match: keys are not meant for the pitch.</summary>
    public bool HasMenu { get; set; }

    /// <summary>The match stands and its players are on the pitch; play begins later.</summary>
    internal event Action<MatchSimulation>? Stands;

    /// <summary>Whoever shows what a lesson says.</summary>
    internal ILessonPanel? LessonPanel { get; set; }

    /// <summary>Leads through this match, if it is a lesson.</summary>
    internal MatchRecorder? Lesson { get; private set; }

    /// <summary>Can record the person's hands, in a lesson or in any other match that is played here alone.</summary>
    internal MatchRecorder? Recorder { get; private set; }

    /// <summary>Something that has to happen to the match between two steps.</summary>
    public void Queue(Action<MatchSimulation> operation) => runner?.Queue(operation);

    /// <summary>After everybody else.</summary>
    public override int Order => 1000;

    protected override void OnCreate()
    {
        Instance = this;
        Node.Add<MatchAudioMgr>().Listen(Signals);
        Signals.On(MatchSignalKind.ScriptCall, this,
            signal => Util.CallMethod(signal.Text, signal.Text2, signal.Record as object[] ?? []));
        Signals.On(MatchSignalKind.MatchEnds, this, signal => Tell(NotiConst.Match_End, (int)signal.A));
        Signals.On(MatchSignalKind.PauseWindow, this, signal =>
        {
            // Whoever comes back to an online match hears of those that were over long ago, too.
            if (Match!.IsSetting()) Tell(NotiConst.Match_Pause, (int)signal.A);
        });
        StartWorker();
        App.TickBegins += WaitForWorker;
        App.TickEnds += ReleaseWorker;
        App.Quits += StopWorker;
    }

    protected override void OnStart()
    {
        if (!fromMenus) setUp = Run(MatchSetupRoutine(MatchSetup.Next));
    }

    /// <summary>From the menus: the match is made ready, and play begins with GameStart.</summary>
    public void InitGame(int mySide, int aiDifficulty, bool opponentAuto, uint seed)
    {
        (fromMenus, mayBegin) = (true, false);
        if (!threaded) mySide = MainManager.Instance.debugSideID;
        MatchSetup setup = MatchSetup.Next with { UserSide = mySide, AILevel = aiDifficulty, Seed = seed, StartAt = 0 };
        setUp = Run(MatchSetupRoutine(MatchSetup.Next = WithLine(setup, opponentAuto)));
    }

    IEnumerator<Wait> MatchSetupRoutine(MatchSetup setup)
    {
        MatchAudioMgr.Instance?.InitAuido();
        GameSettings.Instance.AskMatchTypes();
        IMatchInput input = InputOf(setup);
        Task<MatchSimulation> making = Task.Run(() => MakeMatch(setup, input));
        yield return making;
        if (making.IsFaulted)
        {
            Log.Error($"The match could not be made: {making.Exception!.GetBaseException()}");
            yield break;
        }
        Progress = 0.75f;
        MatchSimulation match = making.Result;
        for (int side = 0; side < 2; side++)
            match.GetStatistics().GetTeamData(side).OwnGoalText = LTLocalization.GetText("OwnGoal");
        MatchScene scene = new(match);
        // Nobody is seen before he has his place.
        Node figures = new("players") { Active = false };
        foreach (float part in scene.MakeFigures(figures))
        {
            Progress = 0.75f + part * 0.17f;
            // Half a team in a tick is quick enough to go unnoticed.
            if (scene.Players.Count % 11 == 0) yield return Wait.Frame;
        }
        Connect(setup, match, scene, input);
        Stands?.Invoke(match);
        figures.Active = true;
        if (App.HasWindow && Camera.Main is { } eye)
        {
            Rehearsal rehearsal = Rehearsal.Make(eye, scene);
            yield return Wait.Until(() => !rehearsal.IsAlive);
        }
        Progress = 1;
        // Online when the other one is ready, too.
        if (Online != null) Online.Loaded(100);
        else if (mayBegin) GameStart();
    }

    /// <summary>Whoever steers the match, and whoever shows it.</summary>
    void Connect(MatchSetup setup, MatchSimulation match, MatchScene scene, IMatchInput input)
    {
        if (match.Options.RecorderEnable && setup.UserSide >= 0 && LessonPanel != null)
            input = MakeLesson(match, input, LessonPanel);
        if (Lesson == null && setup.UserSide >= 0 && setup.Line == null && LessonPanel != null)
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

    /// <summary>The hands of whoever plays, and a record of what they do.</summary>
    IMatchInput InputOf(MatchSetup setup)
    {
        IMatchInput input = Controls;
        if (setup.Again != null) (setup.Again.Then, input) = (input, setup.Again);
        // Clubs and other machines are not in the file.
        bool isLesson = GameContent.Instance.Tables.GetMatchDefineByID(setup.Define)?.RecorderProcess is { Length: > 0 };
        if (setup.UserSide < 0 || Settings.File == null || setup.Teams != null || setup.Line != null || isLesson) return input;
        try { return recorder = new MatchTape(input, setup, MatchTape.LastFile); }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            Log.Warn($"This match can't be played again later: {fault.Message}");
            return input;
        }
    }

    /// <summary>What was played up to now, in the file.</summary>
    internal void KeepRecord() => recorder?.Flush();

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
            IsOnline = setup.Line != null,
            IsOnlineSync = setup.Line != null,
            HelpsIdle = setup.HelpsIdle,
            MatchRule = options.MatchRule | setup.Rules,
        };
        if (setup.Minute > 0) options = options with { MatchBG = new() { StartMinute = setup.Minute, StartRestartType = 6 } };
        // Two machines that play one match know nothing of each other's menus.
        if (setup.Teams != null && setup.Line == null) options = GameSettings.Instance.Complete(options);
        TeamData[] teams = setup.Teams ?? [content.LineUp(setup.Home), content.LineUp(setup.Away)];
        if (setup.KnowsMoves)
            foreach (TeamData team in teams) (team.perks[0], team.perks[1], team.perks[2]) = (1001, 1002, 1003);
        if (setup.Tries != "") Array.ForEach(teams, team => Teach(team, setup.Tries));
        PlayerKit.Dress(teams[0], teams[1], content.Tables, setup.Teams != null);
        MatchSimulation match = new(options, teams[0], teams[1]);
        if (setup.StartAt > 0)
        {
            MatchRunner ahead = new(match, setup.Again == null ? null : input);
            ahead.RunUntil(setup.StartAt);
            while (!ahead.WantsInput && !match.IsGameOver()) ahead.Tick();
        }
        return match;
    }

    /// <summary>To try it, everybody has this skill in place of his own, knows this technique, or wears this effect.</summary>
    static void Teach(TeamData team, string name)
    {
        Config.Table tables = GameContent.Instance.Tables;
        Config.PlayerSkillListDefine? skill = tables.PlayerSkillList.Find(row => row.Name == name);
        Config.PlayerTechListDefine? technique = tables.PlayerTechList.Find(row => row.Name == name);
        for (int i = 0; i < TeamData.SlotCount; i++)
        {
            FormationEntry place = team.GetFormationEntry(i);
            place.skillID = skill?.ID ?? 0;
            if (technique != null)
            {
                place.InitTechID();
                place.addTechIDs!.Add(technique.ID);
            }
            else if (skill == null)
            {
                place.InitFxName();
                place.addFxName!.Add(name);
            }
        }
    }

    /// <summary>As soon as everything stands.</summary>
    public void GameStart()
    {
        mayBegin = true;
        if (Match == null || IsPlaying) return;
        ApplyLightCulling();
        CameraFollow.Instance?.EnterGame();
        MatchAudioMgr.Instance?.GameStart();
        MainManager.Instance.Alive()?.SendMatchLog("GameStart");
        NotifyFirstTimeEnterGame();
        // What was loaded is tidied up now, not in the middle of an attack: the second time it becomes old, and those who only
        // look for what is new leave it alone.
        GC.Collect();
        GC.Collect();
        Match.FrameClock.Restart();
        IsPlaying = true;
        // The computer waits for him, a friend does not.
        App.RestsMinimised = Online == null;
        // Two who play each other first exchange what they do.
        if (Online != null) return;
        // The first steps, and what the panels make of them, take longest; here no picture waits for them.
        ReleaseWorker();
        WaitForWorker();
    }

    /// <summary>A machine that is slow as it is draws the shadows of those who play, and not of those who sit and
    /// stand beside the pitch.</summary>
    static void ApplyLightCulling()
    {
        const int simplest = 2, besideThePitch = 2;
        if (GameSettings.Instance.QualitySettings == simplest && App.Tagged("MainLight")?.Find<Light>() is { } sun)
            sun.Layers &= ~(1 << besideThePitch);
    }

    static void NotifyFirstTimeEnterGame()
    {
        if (Settings.Has(firstMatchKey)) return;
        Settings.Set(firstMatchKey, 1);
        Tell(NotiConst.First_Time_Enter_Game, true);
    }

    protected override void OnDestroy()
    {
        App.TickBegins -= WaitForWorker;
        App.TickEnds -= ReleaseWorker;
        App.Quits -= StopWorker;
        StopWorker();
        Controls.Detach();
        recorder?.Dispose();
        IsPlaying = App.RestsMinimised = false;
        LeaveOnline();
        Lesson = null;
        Match?.Dispose();
        Match = null;
        Scene = null;
        runner = null;
        if (Instance == this) Instance = null;
    }
}
