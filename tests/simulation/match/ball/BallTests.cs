namespace Simulation.Tests;

/// <summary>Tests of the ball alone, on an empty pitch.</summary>
public class BallTests
{
    /// <summary>A match without players. `ballInGoal`: what `IsBallInGoal` returns.</summary>
    sealed class EmptyPitch(bool ballInGoal = false) : IBallMatch
    {
        static readonly GameDefines pitch = new(TestContent.Options());

        public GameDefines Defines => pitch;
        public ulong GetMatchTimeMs() => 0;
        public bool IsPlayStopped() => false;
        public bool IsBallInGoal() => ballInGoal;
        public MatchPlayer? GetHolder() => null;
        public int GetAttackDirection() => 0;
        public bool CrossesGoalMouth(FixVector3 from, FixVector3 to, int side) => false;
        public void OnBallHits(BallObstacle what, SFix force) { }
        public void OnGoalBound() { }
        public void OnBallTouched(MatchPlayer? player) { }
        public void UpdateReachTime() { }
        public bool OnStaminaDamage(MatchPlayer source, SFix power, MatchPlayer player) => false;
    }

    /// <summary>Returns a ball at this position with this velocity, in ten-thousandths of a metre. `z` is the height of its
    /// centre.</summary>
    static Ball Kick(long x, long y, long z, FixVector3 velocity, bool ballInGoal = false)
    {
        var ball = new Ball(new EmptyPitch(ballInGoal));
        ball.ResetSituation(default);
        ball.SetPosition(new FixVector3(x, y, z));
        ball.Process();
        ball.SetPosition(new FixVector3(x, y, z));
        ball.Process();
        ball.SetMomentum(velocity);
        return ball;
    }

    [Fact]
    public void ABallAtRestOscillatesInTheSamePatternForEver()
    {
        var ball = new Ball(new EmptyPitch());
        ball.ResetSituation(default);
        ball.Process();
        Assert.Equal(-979, ball.GetMovementL().z);
        Assert.Equal(1590, ball.PredictL(10).z);
        for (int i = 0; i < 60; i++) ball.Process();

        var heights = new HashSet<long>();
        for (int i = 0; i < 6; i++)
        {
            ball.Process();
            heights.Add(ball.CurrentPos().z);
            Assert.Equal(0, ball.CurrentPos().x);
            Assert.Equal(0, ball.CurrentPos().y);
        }
        Assert.Superset(new HashSet<long> { 1606, 1604, 1592 }, heights);
    }

    /// <summary>Regression: penalties and free kicks went into one corner of the goal more easily than into the other.</summary>
    [Theory, InlineData(-15), InlineData(15)]
    public void AimedShotsReachTheirTargetHoweverMuchTheyBend(int spin)
    {
        const int target = 30000, tolerance = 2000;
        Ball ball = Kick(295000, 0, 1599, default);
        ball.SetRotation(0, 0, spin, SFix.kOne, false);
        ball.SetMomentum(new FixVector3(230000, target, 80000));
        Assert.NotInRange(Crossing(), target - tolerance, target + tolerance);
        ball.CompensateCurve();
        Assert.InRange(Crossing(), target - tolerance, target + tolerance);

        long Crossing() => Enumerable.Range(1, 299).Select(step => ball.PredictL(step * 10)).First(at => at.x >= 525000).y;
    }

    /// <summary>The ball's path has bounds that are only updated every ten steps. They must never exclude a point that a player
    /// reaches.</summary>
    [Fact]
    public void PlayersCannotReachTheBallWhileItIsOutOfReach()
    {
        Ball ball = Kick(-400000, -200000, 1599, default);
        ball.SetRotation(0, 0, 30, SFix.kOne, false);
        ball.SetMomentum(new FixVector3(250000, 90000, 90000));
        var random = new Random(2);
        for (int step = 0; step < 300; step++)
        {
            ball.Process();
            Runner runner = new(new(random.Next(-500000, 500000), random.Next(-300000, 300000), 0),
                new(random.Next(-60000, 60000), random.Next(-60000, 60000), 0), 80000);
            for (int ms = 0; ms < ball.GetOutOfReachMs(runner); ms += 10)
                Assert.True(FixVector3.Distance(ball.PredictL(ms).FlattenZ(), runner.start) > runner.GetMaxReach(ms));
        }
    }

    [Theory]
    [InlineData(100000, 20000, 0, 0)]
    [InlineData(250000, 30000, 120000, 30)]
    [InlineData(60000, -90000, 40000, -20)]
    public void TheBallFollowsItsPredictedPath(long x, long y, long z, int spin)
    {
        Ball ball = Kick(-200000, 0, 1599, default);
        ball.SetRotation(0, 0, spin, SFix.kOne, false);
        ball.SetMomentum(new FixVector3(x, y, z));
        var path = new FixVector3[Ball.kPathPoints];
        for (int second = 0; second < 2; second++)
        {
            ball.GetPredictionArray(path);
            for (int k = 1; k < 250; k++)
            {
                ball.Process();
                Assert.Equal(path[k], ball.CurrentPos());
            }
        }
    }

    /// <summary>All machines must compute the same flight. The checksum is a result of this code: if it changes, matches take
    /// another course.</summary>
    [Fact]
    public void TheFlightOfACurvedShotNeverChanges()
    {
        Ball ball = Kick(0, 0, 1599, default);
        ball.SetRotation(10, 0, 40, SFix.kOne, false);
        ball.SetMomentum(new FixVector3(240000, 30000, 90000));
        ulong checksum = 0;
        long highest = 0;
        for (int i = 0; i < 500; i++)
        {
            ball.Process();
            FixVector3 point = ball.CurrentPos();
            highest = Math.Max(highest, point.z);
            checksum = (checksum * 31 + (ulong)point.x) * 31 + (ulong)(point.y * 7 + point.z);
        }
        Assert.InRange(highest, 25000, 45000);
        Assert.Equal(1438972014110762558UL, checksum);
    }

    [Fact]
    public void ARollingBallSlowsDownAndStops()
    {
        Ball ball = Kick(0, 0, 1599, new FixVector3(100000, 0, 0));
        long speed = long.MaxValue;
        for (int i = 0; i < 1500; i++)
        {
            ball.Process();
            Assert.InRange(ball.GetMovementL().x, 0, speed);
            speed = ball.GetMovementL().x;
        }
        Assert.Equal(0, speed);
        Assert.InRange(ball.CurrentPos().x, 120000, 170000);
    }

    [Fact]
    public void LandingPointsOfHighBallsArePredicted()
    {
        Ball ball = Kick(0, 0, 1599, new FixVector3(50000, 0, 100000));
        FixVector3 landing = Assert.Single(ball.groundPoints);
        Assert.Equal(0, landing.z);
        Assert.InRange(landing.x, 60000, 110000);
        ball.SetMomentum(new FixVector3(50000, 0, 0));
        Assert.Empty(ball.groundPoints);
    }

    // Woodwork, advertising boards and nets. In ten-thousandths of a metre, the goal line is at 530000, the posts are at 37070,
    // and the bar is at 25000.

    [Fact]
    public void ThePostReflectsTheBallWithFourFifthsOfItsSpeed()
    {
        Ball ball = Kick(526000, 37070, 1599, new FixVector3(100000, 0, 0));
        for (int i = 0; i < 4; i++) ball.Process();
        Assert.InRange(ball.GetMovementL().x, -80000, -75000);
        Assert.True(ball.PredictL(1000).x < 500000, "the predicted path ignores the post");
    }

    [Fact]
    public void TheBarPreservesTheSidewaysSpeed()
    {
        Ball ball = Kick(530000, 0, 15000, new FixVector3(0, 30000, 150000));
        for (int i = 0; i < 8; i++) ball.Process();
        Assert.InRange(ball.GetMovementL().z, -125000, -110000);
        Assert.InRange(ball.GetMovementL().y, 29000, 30000);
    }

    [Theory]
    [InlineData(35000, 0)]
    [InlineData(15000, 45000)]
    public void BallsOverTheBarAndBesideThePostHitNothing(long z, long y)
    {
        Ball ball = Kick(515000, y, z, new FixVector3(200000, 0, 10000));
        for (int i = 0; i < 15; i++) ball.Process();
        Assert.True(ball.CurrentPos().x > 535000);
        Assert.True(ball.GetMovementL().x > 190000);
    }

    [Fact]
    public void TheAdvertisingBoardsAbsorbMostOfTheSpeed()
    {
        Ball ball = Kick(0, 390000, 1599, new FixVector3(10000, 100000, 0));
        for (int i = 0; i < 12; i++) ball.Process();
        Assert.InRange(ball.GetMovementL().y, -40000, -33000);
        Assert.InRange(ball.GetMovementL().x, 3300, 4000);
    }

    /// <summary>The ball flies into the goal at a height of 1 m, or rolls into it. `speed`: in m/s.</summary>
    [Theory]
    [InlineData(8, 10000)]
    [InlineData(25, 10000)]
    [InlineData(25, 1599)]
    [InlineData(35, 10000)]
    public void TheNetStopsTheBallAndStretchesLessThanAMetre(int speed, long z)
    {
        const long back = 530000 + 22400;
        Ball ball = Kick(535000, 0, z, new FixVector3(speed * 10000, 0, 0), ballInGoal: true);
        long farthest = 0;
        bool touched = false;
        for (int i = 0; i < 400; i++)
        {
            ball.Process();
            touched |= ball.BallTouchesNet;
            farthest = Math.Max(farthest, ball.CurrentPos().x);
        }
        Assert.True(touched);
        Assert.InRange(farthest, back - 1599, back + 7500);
        // The ball has dropped and lies in front of the net, or rolls out of the goal.
        Assert.InRange(ball.CurrentPos().x, 490000, back);
        Assert.InRange(ball.CurrentPos().z, 0, 5000);
        Assert.InRange(ball.GetMovementL().x, -20000, 100);
    }

    /// <summary>Regression: a ball that came from above, from the side or from behind flew through the net.</summary>
    [Theory]
    [InlineData(535000, 10000, 32000, 40000, 0, -50000)]
    [InlineData(533000, 45000, 10000, 30000, -250000, 0)]
    [InlineData(575000, -5000, 5000, -200000, 0, 20000)]
    public void TheNetStopsBallsFromOutside(long x, long y, long z, long speedX, long speedY, long speedZ)
    {
        Ball ball = Kick(x, y, z, new FixVector3(speedX, speedY, speedZ));
        bool touched = false;
        for (int i = 0; i < 100; i++)
        {
            ball.Process();
            touched |= ball.BallTouchesNet;
            FixVector3 at = ball.CurrentPos();
            const long stretch = 7000;
            Assert.False(at.x > 532300 && at.x < 552400 - stretch && Math.Abs(at.y) < 37070 - stretch && at.z < 25000 - stretch);
        }
        Assert.True(touched);
    }

    /// <summary>The ball must stay in the goal even before the match has counted it.</summary>
    [Fact]
    public void HardShotsJustInsideThePostStayInTheGoal()
    {
        Ball ball = Kick(527000, 34500, 10000, new FixVector3(300000, 0, 0));
        for (int i = 0; i < 3; i++) ball.Process();
        Assert.InRange(ball.CurrentPos().x, 531198, 540000);
        Assert.Equal(0, ball.GetMovementL().y);
    }

    [Fact]
    public void AllFieldsOfTheBallAreRolledBack()
    {
        Ball ball = Kick(0, 0, 1599, new FixVector3(120000, 40000, 90000));
        for (int i = 0; i < 420; i++) ball.Process();
        ball.SetMomentum(new FixVector3(-50000, 10000, 100000));
        ball.TakeSnapshot();
        var before = StateImage.Of(ball);
        ball.CollisionNeg = 7;
        ball.SetRotation(1, 2, 3, SFix.kHalf, true);
        for (int i = 0; i < 30; i++) ball.Process();
        ball.ResetSituation(new SVector3(5, 5, 0));
        ball.AddModelPower(null!, 5, 2, 100);
        ball.AddSkill(3, null!, null!);
        Assert.NotEmpty(before.DifferencesTo(StateImage.Of(ball), "ball"));
        ball.RestoreSnapshot(false);
        Assert.Empty(before.DifferencesTo(StateImage.Of(ball), "ball"));
    }

    /// <summary>Fast balls bounce off every player in their way, even if a teammate has kicked them.</summary>
    [Fact]
    public void FastBallsDoNotFlyThroughPlayers()
    {
        MatchSimulation match = TestMatch.InPlay();
        match.Step(30);
        MatchPlayer player = match.GetTeam(0)!.GetPlayerAt(2);
        match.GetTeam(0)!.SetControlledPlayer(match.GetTeam(0)!.GetPlayerAt(8));
        player.PlaceAndFace(new(-300000, 200000, 0), default);
        match.GetBall().ResetSituation(new SVector3(-30, 17, 1));
        match.GetBall().SetMomentum(new(0, 200000, 10000));
        match.Step(25);
        Assert.True(match.GetBall().GetMovementL().y < 100000);
    }
}
