namespace Simulation;

// Queries and events of the ball.
public sealed partial class MatchSimulation : IBallMatch
{
    GameDefines IBallMatch.Defines => Defines;

    int IBallMatch.GetAttackDirection() => ballInPlay ? GetPossessionTeam().GetAttackDirection() : 0;

    bool IBallMatch.CrossesGoalMouth(FixVector3 from, FixVector3 to, int side) =>
        DribbleEvaluator.PathCrossesGoalMouth(this, from, to, side);

    void IBallMatch.OnBallHits(BallObstacle what, SFix force)
    {
        if (what == BallObstacle.GoalFrame) PendingSave.OnGoalFrameHit();
        Signals.Send(new(MatchSignalKind.BallSound, A: (long)(SFix.Clamp(force, SFix.kZero, SFix.kOne) * 100), B: (long)what));
    }

    /// <summary>Credits the last shot as one on target.</summary>
    void IBallMatch.OnGoalBound()
    {
        MatchPlayer? shooter = GetPossessionTeamLeadPlayer();
        if (shooter == null) return;
        int side = shooter.GetTeamIndex();
        if (!statistics.ShotForGoalJudge(side, true)) return;
        shooter.CreditShotOnTarget();

        // From now on the goalkeeper can be credited with a save.
        PendingSave.Begin(shooter);
    }

    void IBallMatch.OnBallTouched(MatchPlayer? player)
    {
        teams[0].KeeperStaminaPenalty.OnBallTouched(player);
        teams[1].KeeperStaminaPenalty.OnBallTouched(player);
        if (GetPossessionTeamLeadPlayer() is { } shooter && shooter != player)
            statistics.ShotForGoalJudge(shooter.GetTeamIndex(), false);
        ClearTeamTouchFocus();
    }

    public void UpdateReachTime()
    {
        teams[0].UpdateReachTime();
        teams[1].UpdateReachTime();
    }

    /// <summary>Forgets the intended receiver of the ball, because it has been touched.</summary>
    void ClearTeamTouchFocus()
    {
        foreach (MatchTeam team in teams)
        {
            team.SetFirstToBallOverride(null);
            team.GetFocusPlayer()?.SetAuxState(false);
            team.SetFocusPlayer(null);
        }
    }

    bool IBallMatch.OnStaminaDamage(MatchPlayer source, SFix power, MatchPlayer player) =>
        SkillUtil.ApplyFatigueHit(this, source, power, player);
}
