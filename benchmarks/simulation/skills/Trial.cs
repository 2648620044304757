using Simulation;

namespace Benchmarks;

/// <summary>Continues a match for a while from its current state, and then restores that state.</summary>
static class Trial
{
    /// <summary>`Duration`: length of a trial in ms. `PossessionCheck`: time in ms after which possession is checked.</summary>
    public const ulong Duration = 10000, PossessionCheck = 4000;

    public static void Begin(MatchSimulation match)
    {
        match.SetPredicting(true);
        match.TakeSnapshot();
    }

    public static void End(MatchSimulation match)
    {
        match.RestoreSnapshot(true);
        // `RestoreSnapshot` returns to the middle of a step, but a trial starts at its beginning: forget this step's
        // observations, too.
        match.Perception.ForgetAfter(match.GetMatchTimeMs() - 1);
        match.ClearSnapshots();
        match.SetPredicting(false);
        match.SetPredictionAllowed(true);
        match.Pace.AdvanceTimeBudget();
    }

    /// <summary>Plays one step. Returns false if play has stopped.</summary>
    public static bool Step(MatchSimulation match)
    {
        match.Pace.SkipToNextStep();
        match.ApplyFrameInput();
        if (!match.IsPredictionAllowed()) return false;
        match.Step();
        return match.IsPredictionAllowed();
    }

    /// <summary>Returns 1 if the team has just scored, -1 if its opponents have, and 0 otherwise.</summary>
    public static int Goal(MatchSimulation match, MatchTeam team) =>
        !match.IsBallInGoal() ? 0 : Math.Sign(match.GetBall().PredictL(0).x) == team.GetAttackDirection() ? 1 : -1;

    /// <summary>Formats the mean number of goals gained in 100 trials, with its standard error. `gains`: the goals gained in each
    /// trial.</summary>
    public static string DescribeGain(IReadOnlyCollection<int> gains)
    {
        double mean = 100 * gains.Average(), error = Math.Sqrt(gains.Sum(gain => Math.Pow(100 * gain - mean, 2))) / gains.Count;
        return FormattableString.Invariant($"{mean,5:f1} +- {error:f1} goals in 100");
    }
}
