using System.Globalization;

namespace Simulation.Tests;

/// <summary>Behaviour that every football fan expects.</summary>
public class FootballTests
{
    /// <summary>Always gives the same command.</summary>
    sealed class CommandRepeater(MatchSimulation match, PlayerActionType action, FixVector3 way)
        : PlayerControllerBase(match)
    {
        public override void Step(PlayerCommandList commands)
        {
            PlayerCommand command = commands.AcquireCommand();
            command.actionType = action;
            command.hasDesiredDirection = command.hasDesiredLookAt = true;
            command.desiredDirection = way;
            command.desiredVelocity = action == PlayerActionType.Sliding ? GameDefines.kSprintVelocity : SFix.kZero;
            command.desiredLookAt = way * 100;
            command.isFree = false;
        }
    }

    [Theory]
    [InlineData(1.5)]
    [InlineData(1.8)]
    [InlineData(2.1)]
    public void ASlidingTackleThatPlaysTheBallIsNoFoul(double distance)
    {
        var moment = new Situation();
        MatchPlayer dribbler = moment.Place(1, 9, 0, 0), tackler = moment.Place(0, 4, -distance, 0.1);
        dribbler.SetOverrideController(new CommandRepeater(moment.Match, PlayerActionType.Movement, Situation.Point(-1, 0)));
        moment.Settle();
        moment.Ball(-0.5, 0);
        dribbler.GetTeam().TakeBall(dribbler, null, BallTouchKind.IntentionalKicked);
        ulong start = moment.Match.GetMatchTimeMs();
        tackler.SetOverrideController(new CommandRepeater(moment.Match, PlayerActionType.Sliding, Situation.Point(1, 0)));
        for (int i = 0; i < 70 && tackler.GetBallTakenTime() <= start; i++) moment.Step();
        Assert.InRange(tackler.GetBallTakenTime(), start + 1, ulong.MaxValue);
        tackler.SetOverrideController(null);
        moment.Step(100);
        Assert.Equal(0, moment.Match.GetStatistics().GetFoul(0));
    }

    /// <summary>Regression: the player went down where he was, and could not reach the ball.</summary>
    [Theory]
    [InlineData(3)]
    [InlineData(4.5)]
    public void AUsersSlidingTackleStartsWithinReachOfTheBall(double distance)
    {
        var (moment, tackler) = Chase(distance, -1, -0.5);
        Assert.Same(tackler, moment.Team(0).GetActiveSlotPlayer());
        ulong start = moment.Match.GetMatchTimeMs();
        for (int i = 0; i < 100 && tackler.GetBallTakenTime() <= start; i++)
        {
            PressSlide(moment, i);
            moment.Step();
        }
        Assert.InRange(tackler.GetBallTakenTime(), start + 1, ulong.MaxValue);
        Assert.Equal(PlayerActionType.Sliding, tackler.GetCurrentActionType());
    }

    /// <summary>Regression: three in ten tackles never started, because the player waited for a ball that was moving away from
    /// him.</summary>
    [Theory]
    [InlineData(3.5)]
    [InlineData(5)]
    public void ARequestedSlidingTackleAlwaysStarts(double distance)
    {
        var (moment, tackler) = Chase(distance, 1, 1);
        int steps = 0;
        for (; steps < 100 && tackler.GetCurrentActionType() != PlayerActionType.Sliding; steps++)
        {
            PressSlide(moment, steps);
            moment.Ball(1 + steps * 0.08, 0);
            moment.Step();
        }
        Assert.InRange(steps, 0, 70);
    }

    /// <summary>An opponent runs with the ball, and the user controls the player behind him. `way`: -1 or 1, along the x
    /// axis.</summary>
    static (Situation Moment, MatchPlayer Tackler) Chase(double distance, double way, double ballX)
    {
        var moment = new Situation(0);
        MatchPlayer dribbler = moment.Place(1, 9, 0, 0), tackler = moment.Place(0, 4, -distance, 0.5);
        dribbler.SetOverrideController(
            new CommandRepeater(moment.Match, PlayerActionType.Movement, Situation.Point(way, 0)));
        moment.Settle();
        moment.Ball(ballX, 0);
        dribbler.GetTeam().TakeBall(dribbler, null, BallTouchKind.IntentionalKicked);
        return (moment, tackler);
    }

    /// <summary>Holds the button during the first steps, and the stick all the time.</summary>
    static void PressSlide(Situation moment, int step)
    {
        if (step % 3 != 0) return;
        InputController keys = moment.Match.GetInputController(0);
        var input = new FrameInput { modeSwitch = 1, joystickX = 10000 };
        if (step < 9) input.Press(ButtonFunction.e_ButtonFunction_Sliding);
        keys.SetInput(input);
        keys.Sample(default);
    }

    /// <summary>A defender's leg reaches balls that pass his body. From close range, where a goal is almost certain, it comes too
    /// late.</summary>
    [Theory]
    [InlineData(20, true)]
    [InlineData(10, false)]
    public void LongShotsAreBlockedByDefendersBesideTheirPath(int distance, bool isBlocked)
    {
        var moment = new Situation();
        double goal = moment.Match.Defines.pitchHalfWL / 10000.0;
        MatchPlayer shooter = moment.Place(1, 9, distance - goal, 0);
        MatchPlayer defender = moment.Place(0, 4, distance - goal - 4, 0.7);
        moment.Settle();
        moment.Ball(distance - goal - 0.5, 0);
        shooter.GetTeam().TakeBall(shooter, null, BallTouchKind.IntentionalKicked);
        ulong start = moment.Match.GetMatchTimeMs();
        moment.Match.GetBall().Touch(new(-280000, 0, 10000), PlayerActionType.Shot, shooter);
        moment.Step(30);
        Assert.Equal(isBlocked, defender.GetBallTakenTime() > start);
    }

    /// <summary>Regression: goalkeepers who came right up to the ball carrier, or out of their area, were always
    /// passed.</summary>
    [Fact]
    public void GoalkeepersWhoAreCalledOutStopInFrontOfTheBallCarrier()
    {
        var moment = new Situation(0);
        MatchPlayer dribbler = moment.Place(1, 9, -30, 0), keeper = moment.Place(0, 0, -50, 0);
        dribbler.SetOverrideController(new CommandRepeater(moment.Match, PlayerActionType.Movement, Situation.Point(-1, 0)));
        moment.Settle();
        moment.Ball(-30.5, 0);
        dribbler.GetTeam().TakeBall(dribbler, null, BallTouchKind.IntentionalKicked);
        var input = new FrameInput { modeSwitch = 1 };
        input.Press(ButtonFunction.e_ButtonFunction_KeeperRush);
        for (int i = 0; i < 250; i++)
        {
            moment.Match.GetInputController(0).SetInput(input);
            moment.Match.GetInputController(0).Sample(default);
            moment.Step();
            Assert.InRange(FixVector3.Distance(keeper.GetPosition(), dribbler.GetPosition()), 35000, long.MaxValue);
        }
        Assert.InRange(keeper.GetPosition().x, -440000, 0);
    }

    /// <summary>Beyond the edge he may not hold the ball. On the way he looks for a free teammate.</summary>
    [Fact]
    public void GoalkeepersCarryTheBallToTheEdgeOfTheirAreaAndNoFurther()
    {
        var moment = new Situation();
        MatchPlayer keeper = moment.Place(0, 0, -42, 0);
        moment.Settle();
        moment.Ball(-41.5, 0);
        keeper.GetMatchHumanoid().StartHoldingIdle();
        long farthest = long.MinValue;
        int steps = 0;
        for (; moment.Match.GetHolder() == keeper && steps < 500; steps++)
        {
            farthest = Math.Max(farthest, moment.Match.GetBall().CurrentPos().x);
            moment.Step();
        }
        Assert.InRange(steps, 100, 400);
        Assert.InRange(farthest, -390000, -moment.Match.Defines.pitchHalfWL + moment.Match.Defines.boxWidthL);
    }

    /// <summary>The user has time to choose a receiver, but not without limit.</summary>
    [Fact]
    public void AUsersGoalkeeperPassesByHimselfAfterThreeSeconds()
    {
        var moment = new Situation(0);
        MatchPlayer keeper = moment.Place(0, 0, -42, 0);
        moment.Settle();
        moment.Ball(-41.5, 0);
        keeper.GetMatchHumanoid().StartHoldingIdle();
        int steps = 0;
        for (; moment.Match.GetHolder() == keeper && steps < 1000; steps++)
        {
            moment.Match.GetInputController(0).SetInput(new FrameInput { modeSwitch = 1 });
            moment.Match.GetInputController(0).Sample(default);
            moment.Step();
        }
        Assert.InRange(steps, 300, 450);
    }

    /// <summary>The goalkeeper is far from his goal, and the ball comes down behind him.</summary>
    [Fact]
    public void GoalkeepersRunBackForALob()
    {
        var moment = new Situation();
        MatchPlayer keeper = moment.Place(0, 0, -42, 0), shooter = moment.Place(1, 9, -27, 0);
        moment.Settle();
        moment.Ball(-28, 0);
        shooter.GetTeam().TakeBall(shooter, null, BallTouchKind.IntentionalKicked);
        moment.Match.GetBall().Touch(new(-150000, 0, 80000), PlayerActionType.Shot, shooter);
        moment.Step(110);
        Assert.InRange(keeper.GetPosition().x, -530000, -435000);
    }

    /// <summary>One team has all abilities ten points higher, and plays at home as often as away.</summary>
    [Fact, Trait("Speed", "slow")]
    public void TheStrongerTeamWinsMoreOften()
    {
        int won = 0, lost = 0;
        Parallel.For(0, 40, seed =>
        {
            int strong = seed % 2;
            var match = new MatchSimulation(TestContent.Options((uint)seed + 500), LineUp(strong == 0), LineUp(strong == 1));
            new MatchRunner(match).RunUntil(1800000);
            int lead = match.GetStatistics().GetGoalCount(strong) - match.GetStatistics().GetGoalCount(1 - strong);
            if (lead > 0) Interlocked.Increment(ref won);
            if (lead < 0) Interlocked.Increment(ref lost);
        });
        Assert.True(won >= lost + 6, string.Create(CultureInfo.InvariantCulture, $"{won} won, {lost} lost"));

        static TeamData LineUp(bool isStrong) => TestContent.LineUp(raisedBy: isStrong ? 5 : -5);
    }
}
