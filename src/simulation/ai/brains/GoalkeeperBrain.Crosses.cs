namespace Simulation;

// High balls that come down in front of the goal. The goalkeeper claims those close to him.
public sealed partial class GoalkeeperBrain
{
    /// <summary>Distance from the middle of the goal. Further out, he leaves crosses to his defenders.</summary>
    const long kClaimRange = 65000;
    /// <summary>From his chest to his raised hands.</summary>
    const long kLowestClaim = 12000;
    const long kHighestClaim = 23000;

    /// <summary>Whether he can get to a high ball first. `point`: the first point on its path where he can.</summary>
    public bool ComesForBall(MatchThreadedEvaluator evaluator, out FixVector3 point)
    {
        const uint farthest = 1800, step = 60;
        const int spare = 100;
        point = default;
        if (evaluator.GetPredictedPosition(0, player).z < kLowestClaim) return false;
        FixVector3 goal = team.OwnGoal;
        MatchPlayer keeper = GetMatchPlayer()!;
        var runner = new Runner(keeper.GetPosition(), keeper.GetVelocity(), keeper.GetTopSpeedL());
        for (uint ms = step; ms <= farthest; ms += step)
        {
            FixVector3 ball = evaluator.GetPredictedPosition(ms, player);
            if (ball.z is < kLowestClaim or > kHighestClaim) continue;
            point = ball.FlattenZ();
            if (FixVector3.Distance(point, goal) <= kClaimRange
                && DribbleEvaluator.EstimateInterceptTime(runner, point, true, (int)ms).contact + spare <= ms)
                return true;
        }
        point = default;
        return false;
    }
}
