using Simulation;

namespace Game;

/// <summary>News of the match, as captions: goals, penalties, the score at the end of a period, and a countdown while the
/// opponent is not ready.</summary>
public sealed class MatchNews : MatchPart
{
    /// <summary>Seconds that the big scoreboard is shown.</summary>
    internal const float BoardSeconds = 3;

    Widget scoreboardBig = null!;
    int waitRivalTime;

    protected override void OnCreate() => scoreboardBig = main.Node.Require<Widget>("captions/place/ScoreBoard_Big");

    internal override void Listen()
    {
        On(MatchSignalKind.Goal, GoalScored);
        On(MatchSignalKind.ShootOutKick, KickTaken);
        On(MatchSignalKind.PeriodEnds, signal => PeriodEnds((MatchPeriod)signal.A));
    }

    void GoalScored(MatchSignal signal)
    {
        hud.Board.UpdateScore();
        TeamLook look = looks[signal.Side];
        MatchPlayer? scorer = signal.Player < 0 ? null : match.FindPlayerById(signal.Player);
        bool own = signal.C == 1;
        string minute = match.Defines.GetEventMinute(match.GetPeriodStartTime(), match.GetPeriod()) + "'";
        string name = scorer == null ? look.Name : scorer.GetLastName() + (own ? $" ({LTLocalization.GetText("OwnGoal")})" : "");
        string head = string.Format(LTLocalization.GetText("GoalFor"), look.Name, minute);
        hud.Replay.Title = (head, name, look.Color);
        hud.Captions.ShowText(CaptionRank.Goal, 6, head, name, "", look.Color);
    }

    void KickTaken(MatchSignal signal)
    {
        const float seconds = 2.4f;
        ShootOut shootOut = match.GetStatistics().ShootOut;
        string taker = match.FindPlayerById(signal.Player)?.GetLastName() ?? "";
        hud.Captions.ShowText(CaptionRank.Goal, seconds, $"{taker}, {looks[signal.Side].Name}",
            LTLocalization.GetText(signal.A == 1 ? "PenaltyIn" : "PenaltyMissed"),
            $"{shootOut.GetScored(0)}–{shootOut.GetScored(1)}", looks[signal.Side].Color);
    }

    internal static string FormatGoals(TeamData team, string separator) => string.Join(separator, TeamLook.GetScorers(team));

    void PeriodEnds(MatchPeriod period)
    {
        const ulong minTime = 1000;
        MatchReferee referee = match.GetReferee();
        // If the match ends with the replay of a goal, the result appears at once, and the board would only flash.
        if (referee.IsMatchOver && referee.GetRestartState().startTime < match.GetMatchTimeMs() + minTime) return;
        string head = period switch
        {
            MatchPeriod.FirstHalf => LTLocalization.GetText("HalfTime"),
            // If the match is not over, the score is level, and extra time or a penalty shoot-out follows.
            _ when referee.IsMatchOver => GetResultTitle(match.GetStatistics()),
            MatchPeriod.SecondExtraTime => LTLocalization.GetText("ShootOut"),
            _ => LTLocalization.GetText("ExtraTime"),
        };
        ShowBigBoard(head, BoardSeconds + 1.5f);
    }

    /// <summary>Returns the title of the final score: full time, or the result of the penalty shoot-out.</summary>
    internal static string GetResultTitle(MatchStatistics score) => score.ShootOut.HasBegun
        ? string.Format(LTLocalization.GetText("AfterPenalties"), score.ShootOut.GetScored(0), score.ShootOut.GetScored(1))
        : LTLocalization.GetText("FullTime");

    internal void ShowBigBoard(string head, float seconds)
    {
        if (hud.Captions.Shows(scoreboardBig) && head == "")
        {
            // When the second half begins, the title must no longer be "Half-time".
            if (match.GetPeriod() == MatchPeriod.SecondHalf) FillBigBoard("");
            return;
        }
        hud.Board.IsSmall = false;
        hud.Captions.Show(CaptionRank.Goal, scoreboardBig, seconds, () => FillBigBoard(head));
        After(seconds, hud.Board.ShowSmallBoard);
    }

    /// <summary>Renders the big scoreboard once while the match loads. The match begins with it, and its first frame would
    /// otherwise take too long.</summary>
    internal void PreloadBigBoard()
    {
        hud.Captions.Show(CaptionRank.Goal, scoreboardBig, BoardSeconds, () => FillBigBoard(""));
        hud.Captions.Clear();
    }

    void FillBigBoard(string head)
    {
        const float figure = 44, gap = 18;
        bool scored = match.GetMatchClock() > 0;
        Node board = scoreboardBig.Node;
        board.Require<Text>("head").Value = head != ""
            ? head : scored ? LTLocalization.GetText("Score") : GetMenuText("GetMatchName", match.Options.MatchTypeName);
        board.Require<Image>("bar").Color = looks[Math.Max(0, match.GetUserSide())].Color;
        for (int side = 0; side < 2; side++)
        {
            Text name = board.Require<Text>($"Team{side + 1}"), score = board.Require<Text>($"Score{side + 1}"),
                scorers = board.Require<Text>($"GoalList{side + 1}");
            (name.Value, name.At) = (looks[side].Name, name.At with { X = scored ? figure : 0 });
            (score.Value, score.Visible) = (match.GetStatistics().GetGoalCount(side).ToString(), scored);
            scorers.Value = FormatGoals(match.GetTeam(side)!.GetTeamData(), "   ");
            scorers.At = scorers.At with { X = name.At.X + name.Extent.X + gap };
        }
        hud.Captions.Place(false);
    }

    /// <summary>Asks the menus for a text about this match. Without the menus, or without an answer, uses the text
    /// `defaultKey`.</summary>
    internal static string GetMenuText(string function, string defaultKey, params object[] about) =>
        Launch.IsFromMenus && Util.CallMethod("MatchModule", function, about) is [string { Length: > 0 } text, ..]
            ? text : LTLocalization.GetText(defaultKey);

    /// <summary>Shows that the opponent is not ready yet, with a countdown. 0 hides it.</summary>
    internal void ShowWaitRival(int seconds)
    {
        Cancel(CountDownWait);
        if (waitRivalTime > 0) hud.Captions.Hide(CaptionRank.TimeOut);
        waitRivalTime = Math.Max(0, seconds);
        if (waitRivalTime == 0) return;
        hud.Captions.ShowText(CaptionRank.TimeOut, waitRivalTime + 1, WaitingFor, waitRivalTime.ToString(), "", style.Colour);
        Every(1, CountDownWait, waitRivalTime);
    }

    void CountDownWait()
    {
        if (--waitRivalTime == 0) hud.Captions.Hide(CaptionRank.TimeOut);
        else if (hud.Captions.ShownRank == CaptionRank.TimeOut)
            hud.Captions.FillCaption(WaitingFor, waitRivalTime.ToString(), "", style.Colour, 40, null);
    }

    string WaitingFor =>
        string.Format(LTLocalization.GetText("WaitingFor"), looks[1 - Math.Max(0, match.GetUserSide())].Name);
}
