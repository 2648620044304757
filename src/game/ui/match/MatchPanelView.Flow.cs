using System.Globalization;
using Simulation;

namespace Game;

// Pause and end.
public sealed partial class MatchPanelView
{
    Node? pausePanel, finishPanel;
    bool isOver;

    protected override void OnUpdate()
    {
        if (!IsReady || isOver) return;
        DispatchMessages();
        UpdateTimeOut();
        ReadGuideKeys();
        if (IsInSettings() || isOver) return;
        if (IsMenuOpen || CmWaitView.Instance is { IsAsking: true }) ReadMenuKeys();
        else if (Input.Pressed("Pause")) PauseOrAsk();
    }

    /// <summary>Back as in all menus; out of a question first.</summary>
    void ReadMenuKeys()
    {
        bool back = Input.Pressed("Pause") | Input.Pressed("pad:B") | Input.Pressed("mouse:Right");
        if (back && CmWaitView.Instance.Alive()?.CloseTips() != true) Continue();
    }

    /// <summary>Online the first press asks for a time-out, the next one opens the menu.</summary>
    void PauseOrAsk()
    {
        if (IsReady && GoesOnWithoutHim && MayAskForTimeOut) AskForTimeOut();
        else Pause();
    }

    /// <summary>Nobody can stop the other one's match alone: he may ask for a time-out, and play goes on behind the
    /// menu.</summary>
    bool GoesOnWithoutHim => launch.Online is { IsAlone: false };

    public bool IsMenuOpen => pausePanel != null;

    double menuClosedAt = -1;

    /// <summary>Keys are meant for the menu, also the one that has just closed it.</summary>
    bool MenuHasKeys => IsMenuOpen || menuClosedAt == App.Now;

    double readFrom;

    /// <summary>Something stands over the match: for a moment keys are still meant for the ball.</summary>
    void ComesUp() => readFrom = App.Now + LuaFramework.CmWaitView.Unread;

    Action OnceRead(Action? call) => () =>
    {
        if (App.Now >= readFrom) call?.Invoke();
    };

    /// <summary>What stands over the match is confirmed, with the key that confirms everywhere.</summary>
    bool IsConfirmed => (Input.Pressed("key:Enter") | Input.Pressed("pad:A")) && !MenuHasKeys && App.Now >= readFrom;

    public void Pause()
    {
        if (match == null || !IsReady || pausePanel != null || isOver) return;
        if (!GoesOnWithoutHim) launch.IsPaused = true;
        ShowMatch(false);
        pausePanel = Open("ui://Pause/Main");
        if (launch.IsPaused)
        {
            pausePanel.Need<Widget>("picture").Node.Add<ImageEffect_BlurBox>();
            Image shade = pausePanel.Need<Image>("shade");
            shade.Color = shade.Color with { W = 0.5f };
        }
        TitlePause();
        MatchStatistics score = match.GetStatistics();
        pausePanel.Need<Text>("score").Value =
            $"{looks[0].Name}  [color=#fff]{score.GetGoalCount(0)} – {score.GetGoalCount(1)}[/color]  {looks[1].Name}";
        keyGuide.ShowAll(pausePanel.Need<Widget>("controls"));
        Offer(pausePanel, ("Continue", Continue), ("Settings", OpenSettings), ("Restart", Restart), ("Quit", Leave));
        Node list = pausePanel.Need<Node>("list");
        if (MayGiveUp(match)) list.Need<Text>("Quit/title").Value = LTLocalization.GetText("GiveUpHere");
        // The scripts that show the settings are there behind the menus only, and only there a match counts.
        list.Need<Widget>("Settings").Visible = IsFromMenus;
        list.Need<Widget>("Restart").Visible = !IsFromMenus && !match.Options.IsOnline && !IsLesson;
        OfferReplay(list);
        Widget rest = list.Need<Widget>("SkipRest");
        (rest.Visible, rest.Alpha, rest.Clicked) = (MatchSkipState > 0, MatchSkipState == 2 ? 1 : 0.5f, SkipRest);
        if (IsLesson) OfferLesson(list);
        PutRows(list);
    }

    /// <summary>Below each other, whichever there are.</summary>
    static void PutRows(Node list)
    {
        const float gap = 6;
        float y = 0;
        foreach (Node row in list.Children)
        {
            if (row.Find<Widget>() is not { Visible: true } one) continue;
            one.At = one.At with { Y = y };
            y += one.Size.Y + gap;
        }
    }

    /// <summary>The others play the rest, or he hears when they would.</summary>
    void SkipRest()
    {
        if (MatchSkipState == 2) MatchEnd(MatchEndType.MatchEnd);
        else if (match!.GetStoryDirector()?.SkipTip is { Key: not "" } tip)
            LuaFramework.AppFacade.Instance.SendMessageCommand(LuaFramework.NotiConst.Light_Tips,
                string.Format(LTLocalization.GetText(tip.Key), tip.Value));
    }

    bool settingsOpen;

    /// <summary>They stand beside the match as it is now. Behind them comes the pause again.</summary>
    void OpenSettings()
    {
        settingsOpen = true;
        pausePanel!.Parent!.Active = false;
        Util.CallMethod("Settings", "InMatch");
    }

    /// <summary>Brings the pause back when he has closed them. The key that did it does not lead on.</summary>
    bool IsInSettings()
    {
        if (!settingsOpen || Util.CallMethod("Settings", "IsInMatch") is [true, ..]) return settingsOpen;
        settingsOpen = false;
        if (pausePanel == null) return false;
        pausePanel.Parent!.Active = true;
        pausePanel.Need<Widget>("list/Settings").Focused = true;
        return true;
    }

    void OfferLesson(Node list)
    {
        MatchRecorder? lesson = launch.Lesson;
        Widget next = list.Need<Widget>("NextScene"), skip = list.Need<Widget>("SkipLesson");
        (next.Visible, skip.Visible) = (lesson != null, true);
        next.Clicked = () => { Continue(); lesson?.SkipScene(); };
        skip.Clicked = () =>
        {
            Continue();
            lesson?.SkipLesson();
            TutorialTimeline.Instance.Alive()?.Skip();
        };
    }

    /// <summary>It never says "Paused" while play goes on.</summary>
    void TitlePause()
    {
        if (pausePanel == null) return;
        pausePanel.Need<Text>("title").Value =
            LTLocalization.GetText(launch.IsPaused ? "Paused" : pauseType == timeOut ? "TimeOut" : "PlayRuns");
    }

    void Continue()
    {
        if (pausePanel == null) return;
        pausePanel.Parent?.Destroy();
        pausePanel = null;
        menuClosedAt = App.Now;
        ShowMatch(true);
        launch.IsPaused = false;
        // A time-out goes on behind the menu.
        if (launch.Online == null && pauseType == 0) launch.Queue(match => match.ContinueAfterPause());
    }

    /// <summary>All that stands over the pitch while somebody plays.</summary>
    void ShowMatch(bool visible)
    {
        main.Visible = visible;
        if (guideDesc?.Find<Widget>() is { } guide) guide.Visible = visible;
    }

    /// <summary>The scripts have sent us here, and hear how it ended.</summary>
    static bool IsFromMenus => LevelManager.inst is { CurrentScene: >= EScene.SceneBattle_new };

    /// <summary>So far behind in the league nobody has to play on: the result stays as it is.</summary>
    internal static bool MayGiveUp(MatchSimulation match)
    {
        if (!match.Options.IsChampionShip || match.Tables.GetCByVariable("CommitFailureCondition") is not { } row) return false;
        MatchStatistics score = match.GetStatistics();
        int own = Math.Max(0, match.GetUserSide()), behind = score.GetGoalCount(1 - own) - score.GetGoalCount(own);
        return behind >= int.Parse(row.Value, CultureInfo.InvariantCulture);
    }

    /// <summary>Back to the menus it is a match given up.</summary>
    void Leave()
    {
        if (!IsFromMenus)
        {
            App.Quit();
            return;
        }
        // A match that counts is not lost by a wrong key.
        bool counts = !match!.Options.RecorderEnable && Util.CallMethod("MatchModule", "IsPractice") is not [true, ..];
        if (counts && CmWaitView.Instance.Alive() is { } asks)
            asks.OpenWindow(LTLocalization.GetText("GiveUp"),
                LTLocalization.GetText(MayGiveUp(match) ? "GiveUpStands" : "GiveUpSure"),
                LTLocalization.GetText("GiveUpHere"), GiveUp, LTLocalization.GetText("Continue"), null);
        else GiveUp();
    }

    void GiveUp()
    {
        // It may have ended while he thought about it.
        if (match == null || isOver || match.IsGameOver()) return;
        Util.CallMethod("Network", "MatchEventNotify", (int)MatchEventCode.GivenUp, 0, match.GetUserSide(),
            (uint)match.GetMatchTimeMs(), 0);
        Continue();
        // Online the server tells both how it ended.
        if (launch.Online is { Result: null, IsAlone: false } online) online.GiveUp();
        else MatchEnd(MatchEndType.MatchForceEnd);
    }

    static void Restart()
    {
        MatchSetup.Next = MatchSetup.Next with { Seed = MatchSetup.Next.Seed + 1, StartAt = 0 };
        App.Post(BattleScene.Open);
    }

    void MatchEnd(MatchEndType reason)
    {
        if (match == null || isOver) return;
        // Who gives up ends the match, and the match says so, too.
        isOver = true;
        // Online it may end behind the menu and its question.
        if (pausePanel != null) CmWaitView.Instance.Alive()?.CloseTips();
        Continue();
        // Nothing comes any more, nor does a time-out go on.
        Cancel();
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Stats);
        GameSettings.Instance.SetMatchEndType((int)reason);
        // The match stands between two ticks, and the scripts ask at once for its figures.
        match.GameOver(reason);
        GameSettings.Instance.TellResult(match);
        SaveTutorialCounts();
        CameraFollow.Instance?.SetStop(true);
        playerHubMgr?.HideUI();
        ballRoute?.Hide2D();
        foreach (TacticLineView lines in tacticLines) lines.Clear();
        main.Visible = false;
        if (IsFromMenus)
        {
            Director?.ShowPeople();
            Util.CallMethod("Network", "OnCSGameResult", reason != MatchEndType.MatchEnd, (int)reason);
            return;
        }
        finishPanel = Open("ui://Finish/Main");
        ShowResult(finishPanel.Need<Node>("panel"));
        ComesUp();
        Offer(finishPanel, ("PlayAgain", OnceRead(Restart)), ("Quit", App.Quit));
    }

    /// <summary>The first one is what most want.</summary>
    static void Offer(Node panel, params (string Name, Action Call)[] choices)
    {
        foreach (var (name, call) in choices) panel.Need<Widget>("list/" + name).Clicked = call;
        panel.Need<Widget>("list/" + choices[0].Name).Focused = true;
    }

    void ShowResult(Node panel)
    {
        MatchStatistics statistics = match!.GetStatistics();
        for (int side = 0; side < 2; side++)
        {
            TeamLook look = looks[side];
            panel.Need<Image>($"team{side}").Color = look.Color;
            ShowCrest(panel.Need<Image>($"crest{side}"), look);
            panel.Need<Text>($"Team{side + 1}").Value = look.Name;
            panel.Need<Text>($"Score{side + 1}").Value = statistics.GetGoalCount(side).ToString();
            panel.Need<Text>($"GoalList{side + 1}").Value =
                GoalList(match.GetTeam(side)!.GetTeamData(), LTLocalization.GetText("Comma"));
        }
        int place = 0;
        int possession = statistics.GetTeamPossessionPercent(0);
        Row("Possession", side => side == 0 ? possession : 100 - possession, "%");
        Row("Shots", statistics.GetShots);
        Row("OnTarget", statistics.GetShotForGoal);
        Row("PassPercent",
            side => statistics.GetPass(side) == 0 ? 0 : 100 * statistics.GetPassSuccess(side) / statistics.GetPass(side), "%");
        Row("Corners", statistics.GetCorners);
        Row("Fouls", statistics.GetFoul);
        Row("Offsides", statistics.GetOffSide);

        void Row(string title, Func<int, int> figure, string unit = "")
        {
            const float height = 46;
            Widget row = Assets.Make("ui://Finish/Row", panel.Need<Node>("rows"))!.Need<Widget>();
            row.At = new(0, height * place++);
            row.Title = LTLocalization.GetText(title);
            float sum = Math.Max(1, figure(0) + figure(1));
            for (int side = 0; side < 2; side++)
            {
                row.Node.Need<Text>($"Value{side + 1}").Value = figure(side) + unit;
                Image bar = row.Node.Need<Image>($"bar{side + 1}");
                (bar.Color, bar.Fill) = (looks[side].Color, 0);
                float share = figure(side) / sum;
                Tween.Run(bar, 0.8f, t => bar.Fill = share * t, Ease.OutCubic).Delay(0.2f + 0.05f * place);
            }
        }
    }

    Node Open(string layout)
    {
        Node canvas = new("panel", Node.Parent);
        canvas.Add<Canvas>().Sorting = 100;
        Node panel = Assets.Make(layout, canvas)!;
        panel.Play("in");
        return panel;
    }
}
