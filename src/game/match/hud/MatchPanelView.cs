using Simulation;

namespace Game;

/// <summary>The HUD over a match. Each concern is a `MatchPart` that subscribes to the match itself. The panel creates the parts,
/// updates them in order, and knows whether the match is being played.</summary>
public sealed class MatchPanelView() : LuaFramework.UIBase("Match", "Main", "Match", "Skills")
{
    const float largeTextZoom = 1.25f, almostInvisible = 0.003f;
    /// <summary>Sorting order: above the pitch, below all menus.</summary>
    internal const int SortingOrder = 10;

    readonly List<MatchPart> parts = [];
    MatchMessages messages = null!;
    Widget loading = null!;
    double keysIgnoredUntil;

    public static MatchPanelView? Instance { get; private set; }

    internal Launch Launch { get; private set; } = null!;
    internal MatchSimulation? Match { get; private set; }
    internal TeamLook[] Looks { get; private set; } = [];
    internal Widget Main { get; private set; } = null!;
    internal KeyGuide KeyGuide { get; private set; } = null!;
    internal HudStyle Style { get; private set; } = null!;

    internal PauseMenu Menu { get; private set; } = null!;
    internal Captions Captions { get; private set; } = null!;
    internal MatchNews News { get; private set; } = null!;
    internal ScoreBoard Board { get; private set; } = null!;
    internal Radar Radar { get; private set; } = null!;
    internal GrassMarks Grass { get; private set; } = null!;
    internal TouchControls TouchControls { get; private set; } = null!;
    internal TutorialPages TutorialPages { get; private set; } = null!;
    internal TutorialTips Tutorial { get; private set; } = null!;
    internal HeadBars Heads { get; private set; } = null!;
    internal KeysRow Keys { get; private set; } = null!;
    internal TaskList Tasks { get; private set; } = null!;
    internal LessonPages Lesson { get; private set; } = null!;
    internal EventStrips Strips { get; private set; } = null!;
    internal RefereeNotice Referee { get; private set; } = null!;
    internal TimeOuts TimeOuts { get; private set; } = null!;
    internal ReplayBar Replay { get; private set; } = null!;
    internal RequestedReplay RequestedReplay { get; private set; } = null!;
    internal CameraWipe Wipe { get; private set; } = null!;

    /// <summary>Runs after the camera, so that names are above the heads in the same frame.</summary>
    public override int Order => 55;

    /// <summary>Creates the panel, through the panel registry if there is one, so that closing all panels of a match closes this
    /// one, too.</summary>
    public static MatchPanelView Make()
    {
        if (UIManager.Instance.Alive()?.Creat<MatchPanelView>(LuaFramework.PanelId.Match) is { } made)
        {
            PanelManager.SetSorting(made.UIPanel!, SortingOrder);
            // As a child of the scene, the panel is destroyed together with it.
            made.Node.Move(App.Scene);
            return made;
        }
        Node node = new("Match");
        node.Add<Canvas>().Sorting = SortingOrder;
        return node.Add<MatchPanelView>();
    }

    protected override void OnCreate()
    {
        Instance = this;
        Main = BaseOpen();
        loading = Main.Node.Require<Widget>("loading");
        KeyGuide = new(Main.Node.Require<Widget>("MatchItem/keys"));
        // Parts are updated in this order.
        Menu = Add<PauseMenu>();
        Captions = Add<Captions>();
        News = Add<MatchNews>();
        Board = Add<ScoreBoard>();
        Radar = Add<Radar>();
        Grass = Add<GrassMarks>();
        TouchControls = Add<TouchControls>();
        TutorialPages = Add<TutorialPages>();
        Tutorial = Add<TutorialTips>();
        Heads = Add<HeadBars>();
        Keys = Add<KeysRow>();
        Add<InputLog>();
        Add<RoutineBar>();
        Tasks = Add<TaskList>();
        Lesson = Add<LessonPages>();
        Strips = Add<EventStrips>();
        Referee = Add<RefereeNotice>();
        TimeOuts = Add<TimeOuts>();
        Replay = Add<ReplayBar>();
        RequestedReplay = Add<RequestedReplay>();
        Wipe = Add<CameraWipe>();
        Add<MatchResult>();
        messages = new(this);
        MessageList = MatchMessages.Names;
        Init(LuaFramework.PanelGroup.SceneBattle);
        ListenToMatch();
    }

    T Add<T>() where T : MatchPart, new()
    {
        T made = Node.Add<T>(part => part.hud = this);
        parts.Add(made);
        return made;
    }

    /// <summary>Subscribes to the events of the match. `OnStart` would be too late, because a small match may already have been
    /// loaded.</summary>
    void ListenToMatch()
    {
        Launch = Launch.Instance!;
        Launch.LessonPanel = Lesson;
        Launch.MatchReady += Init;
        Launch.Ended += End;
        Launch.Signals.On(MatchSignalKind.Notification, this, messages.Dispatch);
        foreach (MatchPart part in parts) part.Listen();
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        Canvas.Zoom = 1;
        if (Instance == this) Instance = null;
    }

    public override void OnMessage(IMessage message) => messages.Add(message);

    /// <summary>Prepares all parts of the panel, when the match is loaded and its players are on the pitch. Play begins in a
    /// later tick, which this work must not delay.</summary>
    internal void Init(MatchSimulation match)
    {
        // No player may run behind the screen's notch.
        if (AppConst.IsNotchInScreen && Camera.Main is { } camera) ScreenAdaptation.Instance?.SetCameraRectToNotchMode(camera);
        Match = match;
        TeamLook home = new(match, match.GetTeam(0)!.GetTeamData());
        Looks = [home, new(match, match.GetTeam(1)!.GetTeamData(), home)];
        Style = new(Looks[Math.Max(0, match.GetUserSide())].Color);
        foreach (MatchPart part in parts) part.Begin();
    }

    void End(MatchEndType reason)
    {
        foreach (MatchPart part in parts) part.End();
        Main.Visible = false;
    }

    // Every tick

    protected override void OnUpdate()
    {
        if (!IsReady || Launch.HasEnded) return;
        messages.MainThreadProcess();
        TimeOuts.UpdateTimeOut();
        Lesson.ReadGuideKeys();
        if (Menu.IsInSettings() || Launch.HasEnded) return;
        if (Menu.IsOpen || CmWaitView.Instance is { IsAsking: true }) Menu.ReadMenuKeys();
        else if (Input.Pressed("Pause")) Menu.OnClickPauseBtn();
    }

    protected override void OnLateUpdate()
    {
        if (!IsReady) UpdateLoading();
        // The match is still loading, or its scene has been left and this panel is about to be destroyed.
        if (Match == null || Launch.Scene == null) return;
        // Large text is only used during play: menus keep their size.
        bool menu = !IsReady || Menu.IsOpen || Launch.IsPaused || Match.IsGameOver();
        Canvas.Zoom = GameSettings.Instance.LargeWriting && !menu ? largeTextZoom : 1;
        if (Match.IsGameOver() || Launch.IsPaused) return;
        Board.PutMatchTime();
        if (Replay.IsShowing) Replay.ReplayProcess();
        // The argument is false before and after a period, when there is nothing to control.
        else PutUI(IsReady && Match.IsHoldFlagSet() && !Match.IsPlayback());
    }

    void UpdateLoading()
    {
        IsReady = Launch.IsPlaying;
        // Until play begins, scripts introduce the captains. The panel is already drawn, too faint to be seen, so that its first
        // frame in play takes no longer than the others.
        Main.Alpha = IsReady || !Launch.IsFromMenus ? 1 : almostInvisible;
        if (IsReady) MatchPart.FadeOut(loading);
        else
        {
            // For matches started from the menus, scripts show the progress.
            loading.Visible = !Launch.IsFromMenus;
            loading.Node.Require<Image>("bar").Fill = Launch.Progress;
        }
    }

    void PutUI(bool live)
    {
        // The user has control at first. The computer takes over when no key is pressed.
        if (live && LiveSeconds == 0) Launch.Controls.ModeSwitched(true);
        if (live) LiveSeconds += App.Delta;
        Keys.UpdateControlType();
        foreach (MatchPart part in parts) part.UpdateWidgets(live);
    }

    // State that the parts share

    /// <summary>Whether the match is being played.</summary>
    internal bool IsReady { get; private set; }

    /// <summary>Seconds that the ball has been in play.</summary>
    internal float LiveSeconds { get; private set; }

    /// <summary>Whether a lesson is running. The HUD then shows only what the lesson is about.</summary>
    internal bool IsLesson => Launch.Lesson?.Enable == true || TutorialTimeline.Instance.Alive() != null;

    /// <summary>Whether play goes on behind the pause menu. Online, users can't stop the match alone: they may ask for a
    /// time-out.</summary>
    internal bool RunsBehindMenu => Launch.Online is { IsAlone: false };

    /// <summary>Whether the camera shows a close-up or, for a set piece, the view from behind the ball. Nothing is then shown
    /// above the players' heads.</summary>
    internal bool IsCloseUp => Launch.Scene is { Camera: var camera, Director: var director }
        && (camera.GetStop() && !TutorialPages.IsOpen || director?.IsCutaway == true
            || camera.CameraMoveType is ECameraMove.FreeKickview or ECameraMove.Cornerview or ECameraMove.Penaltyview);

    /// <summary>Ignores keys for a moment, since they are still meant for play. Call when something opens over the
    /// match.</summary>
    internal void IgnoreKeysBriefly() => keysIgnoredUntil = App.Now + LuaFramework.CmWaitView.AnswerDelay;

    internal bool IgnoresKeys => App.Now < keysIgnoredUntil;

    /// <summary>Whether the user has just confirmed something that is shown over the match, with Enter or the gamepad's
    /// A.</summary>
    internal bool IsConfirmed =>
        (Input.Pressed("key:Enter") | Input.Pressed("pad:A")) && !Menu.HasKeys && !IgnoresKeys;

    /// <summary>Returns the address of a skill's icon, or of the default icon if it has none.</summary>
    public static string GetSkillIcon(string name) =>
        "ui://Skills/" + (Assets.Has<Texture>("ui/Skills/" + name) ? name : "skill_0001");

    /// <summary>Returns the address of the icon of a skill or technique, by its ID in the tables.</summary>
    internal static string GetSkillIcon(Config.Table tables, int id, bool isTechnique) => GetSkillIcon(
        (isTechnique ? tables.GetPlayerTechListByID(id)?.ShowUI : tables.GetPlayerSkillListByID(id)?.ShowUI) ?? "");
}
