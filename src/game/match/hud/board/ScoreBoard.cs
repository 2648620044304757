using Simulation;

namespace Game;

/// <summary>Score and clock at the upper left, with marks for time-outs, advantage and a slow connection.</summary>
public sealed class ScoreBoard : MatchPart
{
    const float boardWidth = 272, plusWidth = 34;

    Pages boardPages = null!;
    internal Widget scoreboard = null!;
    int shownPing;
    float alpha;
    Widget advantage = null!;
    Text clock = null!, stoppage = null!;
    readonly Text[] scores = new Text[2];
    /// <summary>Dots beside the teams that have asked for a time-out.</summary>
    readonly Image[] timeOutMarks = new Image[2];

    protected override void OnCreate()
    {
        Node item = main.Node.Require<Node>("MatchItem");
        boardPages = item.Require<Widget>().Pages("ScoreBoard");
        scoreboard = item.Require<Widget>("ScoreBoard_Small");
        clock = scoreboard.Node.Require<Text>("Time");
        stoppage = scoreboard.Node.Require<Text>("Plus");
        advantage = item.Require<Widget>("Advantage");
        for (int side = 0; side < 2; side++)
        {
            scores[side] = scoreboard.Node.Require<Text>($"Score{side + 1}");
            timeOutMarks[side] = scoreboard.Node.Require<Image>($"n43/n4{3 + side}");
        }
    }

    internal override void Listen()
    {
        On(MatchSignalKind.Whistle, _ => HideAdvantage());
        On(MatchSignalKind.SituationBegins, _ =>
        {
            HideAdvantage();
            UpdateScore();
        });
    }

    internal override void Begin()
    {
        InitScoreBoard();
        CheckOpeningScore();
        UpdateScore();
        if (match.GetMatchTimeMs() > 0 || launch.Online?.IsRejoining == true) ShowSmallBoard();
    }

    /// <summary>Sets the names and colours of the teams.</summary>
    void InitScoreBoard()
    {
        for (int side = 0; side < 2; side++)
        {
            scoreboard.Node.Require<Text>($"Team{side + 1}").Value = looks[side].Abbreviation;
            scoreboard.Node.Require<Image>($"t{side + 1}").Color = looks[side].Color;
        }
    }

    /// <summary>Resets the score if a league match does not start at 0-0.</summary>
    void CheckOpeningScore()
    {
        MatchStatistics score = match.GetStatistics();
        int home = score.GetGoalCount(0), away = score.GetGoalCount(1);
        if (!match.Options.IsChampionShip || match.GetMatchClock() > 0 || (home, away) == (0, 0)) return;
        Log.Error($"锦标赛开场比分错误 {home}:{away}"); // wrong score at the start of a league match
        launch.Queue(match =>
        {
            match.GetStatistics().SetGoalCount(0, 0);
            match.GetStatistics().SetGoalCount(1, 0);
            UpdateScore();
        });
    }

    internal override void UpdateWidgets(bool live)
    {
        if (launch.Ping != shownPing) ShowPing(shownPing = launch.Ping);
        scoreboard.Alpha = alpha = MoveTowards(alpha, IsSmall && match.Options.ScoreUI > 0 ? 1 : 0, QuickFadeSpeed);
    }

    /// <summary>The displayed match time.</summary>
    internal string Clock => clock.Value;

    /// <summary>Whether the small board is shown. It is hidden while the big one is.</summary>
    internal bool IsSmall
    {
        get => boardPages.Name == "small";
        set => boardPages.Name = value ? "small" : "hidden";
    }

    /// <summary>Updates the clock. During a penalty shoot-out, shows its score instead of the time.</summary>
    internal void PutMatchTime()
    {
        if (match.GetStatistics().ShootOut is { HasBegun: true } shootOut)
            clock.Value = $"({shootOut.GetScored(0)}–{shootOut.GetScored(1)})";
        else PutSocreBoardTime();
    }

    void PutSocreBoardTime()
    {
        GameDefines defines = match.Defines;
        ulong time = match.GetPeriodStartTime();
        (ulong End, string Text) last = match.GetPeriod() switch
        {
            MatchPeriod.FirstHalf => (defines.kFirstHalfTime, "45:00"),
            MatchPeriod.SecondHalf => (defines.kSecondHalfTime, "90:00"),
            MatchPeriod.FirstExtraTime => (defines.kFirstExtraTime, "105:00"),
            MatchPeriod.SecondExtraTime => (defines.kSecondExtraTime, "120:00"),
            _ => (ulong.MaxValue, ""),
        };
        bool over = time > last.End;
        clock.Value = over ? last.Text : FormatMatchTime(time, match.Defines.kMatchTimeSpeed);
        if (over) stoppage.Value = FormatAddedTime(time - last.End, match.Defines.kMatchTimeSpeed);
        if (stoppage.Visible == over) return;
        stoppage.Visible = over;
        scoreboard.Size = new(over ? boardWidth + plusWidth : boardWidth, scoreboard.Size.Y);
        advantage.At = advantage.At with { X = scoreboard.At.X + scoreboard.Size.X + 8 };
    }

    internal static string FormatMatchTime(ulong time, int speed)
    {
        ulong seconds = time * (ulong)speed / 1000;
        return $"{seconds / 60:00}:{seconds % 60:00}";
    }

    /// <summary>Returns the current minute of added time, such as "+2".</summary>
    internal static string FormatAddedTime(ulong time, int speed) => $"+{time * (ulong)speed / 60000 + 1}";

    void HideAdvantage() => FadeOut(advantage);

    /// <summary>Shows dots behind the clock if the latency of the other machine, in ms, is high.</summary>
    public void ShowPing(int time)
    {
        Widget ping = scoreboard.Node.Require<Widget>("Ping");
        Pages pingStatCtr = ping.Pages("c1");
        pingStatCtr.Index = time < 60 || !match.Options.IsOnline ? 0 : time < 150 ? 1 : 2;
        ping.Visible = pingStatCtr.Index > 0;
    }

    internal void UpdateScore()
    {
        for (int side = 0; side < 2; side++) scores[side].Value = match.GetStatistics().GetGoalCount(side).ToString();
        hud.Menu.UpdateScore();
    }

    internal void ShowSmallBoard() => IsSmall = true;

    /// <summary>Shows a dot beside the team that has asked for a time-out. Below 0: no dots.</summary>
    internal void ShowTimeOutMarks(int side)
    {
        for (int i = 0; i < 2; i++)
        {
            timeOutMarks[i].Visible = side >= 0 && (timeOutMarks[i].Visible || i == side);
            timeOutMarks[i].Color = looks[i].Color;
        }
    }

    internal void ShowAdvantage(float seconds)
    {
        FadeIn(advantage);
        After(seconds, HideAdvantage);
    }
}
