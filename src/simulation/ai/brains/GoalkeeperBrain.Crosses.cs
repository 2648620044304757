namespace Simulation;

// High balls that come down in front of the goal. The goalkeeper claims those close to him.
public sealed partial class GoalkeeperBrain
{
    /// <summary>Distance from the middle of the goal within which the goalkeeper claims crosses. He leaves the others to his
    /// defenders.</summary>
    const long kClaimRange = 65000;
    /// <summary>Heights at which the goalkeeper can catch a ball: from his chest to his raised hands.</summary>
    const long kMinClaimHeight = 12000;
    const long kMaxClaimHeight = 23000;

    /// <summary>Returns whether the goalkeeper gets to a high ball in time. `point`: the earliest point where he reaches it,
    /// projected onto the ground.</summary>
    public bool CanClaimCross(MatchThreadedEvaluator evaluator, out FixVector3 point)
    {
        const uint lastMs = 1800, stepMs = 60;
        const int marginMs = 100;
        point = default;
        if (evaluator.GetPredictedPosition(0, player).z < kMinClaimHeight) return false;
        FixVector3 goal = team.OwnGoal;
        MatchPlayer keeper = GetMatchPlayer()!;
        var runner = new Runner(keeper.GetPosition(), keeper.GetVelocity(), keeper.GetTopSpeedL());
        for (uint ms = stepMs; ms <= lastMs; ms += stepMs)
        {
            FixVector3 ball = evaluator.GetPredictedPosition(ms, player);
            if (ball.z is < kMinClaimHeight or > kMaxClaimHeight) continue;
            point = ball.FlattenZ();
            if (FixVector3.Distance(point, goal) <= kClaimRange
                && runner.GetReachTimes(point, true, (int)ms).contact + marginMs <= ms)
                return true;
        }
        point = default;
        return false;
    }
}
