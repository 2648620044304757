namespace Simulation;

public sealed partial class MatchSimulation
{
    [Scratch] readonly FixSegment ballPath = new();

    /// <summary>Whether the ball has gone through the goal at this end (sign of x) since the last step.</summary>
    bool BallCrossedGoalLine(int sign)
    {
        if (Math.Abs(ball.PredictL(10).x) < Defines.pitchHalfWL - 10000) return false;
        // The ball came from beside or behind the goal.
        if (Math.Abs(ballPositionBefore.y) > Options.GoalWidth
            && Math.Abs(ballPositionBefore.x) > Defines.pitchHalfWL - GameDefines.kLineHalfWL) return false;
        ballPath.SetPoint(0, ballPositionBefore);
        ballPath.SetPoint(1, ball.PredictL(0));
        var mouth = Goals.GetGoalMouthTriangles(sign);
        return mouth[0].IntersectSegment(ballPath, out _) || mouth[1].IntersectSegment(ballPath, out _);
    }

    void CheckGoal()
    {
        int conceding = BallCrossedGoalLine(teams[0].GetDefendedSide()) ? 0
            : BallCrossedGoalLine(teams[1].GetDefendedSide()) ? 1
            : -1;
        if (conceding < 0) return;
        ballInGoal = true;
        if (isPredicting)
        {
            // A goal must not be rolled back, so it waits for the real inputs.
            isPredictionAllowed = false;
            return;
        }
        if (ballInPlay && !statistics.ShootOut.IsOn) CountGoal(1 - conceding);
    }

    void CountGoal(int side)
    {
        MatchTeam scoring = teams[side], conceding = teams[1 - side];
        statistics.AddGoalCount(side);
        goalScored = true;
        scoringSide = side;
        scoring.GetPositioning().RefreshTactics();
        scoring.AddGoal();
        if (Options.IsChampionShip) CompareGoalCounts();

        bool isOwnGoal = IsOwnGoal(conceding);
        scorer = isOwnGoal ? conceding.GetBallHolder() : scoring.GetBallHolder();
        if (!isOwnGoal && lastPasser != null && lastPasser != scorer && lastPasser.GetTeamIndex() == side)
            statistics.AddAssists(side, lastPasser);
        scorer ??= GetPossessionTeamLeadPlayer();

        int scorerId = -1, scorerSide = -1;
        if (scorer != null)
        {
            scorerId = scorer.GetPlayerData().DatabaseID;
            scorerSide = scorer.GetTeamIndex();
            isOwnGoal = scorerSide != side;
            if (isOwnGoal) scorer.GetPlayerData().AddOwnGoalCount();
            else scorer.CreditGoal();
            scoring.GetTeamData().AddGoal(scorer.GetLastName(), Defines.GetEventMinute(shownClock, period), isOwnGoal);
        }
        View.Show(new MatchSignal(MatchSignalKind.Goal, side, scorer?.GetPlayerIndex() ?? -1,
            A: scorerId, B: scorerSide, C: isOwnGoal ? 1 : 0, D: side));
        if (Options.IsOnline || Options.IfSendGoalEventToServer)
            Notifier.QueueLuaCall("Network", "MatchGoalNotify", side, scorerId, scorerSide, (uint)stepClock);
    }

    /// <summary>In a championship the score decides who goes through, so its two counts are compared.</summary>
    void CompareGoalCounts()
    {
        int home = teams[0].GetGoalCount(), away = teams[1].GetGoalCount();
        int shownHome = statistics.GetGoalCount(0), shownAway = statistics.GetGoalCount(1);
        if (home != shownHome || away != shownAway)
            MatchDebugLog.LogError($"The teams have scored {home}:{away}, but the score is {shownHome}:{shownAway}.");
    }

    /// <summary>Whether the goal is an own goal. It is not if the scoring team touched the ball last or was the last to play it
    /// deliberately, even if a clearance has hit one of its players, nor if the goalkeeper could not hold a shot.</summary>
    bool IsOwnGoal(MatchTeam conceding)
    {
        if (possessionSide == scoringSide || GetLastTouchSide(BallTouchKind.IntentionalKicked) == scoringSide
            || GetLastTouchSide(BallTouchKind.IntentionalNonkicked) == scoringSide)
            return false;
        return conceding.GetBallHolder() is not { } last || !last.IsGoalkeeper() || lastPasser == null
            || lastPasser.GetTeamIndex() != scoringSide;
    }
}
