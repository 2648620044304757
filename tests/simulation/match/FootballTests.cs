using System.Globalization;

namespace Simulation.Tests;

/// <summary>Tests of behaviour that every football fan expects.</summary>
public class FootballTests
{
    /// <summary>Controller that always gives the same command.</summary>
    sealed class CommandRepeater(MatchSimulation match, PlayerActionType action, FixVector3 direction)
        : PlayerControllerBase(match)
    {
        public override void Step(PlayerCommandList commands)
        {
            PlayerCommand command = commands.AcquireCommand();
            command.actionType = action;
            command.hasDesiredDirection = command.hasDesiredLookAt = true;
            command.desiredDirection = direction;
            command.desiredVelocity = action == PlayerActionType.Sliding ? GameDefines.kSprintVelocity : SFix.kZero;
            command.desiredLookAt = direction * 100;
            command.isFree = false;
        }
    }

    [Theory]
    [InlineData(1.5)]
    [InlineData(1.8)]
    [InlineData(2.1)]
    public void ASlidingTackleThatPlaysTheBallIsNoFoul(double distance)
    {
        var situation = new Situation();
        MatchPlayer dribbler = situation.Place(1, 9, 0, 0), tackler = situation.Place(0, 4, -distance, 0.1);
        dribbler.SetOverrideController(new CommandRepeater(situation.Match, PlayerActionType.Movement, Situation.Point(-1, 0)));
        situation.Settle();
        situation.Ball(-0.5, 0);
        dribbler.GetTeam().TakeBall(dribbler, null, BallTouchKind.IntentionalKicked);
        ulong start = situation.Match.GetMatchTimeMs();
        tackler.SetOverrideController(new CommandRepeater(situation.Match, PlayerActionType.Sliding, Situation.Point(1, 0)));
        for (int i = 0; i < 70 && tackler.GetBallTakenTime() <= start; i++) situation.Step();
        Assert.InRange(tackler.GetBallTakenTime(), start + 1, ulong.MaxValue);
        tackler.SetOverrideController(null);
        situation.Step(100);
        Assert.Equal(0, situation.Match.GetStatistics().GetFoul(0));
    }

    /// <summary>Regression: a player who was told to slide went down where he was, and could not reach the ball.</summary>
    [Theory]
    [InlineData(3)]
    [InlineData(4.5)]
    public void AUsersSlidingTackleStartsWithinReachOfTheBall(double distance)
    {
        var (situation, tackler) = Chase(distance, -1, -0.5);
        Assert.Same(tackler, situation.Team(0).GetActiveSlotPlayer());
        ulong start = situation.Match.GetMatchTimeMs();
        for (int i = 0; i < 100 && tackler.GetBallTakenTime() <= start; i++)
        {
            PressSlide(situation, i);
            situation.Step();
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
        var (situation, tackler) = Chase(distance, 1, 1);
        int steps = 0;
        for (; steps < 100 && tackler.GetCurrentActionType() != PlayerActionType.Sliding; steps++)
        {
            PressSlide(situation, steps);
            situation.Ball(1 + steps * 0.08, 0);
            situation.Step();
        }
        Assert.InRange(steps, 0, 70);
    }

    /// <summary>Lets an opponent run with the ball, and the user control the player behind him. `direction`: -1 or 1, along the x
    /// axis.</summary>
    static (Situation Situation, MatchPlayer Tackler) Chase(double distance, double direction, double ballX)
    {
        var situation = new Situation(0);
        MatchPlayer dribbler = situation.Place(1, 9, 0, 0), tackler = situation.Place(0, 4, -distance, 0.5);
        dribbler.SetOverrideController(
            new CommandRepeater(situation.Match, PlayerActionType.Movement, Situation.Point(direction, 0)));
        situation.Settle();
        situation.Ball(ballX, 0);
        dribbler.GetTeam().TakeBall(dribbler, null, BallTouchKind.IntentionalKicked);
        return (situation, tackler);
    }

    /// <summary>Holds the sliding button during the first steps, and the stick all the time.</summary>
    static void PressSlide(Situation situation, int step)
    {
        if (step % 3 != 0) return;
        InputController keys = situation.Match.DeviceController;
        var input = new FrameInput { modeSwitch = 1, joystickX = 10000 };
        if (step < 9) input.Press(ButtonFunction.e_ButtonFunction_Sliding);
        keys.SetInput(input);
        keys.Sample(default);
    }

    /// <summary>Defenders stretch out a leg to block a long shot that would pass them. From close range they react too
    /// late.</summary>
    [Theory]
    [InlineData(20, true)]
    [InlineData(10, false)]
    public void LongShotsAreBlockedByDefendersBesideTheirPath(int distance, bool isBlocked)
    {
        var situation = new Situation();
        double goal = situation.Match.Defines.pitchHalfWL / 10000.0;
        MatchPlayer shooter = situation.Place(1, 9, distance - goal, 0);
        MatchPlayer defender = situation.Place(0, 4, distance - goal - 4, 0.7);
        situation.Settle();
        situation.Ball(distance - goal - 0.5, 0);
        shooter.GetTeam().TakeBall(shooter, null, BallTouchKind.IntentionalKicked);
        ulong start = situation.Match.GetMatchTimeMs();
        situation.Match.GetBall().Touch(new(-280000, 0, 10000), PlayerActionType.Shot, shooter);
        situation.Step(30);
        Assert.Equal(isBlocked, defender.GetBallTakenTime() > start);
    }

    /// <summary>Regression: a goalkeeper who ran right up to the ball carrier, or out of his area, was always beaten.</summary>
    [Fact]
    public void GoalkeepersWhoAreCalledOutStopInFrontOfTheBallCarrier()
    {
        var situation = new Situation(0);
        MatchPlayer dribbler = situation.Place(1, 9, -30, 0), keeper = situation.Place(0, 0, -50, 0);
        dribbler.SetOverrideController(new CommandRepeater(situation.Match, PlayerActionType.Movement, Situation.Point(-1, 0)));
        situation.Settle();
        situation.Ball(-30.5, 0);
        dribbler.GetTeam().TakeBall(dribbler, null, BallTouchKind.IntentionalKicked);
        var input = new FrameInput { modeSwitch = 1 };
        input.Press(ButtonFunction.e_ButtonFunction_KeeperRush);
        for (int i = 0; i < 250; i++)
        {
            situation.Match.DeviceController.SetInput(input);
            situation.Match.DeviceController.Sample(default);
            situation.Step();
            Assert.InRange(FixVector3.Distance(keeper.GetPosition(), dribbler.GetPosition()), 35000, long.MaxValue);
        }
        Assert.InRange(keeper.GetPosition().x, -440000, 0);
    }

    /// <summary>A goalkeeper may not hold the ball outside of his area. On the way to its edge he looks for a free
    /// teammate.</summary>
    [Fact]
    public void GoalkeepersCarryTheBallToTheEdgeOfTheirAreaAndNoFurther()
    {
        var situation = new Situation();
        MatchPlayer keeper = situation.Place(0, 0, -42, 0);
        situation.Settle();
        situation.Ball(-41.5, 0);
        keeper.GetMatchHumanoid().StartHoldingIdle();
        long farthest = long.MinValue;
        int steps = 0;
        for (; situation.Match.GetHolder() == keeper && steps < 500; steps++)
        {
            farthest = Math.Max(farthest, situation.Match.GetBall().CurrentPos().x);
            situation.Step();
        }
        Assert.InRange(steps, 100, 400);
        Assert.InRange(farthest, -390000, -situation.Match.Defines.pitchHalfWL + situation.Match.Defines.boxWidthL);
    }

    /// <summary>The user has three seconds to choose a receiver. After that, the goalkeeper passes by himself.</summary>
    [Fact]
    public void AUsersGoalkeeperPassesByHimselfAfterThreeSeconds()
    {
        var situation = new Situation(0);
        MatchPlayer keeper = situation.Place(0, 0, -42, 0);
        situation.Settle();
        situation.Ball(-41.5, 0);
        keeper.GetMatchHumanoid().StartHoldingIdle();
        int steps = 0;
        for (; situation.Match.GetHolder() == keeper && steps < 1000; steps++)
        {
            situation.Match.DeviceController.SetInput(new FrameInput { modeSwitch = 1 });
            situation.Match.DeviceController.Sample(default);
            situation.Step();
        }
        Assert.InRange(steps, 300, 450);
    }

    /// <summary>A goalkeeper who has left his goal runs back if a shot comes down behind him.</summary>
    [Fact]
    public void GoalkeepersRunBackForALob()
    {
        var situation = new Situation();
        MatchPlayer keeper = situation.Place(0, 0, -42, 0), shooter = situation.Place(1, 9, -27, 0);
        situation.Settle();
        situation.Ball(-28, 0);
        shooter.GetTeam().TakeBall(shooter, null, BallTouchKind.IntentionalKicked);
        situation.Match.GetBall().Touch(new(-150000, 0, 80000), PlayerActionType.Shot, shooter);
        situation.Step(110);
        Assert.InRange(keeper.GetPosition().x, -530000, -435000);
    }

    /// <summary>All abilities of one team are twenty points higher. It plays at home as often as away.</summary>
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

        static TeamData LineUp(bool isStrong) => TestContent.LineUp(raisedBy: isStrong ? 10 : -10);
    }
}
