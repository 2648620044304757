namespace Simulation.Tests;

/// A match that can be taken back step by step plays the same as one that never was.
public class UndoTests
{
    static MatchRunner Runner(uint seed = 5, UndoCheck? undo = null)
    {
        var options = TestContent.Options() with { Seed = seed, TickRate = 30 };
        var match = new MatchSimulation(options, TestContent.LineUp("redmoor"), TestContent.LineUp("bluehaven"));
        return new MatchRunner(match) { Undo = undo };
    }

    [Fact]
    public void StepsThatAreTakenBackLeaveNothingBehind()
    {
        var undo = new UndoCheck { Depth = 5, Every = 3 };
        var runner = Runner(undo: undo);
        runner.RunUntil(60000);
        Assert.True(undo.Faults.Count == 0, string.Join("\n", undo.Faults));
        Assert.True(undo.TimesTakenBack > 100, $"Only {undo.TimesTakenBack} steps were taken back.");
    }

    [Fact]
    public void AMatchWithStepsTakenBackStaysTheSame() =>
        Same.Matches(UndoCheck.FindDifference(Runner(), Runner(undo: new UndoCheck { Depth = 4, Every = 2 }), 60000));

    [Fact]
    public void OneSeedGivesOneMatch() => Same.Matches(UndoCheck.FindDifference(Runner(), Runner(), 60000));
}
