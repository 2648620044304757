namespace Simulation.Tests;

/// <summary>Tests with two machines that play the same match. Each has a different local user, which must not affect the
/// match.</summary>
public class OnlineMatchTests
{
    /// <summary>Fake server: every 30 ms, both machines get the latest input of both teams.</summary>
    sealed class Exchange
    {
        readonly List<(FrameInput, FrameInput)> batches = [];
        readonly FrameInput[] newest = [new(), new()];
        public MatchRunner[] Runners { get; }

        public Exchange(Func<MatchOptions, MatchOptions>? change = null, int rate = 30) =>
            Runners = Enumerable.Range(0, 2).Select(side =>
            {
                MatchSimulation match = TestMatch.New(options => (change?.Invoke(options) ?? options) with
                {
                    IsOnline = true,
                    UserSide = side,
                    // The two machines may have different frame rates.
                    TickRate = side == 0 ? 30 : rate,
                });
                return new MatchRunner(match, new Receiver(this));
            }).ToArray();

        /// <summary>Sends both teams' input to both machines. `setInput`: sets what a team's user holds. `modifiedTeam`: the team
        /// of a cheating user, whose game presses no buttons when play is delayed.</summary>
        public void Add(Action<int, FrameInput> setInput, int modifiedTeam = -1)
        {
            for (int side = 0; side < 2; side++)
            {
                FrameInput input = new();
                setInput(side, input);
                if (side == modifiedTeam) newest[side] = input;
                else Runners[side].SampleOwnInput(input, newest[side] = new());
            }
            batches.Add((newest[0], newest[1]));
        }

        sealed class Receiver(Exchange exchange) : IMatchInput
        {
            int taken;
            public int AvailableInputs => exchange.batches.Count - taken;

            public void Take(FrameInput side0, FrameInput side1)
            {
                Copy(exchange.batches[taken].Item1, side0);
                Copy(exchange.batches[taken++].Item2, side1);
            }

            static void Copy(FrameInput from, FrameInput to) =>
                (to.buttons, to.joystickX, to.joystickY, to.swipe, to.modeSwitch) = (from.buttons, from.joystickX, from.joystickY,
                    from.swipe, from.modeSwitch);
        }
    }

    static string? Difference(Exchange exchange)
    {
        MatchSimulation first = exchange.Runners[0].Match, second = exchange.Runners[1].Match;
        if (first.GetMatchTimeMs() == second.GetMatchTimeMs() && first.Checksum() == second.Checksum()) return null;
        return $"{first.GetMatchTimeMs()} and {second.GetMatchTimeMs()} ms\n" + string.Join("\n",
            StateImage.Of(first).DifferencesTo(StateImage.Of(second), "match"));
    }

    static void SetRandomInput(Random random, FrameInput held)
    {
        held.joystickX = random.Next(3) * 10000 - 10000;
        held.joystickY = random.Next(3) * 10000 - 10000;
        if (random.Next(3) == 0) held.Press((ButtonFunction)random.Next(4, InputController.kButtons));
    }

    [Theory]
    [InlineData(30)]
    [InlineData(60)]
    public void BothMachinesStayInSyncWithDifferentLocalUsers(int rate)
    {
        Exchange exchange = new(rate: rate);
        // With this seed nobody scores. The slow motion after a goal may put machines with different tick rates a step apart.
        Random random = new(12);
        int compared = 0;
        for (int batch = 0; batch < 1500; batch++)
        {
            exchange.Add((_, held) => SetRandomInput(random, held));
            foreach (MatchRunner runner in exchange.Runners) runner.Tick();
            if (rate == 60) exchange.Runners[1].Tick();
            // Compare only when both machines are at the same step, with all its inputs. In between, the faster one predicts, or
            // is a step ahead.
            if (!exchange.Runners.All(runner => runner.IsConfirmed && runner.NeedsInput)
                || exchange.Runners[0].Match.GetMatchTimeMs() != exchange.Runners[1].Match.GetMatchTimeMs()) continue;
            Expect.NoDifference(Difference(exchange));
            compared++;
        }
        Assert.InRange(compared, 100, 1500);
        Assert.True(exchange.Runners[0].Match.GetMatchClock() > 10000);
        // The reports that the server compares.
        var (first, second) = (exchange.Runners[0].Match, exchange.Runners[1].Match);
        Assert.Equal(450, first.SyncReports.BallTrackQueue.Count);
        Assert.Equal(first.SyncReports.BallTrackQueue.Take(449), second.SyncReports.BallTrackQueue.Take(449));
        Assert.Equal(first.SyncReports.Reports.Select(report => report.Step),
            Enumerable.Range(1, 45).Select(second => 100 * second));
        Assert.Equal(first.SyncReports.Reports.Take(44).Select(report => string.Join(' ', report.Checksums)),
            second.SyncReports.Reports.Take(44).Select(report => string.Join(' ', report.Checksums)));
    }

    /// <summary>The first machine draws a frame after every step, the second one after nine steps. Both must end the match at the
    /// same step.</summary>
    [Fact]
    public void TheMatchEndsAtTheSameStepOnBothMachines()
    {
        Exchange exchange = new(o => o with { MatchTime = 20, MatchTimeNormal = 20 });
        foreach (MatchRunner runner in exchange.Runners) runner.HasFixedPace = true;
        (exchange.Runners[0].StepsPerTick, exchange.Runners[1].StepsPerTick) = (1, 9);
        for (int batch = 0; batch < 6000 && !exchange.Runners.All(runner => runner.Match.IsGameOver()); batch++)
        {
            exchange.Add((_, _) => { });
            for (int i = 0; i < 3; i++) exchange.Runners[0].Tick();
            if (batch % 3 == 0) exchange.Runners[1].Tick();
        }
        Assert.True(exchange.Runners[0].Match.IsGameOver());
        Expect.NoDifference(Difference(exchange));
    }

    [Fact]
    public void TheKickOffIsTakenEvenIfTheUserOnlyMovesTheStick()
    {
        Exchange exchange = new();
        for (int batch = 0; batch < 667; batch++)
        {
            exchange.Add((_, held) => held.joystickX = 10000);
            foreach (MatchRunner runner in exchange.Runners) runner.Tick();
        }
        Assert.InRange(exchange.Runners[0].Match.GetMatchClock(), 1000UL, 20000UL);
        Expect.NoDifference(Difference(exchange));
    }

    /// <summary>Users with a modified game must not gain from delaying play. Otherwise, a losing one could refuse to kick off
    /// until the match is called off, and a leading one could leave the ball in the goalkeeper's hands.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(6)]
    public void ModifiedGamesCannotDelayPlayForEver(int seed)
    {
        // With these seeds, the cheating user's goalkeeper catches the ball and then runs around with it.
        Exchange exchange = new(o => o with { Seed = (uint)seed });
        int delay = 0, longestDelay = 0;
        for (int batch = 0; batch < 5000; batch++)
        {
            exchange.Add((side, held) =>
            {
                if (side == 1) SetRandomInput(new(batch / 10), held);
                else (held.joystickX, held.buttons) = (10000, 1 << (int)ButtonFunction.e_ButtonFunction_Shot);
            }, modifiedTeam: 0);
            foreach (MatchRunner runner in exchange.Runners) runner.Tick();
            MatchSimulation match = exchange.Runners[0].Match;
            delay = match.IsPlayStopped() || match.GetHolder()?.IsGoalkeeper() == true ? delay + 30 : 0;
            longestDelay = Math.Max(longestDelay, delay);
        }
        Assert.InRange(longestDelay, 10000, 20000);
        Expect.NoDifference(Difference(exchange));
    }

    /// <summary>Regression: online matches took 10% longer, because their inputs come every 30 ms, whatever the frame
    /// rate.</summary>
    [Theory]
    [InlineData(30)]
    [InlineData(60)]
    public void OnlineMatchesTakeAsLongAsThoseAgainstTheComputer(int rate)
    {
        // As in the game: at a lower frame rate, each tick runs more steps.
        Exchange exchange = new(rate: 60);
        MatchRunner alone = new(TestMatch.New(o => o with { TickRate = 60 }));
        alone.StepsPerTick = exchange.Runners[1].StepsPerTick = 180 / rate;
        for (int tick = 0, batches = 0; tick < 10 * rate; tick++)
        {
            for (; batches * 30 * rate <= tick * 1000; batches++) exchange.Add((_, _) => { });
            exchange.Runners[1].Tick();
            alone.Tick();
        }
        Assert.InRange(alone.Match.GetMatchTimeMs(), 9950UL, 10000UL);
        Assert.InRange(exchange.Runners[1].Match.GetMatchTimeMs(), 9900UL, 10100UL);
    }

    [Fact]
    public void OneTickCatchesUpAfterALongInterruption()
    {
        Exchange exchange = new();
        for (int batch = 0; batch < 900; batch++)
        {
            exchange.Add((_, held) => held.joystickX = 10000);
            exchange.Runners[0].Tick();
            if (batch < 600) exchange.Runners[1].Tick();
        }
        exchange.Runners[1].Tick();
        Assert.InRange(exchange.Runners[1].Match.GetMatchTimeMs(), 26900UL, 27090UL);
    }

    /// <summary>The first machine always has its input in time. The second one has to predict some of the steps before the
    /// operation, but must run it at the same step.</summary>
    [Fact]
    public void TimedOperationsRunAtTheSameStepOnBothMachines()
    {
        Exchange exchange = new();
        ulong[] times = new ulong[2];
        for (int side = 0; side < 2; side++)
        {
            int index = side;
            exchange.Runners[side].Queue(25005, match => times[index] = match.GetMatchTimeMs());
        }
        for (int batch = 0; batch < 1000; batch++)
        {
            exchange.Add((_, held) => held.joystickY = batch / 7 % 2 * 10000);
            exchange.Runners[0].Tick();
            // The second machine skips every fifth tick, and then has two batches at once.
            if (batch % 5 != 0) exchange.Runners[1].Tick();
        }
        Assert.Equal([25020, 25020], times);
    }
}
