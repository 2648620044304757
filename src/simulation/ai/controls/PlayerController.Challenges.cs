namespace Simulation;

// Commands that challenge an opponent for the ball. Keep the order of the conditions: it decides how many random numbers a step
// draws.
public partial class PlayerController
{
    protected void TryInterfere(PlayerCommandList commands, bool forced)
    {
        if (IsBallOutOfReach() || match.GetHolder() != null || ownSideInControl) return;
        if (!forced && GetChallengeFactor() < SFix.kDotFour || IsOpponentKicking()) return;
        PlayerCommand command = commands.BeginCommand(PlayerActionType.Interfere, moveDirection, moveSpeed);
        command.bestDirectionOnly = forced ? TriState.False : TriState.True;
        command.isFree = false;
    }

    /// <summary>Whether an opponent is already swinging his leg: the ball will be gone before anybody else gets to it.</summary>
    bool IsOpponentKicking()
    {
        foreach (var opponent in GetOpponentTeam().GetPlayers())
            if (opponent.IsOnPitch() && opponent.GetPlaybackActionKind().IsKick() && opponent.IsPlannedTouchAhead()) return true;
        return false;
    }

    bool IsOpponentWinningBall() =>
        !ownSideInControl && reachAdvantage < SFix.kDotSix && match.GetPossessionPlayer() != owner && opponentCanPlayBall;

    bool IsOpponentShooting() =>
        opponentFirstToBall is { } opponent
            && opponent.GetCurrentActionType() is PlayerActionType.Shot or PlayerActionType.FakeShot
            && opponent.IsPlannedTouchAhead();

    /// <summary>Decides at random whether the player slides. Forwards hardly ever do. Always draws one random number, so that
    /// `distance` does not influence later draws.</summary>
    bool RollSlideAttempt(long distance)
    {
        const long minSlide = 7000, maxSlide = 18000;
        SFix attack = DribbleEvaluator.GetRoleAttackWeight(Me.GetAssignedFormationEntry().role);
        SFix roll = match.Random.Random(SFix.kZero, SFix.kOne);
        return distance is >= minSlide and <= maxSlide && roll >= attack * SFix.kDotNine;
    }

    protected virtual void TrySlidingTackle(PlayerCommandList commands, bool forced, SpecialMoveCommand specialMoves)
    {
        if (match.GetHolder() != null || opponentFirstToBall is not { } opponent) return;
        if (!forced && (GetChallengeFactor() < SFix.kDotSeven || !IsOpponentWinningBall())) return;

        MatchPlayer me = Me;
        FixVector3 ball = DribbleEvaluator.PredictDribble(me, match.Perception.GetEvaluatorAtTime(20), 200);
        FixVector3 ahead = me.GetPosition() + me.GetVelocity() / 5;
        long distance = (ahead - ball).Magnitude();
        // On request, or to block a shot, he slides whenever the ball is between 0.6 and 1.8 m away.
        if (!RollSlideAttempt(distance) && (distance is < 6001 or > 17998 || !forced && !IsOpponentShooting())) return;
        if (!forced && (!me.GetTeam().CanSlide() || IsOpponentKicking() && !IsOpponentShooting())) return;
        // In his own penalty area he stays on his feet, unless he can block a shot.
        if (!forced && match.Defines.IsInBox(ball, ownTeam.GetDefendedSide()) && !IsOpponentShooting()) return;

        FixVector3 direction = (ball.FlattenZ() - ahead).NormalizedOr(GetAttackVector());
        PlayerCommand command = commands.BeginCommand(PlayerActionType.Sliding, direction, GameDefines.kSprintVelocity);
        command.specialMoves = specialMoves;
        command.LookAt(me.GetPosition() + me.GetVelocity() / 10 + direction * 10);
        command.isFree = false;
    }
}
