namespace Simulation.Tests;

public class MatchRefereeTests
{
    [Fact]
    public void Try()
    {
        var match = new MatchSimulation(TestContent.Options(), TestContent.LineUp("redmoor"), TestContent.LineUp("bluehaven"));
        var log = new System.Text.StringBuilder();
        var sw = System.Diagnostics.Stopwatch.StartNew();
        for (int i = 0; i < 3000; i++)
        {
            match.AdvanceTimeBudget();
            match.ApplyFrameInput();
            match.Step();
            if (i % 100 == 0) { var r = match.GetReferee().GetRestartState(); log.AppendLine($"{match.GetMatchTimeMs()} {match.GetPeriod()} live {match.IsHoldFlagSet()} stopped {match.IsPlayStopped()} {r.kind} active {r.active} taker {r.taker?.GetPlayerIndex()} ball {match.GetBall().CurrentPos()} owner {match.GetPossessionPlayer()?.GetPlayerIndex()}"); }
        }
        throw new Exception(sw.ElapsedMilliseconds + "ms\n" + log + "\n" + string.Join("\n", Missing.Calls.OrderByDescending(c => c.Value).Select(c => c.Key + " " + c.Value)));
    }
}
