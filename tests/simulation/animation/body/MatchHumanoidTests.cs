/*
 * Puts footballers into full matches and checks how their bodies move, hold the ball and kick it,
 * along with calculations for kick speed, dribble touches, hit boxes and loudness. Many tests
 * build a match with Match, give one player a small controller through SetOverrideController or
 * TakeOver, and advance only that body with Process, so the other players stand still. Where
 * others have to take part, the test steps the match or a Situation instead. Positions are in
 * tenths of a millimetre, velocity vectors in the same units per second, and a step is 10 ms.
 */
namespace Simulation.Tests;

/// <summary>A footballer's body in a match whose players stand where the line-ups put them.</summary>
public class MatchHumanoidTests
{
    /// <summary>
    /// Without clips of its own, a test gets those of TestContent. The match has already made one
    /// step when it is returned.
    /// </summary>
    static MatchSimulation Match(AnimationLibrary? clips = null)
    {
        var match = new MatchSimulation(TestContent.Options() with { Animations = clips ?? TestContent.Animations },
            TestContent.LineUp("redmoor"), TestContent.LineUp("bluehaven"));
        match.SetHoldFlag();
        match.ApplyFrameInput();
        match.Step();
        return match;
    }

    /// <summary>Controller that gives an empty command at the end of every clip.</summary>
    sealed class IdleController(MatchSimulation match) : PlayerControllerBase(match)
    {
        public override void Step(PlayerCommandList commands) => commands.AcquireCommand().isFree = false;
    }

    /// <summary>
    /// From here on the player's commands come from IdleController. The last argument is a point to
    /// look at, not a direction, so default means the centre of the pitch.
    /// </summary>
    static MatchHumanoid TakeOver(MatchSimulation match, MatchPlayer player, FixVector3 position, FixVector3 lookAt)
    {
        player.SetOverrideController(new IdleController(match));
        player.PlaceAndFace(position, lookAt);
        return player.GetMatchHumanoid();
    }

    /// <summary>
    /// The way is 20.6 m and then 29.2 m, about 10 s at 5 m/s, so the 12 s of a run leave time to
    /// start, turn and stop.
    /// </summary>
    [Fact]
    public void RunningThereAndBackIsDeterministic()
    {
        static ulong Run()
        {
            var match = Match();
            var player = match.GetTeam(0)!.GetPlayerAt(5);
            FixVector3 there = new(50000, 200000, 0), back = new(-100000, -50000, 0);
            var runner = new HumanoidBodyTests.RouteRunner(match, GameDefines.kWalkVelocity, there, back);
            player.SetOverrideController(runner);
            player.PlaceAndFace(default, new(0, -10000, 0));
            for (int i = 0; i < 1200; i++)
            {
                // Only this body is advanced, and its height has to stay exactly 0 after each
                // step.
                player.GetBody().Process(0, 0);
                Assert.Equal(0, player.GetPosition().z);
            }
            Assert.Equal(2, runner.Next);
            Assert.InRange((player.GetPosition() - back).Magnitude(), 0, 15000);
            Assert.Equal(Gait.Idle, player.GetMoveState());
            return StateImage.Of(player.GetBody()).Checksum();
        }
        Assert.Equal(Run(), Run());
    }

    /// <summary>Controller that takes a new random direction and speed whenever `Think` is called, and looks elsewhere.</summary>
    sealed class RandomController(MatchSimulation match) : PlayerControllerBase(match)
    {
        /// <summary>
        /// The fixed seed gives the same sequence in each run, so a failing step can be reproduced.
        /// </summary>
        readonly Random random = new(1);
        FixVector3 direction, look;
        SFix speed;

        public override int GetReactionDelay() => 0;

        public void Think()
        {
            // One of eight directions 45 degrees apart: a draw of 3 gives 3/4 of pi, or 135
            // degrees. The look is drawn separately, so he may have to run sideways or backwards.
            direction = FixVector3.UnitX.RotateXY(SFix.kPi * random.Next(8) / 4);
            look = FixVector3.UnitX.RotateXY(SFix.kPi * random.Next(8) / 4) * 1000;
            speed = random.Next(2) == 0 ? GameDefines.kWalkVelocity : GameDefines.kSprintVelocity;
        }

        public override void Step(PlayerCommandList commands)
        {
            var command = commands.AcquireCommand();
            command.hasDesiredDirection = command.hasDesiredLookAt = true;
            command.desiredDirection = direction;
            command.desiredVelocity = speed;
            command.desiredLookAt = owner!.GetPosition() + look;
            command.isFree = false;
        }
    }

    [Fact]
    public void PlayersDoNotStopDeadWhenTheyChangeDirection()
    {
        var situation = new Situation(0);
        var player = situation.Place(0, 5, 0, 0);
        var controller = new RandomController(situation.Match);
        // In these 45 s he gets a new wish every 0.2 s, whether or not a clip has ended, and is
        // put back to his starting place every 2 s.
        for (int i = 0; i < 4500; i++)
        {
            if (i % 20 == 0) controller.Think();
            if (i % 200 == 0) situation.Place(0, 5, 0, 0);
            player.SetOverrideController(controller);
            situation.Ball(0, 5);
            // This is read before the step, because a clip that starts during the step may already
            // change the speed.
            SFix speed = player.GetMatchHumanoid().GetMotionState().speed;
            situation.Step();
            ClipPlayback clip = player.GetPlayback();
            // Both frames agree when the clip began in this step. Comparing with startFrame
            // instead of 0 also covers clips that are entered part of the way through.
            bool hasStarted = clip.frame == clip.startFrame && clip.actionType == PlayerActionType.Movement;
            // A positive idleLevel marks a standing clip, and starting one above 3 m/s would be
            // the dead stop.
            Assert.False(hasStarted && speed > 3 && clip.anim.Info.idleLevel > 0, $"{i}: {clip.anim.GetName()} at {speed} m/s");
        }
    }

    /// <summary>Controller that sprints with the ball (power dribble).</summary>
    sealed class PowerDribbleController(MatchSimulation match) : PlayerControllerBase(match)
    {
        /// <summary>
        /// The test changes this while he runs, and the next command passes it on.
        /// </summary>
        public FixVector3 Direction { get; set; } = FixVector3.UnitX;

        public override int GetReactionDelay() => 0;

        public override void Step(PlayerCommandList commands)
        {
            var command = commands.AcquireCommand();
            (command.hasDesiredDirection, command.desiredDirection) = (true, Direction);
            (command.desiredVelocity, command.specialMoves) = (GameDefines.kSprintVelocity, SpecialMoveCommand.PowerDribble);
            command.isFree = false;
        }
    }

    /// <summary>Regression: the player could not turn back until the power dribble was over, and ran past the goal and off the
    /// pitch.</summary>
    [Fact]
    public void PlayersCanTurnBackDuringAPowerDribble()
    {
        var situation = new Situation(0);
        var player = situation.Place(0, 5, 0, 0);
        PowerDribbleController controller = new(situation.Match);
        player.SetOverrideController(controller);
        for (int i = 0; i < 200; i++) player.GetBody().Process(0, 0);
        // Two seconds have to bring him to at least 7 m/s. Within 1.5 s of the reversal he has to
        // run the other way at 2 m/s or more.
        Assert.InRange(player.GetVelocity().x, 70000, long.MaxValue);
        controller.Direction = -FixVector3.UnitX;
        for (int i = 0; i < 150; i++) player.GetBody().Process(0, 0);
        Assert.InRange(player.GetVelocity().x, long.MinValue, -20000);
    }

    /// <summary>
    /// The players get the same commands for the same number of steps, so their playback times
    /// differ only if they enter the clip at different points. A few may coincide, but at least 6
    /// different times are required.
    /// </summary>
    [Fact]
    public void PlayersWhoArePlacedTogetherDoNotMoveInSync()
    {
        var match = Match();
        var times = new HashSet<SFix>();
        foreach (var player in match.GetTeam(0)!.GetPlayers())
        {
            FixVector3 position = new(player.GetPlayerIndex() * 30000, 0, 0);
            var body = TakeOver(match, player, position, default);
            for (int i = 0; i < 3; i++) body.Process(0, 0);
            times.Add(player.GetPlayback().time);
            // Starting in the middle of the clip must not move the player.
            Assert.InRange((player.GetPosition() - position).Magnitude(), 0, 100);
        }
        Assert.InRange(times.Count, 6, 11);
    }

    [Fact]
    public void WithoutAHoldingClipTheBallIsHeldInTheIdleClip()
    {
        // These clips cover only idling and movement, so none shows a player holding the ball. The
        // keeper still has to become the holder.
        var match = Match(TestClips.Load([.. TestClips.Templates()]));
        var keeper = match.GetTeam(0)!.GetPlayerAt(0);
        keeper.GetMatchHumanoid().StartHoldingIdle();
        Assert.Equal("000_idlelevel1", keeper.GetPlayback().anim.GetName());
        Assert.Equal(keeper, match.GetHolder());
    }

    [Fact]
    public void GoalkeepersCarryTheBallBackIntoTheirArea()
    {
        var match = Match();
        var keeper = match.GetTeam(0)!.GetPlayerAt(0);
        // This is 1 or -1, the direction of attack along x. Multiplying by it makes his own half
        // negative, so the same bounds serve both ends.
        long side = match.GetTeam(0)!.GetAttackDirection();
        // Half a metre outside the area at the front, and a metre and a half at the side.
        var outside = new FixVector3(-side * (530000 - 165000), 215000, 0);
        var body = TakeOver(match, keeper, outside, default);
        body.StartHoldingIdle();
        Assert.Equal(keeper, match.GetHolder());

        for (int i = 0; i < 400; i++)
        {
            // The keeper moves first and the ball after him, so the checks below compare both at
            // the end of the same step.
            match.ApplyFrameInput();
            body.Process(0, 0);
            match.GetBall().Process();
            var ball = match.GetBall().CurrentPos();
            // In front of the chest, not under the grass and not in somebody else's hands.
            Assert.InRange((ball - keeper.GetPosition()).FlattenZ().Magnitude(), 0, 8000);
            Assert.InRange(ball.z, 6000, 15000);
        }
        var inside = match.GetBall().CurrentPos();
        // He began 21.5 m to the side and 36.5 m from the centre along x. The ball has to end at
        // most 20.2 m to the side and at least 36.8 m along, so he must move both inwards and
        // back.
        Assert.InRange(inside.y, 0, 202000);
        Assert.InRange(inside.x * side, -530000, -368000);
        Assert.Equal(keeper, match.GetHolder());
    }

    /// <summary>Regression: kicks at chest height went straight to an opponent, or off a defender's back into the own
    /// goal.</summary>
    [Fact]
    public void KicksFromTheGoalkeepersHandsFlyOverPlayersInFrontOfHim()
    {
        // The ball may get at most 6 m behind his position, which is 47 m from the centre, so it
        // never comes 53 m or further out on his side.
        const long behindHim = 60000;
        var match = TestMatch.New();
        while (!match.IsClockRunning()) match.Step(1);
        var keeper = match.GetTeam(0)!.FindGoalkeeper()!;
        long ahead = match.GetTeam(0)!.GetAttackDirection();
        FixVector3 position = new(ahead * -470000, 0, 0);
        match.GetBall().ResetSituation(position.ToSVector3());
        keeper.PlaceAndFace(position, default);
        keeper.GetMatchHumanoid().StartHoldingIdle();
        // The teammate stands 1.2 m in front with his back to the keeper, and the opponent 10 m
        // away facing him, both straight ahead.
        match.GetTeam(0)!.GetPlayerAt(3).PlaceAndFace(position + new FixVector3(ahead * 12000, 0, 0), default);
        match.GetTeam(1)!.GetPlayerAt(9).PlaceAndFace(position + new FixVector3(ahead * 100000, 0, 0), position);

        FixVector3 flown = default;
        // The loop ends with the first step at which the ball is 10 m away, or after 8 s. If the
        // ball never gets that far, the lower bound below fails.
        for (int i = 0; i < 800 && flown.Magnitude() < 100000; i++)
        {
            match.Step(1);
            flown = (match.GetBall().CurrentPos() - position).FlattenZ();
            Assert.True(flown.x * ahead > -behindHim);
        }
        Assert.InRange(flown.Magnitude(), 100000, 110000);
        // The opponent stands at 10 m, so the ball has to be at least 2.5 m high about where it
        // passes him.
        Assert.InRange(match.GetBall().CurrentPos().z, 25000, 100000);
    }

    /// <summary>
    /// A quarter of the excess speed becomes lift: a short pass at 35 m/s is 5 over its limit of
    /// 30, and 5 / 4 = 1.25. The shot is 30 over, but only 10 count, which gives 2.5. A high pass
    /// keeps 41 m/s, so its limit is higher. The tolerance of 20 is 2 mm/s.
    /// </summary>
    [Theory]
    [InlineData(PlayerActionType.ShortPass, 29, 29, 0)]
    [InlineData(PlayerActionType.ShortPass, 35, 30, 1.25)]
    [InlineData(PlayerActionType.HighPass, 41, 41, 0)]
    // The lift grows no further once the kick is 10 m/s too fast.
    [InlineData(PlayerActionType.Shot, 60, 30, 2.5)]
    public void KicksAboveTheMaximumSpeedGetLiftInstead(PlayerActionType action, int requested, int forward, double lift)
    {
        var match = Match();
        match.GetBall().ResetSituation(default);
        var body = TakeOver(match, match.GetTeam(0)!.GetPlayerAt(5), new(20000, 0, 0), default);
        var kick = new BallStriker(body).CapKickPower(action, new(requested * 10000, 0, 0));
        Assert.InRange(kick.x, forward * 10000 - 20, forward * 10000 + 20);
        Assert.InRange(kick.z, lift * 10000 - 20, lift * 10000 + 20);
    }

    /// <summary>
    /// Each of the false cases changes just one argument of the first, so any one of these
    /// conditions is enough to prevent the touch. In the last two, the gap between the distances
    /// shrinks from 2000 to 1000 and 500.
    /// </summary>
    [Fact]
    public void DribblersTouchABallThatSlipsAwayButNotOneJustPlayed()
    {
        Assert.True(BallStriker.NeedsDribbleCatchUp(0, 0, 5000, 7000));
        Assert.False(BallStriker.NeedsDribbleCatchUp(SFix.kDotTwo, 0, 5000, 7000));
        Assert.False(BallStriker.NeedsDribbleCatchUp(0, SFix.kDotTwo, 5000, 7000));
        Assert.False(BallStriker.NeedsDribbleCatchUp(0, 0, 5000, 6000));
        Assert.False(BallStriker.NeedsDribbleCatchUp(0, 0, 6500, 7000));
    }

    [Fact]
    public void HitBoxesFollowTheBody()
    {
        var match = Match();
        var body = TakeOver(match, match.GetTeam(0)!.GetPlayerAt(5), new(100000, 50000, 0), default);
        // The boxes are read only after Process and UpdateHitBoxes, in this order, so that they
        // belong to the current pose. He stands away from the origin, so a head box left there
        // would fail the distance check.
        body.Process(0, 0);
        body.UpdateHitBoxes();
        var head = body.GetHitBoxBounds("head")!;
        var foot = body.GetHitBoxBounds("left_foot")!;
        // The head has to begin 1.3 to 1.75 m above the grass and end at 1.6 to 2.05 m, while the
        // foot may reach 0.1 m below it.
        Assert.InRange(head.Min.z, 13000, 17500);
        Assert.InRange(head.Max.z, 16000, 20500);
        Assert.InRange(foot.Min.z, -1000, 1500);
        Assert.InRange((head.GetCenter() - body.GetPosition()).FlattenZ().Magnitude(), 0, 4000);
        // An unknown name gives null instead of an exception, so callers have to check the result.
        Assert.Null(body.GetHitBoxBounds("tail"));
    }

    /// <summary>The fast powers work on the bits of floats. A wrong result would make a soft pass as loud as a shot.</summary>
    [Theory]
    [InlineData(0f, 0.7f, 0f)]
    [InlineData(0.05f, 0.5f, 0.2236f)]
    [InlineData(0.3f, 0.7f, 0.4305f)]
    [InlineData(1f, 0.9f, 1f)]
    [InlineData(40f, 0.9f, 27.66f)]
    public void TheLoudnessOfAKickGrowsWithItsSpeed(float speed, float exponent, float loudness) =>
        Assert.InRange(MatchHumanoidHelper.FastPow(speed, exponent), loudness * 0.995f, loudness * 1.005f);
}
