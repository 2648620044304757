namespace Simulation;

/// <summary>Detects goals, and credits them to a team, a scorer and a passer. Remembers the last goal until the next
/// restart.</summary>
[PartOfOwner]
sealed class GoalDetector
{
    [Scratch] readonly MatchSimulation match;
    [Scratch] readonly FixSegment ballPath = new();

    internal GoalDetector(MatchSimulation match) => this.match = match;

    /// <summary>Whether a goal was scored and play has not restarted yet.</summary>
    public bool GoalScored { get; private set; }
    /// <summary>Whether the ball is in a goal, even if no goal was counted because the ball was out of play or the step ran on
    /// predicted inputs.</summary>
    internal bool BallInGoal { get; private set; }
    internal int ScoringSide { get; private set; } = -1;
    public MatchPlayer? Scorer { get; private set; }

    public void Reset()
    {
        GoalScored = BallInGoal = false;
        Scorer = null;
    }

    /// <summary>Counts a goal if the ball has gone in since the last step. `from`: position of the ball in the last
    /// step.</summary>
    internal void CheckGoal(FixVector3 from)
    {
        int conceding = BallCrossedGoalLine(match.GetTeam(0)!, from) ? 0 : BallCrossedGoalLine(match.GetTeam(1)!, from) ? 1 : -1;
        if (conceding < 0) return;
        BallInGoal = true;
        // A goal must not be rolled back, so it waits for the real inputs.
        if (match.IsPredicting()) match.SetPredictionAllowed(false);
        else if (match.IsHoldFlagSet() && !match.GetStatistics().ShootOut.IsOn) CountGoal(1 - conceding);
    }

    /// <summary>Whether the ball has gone into this team's goal since the last step.</summary>
    bool BallCrossedGoalLine(MatchTeam team, FixVector3 from)
    {
        const long nearGoalLine = 10000;
        Ball ball = match.GetBall();
        long halfPitch = match.Defines.pitchHalfWL;
        if (Math.Abs(ball.PredictL(10).x) < halfPitch - nearGoalLine) return false;
        // A ball that comes from beside or behind the goal does not enter it.
        if (Math.Abs(from.y) > match.Options.GoalWidth && Math.Abs(from.x) > halfPitch - GameDefines.kLineHalfWL) return false;
        ballPath.SetPoint(0, from);
        ballPath.SetPoint(1, ball.PredictL(0));
        var mouth = match.Goals.GetGoalMouthTriangles(team.GetDefendedSide());
        return mouth[0].IntersectSegment(ballPath, out _) || mouth[1].IntersectSegment(ballPath, out _);
    }

    void CountGoal(int side)
    {
        MatchTeam scoring = match.GetTeam(side)!, conceding = scoring.GetOpponent();
        MatchStatistics statistics = match.GetStatistics();
        statistics.AddGoalCount(side);
        GoalScored = true;
        ScoringSide = side;
        scoring.GetPositioning().RefreshTactics();
        scoring.AddGoal();
        if (match.Options.IsChampionShip) CompareGoalCounts();

        bool isOwnGoal = IsOwnGoal(conceding);
        Scorer = isOwnGoal ? conceding.GetBallHolder() : scoring.GetBallHolder();
        MatchPlayer? passer = match.Possession.LastPasser;
        if (!isOwnGoal && passer != null && passer != Scorer && passer.GetTeam() == scoring) statistics.AddAssists(side, passer);
        Scorer ??= match.Possession.LeadPlayer;

        int scorerId = -1, scorerSide = -1;
        if (Scorer != null)
        {
            scorerId = Scorer.GetPlayerData().DatabaseID;
            scorerSide = Scorer.GetTeamIndex();
            isOwnGoal = scorerSide != side;
            if (isOwnGoal) Scorer.GetPlayerData().AddOwnGoalCount();
            else Scorer.CreditGoal();
            int minute = match.Defines.GetEventMinute(match.GetPeriodStartTime(), match.GetPeriod());
            scoring.GetTeamData().AddGoal(Scorer.GetLastName(), minute, isOwnGoal);
        }
        match.Signals.Send(new MatchSignal(MatchSignalKind.Goal, side, Scorer?.GetPlayerIndex() ?? -1,
            A: scorerId, B: scorerSide, C: isOwnGoal ? 1 : 0, D: side));
        if (match.Options.IsOnline || match.Options.IfSendGoalEventToServer)
            match.Notifier.NotifyGoal(side, scorerId, scorerSide);
    }

    /// <summary>Logs an error if the score differs from the number of goals that the teams have counted. Called in championships,
    /// where the score decides who goes through.</summary>
    void CompareGoalCounts()
    {
        int home = match.GetTeam(0)!.GetGoalCount(), away = match.GetTeam(1)!.GetGoalCount();
        int shownHome = match.GetTeamStat(0), shownAway = match.GetTeamStat(1);
        if (home != shownHome || away != shownAway)
            MatchDebugLog.LogError($"The teams have scored {home}:{away}, but the score is {shownHome}:{shownAway}.");
    }

    /// <summary>Whether the last goal was an own goal. Otherwise the scoring team touched the ball last, was the last to play it
    /// deliberately, or has shot at a goalkeeper who could not hold the ball.</summary>
    bool IsOwnGoal(MatchTeam conceding)
    {
        Possession possession = match.Possession;
        if (possession.Side == ScoringSide || possession.GetLastTouchSide(BallTouchKind.IntentionalKicked) == ScoringSide
            || possession.GetLastTouchSide(BallTouchKind.IntentionalNonkicked) == ScoringSide)
            return false;
        return conceding.GetBallHolder()?.IsGoalkeeper() != true || possession.LastPasser?.GetTeamIndex() != ScoringSide;
    }
}
