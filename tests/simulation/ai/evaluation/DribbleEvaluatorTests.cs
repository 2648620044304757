namespace Simulation.Tests;

public class DribbleEvaluatorTests
{
    static FixVector3 Point(double x, double y) => Situation.Point(x, y);

    /// <summary>Includes players who have just been moved elsewhere, and are still perceived on their way.</summary>
    [Fact]
    public void PlayersWhoAreCertainlyBeyondADistanceArePerceivedBeyondIt()
    {
        var situation = new Situation();
        var random = new Random(5);
        int checkedCount = 0;
        for (int step = 0; step < 400; step++)
        {
            situation.Step();
            if (step % 20 == 0)
                situation.Place(random.Next(2), random.Next(1, 11), random.Next(-50, 50), random.Next(-30, 30));
            MatchThreadedEvaluator seen = situation.Match.Perception.GetEvaluatorAtTime(random.Next(30) * 10);
            for (int i = 0; i < seen.PlayerCount; i++)
            {
                FixVector3 point = Point(random.Next(-50, 50), random.Next(-30, 30));
                long distance = random.Next(300000);
                if (!seen.IsCertainlyBeyond(i, point, distance)) continue;
                PlayerImage image = seen.GetImage(i);
                Assert.True(FixVector3.Distance(point, image.Position + image.Velocity * SFix.kDotTwo) > distance);
                checkedCount++;
            }
        }
        Assert.True(checkedCount > 1000);
    }

    [Fact]
    public void EquallyNearPlayersAreSortedByLineUp()
    {
        var situation = new Situation();
        foreach (int slot in new[] { 8, 3, 6 }) situation.Place(0, slot, 20, slot == 6 ? 4 : -4);
        var list = new List<MatchPlayer>();
        DribbleEvaluator.CollectNearestTeamPlayers(situation.Team(0), Point(20, 0), false, list, 2);
        Assert.Equal([3, 6], list.Select(player => player.GetPlayerIndex()));
        Assert.Equal(3, DribbleEvaluator.FindNearestTeamPlayer(situation.Team(0), Point(20, 0), false, null)!.GetPlayerIndex());
        Assert.Equal(6,
            DribbleEvaluator.FindNearestTeamPlayer(situation.Team(0), Point(20, 0), false,
                situation.Player(0, 3))!.GetPlayerIndex());
    }

    [Fact]
    public void RangesBelowAThousandAreInMetresAndZeroMeansNoLimit()
    {
        var situation = new Situation();
        situation.Place(0, 4, 20, 8);
        foreach (var (range, expected) in new[] { (8L, 1), (7, 0), (80000, 1), (79999, 0), (0, 11) })
        {
            var list = new List<MatchPlayer>();
            DribbleEvaluator.CollectTeamPlayersInRange(list, situation.Team(0), Point(20, 0), range);
            Assert.Equal(expected, list.Count);
        }
    }

    [Theory]
    [InlineData(-50, -30, -25, 0, -30)]     // the goalkeeper counts as one of the two
    [InlineData(-50, 10, 12, 0, 0)]         // never beyond the halfway line
    [InlineData(-50, -30, -25, -40, -40)]   // the ball is nearer to the goal line
    [InlineData(-50, -30, -25, -60, -53)]   // but not behind the goal line
    public void TheOffsideLineIsTheSecondLastDefenderOrTheBall(double keeper, double last, double other, double ball, double line)
    {
        var situation = new Situation();
        for (int slot = 0; slot < 11; slot++)
            situation.Place(0, slot, slot == 0 ? keeper : slot == 4 ? last : Math.Max(other, 0), slot);
        situation.Place(0, 5, other, 5);
        situation.Ball(ball, 0);
        Assert.Equal((long)(line * 10000), DribbleEvaluator.ComputeOffsideLineX(situation.Match, situation.Perceive(), 0, 0));
    }

    [Fact]
    public void PathsIntoTheGoalPassUnderTheBarAndBetweenThePosts()
    {
        var match = new Situation().Match;
        bool Scores(double y, double height) => DribbleEvaluator.PathCrossesGoalMouth(match, Point(40, 0),
            Point(53, y).WithZ((long)(height * 10000)), 1);
        Assert.True(Scores(3.6, 2.4));
        Assert.False(Scores(3.8, 1));
        Assert.False(Scores(0, 2.6));
    }

    [Fact]
    public void APointIsLessOpenWithOpponentsNearby()
    {
        var situation = new Situation();
        SFix Openness() => DribbleEvaluator.ComputeOpenness(situation.Perceive(), 0, Point(20, 10), 5, SFix.kHalf, true);
        Assert.Equal(SFix.kOne, Openness());
        situation.Place(1, 3, 21, 10);
        Assert.InRange((float)Openness(), 0.599f, 0.601f);
        situation.Place(1, 4, 19, 10);
        situation.Place(1, 5, 20, 11);
        Assert.Equal(SFix.kZero, Openness());
    }

    [Fact]
    public void WithoutABallCarrierThePlayerNearestToTheBallSupports()
    {
        var situation = new Situation();
        situation.Ball(10, 20);
        var near = situation.Place(0, 7, 10, 18);
        situation.Match.Possession.Owner = null;
        Assert.Same(near, DribbleEvaluator.ChooseSupportPlayer(situation.Match, situation.Team(0), false));
    }

    [Theory]
    [InlineData(PlayerActionType.ShortPass, SpecialMoveCommand.None, 30, 0.528f, 0.09f)]
    [InlineData(PlayerActionType.ThroughPass, SpecialMoveCommand.None, 50, 1.4f, 0.1f)]
    [InlineData(PlayerActionType.ChipPass, SpecialMoveCommand.None, 30, 0.6f, 0.5f)]
    [InlineData(PlayerActionType.HighPass, SpecialMoveCommand.DiagonalHighPass, 70, 0.6f, 0.35f)]
    [InlineData(PlayerActionType.CrossPass, SpecialMoveCommand.CrossGroudPass, 30, 0.9f, 0.1f)]
    [InlineData(PlayerActionType.ShortPass, SpecialMoveCommand.None, 0, 0, 9999)]
    public void EachKindOfKickHasItsPowerAndLoft(PlayerActionType kind, SpecialMoveCommand command, double metres, float power,
        float rise)
    {
        DribbleEvaluator.ComputeKick(kind, command, Point(metres, 0), out var direction, out SFix kickPower);
        Assert.Equal(power, (float)kickPower, 0.002f);
        Assert.Equal(rise, direction.x == 0 ? 9999 : direction.z / (float)direction.x, 0.002f);
    }

    // Passes

    static PlayerPairMotion Pass(MatchPlayer passer, PlayerActionType kind, FixVector3 aim, double power,
        double assist = 1, MatchPlayer? receiver = null)
    {
        var motion = new PlayerPairMotion
        {
            aimDirection = aim, power = (float)power, autoDirection = (float)assist, autoPower = (float)assist,
        };
        DribbleEvaluator.EvaluatePassTarget(passer, SpecialMoveCommand.None, kind, motion, receiver, false);
        return motion;
    }

    [Fact]
    public void ShortPassesGoToTheTeammateInTheDirectionOfTheAim()
    {
        var situation = new Situation();
        var passer = situation.Place(0, 6, 0, 0);
        var ahead = situation.Place(0, 9, 15, 2);
        var behind = situation.Place(0, 3, -8, 0);
        situation.Ball(0.3, 0);
        Assert.Same(ahead, Pass(passer, PlayerActionType.ShortPass, FixVector3.UnitX, 0.6).receiver);
        Assert.Same(behind, Pass(passer, PlayerActionType.ShortPass, FixVector3.NegUnitX, 0.3).receiver);
        var motion = Pass(passer, PlayerActionType.ShortPass, FixVector3.NegUnitY, 0.5, 0, ahead);
        Assert.Same(ahead, motion.receiver);
        Assert.InRange(motion.kickDirection.y, 800, 1800);
    }

    /// <summary>A user who aims at a marked teammate gets the free one close by, but never one far from the direction of the
    /// aim.</summary>
    [Theory]
    [InlineData(12, 8, true)]
    [InlineData(1, 12, false)]
    public void AUsersPassGoesToTheFreeTeammateNearTheAim(double x, double y, bool isChosen)
    {
        var situation = new Situation();
        var passer = situation.Place(0, 6, 0, 0);
        var marked = situation.Place(0, 9, 15, 0);
        var free = situation.Place(0, 8, x, y);
        situation.Place(1, 4, 8, 0.3);
        passer.HeldBySlot = true;
        situation.Settle();
        situation.Ball(0.3, 0);
        Assert.Same(isChosen ? free : marked,
            Pass(passer, PlayerActionType.ShortPass, FixVector3.UnitX, 0.1).receiver);
    }

    [Fact]
    public void APassWithoutADirectionGoesWhereThePasserFaces()
    {
        var situation = new Situation();
        var passer = situation.Place(0, 6, 0, 0);
        situation.Ball(5, 0);
        // The receiver will stand exactly on the ball, so that no direction leads to him.
        var receiver = situation.Place(0, 9, 5, 0);
        receiver.SetBodyPosition(situation.Match.GetBall().PredictL(0).FlattenZ() - receiver.GetFacing() * SFix.kDotThree);
        var direction = Pass(passer, PlayerActionType.ShortPass, FixVector3.UnitY, 1, 1, receiver).kickDirection;
        Assert.InRange(direction.x, 9900, 10000);
        Assert.Equal(0, direction.y);
    }

    /// <summary>Regression: every ninth throw-in was played back to the thrower, past him and out.</summary>
    [Theory]
    [InlineData(15, 33.3)]
    [InlineData(52.5, 10)]
    public void PassesToATeammateOnALineStayOnThePitch(double x, double y)
    {
        var situation = new Situation();
        var passer = situation.Place(0, 6, x - 3, y - 8);
        var receiver = situation.Place(0, 9, x, y);
        situation.Ball(x - 2.7, y - 8);
        var target = DribbleEvaluator.EvaluatePassTarget(passer, SpecialMoveCommand.None, PlayerActionType.ShortPass,
            new PlayerPairMotion { aimDirection = FixVector3.UnitY, autoDirection = 1, autoPower = 1 }, receiver, false);
        Assert.InRange(target.x, 0, 510000);
        Assert.InRange(target.y, 0, 310000);
    }

    [Fact]
    public void ThroughBallsArePlayedAheadOfTheRunnerUnlessTheWayIsBlocked()
    {
        var situation = new Situation();
        var passer = situation.Place(0, 6, 0, 0);
        var runner = situation.Place(0, 9, 15, 0);
        situation.Ball(0.3, 0);
        long Length() => DribbleEvaluator.EvaluatePassTarget(passer, SpecialMoveCommand.None, PlayerActionType.ThroughPass,
            new PlayerPairMotion { aimDirection = FixVector3.UnitX, power = SFix.kHalf, autoDirection = 1, autoPower = 1 },
            runner, false).x;
        long free = Length();
        Assert.True(free > 200000, $"{free}");
        situation.Place(1, 4, 22, 0);
        situation.Step();
        Assert.True(Length() < free - 30000, $"{Length()} {free}");
    }

    [Fact]
    public void OpponentsMakeAPassLaneLessSafe()
    {
        var situation = new Situation();
        var passer = situation.Place(0, 6, 0, 0);
        situation.Ball(0.3, 0);
        SFix Lane(double x, double y)
        {
            situation.Place(1, 4, x, y);
            var opponents = new List<PlayerImage>();
            situation.Perceive().FillPlayerImages(1, opponents);
            return DribbleEvaluator.EvaluatePassLane(passer, Point(20, 0), Point(20, 0), PlayerActionType.ShortPass,
                opponents, -3);
        }
        Assert.Equal(SFix.kOne, Lane(10, 20));
        Assert.Equal(SFix.kZero, Lane(8, 1.3));     // stands in the lane
        Assert.Equal(SFix.kZero, Lane(21, 2));      // stands next to the receiver
        Assert.InRange((float)Lane(12, 3.5), 0.01f, 0.99f);
    }

    // Running

    [Fact]
    public void DribblersRunStraightAtTheGoalUnlessAnOpponentIsInTheWay()
    {
        var situation = new Situation();
        var player = situation.Place(0, 9, 10, 5);
        situation.Ball(10.5, 5);
        void Dribble(out FixVector3 direction, out long speed) =>
            DribbleEvaluator.EvaluateDribble(player, situation.Perceive(), out direction, out speed);
        Dribble(out var direction, out long speed);
        Assert.Equal(80000, speed);
        Assert.InRange(direction.x, 9900, 10000);
        Assert.InRange(direction.y, -1400, 0);

        situation.Place(1, 4, 14, 4);
        Dribble(out direction, out _);
        Assert.True(direction.y > 1000, $"{direction}");
    }

    [Fact]
    public void InterceptionsArePlannedWherePlayersArriveInTime()
    {
        var situation = new Situation();
        var player = situation.Place(0, 6, 0, 10);
        situation.Ball(0, 0);
        situation.Match.GetBall().Touch(new(80000, 0, 0), PlayerActionType.ShortPass, null);
        situation.Step();
        var evaluator = situation.Perceive();
        var run = DribbleEvaluator.PlanBallInterception(evaluator, player, FixVector3.UnitX, 8, SFix.kOne);
        var meeting = evaluator.GetPredictedPosition(run.Time, player);
        int arrival = DribbleEvaluator.EstimateInterceptTime(player.GetPosition(), player.GetVelocity(), meeting,
            player.GetTopSpeedL(), true, -1).arrival;
        Assert.InRange(arrival, 0, (int)run.Time + 10);
        Assert.True(run.Direction.x > 0 && run.Direction.y < 0 && run.Speed > 5, $"{run}");
        Assert.Equal(100000, FixVector3.Distance(run.LookAt, player.GetPosition()), 1000f);
    }

    [Fact]
    public void EvaluationsAllocateNothing()
    {
        var situation = new Situation();
        var player = situation.Place(0, 6, 0, 10);
        situation.Ball(5, 0);
        situation.Step(3);
        var evaluator = situation.Perceive();
        var motion = new PlayerPairMotion();
        long before = 0;
        for (int round = 0; round < 20; round++)
        {
            if (round == 10) before = GC.GetAllocatedBytesForCurrentThread();
            motion.aimDirection = FixVector3.UnitX;
            motion.autoDirection = motion.autoPower = motion.power = SFix.kHalf;
            DribbleEvaluator.ComputeOpenness(evaluator, 0, default, 5, SFix.kHalf, true);
            DribbleEvaluator.ChooseSupportPlayer(situation.Match, player.GetTeam(), true);
            DribbleEvaluator.EvaluatePassTarget(player, SpecialMoveCommand.None, PlayerActionType.ShortPass, motion, null, false);
            DribbleEvaluator.EvaluateDribble(player, evaluator, out _, out _);
        }
        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - before);
    }
}
