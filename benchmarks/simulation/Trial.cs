using Simulation;

namespace Benchmarks;

/// <summary>A match that is played on for a while from one of its moments, and comes back to it as it was.</summary>
static class Trial
{
    /// <summary>ms that one lasts, and after how many it is asked who has the ball.</summary>
    public const ulong Window = 10000, Judged = 4000;

    public static void Begin(MatchSimulation match)
    {
        match.SetPredicting(true);
        match.TakeSnapshot();
    }

    public static void End(MatchSimulation match)
    {
        match.RestoreSnapshot(true);
        // The game takes steps back to their middle, this here to the beginning of one: nobody has seen anything of it yet.
        match.Memory.ForgetAfter(match.GetMatchTimeMs() - 1);
        match.ClearSnapshots();
        match.SetPredicting(false);
        match.SetPredictionAllowed(true);
        match.Pace.AdvanceTimeBudget();
    }

    /// <summary>False: play stops here.</summary>
    public static bool Step(MatchSimulation match)
    {
        match.Pace.AdvanceUnwatched();
        match.ApplyFrameInput();
        if (!match.IsPredictionAllowed()) return false;
        match.Step();
        return match.IsPredictionAllowed();
    }

    /// <summary>1: that side has just scored, -1: the other one.</summary>
    public static int Goal(MatchSimulation match, MatchTeam team) =>
        !match.IsBallInGoal() ? 0 : Math.Sign(match.GetBall().PredictL(0).x) == team.GetAttackDirection() ? 1 : -1;

    /// <summary>Goals in 100 trials that something brings, by what each of them came to with and without it.</summary>
    public static string Worth(IReadOnlyCollection<int> gains)
    {
        double mean = 100 * gains.Average(), error = Math.Sqrt(gains.Sum(one => Math.Pow(100 * one - mean, 2))) / gains.Count;
        return FormattableString.Invariant($"{mean,5:f1} +- {error:f1} goals in 100");
    }
}
