using Simulation;

namespace Game;

// What is told once and goes again: goals, cards, changes, the referee's word, the end of a period.
public sealed partial class MatchPanelView
{
    const ulong eventComKeepTime = 3000, eventOutTime = 300;
    /// <summary>So high an event waits above the score board, which hides it.</summary>
    const float waiting = -62, stripSpeed = 9;
    const float boardTime = 3, boardWidth = 272, plusWidth = 34;
    /// <summary>So long the crests lie on the grass at most.</summary>
    const float logoTime = 8;

    readonly Queue<MatchPlayerEventRecord> playerEventQueue = new();
    Pages scoreboardEventController = null!;
    Widget subCom = null!, eventCom = null!, strategyEventCom = null!, advantage = null!, matchEventCom = null!,
        scoreboardBig = null!, caption = null!, matchMask = null!, loading = null!, keysRow = null!, coach = null!,
        pauseBtn = null!;
    Text clock = null!, stoppage = null!;
    Captions captions = null!;
    ulong preShowSubInfoTime;
    float keysAlpha, coachAlpha;

    void BindNotices()
    {
        Node match = main.Node.Need<Node>("match"), item = main.Node.Need<Node>("MatchItem"),
            words = main.Node.Need<Node>("captions/place");
        clock = scoreboard.Node.Need<Text>("Time");
        stoppage = scoreboard.Node.Need<Text>("Plus");
        scoreboardEventController = scoreboard.Pages("Event");
        subCom = scoreboard.Node.Need<Widget>("event/n42");
        eventCom = scoreboard.Node.Need<Widget>("event/n41");
        strategyEventCom = scoreboard.Node.Need<Widget>("event/EventItem1");
        advantage = item.Need<Widget>("Advantage");
        keysRow = item.Need<Widget>("keys");
        coach = item.Need<Widget>("n74");
        pauseBtn = item.Need<Widget>("BtnPause");
        pauseBtn.Clicked = PauseOrAsk;
        coach.Node.Need<Text>("label").Value = LTLocalization.GetText("ComputerPlays");
        matchEventCom = match.Need<Widget>("n13");
        scoreboardBig = words.Need<Widget>("ScoreBoard_Big");
        caption = words.Need<Widget>("caption");
        captions = new(words.Need<Widget>(), main.Node.Need<Image>("captions/shade"));
        matchMask = main.Node.Need<Widget>("MatchMask");
        loading = main.Node.Need<Widget>("loading");
    }

    void Listen()
    {
        On(MatchSignalKind.Notice,
            signal => MatchEventNotify(LTLocalization.GetText(signal.Text), signal.A, (int)signal.B, signal.Text2 == "1"));
        On(MatchSignalKind.Notification, Dispatch);
        On(MatchSignalKind.Goal, GoalScored);
        On(MatchSignalKind.Substitution, Substitution);
        On(MatchSignalKind.Whistle, _ => HideAdvantage());
        On(MatchSignalKind.PeriodEnds, signal => PeriodEnds((MatchPeriod)signal.A));
        On(MatchSignalKind.RestartBegins, _ => { foreach (PlayerHeadBar one in headBars) one.ResetForRestart(); });
        On(MatchSignalKind.ReplayBegins, _ => InitReplay());
        On(MatchSignalKind.ReplayEnds, _ => LeaveReplay());
        On(MatchSignalKind.SituationBegins, _ =>
        {
            captions.Clear();
            HideAdvantage();
            playerEventQueue.Clear();
            if (match != null) PutScore();
        });
        On(MatchSignalKind.PauseWindow, signal => PauseWindow((int)signal.A));
        On(MatchSignalKind.MatchEnds, signal =>
            LuaFramework.AppFacade.Instance.SendMessageCommand(LuaFramework.NotiConst.Match_End, (int)signal.A));
        On(MatchSignalKind.PassSound, signal => RememberKick(signal, "Pass"));
        On(MatchSignalKind.ShotSound, signal => RememberKick(signal, "Shot"));
        On(MatchSignalKind.PassRoute, ShowRoute);
        On(MatchSignalKind.PassRouteHidden, _ => HideRoute());
        On(MatchSignalKind.HeadBarText, AddHeadBarText);
        On(MatchSignalKind.StaminaChange, ShowStaminaChange);
        On(MatchSignalKind.SkillTip, ShowSkillTip);
        On(MatchSignalKind.Strategy, signal => StrategyEvent(signal.Record as StrategyEventMessage));
        On(MatchSignalKind.RoutineChain, signal =>
        {
            if (match != null && signal.Record is KeyStepInfo[] steps) StrategyStateChange(signal.Side, steps, (int)signal.A);
        });
        On(MatchSignalKind.RoutineActivated,
            signal => { if (match != null && signal.Record is TacticRoutineInfo move) ShowRoutine(move); });

        void On(MatchSignalKind kind, Action<MatchSignal> call) => launch.Signals.On(kind, this, call);
    }

    void HideAdvantage() => Vanish(advantage);
    void HideTeamLogo() => teamLogo.ShowTeamLogo(false);

    void ShowTeamLogo(bool show)
    {
        teamLogo.ShowTeamLogo(show);
        if (show) After(logoTime, HideTeamLogo);
        else Cancel(HideTeamLogo);
    }

    static void Appear(Widget widget)
    {
        widget.Visible = true;
        Tween.StopAll(widget);
        float from = widget.Alpha >= 1 ? 0 : widget.Alpha;
        Tween.Run(widget, 0.2f, t => widget.Alpha = from + (1 - from) * t);
    }

    static void Vanish(Widget widget)
    {
        Tween.StopAll(widget);
        Tween.Run(widget, 0.25f, t => widget.Alpha = 1 - t).Ended = () => widget.Visible = false;
    }

    /// <summary>Plays "in", and "out" after some seconds.</summary>
    void ShowFor(Widget widget, float seconds)
    {
        widget.Visible = true;
        widget.Node.Stop("out");
        widget.Node.Play("in");
        widget.Node.Play("out", 1, seconds).Ended = () => widget.Visible = false;
    }

    /// <summary>How long the other machine takes to answer, in ms: two dots behind the clock, when it is slow.</summary>
    public void ShowPing(int time)
    {
        Widget ping = scoreboard.Node.Need<Widget>("Ping");
        ping.Pages("c1").Index = time < 60 || match?.Options.IsOnline != true ? 0 : time < 150 ? 1 : 2;
        ping.Visible = ping.Pages("c1").Index > 0;
    }

    // The route of the person's pass

    void ShowRoute(MatchSignal signal)
    {
        if (match == null || signal.Side != match.GetUserSide()) return;
        var kind = (PlayerActionType)signal.A;
        MatchPlayer? from = match.FindPlayerById(signal.Player), to = match.FindPlayerById(signal.OtherPlayer);
        if (from != null && GameSettings.Instance.CursorMode) ballRoute?.Show(from, to, kind);
    }

    void ShowSkillTip(MatchSignal signal)
    {
        if (playerHubMgr == null || signal.Side != match!.GetUserSide()
            || PlayerHubMgr.Steered(match).GetPlayerIndex() != signal.Player) return;
        if (signal.A == 1) playerHubMgr.AddSkillUITips(signal.Text, (int)signal.C, (ulong)signal.B);
        else playerHubMgr.RemoveSkillUITips(signal.Text);
    }

    void HideRoute()
    {
        // The referee wipes everything away.
        if (match?.IsClockRunning() == false) ballRoute?.Reset();
        else ballRoute?.Hide();
    }

    // The referee's word

    void MatchEventNotify(string text, float seconds, int icon, bool changesEnds = false)
    {
        const float margin = 26, right = 18;
        Text title = matchEventCom.Node.Need<Text>("title");
        title.Value = text;
        title.Size = default;
        float width = title.Extent.X + 1;
        matchEventCom.Size = new(margin + width + right, matchEventCom.Size.Y);
        title.Size = new(width, matchEventCom.Size.Y);
        Pages colour = matchEventCom.Node.Need<Image>("icon").Pages("icon");
        colour.Index = Math.Clamp(icon, 0, colour.Names.Count - 1);
        ShowFor(matchEventCom, Math.Max(1.5f, seconds));
        if (changesEnds && match is { } played && played.GetUserSide() >= 0) After(wayAfter, ShowWay);
    }

    const float wayAfter = 2.5f;

    void ShowWay()
    {
        // There is no room for both on the grass.
        teamLogo.ShowTeamLogo(false);
        teamLogo.ShowWay(match!.GetUserSide(), chalk.Colour);
    }

    // Goals

    void PutScore()
    {
        for (int side = 0; side < 2; side++)
            foreach (Widget board in (Widget[])[scoreboard, scoreboardBig])
                board.Node.Need<Text>($"Score{side + 1}").Value = match!.GetStatistics().GetGoalCount(side).ToString();
    }

    void GoalScored(MatchSignal signal)
    {
        if (match == null) return;
        PutScore();
        TeamLook look = looks[signal.Side];
        MatchPlayer? scorer = signal.Player < 0 ? null : match.FindPlayerById(signal.Player);
        bool own = signal.C == 1;
        string minute = match.Defines.GetEventMinute(match.GetShownClock(), match.GetPeriod()) + "'";
        string name = scorer == null ? look.Name : scorer.GetLastName() + (own ? $" ({LTLocalization.GetText("OwnGoal")})" : "");
        lastGoal = (string.Format(LTLocalization.GetText("GoalFor"), look.Name, minute), name, look.Color);
        Caption(CaptionRank.Goal, 6, lastGoal.Head, name, "", look.Color);
    }

    (string Head, string Name, Color Colour) lastGoal;

    static string GoalList(TeamData team, string between) => string.Join(between, TeamLook.Scorers(team, "'"));

    // Captions

    /// <summary>A small line with the club's bar, the answer in large type, a line below. Empty ones take no room.</summary>
    public void Caption(CaptionRank rank, float seconds, string head, string big, string line, Color colour, float size = 40,
        TeamLook? crest = null) =>
        captions.Show(rank, caption, seconds, () => FillCaption(head, big, line, colour, size, crest));

    void FillCaption(string head, string big, string line, Color colour, float size, TeamLook? crest)
    {
        Node at = caption.Node;
        Text top = at.Need<Text>("head"), middle = at.Need<Text>("big"), below = at.Need<Text>("line");
        Image bar = at.Need<Image>("bar"), badge = at.Need<Image>("crest");
        (top.Value, middle.Value, below.Value, middle.FontSize, bar.Color) = (head, big, line, size, colour);
        if (crest != null) ShowCrest(badge, crest);
        else badge.Visible = false;
        float left = badge.Visible ? 102 : 0, y = 0;
        if (line != "") below.At = new(0, y -= 24);
        if (big != "")
        {
            // As many lines as it has.
            middle.Size = new(640, (size + 6) * (1 + big.Count(c => c is '\n' or '^')));
            middle.At = new(left, y -= middle.Size.Y);
        }
        badge.At = new(0, y - 22);
        bar.At = new(left, (y -= 26) + 1);
        top.At = new(left + 16, y);
        (bar.Visible, top.Visible) = (head != "", head != "");
        // Where he plays, nothing is written.
        captions.Place(replay == null && LowerLeftIsBusy());
    }

    /// <summary>His man or the ball is where captions stand.</summary>
    bool LowerLeftIsBusy()
    {
        if (Camera.Main is not { } camera || launch.Scene is not { } scene || IsCloseUp) return false;
        MatchPlayer? own = match!.GetUserSide() >= 0 ? PlayerHubMgr.Steered(match) : null;
        return Lies(scene.Ball.WorldPosition) || own != null && scene.Find(own) is { } view && Lies(view.Rig.Node.WorldPosition);

        bool Lies(Vector3 place)
        {
            Vector3 seen = camera.ToScreen(place) / Canvas.PixelScale;
            return seen.Z > 0 && seen.X < 480 && seen.Y > main.Size.Y - 200;
        }
    }

    // Between the periods

    void PeriodEnds(MatchPeriod period)
    {
        string key = period switch
        {
            MatchPeriod.FirstHalf => "HalfTime",
            MatchPeriod.SecondHalf => "FullTime",
            _ => "ExtraTime",
        };
        ShowBigBoard(LTLocalization.GetText(key), boardTime + 1.5f);
    }

    void ShowBigBoard(string head, float seconds)
    {
        if (match == null || captions.Shows(scoreboardBig) && head == "") return;
        ScoreBoardController.Name = "hidden";
        captions.Show(CaptionRank.Goal, scoreboardBig, seconds, () => FillBigBoard(head));
        After(seconds, ShowSmallBoard);
    }

    /// <summary>It opens the match. Its letters are drawn, and its way to the screen is known, before anybody waits for
    /// them.</summary>
    internal void RehearseBigBoard()
    {
        captions.Show(CaptionRank.Goal, scoreboardBig, boardTime, () => FillBigBoard(""));
        captions.Clear();
    }

    void FillBigBoard(string head)
    {
        const float figure = 44, gap = 18;
        bool scored = match!.GetMatchClock() > 0;
        Node board = scoreboardBig.Node;
        board.Need<Text>("head").Value = head != ""
            ? head : scored ? LTLocalization.GetText("Score") : Told("GetMatchName", "Today");
        board.Need<Image>("bar").Color = looks[Math.Max(0, match.GetUserSide())].Color;
        for (int side = 0; side < 2; side++)
        {
            Text name = board.Need<Text>($"Team{side + 1}"), goals = board.Need<Text>($"GoalList{side + 1}");
            board.Need<Text>($"Score{side + 1}").Visible = scored;
            name.At = name.At with { X = scored ? figure : 0 };
            goals.Value = GoalList(match.GetTeam(side)!.GetTeamData(), "   ");
            goals.At = goals.At with { X = name.At.X + name.Extent.X + gap };
        }
        captions.Place(false);
    }

    /// <summary>What the menus know about this match; without them the usual words.</summary>
    static string Told(string function, string usual, params object[] about) =>
        IsFromMenus && LuaFramework.Util.CallMethod("MatchModule", function, about) is [string { Length: > 0 } text, ..]
            ? text : LTLocalization.GetText(usual);

    void ShowSmallBoard() => ScoreBoardController.Name = "small";

    /// <summary>A band in the colours of the side that has scored, or of the home side, covers the cut.</summary>
    void Sweep(bool alreadyCovered)
    {
        Node band = matchMask.Node.Need<Node>("SceneNode");
        int side = Math.Max(0, match!.GetEventSide());
        const float slant = 300, width = 2100, height = 720, edge = 36;
        Color colour = looks[side].Color, dark = new(colour.X / 2, colour.Y / 2, colour.Z / 2, 1);
        foreach (var (name, from, to, tint) in new[]
        {
            ("edge1", 0, width, dark), ("edge2", edge, width - edge, Vector4.One),
            ("ink", edge * 1.4f, width - edge * 1.4f, colour),
        })
            band.Need<Image>(name).Shape =
            [
                (new(from + slant, 0), tint), (new(to, 0), tint), (new(to - slant, height), tint), (new(from, height), tint),
            ];
        ShowCrest(band.Need<Image>("crest"), looks[side]);
        // As wide as the window.
        matchMask.Node.Scale = new(main.Size.X / matchMask.Size.X);
        matchMask.Visible = true;
        matchMask.Node.Stop();
        matchMask.Node.Play(alreadyCovered ? "MaskTransOut_2" : "MaskTransOut").Ended = () => matchMask.Visible = false;
    }

    // The strip under the score board

    void Substitution(MatchSignal signal)
    {
        if (match?.GetTeam(signal.Side) is not { } team) return;
        if (match.FindPlayerById(signal.Player)?.GetPlayerData() is not { } comes
            || match.FindPlayerById(signal.OtherPlayer)?.GetPlayerData() is not { } goes) return;
        playerEventQueue.Enqueue(new(comes, team.GetTeamData(), MatchPlayerEventKind.SwitchPlayer, match.GetShownClock())
        {
            otherPlayerName = goes.LastName, otherPlayerNumber = goes.Number,
        });
    }

    void CheckPlayerEventMessage()
    {
        ulong now = match!.GetMatchClock(), shown = now - preShowSubInfoTime;
        if (now < preShowSubInfoTime || shown > eventComKeepTime || preShowSubInfoTime == 0)
        {
            // A goal has its caption first.
            bool free = captions.ShownRank != CaptionRank.Goal && ScoreBoardController.Name == "small";
            if (free && playerEventQueue.TryDequeue(out MatchPlayerEventRecord? record))
            {
                preShowSubInfoTime = Math.Max(1, now);
                ShowEvent(record);
            }
            else if (free && strategyEventQueue.TryDequeue(out StrategyEventMessage? message))
            {
                preShowSubInfoTime = Math.Max(1, now);
                ShowStrategyEvent(message);
            }
            else scoreboardEventController.Index = 0;
        }
        else if (shown > eventComKeepTime - eventOutTime) scoreboardEventController.Index = 0;
        Slide(subCom, scoreboardEventController.Index == 1);
        Slide(eventCom, scoreboardEventController.Index == 2);
        Slide(strategyEventCom, scoreboardEventController.Index == 3);
    }

    static void Slide(Widget strip, bool isOut)
    {
        const float below = 4;
        float goal = isOut ? below : waiting;
        strip.At = strip.At with { Y = Maths.Lerp(strip.At.Y, goal, stripSpeed * App.Delta) };
        strip.Visible = strip.At.Y > waiting + 1;
    }

    void ShowEvent(MatchPlayerEventRecord record)
    {
        if (record.kind == MatchPlayerEventKind.SwitchPlayer)
        {
            scoreboardEventController.Index = 1;
            subCom.Node.Need<Text>("Num_In_1").Value = record.playerNumber;
            subCom.Node.Need<Text>("Name_In_1").Value = record.playerName;
            subCom.Node.Need<Text>("Num_In_2").Value = record.otherPlayerNumber;
            subCom.Node.Need<Text>("Name_In_2").Value = record.otherPlayerName;
            return;
        }
        scoreboardEventController.Index = 2;
        string? icon = record.kind switch
        {
            MatchPlayerEventKind.RedCard => "Icon_Red_Card",
            MatchPlayerEventKind.YellowCard => "Icon_Yellow_Card",
            MatchPlayerEventKind.YellowToRed => "Icon_Red_Card2",
            MatchPlayerEventKind.MinorInjury => "icon_wound_2",
            MatchPlayerEventKind.SeriousInjury => "icon_wound_1",
            MatchPlayerEventKind.Goal => "ball",
            _ => null,
        };
        if (icon != null) eventCom.Node.Need<Image>("Icon").Source = "ui://Match/" + icon;
        int side = record.teamId == match!.GetTeam(1)!.GetTeamData().DatabaseID ? 1 : 0;
        eventCom.Node.Need<Image>("team").Color = looks[side].Color;
        eventCom.Node.Need<Text>("Name").Value = record.playerName;
        ulong time = record.time == 0 ? match.GetShownClock() : record.time;
        eventCom.Node.Need<Text>("Time").Value = match.Defines.GetEventMinute(time, match.GetPeriod()) + "'";
    }
}
