namespace Simulation.Tests;

public class PlayerControllerTests
{
    /// <summary>Gives tests access to protected members.</summary>
    sealed class TestController : PlayerController
    {
        public TestController(MatchSimulation match, MatchPlayer player) : base(match) => SetOwner(player);

        public BallTouchOutcome RateTouch() => RateDeflectTouch();
        public void Perceive() => evaluator = match.Perception.GetEvaluatorAtTime(0);
        public void TakeOver() => (takeOverTime, takeOverFadeMs) = (match.GetMatchTimeMs(), 300);
        public void SetIntent(FixVector3 direction, long speed) => SetMoveIntent(direction, speed);
    }

    internal static MatchSimulation StartMatch(int userSide = -1)
    {
        var match = new MatchSimulation(TestContent.Options() with { TickRate = 30, UserSide = userSide },
            TestContent.LineUp("redmoor"), TestContent.LineUp("bluehaven"));
        match.Step(302);
        match.GetReferee().ResumePlay();
        match.Step(45);
        return match;
    }

    [Fact]
    public void TheAssistAfterATakeOverFadesAndEndsAtAStoppage()
    {
        MatchSimulation match = StartMatch();
        var probe = new TestController(match, match.GetTeam(0)!.GetPlayerAt(5));
        Assert.Equal(SFix.kZero, probe.GetTakeOverFade());
        probe.TakeOver();
        Assert.Equal(SFix.kOne, probe.GetTakeOverFade());
        match.Step(15);
        Assert.Equal(SFix.kHalf, probe.GetTakeOverFade());
        match.ClearHoldFlag();
        Assert.Equal(SFix.kZero, probe.GetTakeOverFade());
        match.SetHoldFlag();
        Assert.Equal(SFix.kZero, probe.GetTakeOverFade());
    }

    /// <summary>Tired goalkeepers miss hard shots. A ball at rest must not count as one.</summary>
    [Fact]
    public void TiredGoalkeepersCanPickUpABallAtRest()
    {
        MatchSimulation match = StartMatch();
        MatchPlayer keeper = match.GetTeam(0)!.FindGoalkeeper()!;
        MatchTeam opponents = match.GetTeam(1)!;
        opponents.TakeBall(opponents.GetPlayerAt(10), null, BallTouchKind.IntentionalKicked);
        var stamina = keeper.Stamina;
        stamina.AddFatigueFactorInv(stamina.GetFatigueFactorInvMax() * new SFix(3, 10) - stamina.GetFatigueFactorInv());
        FixVector3 spot = keeper.GetPosition().FlattenZ();
        match.GetBall().ResetSituation(spot.ToSVector3());
        match.GetBall().Process();
        var probe = new TestController(match, keeper);
        Assert.NotEqual(BallTouchOutcome.Miss, probe.RateTouch());
    }

    [Fact]
    public void TheGoalkeepersSaveAlertIsRolledBack()
    {
        MatchSimulation match = StartMatch();
        var probe = new TestController(match, match.GetTeam(0)!.FindGoalkeeper()!) { SaveAlert = true };
        probe.SetIntent(new FixVector3(6000, 8000, 0), 35000);
        probe.TakeSnapshot();
        var before = StateImage.Of(probe);
        probe.Reset();
        probe.UpdateBallSituation();
        probe.RestoreSnapshot(false);
        Assert.True(probe.SaveAlert);
        Assert.Empty(before.DifferencesTo(StateImage.Of(probe), "controller"));
    }

    /// <summary>A player who holds the ball in his hands runs in the requested direction and at the requested speed, but not
    /// faster than a sprint.</summary>
    [Theory]
    [InlineData(50000, 327680)]
    [InlineData(90000, 524288)]
    public void PlayersWithTheBallInTheirHandsRunAsRequested(long requested, long expected)
    {
        MatchSimulation match = StartMatch();
        MatchPlayer player = match.GetTeam(0)!.GetPlayerAt(7);
        match.SetBallHolder(player);
        var probe = new TestController(match, player);
        probe.Perceive();
        probe.RefreshReachInfo();
        probe.UpdateBallSituation();
        probe.SetIntent(FixVector3.UnitX, requested);
        var commands = new PlayerCommandList();
        probe.BuildMovementCommand(commands, false, false, false);
        PlayerCommand command = Assert.Single(commands.commands);
        Assert.Equal(FixVector3.UnitX, command.desiredDirection);
        Assert.Equal(expected, command.desiredVelocity.rawValue);
        Assert.InRange(FixVector3.Distance(command.desiredLookAt, player.GetPosition()), 99000, 101000);
    }

    /// <summary>The expected value was calculated by hand, with every division rounded towards zero. A difference of one unit
    /// would be invisible, but an online match would desync.</summary>
    [Fact]
    public void MarkersRunGoalSideOfTheirOpponent()
    {
        MatchSimulation match = StartMatch(userSide: 0);
        MatchPlayer marker = match.GetTeam(0)!.GetPlayerAt(3);
        MatchPlayer opponent = match.GetTeam(1)!.GetPlayerAt(8);
        for (int i = 0; i < 60; i++)
        {
            marker.PlaceAndFace(new FixVector3(-200000, 0, 0), default);
            opponent.PlaceAndFace(new FixVector3(-300000, 0, 0), default);
            match.SetBallHolder(match.GetTeam(1)!.GetPlayerAt(10));
            match.Step(1);
        }
        marker.PlaceAndFace(new FixVector3(-200000, 0, 0), default);
        opponent.PlaceAndFace(new FixVector3(-300000, 0, 0), default);
        match.GetTeam(0)!.GetPositioning().SetPrivate("defensiveLineX", -500000L);

        var target = new FixVector3(-250000, 0, 0);
        new TestController(match, marker).PullTowardMarking(ref target, SFix.kHalf, opponent.GetPlayerIndex());
        Assert.Equal(new FixVector3(-330000, 0, 0), target);
    }

    /// <summary>Tired AI players mark less closely. The user's players do not, whichever team the user has.</summary>
    [Fact]
    public void TheUsersTeamMarksWithoutAHandicap()
    {
        MatchSimulation match = StartMatch();
        MatchPlayer marker = match.GetTeam(1)!.GetPlayerAt(3), opponent = match.GetTeam(0)!.GetPlayerAt(8);
        marker.Stamina.AddFatigueFactorInv(-marker.Stamina.GetFatigueFactorInvMax());
        FixVector3 position = opponent.GetPosition() + new FixVector3(0, 300000, 0);
        long Pull(int userSide)
        {
            match.SetLocalSide(userSide);
            FixVector3 target = position;
            new TestController(match, marker).PullTowardMarking(ref target, SFix.kHalf, opponent.GetPlayerIndex());
            return FixVector3.Distance(position, target);
        }
        Assert.True(Pull(1) > Pull(0) * 3 / 2, $"{Pull(1)} {Pull(0)}");
    }
}
