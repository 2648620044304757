using Simulation;

namespace Game;

/// <summary>Strips that slide out below the scoreboard: cards, injuries, substitutions, and news of the coach's
/// tactics.</summary>
public sealed class EventStrips : MatchPart
{
    const ulong eventComKeepTime = 3000, eventOutTime = 300;
    /// <summary>The height at which a strip is hidden behind the scoreboard.</summary>
    const float hiddenY = -62, stripSpeed = 9;

    internal readonly Queue<MatchPlayerEventRecord> playerEventQueue = new();
    internal Pages scoreboardEventController = null!;
    internal Widget subCom = null!, eventCom = null!, strategyEventCom = null!;
    /// <summary>When the current strip appeared, on the match clock. 0: there has been none.</summary>
    ulong preShowSubInfoTime;
    /// <summary>The same in match time, which runs on while play is stopped.</summary>
    ulong shownSince;
    readonly Queue<(StrategyEventMessage Message, PlayerData? Player)> strategyEventQueue = new();
    Portrait strategyEventIcon = null!;

    protected override void OnCreate()
    {
        Widget board = main.Node.Require<Widget>("MatchItem/ScoreBoard_Small");
        scoreboardEventController = board.Pages("Event");
        subCom = board.Node.Require<Widget>("event/n42");
        eventCom = board.Node.Require<Widget>("event/n41");
        strategyEventCom = board.Node.Require<Widget>("event/EventItem1");
        strategyEventIcon = new(strategyEventCom.Node.Require<Node>("Icon"), 40);
    }

    internal override void Listen()
    {
        On(MatchSignalKind.Substitution, GetSwitchPlayerMessage);
        On(MatchSignalKind.SituationBegins, _ => playerEventQueue.Clear());
    }

    internal override void UpdateWidgets(bool live) => CheckPlayerEventMessage();

    internal void GetSwitchPlayerMessage(MatchSignal signal)
    {
        if (match.GetTeam(signal.Side) is not { } team) return;
        if (match.FindPlayerById(signal.Player)?.GetPlayerData() is not { } comes
            || match.FindPlayerById(signal.OtherPlayer)?.GetPlayerData() is not { } goes) return;
        playerEventQueue.Enqueue(new(comes, team.GetTeamData(), MatchPlayerEventKind.SwitchPlayer, match.GetPeriodStartTime())
        {
            otherPlayerName = goes.LastName, otherPlayerNumber = goes.Number,
        });
    }

    internal void CheckPlayerEventMessage()
    {
        ulong now = match.GetMatchClock(), elapsed = now - preShowSubInfoTime;
        // A waiting event may cut the current one short, so that a booking is announced while the card can be seen.
        bool canReplace = playerEventQueue.Count > 0 && match.GetMatchTimeMs() > shownSince + eventComKeepTime / 2;
        if (now < preShowSubInfoTime || elapsed > eventComKeepTime || preShowSubInfoTime == 0 || canReplace)
        {
            // The caption of a goal comes first.
            bool canShow = hud.Captions.ShownRank != CaptionRank.Goal && hud.Board.IsSmall;
            if (canShow && playerEventQueue.TryDequeue(out MatchPlayerEventRecord? record))
            {
                preShowSubInfoTime = Math.Max(1, now);
                shownSince = match.GetMatchTimeMs();
                ShowEvent(record);
            }
            else if (!canShow || !CheckStrategyEventMessage(now)) scoreboardEventController.Index = 0;
        }
        else if (elapsed > eventComKeepTime - eventOutTime) scoreboardEventController.Index = 0;
        Slide(subCom, scoreboardEventController.Index == 1);
        Slide(eventCom, scoreboardEventController.Index == 2);
        Slide(strategyEventCom, scoreboardEventController.Index == 3);
    }

    /// <summary>News of the coach's tactics waits until there is nothing else to show.</summary>
    bool CheckStrategyEventMessage(ulong now)
    {
        if (!strategyEventQueue.TryDequeue(out var message)) return false;
        preShowSubInfoTime = Math.Max(1, now);
        ShowStrategyEvent(message.Message, message.Player);
        message.Message.Reset();
        return true;
    }

    static void Slide(Widget strip, bool isOut)
    {
        const float below = 4;
        float goal = isOut ? below : hiddenY;
        strip.At = strip.At with { Y = Maths.Lerp(strip.At.Y, goal, stripSpeed * App.Delta) };
        strip.Visible = strip.At.Y > hiddenY + 1;
    }

    void ShowEvent(MatchPlayerEventRecord record)
    {
        if (record.kind == MatchPlayerEventKind.SwitchPlayer)
        {
            scoreboardEventController.Index = 1;
            subCom.Node.Require<Text>("Num_In_1").Value = record.playerNumber;
            subCom.Node.Require<Text>("Name_In_1").Value = record.playerName;
            subCom.Node.Require<Text>("Num_In_2").Value = record.otherPlayerNumber;
            subCom.Node.Require<Text>("Name_In_2").Value = record.otherPlayerName;
            // The arrows say the same, so the word gives way to a long name.
            Text word = subCom.Node.Require<Text>("word"), comes = subCom.Node.Require<Text>("Name_In_1");
            word.Visible = comes.At.X + KeyGuide.Measure(comes) + KeyGuide.Measure(word) + 8 < word.At.X + word.Size.X;
            return;
        }
        scoreboardEventController.Index = 2;
        (string? icon, string text) = record.kind switch
        {
            MatchPlayerEventKind.RedCard => ("Icon_Red_Card", "RedCard"),
            MatchPlayerEventKind.YellowCard => ("Icon_Yellow_Card", "YellowCard"),
            MatchPlayerEventKind.YellowToRed => ("Icon_Red_Card2", "RedCard"),
            MatchPlayerEventKind.MinorInjury => ("icon_wound_2", "Wound2"),
            MatchPlayerEventKind.SeriousInjury => ("icon_wound_1", "Wound1"),
            MatchPlayerEventKind.Goal => ("ball", "Goal"),
            _ => (null, ""),
        };
        if (icon != null)
        {
            eventCom.Node.Require<Image>("Icon").Source = "ui://Match/" + icon;
            eventCom.Node.Require<Text>("Event").Value = LTLocalization.GetText(text);
        }
        int side = record.teamId == match.GetTeam(1)!.GetTeamData().DatabaseID ? 1 : 0;
        eventCom.Node.Require<Image>("team").Color = looks[side].Color;
        eventCom.Node.Require<Text>("Name").Value = record.playerName;
        ulong time = record.time == 0 ? match.GetPeriodStartTime() : record.time;
        eventCom.Node.Require<Text>("Time").Value = match.Defines.GetEventMinute(time, match.GetPeriod()) + "'";
    }

    /// <summary>Copies the message to show it later, because the match may reuse it at once.</summary>
    internal void StrategyEvent(StrategyEventMessage message, MatchPlayer? player)
    {
        if (message.kind == StrategyEventKind.StrategyEnd) return;
        bool recovers = message.kind == StrategyEventKind.ResumeFatigue;
        if (recovers ? message.barTo <= message.barFrom + 4 : message.skillName == "") return;
        // Recovered stamina is only shown for the user's own players, tactics also for the opponents. It is not shown for a
        // goalkeeper who has just conceded a goal.
        if (recovers && (message.teamIndex != match.GetUserSide() || player?.IsGoalkeeper() == true)) return;
        StrategyEventMessage copy = match.Pools.hudTags.Acquire();
        (copy.kind, copy.teamIndex, copy.headIcon) = (message.kind, message.teamIndex, message.headIcon);
        (copy.skillName, copy.barFrom, copy.barTo) = (message.skillName, message.barFrom, message.barTo);
        copy.stateIndex = message.stateIndex;
        strategyEventQueue.Enqueue((copy, player?.GetPlayerData()));
    }

    void ShowStrategyEvent(StrategyEventMessage message, PlayerData? player)
    {
        scoreboardEventController.Index = message.stateIndex + 1;
        Node strip = strategyEventCom.Node;
        strip.Require<Image>("team").Color = looks[message.teamIndex].Color;
        bool recovers = message.kind == StrategyEventKind.ResumeFatigue;
        string text = LTLocalization.GetText(recovers ? "Recover" : message.skillName);
        Text words = strip.Require<Text>("Name");
        words.Value = player == null ? text : text + LTLocalization.GetText("Comma") + Util.RemoveNumber(player.LastName);
        // Without a portrait or a bar, the text has the strip to itself.
        words.At = new(player == null ? 22 : 66, recovers ? 6 : 14);
        strategyEventIcon.Root.Visible = player != null;
        if (player != null) strategyEventIcon.Show(player, looks[message.teamIndex].Color);
        strip.Require<Widget>("Bar").Visible = recovers;
        if (recovers) DelayStrategyBarEffect(strip.Require<Image>("Bar/bar"), message.barFrom / 100f, message.barTo / 100f);
    }

    /// <summary>Shows the old stamina first, then lets the bar grow.</summary>
    static void DelayStrategyBarEffect(Image bar, float from, float to)
    {
        bar.Fill = from;
        Tween.Run(bar, 1, t => bar.Fill = from + (to - from) * t).Delay(0.5f);
    }
}
