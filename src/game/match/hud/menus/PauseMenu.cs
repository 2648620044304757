using System.Globalization;
using Simulation;

namespace Game;

/// <summary>The pause menu, and the ways to leave a match.</summary>
public sealed class PauseMenu : MatchPart
{
    Vector2 lastPointer;
    float mouseMovedFor;
    Widget pauseButton = null!;
    internal Node? pausePanel;
    double menuClosedAt = -1;
    bool settingsOpen;

    protected override void OnCreate()
    {
        pauseButton = main.Node.Require<Widget>("MatchItem/BtnPause");
        pauseButton.Clicked = OnClickPauseBtn;
    }

    internal override void End()
    {
        // Close the menu and its confirmation: an online match may end while they are open.
        if (pausePanel != null) CmWaitView.Instance.Alive()?.CloseTips();
        Continue();
        base.End();
    }

    /// <summary>Shows the pause button while the mouse moves, for users who play with keys but pause with the mouse.</summary>
    internal override void UpdateWidgets(bool live)
    {
        const float visibleSeconds = 2;
        Pointer mouse = Input.Pointers[0];
        if (mouse.Screen != lastPointer && lastPointer != default) mouseMovedFor = visibleSeconds;
        lastPointer = mouse.Screen;
        mouseMovedFor -= App.Delta;
        pauseButton.Visible = mouseMovedFor > 0 && !hud.TouchControls.AreShown;
    }

    /// <summary>Closes the menu if the user presses a key that goes back. An open confirmation is closed first.</summary>
    internal void ReadMenuKeys()
    {
        bool back = Input.Pressed("Pause") | Input.Pressed("pad:B") | Input.Pressed("mouse:Right");
        if (back && CmWaitView.Instance.Alive()?.CloseTips() != true) Continue();
    }

    /// <summary>Opens the pause menu. Online, the first press only asks for a time-out.</summary>
    internal void OnClickPauseBtn()
    {
        if (hud.IsReady && hud.RunsBehindMenu && hud.TimeOuts.CanAskForTimeOut)
            AppFacade.Instance.SendMessageCommand(NotiConst.Match_Pause_Apply);
        else Pause();
    }

    public bool IsOpen => pausePanel != null;

    /// <summary>Whether keys are meant for the menu. This includes the key that has just closed it.</summary>
    internal bool HasKeys => IsOpen || menuClosedAt == App.Now;

    public void Pause()
    {
        if (!hud.IsReady || pausePanel != null || launch.HasEnded) return;
        if (!hud.RunsBehindMenu) launch.IsPaused = true;
        ShowHud(false);
        pausePanel = Open("ui://Pause/Main");
        launch.IsMenuOpen = true;
        if (launch.IsPaused)
        {
            pausePanel.Require<Widget>("picture").Node.Add<ImageEffect_BlurBox>();
            Image shade = pausePanel.Require<Image>("shade");
            shade.Color = shade.Color with { W = 0.5f };
        }
        UpdateTitle();
        UpdateScore();
        keyGuide.ShowAll(pausePanel.Require<Widget>("controls"));
        ConnectButtons(pausePanel, ("Continue", Continue), ("Settings", OpenSettings), ("Restart", Restart),
            ("Quit", OnClickGiveUpBtn));
        ChooseRows(pausePanel.Require<Node>("list"));
    }

    /// <summary>Shows the score, which can change while the menu is open: online, play continues behind it.</summary>
    internal void UpdateScore()
    {
        if (pausePanel is not { } panel) return;
        MatchStatistics score = match.GetStatistics();
        string penalties = score.ShootOut.HasBegun ? $"  ({score.ShootOut.GetScored(0)}–{score.ShootOut.GetScored(1)})" : "";
        panel.Require<Text>("score").Value =
            $"{looks[0].Name}  [color=#fff]{score.GetGoalCount(0)} – {score.GetGoalCount(1)}[/color]  {looks[1].Name}{penalties}";
        bool showsTime = launch.IsPaused && match.Options.TimeType > 0 && !score.ShootOut.HasBegun;
        panel.Require<Text>("time").Value = showsTime ? TimeLeft() : "";
    }

    /// <summary>Shows the rows that make sense in this match.</summary>
    void ChooseRows(Node list)
    {
        if (CanGiveUp(match)) list.Require<Text>("Quit/title").Value = LTLocalization.GetText("GiveUpHere");
        // The scripts that show the settings are only loaded together with the menus. Matches started from there count, so they
        // can't be restarted.
        list.Require<Widget>("Settings").Visible = Launch.IsFromMenus;
        list.Require<Widget>("Restart").Visible = !Launch.IsFromMenus && !match.Options.IsOnline && !hud.IsLesson;
        hud.RequestedReplay.ShowRow(list.Require<Widget>("Replay"));
        Widget rest = list.Require<Widget>("SkipRest");
        (rest.Visible, rest.Alpha, rest.Clicked) =
            (SkipRowState > 0, SkipRowState == 2 ? 1 : 0.5f, OnClickMatchSkipBtn);
        if (hud.IsLesson) ShowLessonRows(list);
        ArrangeRows(list);
    }

    /// <summary>Returns the match clock, and roughly how many minutes of real time are left, without added time.</summary>
    string TimeLeft()
    {
        ulong played = match.GetPeriodStartTime(), whole = match.Defines.kSecondHalfTime;
        string clock = hud.Board.Clock;
        return played >= whole ? clock : string.Format(LTLocalization.GetText("TimeLeft"), clock,
            (whole - played) * (ulong)match.Options.MatchShowTime / whole / 60 + 1);
    }

    /// <summary>Arranges the visible rows below each other.</summary>
    static void ArrangeRows(Node list)
    {
        const float gap = 6;
        float y = 0;
        foreach (Node row in list.Children)
        {
            if (row.Find<Widget>() is not { Visible: true } widget) continue;
            widget.At = widget.At with { Y = y };
            y += widget.Size.Y + gap;
        }
    }

    /// <summary>Ends the match early, or says when that will be possible.</summary>
    void OnClickMatchSkipBtn()
    {
        if (SkipRowState == 2) OnClickMatchEndBtn();
        else ShowSkipTips();
    }

    void ShowSkipTips()
    {
        if (match.GetStoryDirector()?.SkipTip is { Key: not "" } tip)
            AppFacade.Instance.SendMessageCommand(NotiConst.Light_Tips,
                string.Format(LTLocalization.GetText(tip.Key), tip.Value));
    }

    internal void OnClickMatchEndBtn() => launch.EndMatch(MatchEndType.MatchEnd);

    /// <summary>Opens the settings while the match stays visible. Closing them brings the pause menu back.</summary>
    void OpenSettings()
    {
        settingsOpen = true;
        pausePanel!.Parent!.Active = false;
        Util.CallMethod("Settings", "InMatch");
    }

    /// <summary>Whether the settings are open. Restores the pause menu when they have been closed, and still returns true then:
    /// the key that closed them must not do anything else.</summary>
    internal bool IsInSettings()
    {
        if (!settingsOpen || Util.CallMethod("Settings", "IsInMatch") is [true, ..]) return settingsOpen;
        settingsOpen = false;
        if (pausePanel == null) return false;
        pausePanel.Parent!.Active = true;
        pausePanel.Require<Widget>("list/Settings").Focused = true;
        return true;
    }

    void ShowLessonRows(Node list)
    {
        MatchRecorder? lesson = launch.Lesson;
        Widget next = list.Require<Widget>("NextScene"), skip = list.Require<Widget>("SkipLesson");
        (next.Visible, skip.Visible) = (lesson != null, true);
        next.Clicked = () => { Continue(); lesson?.SkipScene(); };
        skip.Clicked = () =>
        {
            Continue();
            lesson?.SkipLesson();
            TutorialTimeline.Instance.Alive()?.Skip();
        };
    }

    /// <summary>Sets the title, which must not say "Paused" while play goes on.</summary>
    internal void UpdateTitle()
    {
        if (pausePanel == null) return;
        pausePanel.Require<Text>("title").Value =
            LTLocalization.GetText(launch.IsPaused ? "Paused" : hud.TimeOuts.IsRunning ? "TimeOut" : "PlayRuns");
    }

    internal void Continue()
    {
        if (pausePanel == null) return;
        pausePanel.Parent?.Destroy();
        pausePanel = null;
        launch.IsMenuOpen = false;
        menuClosedAt = App.Now;
        ShowHud(true);
        launch.IsPaused = false;
        // A time-out continues after the menu is closed.
        if (launch.Online == null && !hud.TimeOuts.IsRunning) launch.Queue(match => match.ContinueAfterPause());
    }

    /// <summary>Shows or hides everything over the pitch.</summary>
    void ShowHud(bool visible)
    {
        main.Visible = visible;
        hud.Lesson.ActiveGuideUI(visible);
    }

    /// <summary>Whether the user's team is so far behind in a league match that giving up keeps the current result.</summary>
    internal static bool CanGiveUp(MatchSimulation match)
    {
        if (!match.Options.IsChampionShip || match.Tables.GetCByVariable("CommitFailureCondition") is not { } row) return false;
        MatchStatistics score = match.GetStatistics();
        int own = Math.Max(0, match.GetUserSide()), deficit = score.GetGoalCount(1 - own) - score.GetGoalCount(own),
            giveUpValue = int.Parse(row.Value, CultureInfo.InvariantCulture);
        return deficit >= giveUpValue;
    }

    /// <summary>Leaves the match. If it was started from the menus, this counts as giving up.</summary>
    void OnClickGiveUpBtn()
    {
        if (!Launch.IsFromMenus)
        {
            App.Quit();
            return;
        }
        // Asks for confirmation, so that a wrong key does no harm.
        if (CmWaitView.Instance.Alive() is not { } dialog) GiveUp();
        else if (match.Options.RecorderEnable || Util.CallMethod("MatchModule", "IsPractice") is [true, ..])
            dialog.OpenDoubtful(LTLocalization.GetText("EndHere"), LTLocalization.GetText("EndHereSure"), GiveUp, "Quit",
                "PlayOn", Continue);
        else
            dialog.OpenDoubtful(LTLocalization.GetText("GiveUp"),
                LTLocalization.GetText(CanGiveUp(match) ? "GiveUpStands" : "GiveUpSure"), GiveUp, "GiveUpHere", "PlayOn",
                Continue);
    }

    void GiveUp()
    {
        // The match may have ended while the confirmation was open.
        if (launch.HasEnded || match.IsGameOver()) return;
        Continue();
        launch.ForceMatchEnd();
    }

    internal void Restart()
    {
        MatchSetup setup = launch.Setup;
        App.Post(() => StadiumScene.Open(setup with { Seed = setup.Seed + 1, StartAt = 0 }));
    }

    /// <summary>State of the menu entry that ends the match early. 0: hidden; 1: only says why it can't be chosen yet; 2: can be
    /// chosen.</summary>
    public int SkipRowState { get; internal set; }
}
