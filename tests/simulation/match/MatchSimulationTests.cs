namespace Simulation.Tests;

public class MatchSimulationTests
{
    static MatchPlayer Player(MatchSimulation match, int side, int slot) => match.GetTeam(side)!.GetPlayerAt(slot);

    [Theory]
    [InlineData(30, 100)]
    [InlineData(60, 56)]
    public void TheTickRateDecidesHowOftenStepsAreDue(int rate, int steps)
    {
        var match = TestMatch.New(o => o with { TickRate = rate });
        for (int i = 0; i < 100; i++)
        {
            if (!match.Pace.AdvanceTimeBudget()) continue;
            match.ApplyFrameInput();
            match.Step();
        }
        Assert.Equal((ulong)steps * 10, match.GetMatchTimeMs());
    }

    [Fact]
    public void AtItsEndASlowMotionHoldsTheMatchUntilItIsStopped()
    {
        var match = TestMatch.New();
        match.Step(10);
        match.Pace.StartSlowMotion(150, SFix.kHalf, false);
        match.Pace.StartSlowMotion(900, SFix.kOne, false);
        Assert.Equal(150UL, match.Pace.GetSlowMotionEndTime());
        int steps = 0;
        for (int i = 0; i < 100; i++)
        {
            if (!match.Pace.AdvanceTimeBudget()) continue;
            match.ApplyFrameInput();
            match.Step();
            steps++;
        }
        Assert.Equal(6, steps);
        match.Pace.StopSlowMotion();
        Assert.True(match.Pace.AdvanceTimeBudget());
    }

    /// <summary>Slow motion may start in the first half of a step, for example when the ball hits a player. The second half must
    /// still follow: without it, the ball would move twice.</summary>
    [Fact]
    public void SlowMotionsDoNotInterruptAStep()
    {
        var match = TestMatch.New();
        match.Step(10);
        Assert.True(match.Pace.AdvanceTimeBudget());
        match.ApplyFrameInput();
        match.Pace.StartSlowMotion(900, SFix.kHalf, false);
        match.Step();
        Assert.Equal(110UL, match.GetMatchTimeMs());
        match.Step();
        Assert.Equal(110UL, match.GetMatchTimeMs());
    }

    [Theory]
    [InlineData(null)]
    [InlineData("fast")]
    public void TheSpeedThatTiresAGoalkeeperHasADefault(string? value)
    {
        var tables = SkillSituation.Tables(tables =>
        {
            tables.C.RemoveAll(row => row.Variable == "FatigueDamageMinSpeed");
            if (value != null) tables.C.Add(new() { ID = 9999, Variable = "FatigueDamageMinSpeed", Value = value });
        });
        Assert.Equal(12, TestMatch.New(o => o with { Tables = tables }).Defines.FatigueDamageMinSpeed);
    }

    /// <summary>If the match cannot do without a row of a table, the error names this row.</summary>
    [Fact]
    public void MissingRowsAreReportedByName()
    {
        string GetError(Action<Config.Table> change) =>
            Assert.ThrowsAny<Exception>(() => TestMatch.New(o => o with { Tables = SkillSituation.Tables(change) })).Message;
        Assert.Contains("TeamTacticRoutineStepMin",
            GetError(tables => tables.C.RemoveAll(row => row.Variable == "UseTeamTacticRoutineStepMin")));
        Assert.Contains("DefenseDepthFactor",
            GetError(tables => tables.TeamTacticValue.RemoveAll(row => row.ValueName == "DefenseDepthFactor")));
        Assert.Contains("PlayerRole needs a row 5", GetError(tables => tables.PlayerRole.RemoveAll(row => row.ID == 5)));
    }

    /// <summary>Shoots from 4 m at the empty goal at +x, which team 1 defends.</summary>
    static MatchSimulation ShootAtGoal(Action<MatchSimulation> prepare, Func<MatchOptions, MatchOptions>? options = null)
    {
        var match = TestMatch.InPlay(options);
        foreach (int side in (int[])[0, 1])
            foreach (var player in match.GetTeam(side)!.GetPlayers())
                player.SetBodyPosition(new(-300000, player.GetPlayerIndex() * 20000 - 200000, 0));
        match.Step(1);
        match.GetBall().ResetSituation(new(49, 0, 1));
        match.GetBall().Touch(new(250000, 0, 0), PlayerActionType.Shot, null);
        prepare(match);
        match.Step(40);
        return match;
    }

    [Fact]
    public void GoalsAndAssistsAreCredited()
    {
        var match = ShootAtGoal(m =>
        {
            m.GetTeam(0)!.TakeBall(Player(m, 0, 8), null, BallTouchKind.IntentionalNonkicked);
            m.GetTeam(0)!.TakeBall(Player(m, 0, 9), null, BallTouchKind.IntentionalKicked);
            m.SetLastPasser(Player(m, 0, 8));
        });
        Assert.Equal((1, 0), (match.GetTeamStat(0), match.GetTeamStat(1)));
        Assert.Same(Player(match, 0, 9), match.Scorer);
        Assert.Equal(1, Player(match, 0, 8).GetPlayerData().Assists);
        Assert.True(match.GetRestartFlag());
        var goal = Assert.Single(match.TakeSignals(), signal => signal.Kind == MatchSignalKind.Goal);
        Assert.Equal((0, 9, 0L), (goal.Side, goal.Player, goal.C));
    }

    /// <summary>A shot that would have missed goes in off an opponent, or off a teammate, who then counts as the scorer. The shot
    /// counts as one on target.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ShotsDeflectedIntoTheGoalCountAsOnTarget(bool hitsTeammate)
    {
        var match = ShootAtGoal(m =>
        {
            m.GetTeam(0)!.TakeBall(Player(m, 0, 9), null, BallTouchKind.IntentionalKicked);
            m.GetStatistics().AddShot(0);
            Player(m, 0, 9).CreditShot();
            m.GetStatistics().ShotForGoalJudge(0, false);
            if (hitsTeammate) m.GetTeam(0)!.TakeBall(Player(m, 0, 8), null, BallTouchKind.Accidental);
        });
        Assert.Same(Player(match, 0, hitsTeammate ? 8 : 9), match.Scorer);
        Assert.Equal((1, 1), (match.GetTeamStat(0), match.GetStatistics().GetShotForGoal(0)));
        Assert.Equal(1, Player(match, 0, 9).GetPlayerData().ShotsForGoal);
    }

    /// <summary>If the goalkeeper's clearance bounces off an attacker's back into the goal, the attacker has scored.</summary>
    [Fact]
    public void AClearanceThatBouncesInOffAnAttackerIsHisGoal()
    {
        var match = ShootAtGoal(m =>
        {
            m.GetTeam(1)!.TakeBall(Player(m, 1, 0), null, BallTouchKind.IntentionalKicked);
            m.GetTeam(0)!.TakeBall(Player(m, 0, 9), null, BallTouchKind.Accidental);
        });
        Assert.Same(Player(match, 0, 9), match.Scorer);
        Assert.Equal((1, 0), (match.Scorer!.GetPlayerData().GoalCount, Player(match, 1, 0).GetPlayerData().OwnGoalCount));
    }

    [Fact]
    public void ADefenderWhoPlaysTheBallInScoresAnOwnGoal()
    {
        var match = ShootAtGoal(m => m.GetTeam(1)!.TakeBall(Player(m, 1, 3), null, BallTouchKind.IntentionalKicked));
        Assert.Equal(1, match.GetTeamStat(0));
        Assert.Same(Player(match, 1, 3), match.Scorer);
        Assert.Equal((1, 0), (match.Scorer!.GetPlayerData().OwnGoalCount, match.Scorer.GetPlayerData().GoalCount));
    }

    [Fact]
    public void GoalsWithoutAScorerCount()
    {
        // The notification for the server must work without a scorer, too.
        var match = ShootAtGoal(m => { }, o => o with { IsOnline = true });
        Assert.Equal(1, match.GetTeamStat(0));
        var call = match.TakeSignals().Last(signal => signal.Text2 == "MatchGoalNotify");
        Assert.Equal([0, -1, -1], ((object[])call.Record!)[..3]);
    }

    [Fact]
    public void GoalsAreNotAwardedOnPredictedInput()
    {
        var match = ShootAtGoal(m =>
        {
            m.SetPredictionAllowed(true);
            m.SetPredicting(true);
        });
        Assert.False(match.IsPredictionAllowed());
        Assert.Equal(0, match.GetTeamStat(0));
    }

    [Fact]
    public void AGoalkeeperWhoHoldsTheShotIsCreditedOnce()
    {
        var match = TestMatch.InPlay();
        var keeper = match.GetTeam(1)!.FindGoalkeeper()!;
        match.PendingSave.Begin(Player(match, 0, 9));
        match.PendingSave.UpdatePairEvent(keeper, SetPieceType.None);
        Assert.Equal(0, keeper.GetPlayerData().Saves);
        match.SetBallHolder(keeper);
        match.PendingSave.UpdatePairEvent(keeper, SetPieceType.None);
        match.PendingSave.UpdatePairEvent(null, SetPieceType.GoalKick);
        Assert.Equal(1, keeper.GetPlayerData().Saves);
    }

    [Fact]
    public void AShotAgainstThePostIsNotOnTarget()
    {
        var match = TestMatch.InPlay();
        match.GetStatistics().AddShotForGoal(0);
        match.PendingSave.Begin(Player(match, 0, 9));
        ((IBallMatch)match).OnBallHits(BallObstacle.Grass, SFix.kOne);
        Assert.Equal(1, match.GetStatistics().GetShotForGoal(0));
        ((IBallMatch)match).OnBallHits(BallObstacle.GoalFrame, SFix.kOne);
        Assert.Equal(0, match.GetStatistics().GetShotForGoal(0));
    }

    [Fact]
    public void RecordedSituationsWithoutATakerStillHaveABallOwner()
    {
        var match = TestMatch.InPlay();
        match.ResetMatchState(new(100000, 50000, 0), 30000, null);
        Assert.NotNull(match.GetPossessionPlayer());
        match.Step(1);
        Assert.Equal(30010UL, match.GetMatchTimeMs());
    }

    [Theory]
    [InlineData(44, MatchPeriod.FirstHalf)]
    [InlineData(45, MatchPeriod.SecondHalf)]
    [InlineData(119, MatchPeriod.SecondExtraTime)]
    [InlineData(130, MatchPeriod.PreMatch)]
    public void SettingTheMinuteSetsThePeriodAndATimeOnAStep(int minute, MatchPeriod period)
    {
        var match = TestMatch.New(o => o with { MatchTimeNormal = 250, MatchTime = 300 });
        Assert.Equal(0UL, match.SetClockByMinute(minute) % 10);
        Assert.Equal(period, match.GetPeriod());
    }

    [Fact]
    public void SentOffPlayersReturnWhenTheMatchIsRestarted()
    {
        var match = TestMatch.InPlay();
        var player = Player(match, 0, 5);
        player.GiveRedCard(match.GetMatchTimeMs());
        match.Step(2);
        Assert.False(player.IsOnPitch());
        match.GameOver(MatchEndType.MatchForceEnd);
        match.RestartMatch();
        Assert.True(player.IsOnPitch());
        Assert.False(match.IsGameOver());
    }

    [Fact]
    public void OverlappingBodiesArePushedApart()
    {
        var match = TestMatch.InPlay();
        var a = Player(match, 0, 5);
        var b = Player(match, 1, 5);
        a.SetBodyPosition(new(200000, 100000, 0));
        b.SetBodyPosition(new(202000, 100000, 0));
        long before = FixVector3.Distance(a.GetPosition(), b.GetPosition());
        match.Step(5);
        Assert.True(FixVector3.Distance(a.GetPosition(), b.GetPosition()) > before);
    }

    [Fact]
    public void MinuteMarksAreReportedOnceEvenIfTheClockStops()
    {
        // Minute 30 is shown after 6.66 s.
        var match = TestMatch.InPlay(o => o with { IsOnline = true, MatchTime = 20, MatchTimeNormal = 20 });
        for (int i = 0; i < 2000 && match.GetPeriodStartTime() < 6660; i++) match.Step(1);
        match.ClearHoldFlag();
        match.Step(3);
        Assert.Single(match.TakeSignals(), signal => signal.Record is object[] { Length: 5 } notice && notice[0].Equals(13));
    }

    [Fact]
    public void StoryMatchesStayEasierAfterADefeat()
    {
        var match = TestMatch.New(o => o with
        {
            UserSide = 0,
            IsRolePlay = true,
            AILevel = 90,
            MatchBG = new() { StartRestartType = 1, ReduceDifficulty = true, BecomeEasy = true },
        });
        match.RestartMatch();
        match.Step(1);
        Assert.Equal(new SFix(90, 100) - new SFix(10, 100), match.Difficulty.GetAiLevel());
    }

    [Fact]
    public void EveryAttemptAtAStoryMatchBeginsWithTheWhistle()
    {
        var match = TestMatch.New(o => o with { UserSide = 0, MatchBG = new() { StartMinute = 60 } });
        for (int attempt = 0; attempt < 2; attempt++)
        {
            match.TakeSignals();
            match.Step(160);
            Assert.Contains(match.TakeSignals(), signal => signal is { Kind: MatchSignalKind.Whistle, A: 1 });
            match.RestartMatch();
        }
    }

    [Theory]
    [InlineData(90, false, "0.9000")]
    [InlineData(1, false, "1.0000")]
    [InlineData(0, true, "0.8000")]
    [InlineData(120, true, "1.2000")]
    public void AiLevelsAreFactorsOrPercentages(int level, bool practice, string expected) =>
        Assert.Equal(SFix.Parse(expected),
            TestMatch.New(o => o with { AILevel = level, IsPractice = practice }).Difficulty.GetAiLevel());
}
