namespace Simulation;

// Man-marking pulls a marker's target into a circle between his opponent and the own goal. The circle ends 4 m from the opponent,
// whom the marker perceives with the usual reaction delay.
public partial class PlayerController
{
    /// <summary>Distance from the own goal to the centre of the marking circle: 24 m if the marked opponent has the ball,
    /// otherwise 8 m.</summary>
    const long kCentreToGoalOnBall = 240000;
    const long kCentreToGoalOffBall = 80000;
    /// <summary>Minimum distance from the marked opponent to the centre of the marking circle.</summary>
    const long kMinOpponentDistance = 4000;
    /// <summary>Distance from the marked opponent to the edge of the marking circle.</summary>
    const long kOpponentGap = 40000;

    /// <summary>Returns a player's position and velocity, as perceived through `evaluator`. The result is false if he has left
    /// the pitch.</summary>
    static bool TryGetImage(MatchThreadedEvaluator evaluator, MatchPlayer player, out FixVector3 position,
        out FixVector3 velocity)
    {
        position = velocity = default;
        if (!player.IsOnPitch()) return false;
        (_, _, _, position, velocity) = evaluator.GetPlayerImage(player);
        return true;
    }

    /// <summary>Moves `target` towards the position from which this player marks an opponent. `opponentIndex` -1: the opponent
    /// whom the team has assigned to him.</summary>
    public void PullTowardMarking(ref FixVector3 target, SFix weight, int opponentIndex)
    {
        MatchPlayer me = Me;
        if (opponentIndex == -1) opponentIndex = me.GetAssignedIndex();
        if (!match.IsHoldFlagSet() || match.IsPlayStopped() || opponentIndex == -1 || me.IsGoalkeeper()) return;
        MatchTeam team = me.GetTeam();
        if (team.GetOpponent().GetPlayerByIndex(opponentIndex) is not { } opponent
            || !TryGetImage(match.Perception.GetEvaluatorAtTime(GetReactionDelay()), opponent, out FixVector3 position,
                out FixVector3 velocity))
            return;

        FixVector3 goal = team.OwnGoal;
        int side = team.GetDefendedSide();
        FixVector3 opponentAhead = position + velocity / 2;
        long margin = opponent == match.GetPossessionPlayer() ? kCentreToGoalOnBall : kCentreToGoalOffBall;
        long opponentDistance = SFixMath.ClampLong((goal - opponentAhead).Magnitude() - margin, kMinOpponentDistance,
            match.Defines.pitchHalfWL);
        FixVector3 centre = opponentAhead + (goal - opponentAhead).NormalizedOr(default).WithLength(opponentDistance);

        long line = team.GetPositioning().GetDefensiveLineX();
        if (centre.x * side > line * side)
        {
            long width = match.Defines.pitchHalfHL;
            pathSegmentA.SetPoint(0, opponentAhead);
            pathSegmentA.SetPoint(1, goal);
            pathSegmentB.SetPoint(0, new FixVector3(line, -width, 0));
            pathSegmentB.SetPoint(1, new FixVector3(line, width, 0));
            FixVector3 onLine = pathSegmentA.IntersectLines(pathSegmentB);
            // If the opponent is beside the goal, his path to it may cross the defensive line far off the pitch. Ignore that
            // point.
            if (Math.Abs(onLine.y) <= 2 * width)
            {
                centre = onLine;
                opponentDistance = (centre - opponentAhead).Magnitude();
            }
        }

        FixVector3 markingTarget = target;
        long distance = (centre - target).Magnitude();
        long excess = distance - (opponentDistance - kOpponentGap);
        if (excess >= 1) markingTarget = target + (centre - target).NormalizedOr(default).WithLength(Math.Min(excess, distance));

        FixVector3 markerAhead = me.GetPosition() + me.GetVelocity() * 14 / 100;
        long lag = (centre - markerAhead).Magnitude() - opponentDistance;
        if (lag >= 1) markingTarget += (goal - markingTarget).NormalizedOr(default).WithLength(lag) * 7 / 10;

        if (!team.IsUserTeam()) weight *= GameplayTuning.BiasedUnitFactor(me.GetFatigueScaledAiLevel());
        target = target * (SFix.kOne - weight) + markingTarget * weight;
    }

    /// <summary>Returns a position just goal-side of an opponent or, if he has left the pitch, this player's own
    /// position.</summary>
    public FixVector3 GetGoalSideMarkPoint(MatchPlayer opponent, long extraDistance)
    {
        if (!TryGetImage(evaluator, opponent, out FixVector3 position, out FixVector3 velocity)) return Me.GetPosition();
        FixVector3 toGoal = (ownTeam.OwnGoal - position).NormalizedOr(default);
        return position + toGoal * 80000 / 10 / 10000 + velocity * 14 / 100 + toGoal.WithLength(extraDistance);
    }
}
