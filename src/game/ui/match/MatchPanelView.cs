using Simulation;

namespace Game;

/// <summary>Everything over the pitch. Each concern is a part of its own that listens for itself; the panel brings them together,
/// says in which order they are put, and hears the news of the application.</summary>
public sealed partial class MatchPanelView() : LuaFramework.UIBase("Match", "Main", "Match", "Skills")
{
    const float largeWriting = 1.25f, unseen = 0.003f;
    /// <summary>Over the pitch, under every menu.</summary>
    const int order = 10;

    readonly List<MatchPart> parts = [];
    Widget loading = null!;
    double readFrom;

    public static MatchPanelView? Instance { get; private set; }

    internal Launch Launch { get; private set; } = null!;
    internal MatchSimulation? Match { get; private set; }
    internal TeamLook[] Looks { get; private set; } = [];
    internal Widget Main { get; private set; } = null!;
    internal Pages PanelController { get; private set; } = null!;
    internal KeyGuide KeyGuide { get; private set; } = null!;
    internal Chalk Chalk { get; private set; } = null!;

    internal PauseMenu Menu { get; private set; } = null!;
    internal MatchCaptions Captions { get; private set; } = null!;
    internal ScoreBoard Board { get; private set; } = null!;
    internal Radar Radar { get; private set; } = null!;
    internal GrassMarks Grass { get; private set; } = null!;
    internal FingerControls Fingers { get; private set; } = null!;
    internal TutorialTips Tutorial { get; private set; } = null!;
    internal HeadBars Heads { get; private set; } = null!;
    internal KeysRow Keys { get; private set; } = null!;
    internal RoutineBar Routines { get; private set; } = null!;
    internal TaskList Tasks { get; private set; } = null!;
    internal LessonPages Lesson { get; private set; } = null!;
    internal EventStrips Strips { get; private set; } = null!;
    internal RefereeWord Referee { get; private set; } = null!;
    internal TimeOuts TimeOuts { get; private set; } = null!;
    internal ReplayBar Replay { get; private set; } = null!;
    internal AskedReplay AskedReplay { get; private set; } = null!;
    internal CutBand Cut { get; private set; } = null!;

    /// <summary>After the camera: names stand over the heads of this picture.</summary>
    public override int Order => 55;

    /// <summary>Through the registry of panels, where there is one: whoever closes those of a match closes this one,
    /// too.</summary>
    public static MatchPanelView Make()
    {
        if (UIManager.Instance.Alive()?.Creat<MatchPanelView>(LuaFramework.PanelId.Match) is { } made)
        {
            PanelManager.SetSorting(made.UIPanel!, order);
            // It goes with its scene.
            made.Node.Move(App.Scene);
            return made;
        }
        Node node = new("Match");
        node.Add<Canvas>().Sorting = order;
        return node.Add<MatchPanelView>();
    }

    protected override void OnCreate()
    {
        Instance = this;
        Main = BaseOpen();
        PanelController = Main.Pages("c1");
        loading = Main.Node.Need<Widget>("loading");
        KeyGuide = new(Main.Node.Need<Widget>("MatchItem/keys"));
        // In this order they are put in each picture.
        Menu = Add<PauseMenu>();
        Captions = Add<MatchCaptions>();
        Board = Add<ScoreBoard>();
        Radar = Add<Radar>();
        Grass = Add<GrassMarks>();
        Fingers = Add<FingerControls>();
        Tutorial = Add<TutorialTips>();
        Heads = Add<HeadBars>();
        Keys = Add<KeysRow>();
        Routines = Add<RoutineBar>();
        Tasks = Add<TaskList>();
        Lesson = Add<LessonPages>();
        Strips = Add<EventStrips>();
        Referee = Add<RefereeWord>();
        TimeOuts = Add<TimeOuts>();
        Replay = Add<ReplayBar>();
        AskedReplay = Add<AskedReplay>();
        Cut = Add<CutBand>();
        Add<MatchResult>();
        MessageList = messageNames;
        Init(LuaFramework.PanelGroup.SceneBattle);
    }

    T Add<T>() where T : MatchPart, new()
    {
        T made = Node.Add<T>(one => one.hud = this);
        parts.Add(made);
        return made;
    }

    protected override void OnStart()
    {
        Launch = Launch.Instance!;
        Launch.LessonPanel = this;
        Launch.Stands += Init;
        Launch.Ended += End;
        Launch.Signals.On(MatchSignalKind.Notification, this, Dispatch);
        foreach (MatchPart part in parts) part.Listen();
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        front?.Destroy();
        Canvas.Zoom = 1;
        if (Instance == this) Instance = null;
    }

    /// <summary>The match stands and its players are on the pitch. Play begins later, in a picture that should not have to wait
    /// for this.</summary>
    internal void Init(MatchSimulation match)
    {
        // No man may run behind the part of the screen that is missing.
        if (AppConst.IsNotchInScreen && Camera.Main is { } camera) ScreenAdaptation.Instance?.SetCameraRectToNotchMode(camera);
        Match = match;
        Looks = [new(match, match.GetTeam(0)!.GetTeamData()), new(match, match.GetTeam(1)!.GetTeamData())];
        Chalk = new(Looks[Math.Max(0, match.GetUserSide())].Color);
        CheckOpeningScore(match);
        foreach (MatchPart part in parts) part.Begin();
    }

    /// <summary>League matches begin with nothing each, whatever somebody has left in the counters.</summary>
    void CheckOpeningScore(MatchSimulation match)
    {
        MatchStatistics score = match.GetStatistics();
        int home = score.GetGoalCount(0), away = score.GetGoalCount(1);
        if (!match.Options.IsChampionShip || match.GetMatchClock() > 0 || (home, away) == (0, 0)) return;
        Log.Error($"锦标赛开场比分错误 {home}:{away}"); // a wrong score at the start
        Launch.Queue(match =>
        {
            match.GetStatistics().SetGoalCount(0, 0);
            match.GetStatistics().SetGoalCount(1, 0);
            Board.PutScore();
        });
    }

    Node? front;

    /// <summary>What is chosen there stands before the panel, whose own parts no key reaches.</summary>
    internal Node Front
    {
        get
        {
            if (UIPanel == null) return Node;
            if (front.Alive() is { } there) return there;
            front = new("front", Node.Parent);
            front.Add<Canvas>().Sorting = order;
            return front;
        }
    }

    void End(MatchEndType reason)
    {
        foreach (MatchPart part in parts) part.End();
        Main.Visible = false;
    }

    // Each picture

    protected override void OnUpdate()
    {
        if (!IsReady || Launch.HasEnded) return;
        MainThreadProcess();
        TimeOuts.UpdateTimeOut();
        Lesson.ReadGuideKeys();
        if (Menu.IsInSettings() || Launch.HasEnded) return;
        if (IsMenuOpen || CmWaitView.Instance is { IsAsking: true }) Menu.ReadMenuKeys();
        else if (Input.Pressed("Pause")) Menu.OnClickPauseBtn();
    }

    protected override void OnLateUpdate()
    {
        if (!IsReady) PutLoading();
        // It is still being made, or has been left, and this panel goes with its scene.
        if (Match == null || Launch.Scene == null) return;
        // Menus, also those over a match, keep their size.
        bool menu = !IsReady || IsMenuOpen || Launch.IsPaused || Match.IsGameOver();
        Canvas.Zoom = GameSettings.Instance.LargeWriting && !menu ? largeWriting : 1;
        if (Match.IsGameOver() || Launch.IsPaused) return;
        PutMatchTime();
        if (Replay.IsShowing) Replay.ReplayProcess();
        // Before and after a period there is nothing to steer.
        else PutUI(IsReady && Match.IsHoldFlagSet() && !Match.IsPlayback());
    }

    void PutLoading()
    {
        IsReady = Launch.IsPlaying;
        // Until then those who lead the sides stand there: the panel is drawn, but not seen.
        Main.Alpha = IsReady || !Launch.IsFromMenus ? 1 : unseen;
        if (IsReady) MatchPart.Vanish(loading);
        else
        {
            // From the menus the scripts show how far it is.
            loading.Visible = !Launch.IsFromMenus;
            loading.Node.Need<Image>("bar").Fill = Launch.Progress;
        }
    }

    void PutUI(bool live)
    {
        // The person begins; the computer takes over when he does nothing.
        if (live && LiveSeconds == 0) Launch.Controls.ModeSwitched(true);
        if (live) LiveSeconds += App.Delta;
        Keys.UpdateControlType();
        foreach (MatchPart part in parts) part.Put(live);
    }

    // What all parts ask

    /// <summary>Its match is being played.</summary>
    internal bool IsReady { get; private set; }

    /// <summary>So long the ball has been in play.</summary>
    internal float LiveSeconds { get; private set; }

    /// <summary>Then only what the lesson is about stands over the pitch.</summary>
    internal bool IsLesson => Launch.Lesson?.Enable == true || TutorialTimeline.Instance.Alive() != null;

    /// <summary>Nobody can stop the other one's match alone: he may ask for a time-out, and play goes on behind the
    /// menu.</summary>
    internal bool GoesOnWithoutHim => Launch.Online is { IsAlone: false };

    /// <summary>At set pieces seen from behind the ball and in close-ups nobody has anything over his head.</summary>
    internal bool IsCloseUp => CameraFollow.Instance is { } camera
        && (camera.GetStop() && !Tutorial.ActiveLayers.HasFlag(TutorialLayers.Page)
            || camera.Node.Find<MatchDirector>()?.IsAway == true
            || camera.CameraMoveType is ECameraMove.FreeKickview or ECameraMove.Cornerview or ECameraMove.Penaltyview);

    /// <summary>Something stands over the match: for a moment keys are still meant for the ball.</summary>
    internal void ComesUp() => readFrom = App.Now + LuaFramework.CmWaitView.Unread;

    internal Action OnceRead(Action? call) => () =>
    {
        if (App.Now >= readFrom) call?.Invoke();
    };

    /// <summary>What stands over the match is confirmed, with the key that confirms everywhere.</summary>
    internal bool IsConfirmed =>
        (Input.Pressed("key:Enter") | Input.Pressed("pad:A")) && !Menu.HasKeys && App.Now >= readFrom;
}
