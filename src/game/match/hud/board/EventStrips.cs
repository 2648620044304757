using Simulation;

namespace Game;

/// <summary>Strips that slide out below the scoreboard: cards, injuries, substitutions, and news of the coach's
/// tactics.</summary>
public sealed class EventStrips : MatchPart
{
    /// <summary>In ms: how long a strip is shown, and how long before the end of that time it begins to slide back.</summary>
    const ulong stripTime = 3000, slideTime = 300;
    /// <summary>Height in design pixels at which a strip is hidden behind the scoreboard.</summary>
    const float hiddenY = -62, stripSpeed = 9;

    readonly Queue<(MatchPlayerEventRecord Record, int Minute)> playerEvents = new();
    readonly Queue<(StrategyEventMessage Message, PlayerData? Player)> tacticEvents = new();
    /// <summary>`strategyEventCom`: the strip for news of the coach's tactics.</summary>
    Widget substitutionStrip = null!, eventStrip = null!, strategyEventCom = null!;
    Widget? shownStrip;
    Portrait portrait = null!;
    /// <summary>When the current strip appeared, in ms on the match clock. 0: there has been none.</summary>
    ulong shownAtClock;
    /// <summary>When the current strip appeared, in match time, which continues while play is stopped.</summary>
    ulong shownAtTime;

    protected override void OnCreate()
    {
        Node strips = main.Node.Require<Node>("MatchItem/ScoreBoard_Small/event");
        substitutionStrip = strips.Require<Widget>("n42");
        eventStrip = strips.Require<Widget>("n41");
        strategyEventCom = strips.Require<Widget>("EventItem1");
        portrait = new(strategyEventCom.Node.Require<Node>("Icon"), 40);
    }

    internal override void Listen()
    {
        On(MatchSignalKind.Substitution, GetSwitchPlayerMessage);
        On(MatchSignalKind.SituationBegins, _ => playerEvents.Clear());
    }

    /// <summary>Announces a card, an injury or a goal. The minute depends on the half, which may be over when the strip
    /// appears.</summary>
    internal void Add(MatchPlayerEventRecord record)
    {
        ulong time = record.time == 0 ? match.GetPeriodStartTime() : record.time;
        playerEvents.Enqueue((record, match.Defines.GetEventMinute(time, match.GetPeriod())));
    }

    /// <summary>Announces a substitution.</summary>
    void GetSwitchPlayerMessage(MatchSignal signal)
    {
        if (match.GetTeam(signal.Side) is not { } team) return;
        if (match.FindPlayerById(signal.Player)?.GetPlayerData() is not { } comes
            || match.FindPlayerById(signal.OtherPlayer)?.GetPlayerData() is not { } goes) return;
        Add(new(comes, team.GetTeamData(), MatchPlayerEventKind.SwitchPlayer, match.GetPeriodStartTime())
        {
            otherPlayerName = goes.LastName, otherPlayerNumber = goes.Number,
        });
    }

    internal override void UpdateWidgets(bool live)
    {
        ulong now = match.GetMatchClock(), elapsed = now - shownAtClock;
        // A waiting event may cut the current one short, so that a booking is announced while the card can be seen.
        bool canReplace = playerEvents.Count > 0 && match.GetMatchTimeMs() > shownAtTime + stripTime / 2;
        if (now < shownAtClock || elapsed > stripTime || shownAtClock == 0 || canReplace) ShowNext(now);
        else if (elapsed > stripTime - slideTime) shownStrip = null;
        Slide(substitutionStrip);
        Slide(eventStrip);
        Slide(strategyEventCom);
    }

    void ShowNext(ulong now)
    {
        shownStrip = null;
        // Wait until the caption of a goal and the big scoreboard have disappeared.
        if (hud.Captions.Has(CaptionRank.Goal) || !hud.Board.IsSmall) return;
        // News of the coach's tactics waits until there is nothing else to show.
        if (CheckPlayerEventMessage() || CheckStrategyEventMessage()) shownAtClock = Math.Max(1, now);
    }

    /// <summary>Shows the next card, injury, substitution or goal. Returns false if there is none.</summary>
    bool CheckPlayerEventMessage()
    {
        if (!playerEvents.TryDequeue(out var next)) return false;
        shownAtTime = match.GetMatchTimeMs();
        if (next.Record.kind == MatchPlayerEventKind.SwitchPlayer) ShowSubstitution(next.Record);
        else ShowEvent(next.Record, next.Minute);
        return true;
    }

    /// <summary>Shows the next news of the coach's tactics. Returns false if there is none.</summary>
    bool CheckStrategyEventMessage()
    {
        if (!tacticEvents.TryDequeue(out var news)) return false;
        ShowTacticEvent(news.Message, news.Player);
        news.Message.Reset();
        return true;
    }

    void Slide(Widget strip)
    {
        const float below = 4;
        float goal = strip == shownStrip ? below : hiddenY;
        strip.At = strip.At with { Y = Maths.Lerp(strip.At.Y, goal, stripSpeed * App.Delta) };
        strip.Visible = strip.At.Y > hiddenY + 1;
    }

    void ShowSubstitution(MatchPlayerEventRecord record)
    {
        shownStrip = substitutionStrip;
        Node strip = substitutionStrip.Node;
        Text comes = strip.Require<Text>("Name_In_1"), word = strip.Require<Text>("word");
        strip.Require<Text>("Num_In_1").Value = record.playerNumber;
        comes.Value = record.playerName;
        strip.Require<Text>("Num_In_2").Value = record.otherPlayerNumber;
        strip.Require<Text>("Name_In_2").Value = record.otherPlayerName;
        // Hide the word "Substitution" if a long name needs the space. The arrows mean the same.
        word.Visible = comes.At.X + KeyGuide.Measure(comes) + KeyGuide.Measure(word) + 8 < word.At.X + word.Size.X;
    }

    void ShowEvent(MatchPlayerEventRecord record, int minute)
    {
        shownStrip = eventStrip;
        Node strip = eventStrip.Node;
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
            strip.Require<Image>("Icon").Source = "ui://Match/" + icon;
            strip.Require<Text>("Event").Value = LTLocalization.GetText(text);
        }
        int side = record.teamId == match.GetTeam(1)!.GetTeamData().DatabaseID ? 1 : 0;
        strip.Require<Image>("team").Color = looks[side].Color;
        strip.Require<Text>("Name").Value = record.playerName;
        strip.Require<Text>("Time").Value = $"{minute}'";
    }

    /// <summary>Queues a message about the coach's tactics. Copies it, because the match may reuse it at once.</summary>
    internal void StrategyEvent(StrategyEventMessage message, MatchPlayer? player)
    {
        if (message.kind == StrategyEventKind.StrategyEnd) return;
        bool recovers = message.kind == StrategyEventKind.ResumeFatigue;
        if (recovers ? message.barTo <= message.barFrom + 4 : message.skillName == "") return;
        // Recovered stamina is only shown for the user's own players, and not for a goalkeeper who has just conceded a goal.
        // Tactics are shown for both teams.
        if (recovers && (message.teamIndex != match.GetUserSide() || player?.IsGoalkeeper() == true)) return;
        StrategyEventMessage copy = match.Pools.hudTags.Acquire();
        (copy.kind, copy.teamIndex, copy.headIcon) = (message.kind, message.teamIndex, message.headIcon);
        (copy.skillName, copy.barFrom, copy.barTo) = (message.skillName, message.barFrom, message.barTo);
        tacticEvents.Enqueue((copy, player?.GetPlayerData()));
    }

    void ShowTacticEvent(StrategyEventMessage message, PlayerData? player)
    {
        shownStrip = strategyEventCom;
        Node strip = strategyEventCom.Node;
        strip.Require<Image>("team").Color = looks[message.teamIndex].Color;
        bool recovers = message.kind == StrategyEventKind.ResumeFatigue;
        string text = LTLocalization.GetText(recovers ? "Recover" : message.skillName);
        Text words = strip.Require<Text>("Name");
        words.Value = player == null ? text : text + LTLocalization.GetText("Comma") + Util.RemoveNumber(player.LastName);
        // Without a portrait or a bar, the text has the strip to itself.
        words.At = new(player == null ? 22 : 66, recovers ? 6 : 14);
        portrait.Root.Visible = player != null;
        if (player != null) portrait.Show(player, looks[message.teamIndex].Color);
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
