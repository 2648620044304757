/*
 * Turns the signals of the match into short-lived panels. Listen ties each kind of signal to a
 * method; goals, notices and period ends show their widget at once through ShowFor, which also
 * hides it again. Cards, injuries and substitutions wait in playerEventQueue instead, and
 * CheckPlayerEventMessage, called from PutUI, takes them out one at a time for the strip under the
 * small score board. That strip, the big board and the goal panel share the place: the queue rests
 * while the goal panel is visible or the small board is not shown.
 */
using Simulation;

namespace Game;

// What is told once and goes again: goals, cards, changes, the referee's word, the end of a period.
public sealed partial class MatchPanelView
{
    /// <summary>
    /// Both are measured on the match clock: a strip is out for 2700 and has the last 300 to slide
    /// back before the next may come.
    /// </summary>
    const ulong eventComKeepTime = 3000, eventOutTime = 300;
    /// So high an event waits above the score board, which hides it.
    const float waiting = -62, stripSpeed = 9;
    const float boardTime = 3;

    readonly Queue<MatchPlayerEventRecord> playerEventQueue = new();
    Pages scoreboardEventController = null!;
    Widget subCom = null!, eventCom = null!, advantage = null!, matchEventCom = null!, scoreboardBig = null!, goal = null!,
        matchMask = null!, loading = null!, keysRow = null!, coach = null!;
    Text clock = null!;
    /// <summary>
    /// Match clock at which the latest strip came out; 0 means none has yet.
    /// </summary>
    ulong preShowSubInfoTime;
    float keysAlpha, coachAlpha;

    void BindStrips()
    {
        Node match = main.Node.Need<Node>("match"), item = main.Node.Need<Node>("MatchItem");
        clock = scoreboard.Node.Need<Text>("Time");
        scoreboardEventController = scoreboard.Pages("Event");
        subCom = scoreboard.Node.Need<Widget>("event/n42");
        eventCom = scoreboard.Node.Need<Widget>("event/n41");
        advantage = item.Need<Widget>("Advantage");
        keysRow = item.Need<Widget>("keys");
        coach = item.Need<Widget>("n74");
        coach.Node.Need<Text>("label").Value = $"{LTLocalization.GetText("Coach1")}  [color=#8f9aab]{LTLocalization.GetText("Coach2")}[/color]";
        matchEventCom = match.Need<Widget>("n13");
        scoreboardBig = match.Need<Widget>("ScoreBoard_Big");
        goal = match.Need<Widget>("goal");
        matchMask = main.Node.Need<Widget>("MatchMask");
        loading = main.Node.Need<Widget>("loading");
    }

    /// <summary>
    /// Needs launch, so OnStart calls it after setting that. Signals can arrive before Init, which
    /// is why the handlers that read the match test it for null.
    /// </summary>
    void Listen()
    {
        On(MatchSignalKind.Notice, signal => MatchEventNotify(LTLocalization.GetText(signal.Text), signal.A, (int)signal.B));
        On(MatchSignalKind.Notification, Dispatch);
        On(MatchSignalKind.Goal, GoalScored);
        On(MatchSignalKind.Substitution, Substitution);
        // Only the third whistle ends a period; other values of A are passed over.
        On(MatchSignalKind.Whistle, signal => { if (signal.A == 3) PeriodEnds(); });
        On(MatchSignalKind.ReplayBegins, _ => InitReplay());
        On(MatchSignalKind.ReplayEnds, _ => LeaveReplay());
        On(MatchSignalKind.PauseWindow, _ => Pause());
        On(MatchSignalKind.MatchEnds, signal => MatchEnd((MatchEndType)signal.A));

        void On(MatchSignalKind kind, Action<MatchSignal> call) => launch.Signals.On(kind, this, call);
    }

    /// <summary>
    /// A text without a case, or a "PlayerEvent" whose record is neither a list nor a single
    /// record, does nothing.
    /// </summary>
    void Dispatch(MatchSignal signal)
    {
        if (match == null) return;
        switch (signal.Text)
        {
            case "PlayerEvent" when signal.Record is List<MatchPlayerEventRecord> several:
                foreach (MatchPlayerEventRecord one in several) playerEventQueue.Enqueue(one);
                break;
            case "PlayerEvent" when signal.Record is MatchPlayerEventRecord one:
                playerEventQueue.Enqueue(one);
                break;
            case "MatchAdvantageEvent":
                Appear(advantage);
                // A counts in thousandths of a second: 2500 keeps the widget for 2.5 seconds.
                After(signal.A / 1000f, HideAdvantage);
                break;
            case "MatchPhaseEvent":
                ShowBigBoard("", boardTime);
                break;
            case "ShowMatchMask":
                Sweep(signal.A == 1);
                break;
        }
    }

    void HideAdvantage() => Vanish(advantage);

    static void Appear(Widget widget)
    {
        widget.Visible = true;
        Tween.StopAll(widget);
        // Goes on from a half-finished fade without a jump: from 0.4 it is at 0.7 halfway. A
        // widget already at full alpha starts again from 0.
        float from = widget.Alpha >= 1 ? 0 : widget.Alpha;
        Tween.Run(widget, 0.2f, t => widget.Alpha = from + (1 - from) * t);
    }

    static void Vanish(Widget widget)
    {
        // The running fade is stopped first, or two tweens would write the same alpha. The new one
        // starts at 1, whatever the alpha was.
        Tween.StopAll(widget);
        Tween.Run(widget, 0.25f, t => widget.Alpha = 1 - t).Ended = () => widget.Visible = false;
    }

    /// Plays "in", and "out" after some seconds.
    void ShowFor(Widget widget, float seconds)
    {
        widget.Visible = true;
        // An "out" left from an earlier call would otherwise hide the widget in the middle of the
        // new showing.
        widget.Node.Stop("out");
        widget.Node.Play("in");
        widget.Node.Play("out", 1, seconds).Ended = () => widget.Visible = false;
    }

    // The referee's word

    void MatchEventNotify(string text, long seconds, int icon)
    {
        const float margin = 26, right = 18;
        Text title = matchEventCom.Node.Need<Text>("title");
        title.Value = text;
        // The size is cleared before measuring, so that the width set for the last notice does not
        // count. A text 100 wide gets 101, and the panel becomes 26 + 101 + 18 = 145.
        title.Size = default;
        float width = title.Extent.X + 1;
        matchEventCom.Size = new(margin + width + right, matchEventCom.Size.Y);
        title.Size = new(width, matchEventCom.Size.Y);
        Pages colour = matchEventCom.Node.Need<Image>("icon").Pages("icon");
        // A number outside the pages takes the first or the last one instead of failing.
        colour.Index = Math.Clamp(icon, 0, colour.Names.Count - 1);
        ShowFor(matchEventCom, seconds);
    }

    // Goals

    void PutScore()
    {
        // Sides count from 0 but the text nodes from 1: side 0 is written to "Score1" on both
        // boards.
        for (int side = 0; side < 2; side++)
            foreach (Widget board in (Widget[])[scoreboard, scoreboardBig])
                board.Node.Need<Text>($"Score{side + 1}").Value = match!.GetStatistics().GetGoalCount(side).ToString();
    }

    void GoalScored(MatchSignal signal)
    {
        if (match == null) return;
        PutScore();
        TeamLook look = looks[signal.Side];
        // A negative id means that no scorer is named; then, as for an id that finds nobody, the
        // team's name stands in his place.
        MatchPlayer? scorer = signal.Player < 0 ? null : match.FindPlayerById(signal.Player);
        bool own = signal.C == 1;
        Node panel = goal.Node.Need<Node>("panel");
        panel.Need<Image>("team").Color = look.Color;
        ShowCrest(panel.Need<Image>("team/crest"), look);
        panel.Need<Text>("what").Value = $"{LTLocalization.GetText("Goal")}  ·  {look.Name}";
        panel.Need<Text>("Name").Value = scorer == null ? look.Name : scorer.GetLastName() + (own ? $" ({LTLocalization.GetText("OwnGoal")})" : "");
        panel.Need<Text>("Time").Value = match.Defines.GetShowTimemin(match.GetRunningClock()) + "'";
        ShowFor(goal, 6);
    }

    /// <summary>
    /// Pairs names and times by position and stops at the shorter list; a time of 12" is written as
    /// 12'.
    /// </summary>
    internal static string GoalList(TeamData team) =>
        string.Join('\n', team.GoalPlayName.Zip(team.GoalTime, (name, time) => $"{name}  {time.Replace('"', '\'')}"));

    // Between the periods

    /// The third whistle: the match already counts the next period.
    void PeriodEnds()
    {
        if (match == null) return;
        // Read from the period that follows: when SecondHalf is already counted, the first half
        // has just ended, so it is "HalfTime".
        string key = match.GetPeriod() switch
        {
            MatchPeriod.SecondHalf => "HalfTime",
            MatchPeriod.FirstExtraTime => "FullTime",
            _ => "ExtraTime",
        };
        ShowBigBoard(LTLocalization.GetText(key), boardTime + 1.5f);
    }

    void ShowBigBoard(string head, float seconds)
    {
        if (match == null) return;
        Widget title = scoreboardBig.Node.Need<Widget>("head");
        // An empty head must not wipe the title of a board that is already up, nor start its
        // animation anew; with a head the board is always set and played again.
        bool alreadyThere = scoreboardBig.Visible && head == "";
        if (!alreadyThere)
        {
            title.Visible = head != "";
            title.Node.Need<Text>("title").Value = head;
        }
        // The small board gives way at once, which also holds back the event queue until
        // ShowSmallBoard names it "small" again.
        ScoreBoardController.Name = "hidden";
        if (!alreadyThere) ShowFor(scoreboardBig, seconds);
        After(seconds, ShowSmallBoard);
    }

    void ShowSmallBoard() => ScoreBoardController.Name = "small";

    /// A band in the colours of the side that has scored, or of the home side, covers the cut.
    void Sweep(bool alreadyCovered)
    {
        Node band = matchMask.Node.Need<Node>("SceneNode");
        // A negative side means that no team has the event, and the home side lends its colours.
        int side = Math.Max(0, match!.GetEventSide());
        const float slant = 300, width = 2100, height = 720, edge = 36;
        // Three slanted bands lie one on another, each further in: they start at 0, 36 and 50.4.
        // The upper corners are moved 300 to the right on the left edge, and the lower ones 300 to
        // the left on the right edge, so "ink" runs from 350.4 to 2049.6 above and from 50.4 to
        // 1749.6 below.
        Color colour = looks[side].Color, dark = new(colour.X / 2, colour.Y / 2, colour.Z / 2, 1);
        foreach (var (name, from, to, tint) in new[]
        {
            ("edge1", 0, width, dark), ("edge2", edge, width - edge, Vector4.One), ("ink", edge * 1.4f, width - edge * 1.4f, colour),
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
        // Both players must be found, or nothing is queued: the strip has a line for each.
        if (match.FindPlayerById(signal.Player)?.GetPlayerData() is not { } comes || match.FindPlayerById(signal.OtherPlayer)?.GetPlayerData() is not { } goes) return;
        playerEventQueue.Enqueue(new(comes, team.GetTeamData(), MatchPlayerEventKind.SwitchPlayer, match.GetRunningClock())
        {
            otherPlayerName = goes.LastName, otherPlayerNumber = goes.Number,
        });
    }

    void CheckPlayerEventMessage()
    {
        // These are unsigned, so a clock that has gone back would make the difference huge; the
        // test for now < preShowSubInfoTime covers that case and frees the strip. Shown at 1000, a
        // strip starts back after 3700, and the next may come after 4000.
        ulong now = match!.GetMatchClock(), shown = now - preShowSubInfoTime;
        if (now < preShowSubInfoTime || shown > eventComKeepTime || preShowSubInfoTime == 0)
        {
            // A goal has its own panel first.
            if (!goal.Visible && ScoreBoardController.Name == "small" && playerEventQueue.TryDequeue(out MatchPlayerEventRecord? record))
            {
                // At least 1, because 0 would read as nothing shown and let the next event push
                // this one out in the following picture.
                preShowSubInfoTime = Math.Max(1, now);
                ShowEvent(record);
            }
            else scoreboardEventController.Index = 0;
        }
        else if (shown > eventComKeepTime - eventOutTime) scoreboardEventController.Index = 0;
        Slide(subCom, scoreboardEventController.Index == 1);
        Slide(eventCom, scoreboardEventController.Index == 2);
    }

    static void Slide(Widget strip, bool isOut)
    {
        const float below = 4;
        float goal = isOut ? below : waiting;
        // Goes a share of the remaining way in each picture: with a delta of 0.02 the share is
        // 0.18, so from -62 towards 4 the first step ends at about -50. It only creeps up to its
        // goal, hence the margin of 1 in the test below.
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
        // A kind without an icon leaves the picture of the event before.
        if (icon != null) eventCom.Node.Need<Image>("Icon").Source = "ui://Match/" + icon;
        // Whatever does not match the team of side 1 counts as side 0.
        int side = record.teamId == match!.GetTeam(1)!.GetTeamData().DatabaseID ? 1 : 0;
        eventCom.Node.Need<Image>("team").Color = looks[side].Color;
        eventCom.Node.Need<Text>("Name").Value = record.playerName;
        // A record without a time of its own gets the minute at which it is shown, not that at
        // which it was queued.
        ulong time = record.time == 0 ? match.GetRunningClock() : record.time;
        eventCom.Node.Need<Text>("Time").Value = match.Defines.GetShowTimemin(time) + "'";
    }
}
