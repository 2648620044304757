/*
 * Checks that steps which are simulated ahead and then undone leave no mark on a match or on the
 * signals it sends. Some tests attach an UndoCheck to a MatchRunner, let it roll back during play
 * and then read its Faults, or let UndoCheck.FindDifference compare such a runner with a plain
 * one. Others call the snapshot and prediction methods by hand, where the order matters: take,
 * step or send, then restore or discard. The comparisons rest on equal seeds giving equal matches,
 * which has a test of its own.
 */
namespace Simulation.Tests;

/// <summary>Tests that matches with rollbacks take the same course as those without.</summary>
public class RollbackTests
{
    /// <summary>
    /// Builds a new match on each call, so two runners in one comparison differ only by seed and
    /// UndoCheck. Callers keep their reference to `undo`, since its faults and counts are read
    /// after the run.
    /// </summary>
    static MatchRunner Runner(uint seed = 5, UndoCheck? undo = null)
    {
        var options = TestContent.Options() with { Seed = seed, TickRate = 30 };
        var match = new MatchSimulation(options, TestContent.LineUp("redmoor"), TestContent.LineUp("bluehaven"));
        return new MatchRunner(match) { UndoCheck = undo };
    }

    [Fact]
    public void RolledBackStepsLeaveNoTrace()
    {
        var undo = new UndoCheck { StepsAhead = 5, Interval = 3 };
        var runner = Runner(undo: undo);
        runner.RunUntil(30000);
        Assert.True(undo.Faults.Count == 0, string.Join("\n", undo.Faults));
        // Without this count the test would also pass if no rollback had taken place, because the
        // list of faults would then be empty too.
        Assert.True(undo.CheckCount > 100, $"Only {undo.CheckCount} rollbacks were checked.");
    }

    /// <summary>Like `RolledBackStepsLeaveNoTrace`, for a whole match.</summary>
    [Fact, Trait("Speed", "slow")]
    public void AWholeMatchCanBeRolledBack()
    {
        var undo = new UndoCheck { StepsAhead = 9, Interval = 7 };
        // Only the second runner rolls back. The comparison also fills `undo`, so its faults can
        // be read only afterwards.
        Expect.NoDifference(UndoCheck.FindDifference(Runner(seed: 8), Runner(seed: 8, undo), 600000));
        Assert.True(undo.Faults.Count == 0, string.Join("\n", undo.Faults));
    }

    /// <summary>A user who presses and holds random buttons.</summary>
    sealed class RandomInput : IMatchInput
    {
        readonly Random random = new(3);
        readonly FrameInput held = new();
        int remaining;

        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            // A draw of n holds the input for n further calls, so each choice lasts 1 to 20 calls.
            // The first call draws at once because `remaining` starts at 0.
            if (remaining-- <= 0)
            {
                remaining = random.Next(20);
                held.Reset();
                // Next(3) gives 0, 1 or 2, so the axis is 10000, 0 or -10000: full deflection or
                // none.
                held.joystickX = 10000 - 10000 * random.Next(3);
                held.joystickY = 10000 - 10000 * random.Next(3);
                if (random.Next(3) > 0) held.Press((ButtonFunction)random.Next(4, InputController.kButtons));
            }
            (side0.buttons, side0.joystickX, side0.joystickY) = (held.buttons, held.joystickX, held.joystickY);
        }
    }

    /// <summary>If a predicted step shows a line on the grass, for example, and is then rolled back, the line must not
    /// stay.</summary>
    [Fact]
    public void RollbacksDoNotChangeTheSignalsToTheView()
    {
        // Each call creates its own RandomInput with the same fixed seed, so both runs get the
        // same buttons and any difference comes from the rollbacks.
        Assert.Equal(GetSignals(null), GetSignals(new UndoCheck { StepsAhead = 4, Interval = 2 }));

        static List<string> GetSignals(UndoCheck? undo)
        {
            var log = new SignalLog();
            var match = TestMatch.InPlay(o => o with { UserSide = 0 });
            var runner = new MatchRunner(match, new RandomInput(), log) { UndoCheck = undo };
            for (int i = 0; i < 3000 && !match.IsPlayback(); i++) runner.Tick();
            // Record is cleared so that the texts compare only the other members of a signal.
            return log.Signals.ConvertAll(signal => (signal with { Record = null }).ToString());
        }
    }

    [Fact]
    public void StepsDoNotReadOldValuesOfScratchFields()
    {
        // Scratch fields are filled with random values just before a snapshot is restored. A step
        // that read such a field before writing it would then take another course than the plain
        // runner, and FindDifference would report it. The sum in `filled` proves that the filling
        // took place.
        var random = new Random(1);
        int filled = 0;
        var undo = new UndoCheck
        {
            StepsAhead = 2, Interval = 12, BeforeRestore = match => filled += ScratchFields.Fill(match, random),
        };
        Expect.NoDifference(UndoCheck.FindDifference(Runner(), Runner(undo: undo), 20000));
        Assert.True(filled > 1000, $"{filled}");
    }

    [Fact]
    public void SignalsOfDiscardedStepsAreNotSent()
    {
        // The goal is queued before the snapshot and the whistle after it. Restoring must drop the
        // whistle but keep the goal, which is still waiting to be dispatched.
        var signals = new MatchSignals(() => 0);
        signals.Send(new MatchSignal(MatchSignalKind.Goal));
        signals.TakeSnapshot();
        signals.Send(new MatchSignal(MatchSignalKind.Whistle));
        signals.RestoreSnapshot(false);
        signals.DiscardSnapshot(false);
        var log = new SignalLog();
        signals.DispatchQueued(log);
        Assert.Equal(MatchSignalKind.Goal, Assert.Single(log.Signals).Kind);
    }

    [Fact]
    public void PlayersDoNotLeaveThePitchInPredictedSteps()
    {
        var match = TestMatch.InPlay();
        var player = match.GetTeam(0)!.GetPlayerAt(6);
        match.SetPredictionAllowed(true);
        player.GiveRedCard(match.GetMatchTimeMs());
        match.SetPredicting(true);
        // The card is pending when the predicted step begins. Applying the input must then
        // withdraw the permission to predict, and only the confirmed step below takes the player
        // off and grants it again.
        Assert.True(match.Pace.AdvanceTimeBudget());
        match.ApplyFrameInput();
        Assert.False(match.IsPredictionAllowed());
        match.SetPredicting(false);
        match.Step(1);
        Assert.False(player.IsOnPitch());
        Assert.True(match.IsPredictionAllowed());
    }

    /// <summary>A player who is sent off loses the ball a moment later. When steps are rolled back, this must count only
    /// once.</summary>
    [Fact]
    public void SendingsOffAreRolledBack()
    {
        var undo = new UndoCheck { StepsAhead = 6, Interval = 3 };
        var runner = Runner(undo: undo);
        // Cards are given at 5000, 8000, 11000 and 14000. Each later RunUntil plays on through the
        // time after the previous card, with rollbacks going on.
        for (ulong time = 5000; time < 15000; time += 3000)
        {
            runner.RunUntil(time);
            runner.Match.GetPossessionPlayer()!.GiveRedCard(time);
        }
        Assert.True(undo.Faults.Count == 0, string.Join("\n", undo.Faults));
    }

    [Fact]
    public void OnlyConfirmedStepsCountAsCertain()
    {
        var match = TestMatch.InPlay();
        match.Step(5);
        match.SetPredicting(true);
        // A step lasts 10 ms, so the snapshots are taken at 50, 60 and 70. GetSnapshotClock gives
        // the time of the oldest one: discarding with false removes 70 and leaves 50, discarding
        // with true removes 50 and leaves 60, and 0 means that none is left.
        for (int i = 0; i < 3; i++)
        {
            match.TakeSnapshot();
            match.Step(1);
        }
        Assert.Equal(50UL, match.GetSnapshotClock());
        match.DiscardSnapshot(false);
        Assert.Equal(50UL, match.GetSnapshotClock());
        match.DiscardSnapshot(true);
        Assert.Equal(60UL, match.GetSnapshotClock());
        match.DiscardSnapshot(true);
        Assert.Equal(0UL, match.GetSnapshotClock());
    }

    [Fact]
    public void RollbacksDoNotChangeTheMatch()
    {
        var undo = new UndoCheck { StepsAhead = 4, Interval = 2 };
        Expect.NoDifference(UndoCheck.FindDifference(Runner(), Runner(undo: undo), 30000));
    }

    /// <summary>
    /// The basis of the other comparisons: if two plain runs differed, a difference after rollbacks
    /// would prove nothing.
    /// </summary>
    [Fact]
    public void TheSameSeedGivesTheSameMatch() => Expect.NoDifference(UndoCheck.FindDifference(Runner(), Runner(), 30000));

    /// <summary>Two matches must not share anything that they change.</summary>
    [Fact]
    public void ParallelMatchesAreTheSameAsConsecutiveOnes()
    {
        static ulong Play(int seed)
        {
            var runner = Runner((uint)seed);
            runner.RunUntil(20000);
            return runner.Match.Checksum();
        }
        var parallel = new ulong[8];
        // Each thread writes only its own element, and Join makes sure that the results are
        // complete before they are read.
        var threads = Enumerable.Range(0, parallel.Length).Select(i => new Thread(() => parallel[i] = Play(i + 1))).ToList();
        threads.ForEach(thread => thread.Start());
        threads.ForEach(thread => thread.Join());
        Assert.Equal(Enumerable.Range(1, parallel.Length).Select(Play), parallel);
        // Different seeds must give different matches, or the comparison above could pass with a
        // checksum that does not depend on play.
        Assert.Equal(parallel.Length, parallel.Distinct().Count());
    }
}
