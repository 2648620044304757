namespace Simulation.Tests;

public class MatchRunnerTests
{
    [Theory]
    [InlineData(30)]
    [InlineData(60)]
    public void MatchesWithoutAViewRunToTheirEnd(int rate)
    {
        var match = TestMatch.New(o => o with { TickRate = rate, MatchTime = 20, MatchTimeNormal = 20, Seed = 3 });
        match.GetTeam(1)!.GetTeamData().SetPauseApplyCount(1);
        new MatchRunner(match).RunUntil(200000);
        Assert.True(match.IsGameOver(), $"{match.GetPeriod()} after {match.GetMatchTimeMs()} ms");
        Assert.InRange(match.GetMatchClock(), 20000UL, 60000UL);
        Assert.NotEqual(-1, match.GetStatistics().WinTeamID);
    }

    [Fact]
    public void WithAViewReplaysWaitUntilTheyAreClosed()
    {
        var match = TestMatch.InPlay();
        var log = new SignalLog();
        var runner = new MatchRunner(match, view: log);
        runner.Tick();
        match.EnterPlayback();
        ulong time = match.GetMatchTimeMs();
        for (int i = 0; i < 10; i++) runner.Tick();
        Assert.Equal(time, match.GetMatchTimeMs());
        Assert.Contains(log.Signals, signal => signal.Kind == MatchSignalKind.ReplayBegins);
        runner.Queue(m => m.CloseReplay());
        runner.Tick();
        Assert.True(match.GetMatchTimeMs() > time);
    }

    /// <summary>Regression: an operation that threw an exception was never removed, and so stopped the match for good.</summary>
    [Fact]
    public void TheMatchGoesOnAfterAnOperationThatThrows()
    {
        MatchRunner runner = new(TestMatch.InPlay());
        runner.Queue(100, match => throw new InvalidOperationException());
        Assert.Throws<InvalidOperationException>(() => runner.RunUntil(200));
        runner.RunUntil(200);
    }

    sealed class Stick(int x, int y) : IMatchInput
    {
        public int AvailableInputs => 1;
        public void Take(FrameInput side0, FrameInput side1)
        {
            (side0.joystickX, side0.joystickY) = (x, y);
            side0.Press(ButtonFunction.e_ButtonFunction_Sprint);
        }
    }

    [Theory]
    [InlineData(30)]
    [InlineData(60)]
    public void TheUsersPlayerRunsWhereTheStickPoints(int rate)
    {
        var match = TestMatch.InPlay(o => o with { UserSide = 0, TickRate = rate });
        match.EnableInput();
        new MatchRunner(match, new Stick(0, 10000)).RunUntil(900);
        var player = match.GetTeam(0)!.GetActiveSlotPlayer()!;
        Assert.True(player.GetVelocity().y > 20000, $"{player.GetPlayerIndex()} runs {player.GetVelocity()}");
        Assert.Equal(900UL, match.GetMatchTimeMs());
        Assert.Equal(900, match.DeviceController.GetHoldTime(ButtonFunction.e_ButtonFunction_Sprint));
    }

    /// <summary>Random input for both teams. With `late`, it arrives in bursts, as over a poor connection; otherwise it is always
    /// available in time.</summary>
    sealed class RandomInput(int inputCount, bool late, bool isEmpty = false, int seed = 1) : IMatchInput
    {
        readonly Random random = new(seed);
        readonly Random delays = new(2);
        int arrived;
        int taken;

        public int AvailableInputs
        {
            get
            {
                // A slow motion takes several inputs at once.
                if (!late) return 5;
                // Nothing for up to 5 inputs, and then all of them at once.
                if (delays.Next(4) == 0) arrived = Math.Min(inputCount, taken + delays.Next(1, 6));
                return Math.Max(0, arrived - taken);
            }
        }

        public void Take(FrameInput side0, FrameInput side1)
        {
            taken++;
            if (isEmpty) return;
            foreach (var side in (FrameInput[])[side0, side1])
            {
                if (taken % 40 < 25) side.joystickX = random.Next(3) * 10000 - 10000;
                if (taken % 70 < 45) side.joystickY = random.Next(3) * 10000 - 10000;
                if (taken % 50 < 15) side.Press((ButtonFunction)random.Next(4, InputController.kButtons));
                if (random.Next(100) == 0) side.swipe = SwipeDirection.Up;
                if (random.Next(300) == 0) side.modeSwitch = random.Next(2);
            }
        }
    }

    /// <summary>Whether the inputs arrive in time or late, the match is the same, with all its kicks, tackles, skills and changes
    /// of control.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    public void LateInputsChangeNothing(int seed)
    {
        MatchRunner Runner(bool late)
        {
            var match = TestMatch.New(o => o with { IsOnline = true, Seed = (uint)seed });
            return new MatchRunner(match, new RandomInput(100000, late, seed: seed));
        }
        Expect.NoDifference(UndoCheck.FindDifference(Runner(false), Runner(true), 20000));
    }

    /// <summary>Example of a decision in the first half of a step: the ball bounces off a player unless he is about to kick it.
    /// The input of the step is applied later, so it must not affect the decision.</summary>
    [Fact]
    public void TheFirstHalfOfAStepSeesTheSameInputOnBothMachines()
    {
        int checkCount = 0;
        MatchRunner Runner(bool late)
        {
            var match = TestMatch.InPlay(o => o with { IsOnline = true });
            match.GetReferee().ResumePlay();
            match.Events.ClickButton.Add(() =>
            {
                var team = match.GetTeam((int)(match.GetMatchTimeMs() / 40 % 2))!;
                team.TakeBall(team.GetPlayerAt(6), null, BallTouchKind.IntentionalKicked);
                // The team keeps possession until the other one wins the ball.
                team.SetControlRatio(SFix.kOneAndHalf);
                team.GetOpponent().SetControlRatio(SFix.kHalf);
            });
            match.Events.BallOwnerTeamSwitch.Add(_ =>
            {
                checkCount++;
                for (int button = 4; button < InputController.kButtons; button++)
                    if (match.GetTeamController(0).GetButton((ButtonFunction)button)) match.Random.Random(SFix.kZero, SFix.kOne);
            });
            return new MatchRunner(match, new RandomInput(100000, late));
        }
        Expect.NoDifference(UndoCheck.FindDifference(Runner(false), Runner(true), 8000));
        Assert.True(checkCount > 50, $"{checkCount}");
    }

    /// <summary>In slow motion each step uses up more inputs. Therefore it has to begin at the same step on both
    /// machines.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    public void MispredictedSlowMotionsLeaveNoTrace(int seed)
    {
        int startCount = 0;
        MatchRunner Runner(bool late)
        {
            var match = TestMatch.New(o => o with { IsOnline = true, Seed = (uint)seed });
            match.Events.AtkDefState.Add(() =>
            {
                // Start a slow motion when the ball is struck hard. This depends on the input.
                if (!match.IsClockRunning() || match.GetBall().GetMovement().GetLength() < 13) return;
                if (match.Pace.GetSlowMotionEndTime() != 0) return;
                startCount++;
                match.Pace.StartSlowMotion(match.GetMatchTimeMs() + 300, SFix.kDotTwo, true);
            });
            return new MatchRunner(match, new RandomInput(100000, late, seed: seed));
        }
        Expect.NoDifference(UndoCheck.FindDifference(Runner(false), Runner(true), 25000));
        Assert.True(startCount > 10);
    }

    /// <summary>Input of a user who loses the connection. The server reports it once, with the second input.</summary>
    sealed class LeavingUser : IMatchInput
    {
        int taken;
        public int AvailableInputs => 5;
        public void Take(FrameInput side0, FrameInput side1) => side0.modeSwitch = ++taken == 2 ? 0 : -1;
    }

    /// <summary>Regression: a slow motion skips most inputs. The report that a user had left was skipped with them, so the AI did
    /// not take over.</summary>
    [Fact]
    public void TheAiPlaysForAUserWhoLeavesInSlowMotion()
    {
        var match = TestMatch.InPlay(o => o with { IsOnline = true });
        match.GetReferee().ResumePlay();
        var controller = match.GetTeamController(0);
        controller.SetRemoteAutoMode(false);
        controller.RequestManualMode(true);
        match.Pace.StartSlowMotion(match.GetMatchTimeMs() + 300, SFix.kDotTwo, true);
        new MatchRunner(match, new LeavingUser()).RunUntil(match.GetMatchTimeMs() + 200);
        Assert.False(controller.IsManualControl());
    }

    /// <summary>No sound, for example, may be played twice, or for a step that was rolled back.</summary>
    [Fact]
    public void PredictedStepsOnlySendSignalsThatAreConfirmed()
    {
        List<MatchSignal> Signals(bool late)
        {
            var match = TestMatch.New(o => o with { IsOnline = true });
            var log = new SignalLog();
            new MatchRunner(match, new RandomInput(100000, late), log).RunUntil(21000);
            return log.Signals.Where(signal => signal.Time < 20000).Select(signal => signal with { Record = null }).ToList();
        }
        Assert.Equal(Signals(false), Signals(true));
    }

    /// <summary>The frame is drawn after `BeginTick`. By then, a wrong prediction must have been corrected.</summary>
    [Fact]
    public void WrongPredictionsAreCorrectedBeforeTheyAreDisplayed()
    {
        var match = TestMatch.InPlay(o => o with { IsOnline = true });
        match.GetReferee().ResumePlay();
        var runner = new MatchRunner(match, new RandomInput(100000, late: true));
        for (int tick = 0; tick < 100; tick++)
        {
            ulong shown = match.GetMatchTimeMs();
            runner.BeginTick();
            Assert.InRange(match.GetMatchTimeMs(), shown, shown + 90);
            runner.RunSteps();
        }
        Assert.InRange(match.GetMatchTimeMs(), 2000UL, 9000UL);
    }

    /// <summary>Predicted steps must not award an offside. If a prediction was right, its step is not repeated, and the offside
    /// is punished in the next one.</summary>
    [Fact]
    public void OffsidesInPredictedStepsAreWhistledOnBothMachines()
    {
        MatchRunner Runner(bool late)
        {
            var match = TestMatch.InPlay(o => o with { IsOnline = true });
            match.GetReferee().ResumePlay();
            var team = match.GetTeam(0)!;
            match.Events.AtkDefState.Add(() =>
            {
                if (!match.IsClockRunning()) return;
                var forward = team.GetPlayerAt(9);
                forward.SetBodyPosition(new(525000, 0, 0));
                team.TakeBall(match.GetMatchTimeMs() % 60 < 30 ? team.GetPlayerAt(6) : forward, null,
                    BallTouchKind.IntentionalKicked);
            });
            return new MatchRunner(match, new RandomInput(100000, late, isEmpty: true));
        }
        var late = Runner(true);
        Expect.NoDifference(UndoCheck.FindDifference(Runner(false), late, 30000));
        Assert.InRange(late.Match.GetStatistics().GetOffSide(0), 5, 100);
    }

    /// <summary>A player without teammates or opponents has nobody to mark, to press or to pass to. When a team has no players
    /// left, the other one takes all restarts, or the match would never end.</summary>
    [Theory]
    [InlineData(new[] { 1 }, new[] { 1 })]
    [InlineData(new[] { 4 }, new[] { 10 })]
    [InlineData(new[] { 8 }, new[] { 3 })]
    [InlineData(new[] { 1, 4, 8, 10 }, new[] { 11 })]
    public void MatchesContinueWithOneOrNoPlayerInATeam(int[] home, int[] away)
    {
        var match = TestMatch.New(o =>
            o with { MatchPlayer1 = home, MatchPlayer2 = away, MatchTime = 120, MatchTimeNormal = 120 });
        var runner = new MatchRunner(match);
        runner.RunUntil(100000);
        foreach (var player in match.GetTeam(1)!.GetPlayers()) player.GiveRedCard(match.GetMatchTimeMs());
        runner.RunUntil(120000);
        Assert.DoesNotContain(match.GetTeam(1)!.GetPlayers(), player => player.IsOnPitch());
        Assert.Equal(0, match.GetPossessionPlayer()!.GetTeamIndex());
        runner.RunUntil(600000);
        Assert.True(match.IsGameOver(), $"{match.GetReferee().GetRestartState().kind} since {match.GetMatchClock()} ms of play");
    }

    /// <summary>If no players are left, the match ends with its current score. This can happen before the first kick-off, in
    /// play, or during a restart.</summary>
    [Theory]
    [InlineData(1000)]
    [InlineData(30000)]
    [InlineData(61000)]
    public void IfNobodyIsLeftTheMatchEndsWithItsCurrentScore(ulong time)
    {
        var match = TestMatch.New();
        var runner = new MatchRunner(match);
        runner.RunUntil(time);
        for (int side = 0; side < 2; side++)
            foreach (var player in match.GetTeam(side)!.GetPlayers()) player.GiveRedCard(match.GetMatchTimeMs());
        runner.RunUntil(time + 5000);
        Assert.True(match.IsGameOver());
        Assert.Equal(MatchEndType.MatchEnd, match.AnnouncedEnd);
    }

    [Fact]
    public void WithThreePlayersASideTheGoalkeeperIsNotSentForward()
    {
        int[] three = [1, 8, 10];
        var match = TestMatch.New(o => o with { MatchPlayer1 = three, MatchPlayer2 = three });
        var runner = new MatchRunner(match);
        bool hasAnybodyRun = false;
        while (match.GetMatchTimeMs() < 120000)
        {
            runner.Tick();
            for (int side = 0; side < 2; side++)
                foreach (var player in match.GetTeam(side)!.GetPlayers())
                {
                    bool runs = player.IsLockActive() || player.GetStampTime() > match.GetMatchTimeMs();
                    Assert.False(runs && player.IsGoalkeeper());
                    hasAnybodyRun |= runs;
                }
        }
        Assert.True(hasAnybodyRun);
    }

    [Fact]
    public void MatchesCanBeRestarted()
    {
        var match = TestMatch.New(o => o with { MatchTime = 20, MatchTimeNormal = 20 });
        for (int attempt = 0; attempt < 2; attempt++)
        {
            new MatchRunner(match).RunUntil(120000);
            Assert.True(match.IsGameOver(), $"{match.GetPeriod()} after {match.GetMatchTimeMs()} ms");
            Assert.InRange(match.GetMatchClock(), 20000UL, 60000UL);
            match.RestartMatch();
        }
    }

    /// <summary>A story match that ends in the first half has no second one.</summary>
    [Fact]
    public void StoryMatchesCanEndInTheFirstHalf()
    {
        var match = TestMatch.New(o => o with { MatchBG = new() { StartMinute = 10, EndTime = 20 } });
        new MatchRunner(match).RunUntil(120000);
        Assert.True(match.IsGameOver(), $"{match.GetPeriod()} after {match.GetMatchTimeMs()} ms");
        Assert.InRange(match.Defines.GetShowTimemin(match.GetMatchClock()), 20, 30);
        Assert.InRange(match.GetTeam(0)!.GetPlayerAt(5).GetPlayerData().Minutes, 600u, 1200u);
    }

    [Fact]
    public void ExtraTimeCountsTowardsMinutesPlayed()
    {
        var match = TestMatch.New(o => o with
        {
            MatchTime = 20,
            MatchTimeNormal = 15,
            MatchRule = o.MatchRule | MatchRuleFlags.Overtime,
        });
        new MatchRunner(match).RunUntil(200000);
        Assert.Equal((MatchEndType.MatchEnd, 0), (match.AnnouncedEnd, match.GetTeamStat(0) - match.GetTeamStat(1)));
        Assert.Equal(120u * 60, match.GetTeam(0)!.GetPlayerAt(5).GetPlayerData().Minutes);
    }

    /// <summary>The user's team starts a goal down in the last minutes. The match can be repeated until the user
    /// succeeds.</summary>
    [Fact]
    public void StoryMatchesCanBeRestarted()
    {
        var match = TestMatch.New(o => o with
        {
            UserSide = 0,
            MatchTime = 60,
            MatchTimeNormal = 60,
            MatchBG = new()
            {
                StartMinute = 75, StartRestartType = 5, FreeKickSpot = [20, 10], InitScore = [0, 1], NPCGoalScorer = [10, 0],
            },
        });
        for (int attempt = 0; attempt < 2; attempt++)
        {
            Assert.InRange(match.GetMatchTimeMs(), 49000UL, 51000UL);
            Assert.Equal((0, 1), (match.GetTeamStat(0), match.GetTeamStat(1)));
            Assert.Equal(1, match.GetTeam(1)!.GetPlayerAt(9).GetPlayerData().GoalCount);
            Assert.Equal(1, match.GetTeam(0)!.GetPlayerAt(0).GetPlayerData().LoseGoalCount);
            new MatchRunner(match).RunUntil(200000);
            Assert.True(match.IsGameOver(), $"{match.GetPeriod()} after {match.GetMatchTimeMs()} ms");
            // Includes extra time if the user has equalised.
            Assert.InRange(match.GetMatchClock(), 60000UL, 130000UL);
            PlayerData someone = match.GetTeam(0)!.GetPlayerAt(5).GetPlayerData();
            Assert.InRange(someone.Minutes, 800u, 2800u);
            // The line-up can be used again, with full stamina.
            Assert.Null(someone.Match);
            someone.CalculateFatigue();
            Assert.Equal(someone.FatigueFactorInvMax, someone.FatigueFactorInv);
            // Restarting also works while a free kick is about to be taken.
            match.BeginSetPiece(SetPieceType.FreeKick);
            match.RestartMatch();
        }
    }
}
