namespace Simulation.Tests;

/// <summary>How a body finds the clip that plays the ball, and where the ball goes then. In the coordinates of the body, forward
/// is -y and left is +x.</summary>
public class ContactTests
{
    static FixVector3 Metres(double x, double y, double z = 0) => new((long)(x * 10000), (long)(y * 10000), (long)(z * 10000));

    static AnimClip Clip(string name) => TestContent.Animations.GetClips().First(clip => clip.GetName() == name);

    static SFix Judge(string clip, PlayerActionType action, double speed, double ballSpeed, FixVector3 ball, FixVector3 contact,
        FixVector3 ideal, SFix reach)
    {
        var body = TestMatch.InPlay().GetTeam(0)!.GetPlayerAt(5).GetMatchHumanoid();
        FixVector3 run = Metres(0, -speed);
        return body.EvaluateBallControl(Clip(clip), action, BallTouchOutcome.Normal, run, run, run, Metres(0, -ballSpeed), ball,
            contact, ideal, 0, reach, 0);
    }

    /// <summary>`x`, `y`: the way from the foot to the ball, in metres. `reach`: in thousandths.</summary>
    [Theory]
    [InlineData("trap_idle_000", 0, 0, 382, 0.55, 0, true)]
    [InlineData("trap_idle_000", 0, 0, 382, 0, -0.55, true)]
    [InlineData("trap_idle_000", 0, 0, 382, -0.65, 0, false)]
    [InlineData("trap_idle_000", 0, 0, 382, 0, 0.65, false)]
    // A running player can wait for the ball, but cannot catch up with it.
    [InlineData("ballcontrol_walk_000", 5, 4, 382, 0, -0.25, true)]
    [InlineData("ballcontrol_walk_000", 5, 4, 382, 0, -0.35, false)]
    [InlineData("ballcontrol_walk_000", 5, 4, 382, 0, 0.8, true)]
    [InlineData("ballcontrol_walk_000", 5, 4, 382, 0, 0.9, false)]
    [InlineData("ballcontrol_walk_045", 5, 4, 382, 0, -0.65, true)]
    [InlineData("ballcontrol_walk_045", 5, 4, 382, 0, -0.75, false)]
    // With a pending kick the reach is small, so that he rarely takes another touch before it.
    [InlineData("ballcontrol_walk_000", 5, 4, 115, 0, 0, false)]
    [InlineData("ballcontrol_walk_000", 5, 4, 115, 0, 0.3, true)]
    public void AFootReachesTheBallsAroundAndBehindIt(string clip, int speed, int ballSpeed, int reach, double x, double y,
        bool reached)
    {
        FixVector3 contact = speed == 0 ? Metres(-0.1, -0.34) : Metres(-0.1, -2.49);
        SFix outcome = Judge(clip, speed == 0 ? PlayerActionType.Trap : PlayerActionType.BallControl, speed, ballSpeed,
            contact + Metres(x, y), contact, contact.WithX(0), new SFix(reach, 1000));
        Assert.Equal(reached ? 1 : 0, outcome);
    }

    [Theory]
    [InlineData(2.94, 0.22, 0.5)]
    [InlineData(2.9, -0.15, 0.5)]
    [InlineData(2.9, -0.9, 0.2)]
    [InlineData(-2.9, -0.9, 0)]
    public void AKeeperDivesInVainOnlyWhenTheShotPassesHim(double x, double y, double outcome)
    {
        FixVector3 hands = Metres(1.9, -0.1);
        SFix judged = Judge("deflect_9miss_mid", PlayerActionType.Deflect, 0, -18, Metres(x, y), hands, hands,
            new SFix(382, 1000));
        Assert.InRange((double)(float)judged, outcome - 0.001, outcome + 0.001);
    }

    /// <summary>Runs along the pitch, and can be told to perform one other action.</summary>
    sealed class Orders(MatchSimulation match, int speed) : PlayerControllerBase(match)
    {
        public PlayerActionType Wish = PlayerActionType.Movement;
        public FixVector3 Aim = FixVector3.UnitX;

        public override int GetReactionDelay() => 0;

        public override void Step(PlayerCommandList commands)
        {
            if (Wish != PlayerActionType.Movement)
            {
                PlayerCommand wish = Add(commands, Wish);
                wish.hasKickMotion = Wish == PlayerActionType.Shot;
                wish.kickMotion.kickPower = new SFix(6, 10);
                wish.kickMotion.kickDirection = Aim;
            }
            Add(commands, PlayerActionType.Movement);
        }

        PlayerCommand Add(PlayerCommandList commands, PlayerActionType action)
        {
            PlayerCommand command = commands.AcquireCommand();
            command.actionType = action;
            command.hasDesiredDirection = command.hasDesiredLookAt = true;
            command.desiredDirection = FixVector3.UnitX;
            command.desiredVelocity = speed;
            command.desiredLookAt = Metres(1000, 0);
            command.isFree = false;
            return command;
        }
    }

    /// <summary>An average player who runs towards the goal, and a ball that comes towards him or rolls away.</summary>
    sealed class Duel
    {
        readonly Situation situation = new(0);
        readonly Orders orders;
        public readonly MatchPlayer Player;
        public Ball Ball => situation.Match.GetBall();
        public MatchSimulation Match => situation.Match;

        public Duel(int place, double x, int speed)
        {
            foreach (MatchPlayer each in situation.Team(0).GetPlayers().Concat(situation.Team(1).GetPlayers()))
            {
                for (var stat = PlayerProperty.PhyBalance; stat <= PlayerProperty.KeeperCatch; stat++)
                    each.GetPlayerData().SetStat((int)stat, new SFix(3, 4), true);
                each.GetPlayerData().SetStat((int)PlayerProperty.PhyAgility, new SFix(3, 4), true);
                each.GetPlayerData().SetStat((int)PlayerProperty.SpecialShotHeight, 0, true);
                each.GetPlayerData().SetStat((int)PlayerProperty.PhyShotPower, SFix.kDotEight, true);
                each.GetPlayerData().Height = 180;
            }
            Player = situation.Place(0, place, x, 0);
            orders = new Orders(Match, speed);
            situation.Ball(x, 25);
            Step(speed == 0 ? 99 : 136);
        }

        public void Step(int steps = 1)
        {
            for (int i = 0; i < steps; i++)
            {
                Player.SetOverrideController(orders);
                orders.SaveAlert = Player.IsGoalkeeper() && orders.Wish == PlayerActionType.Deflect;
                situation.Step();
            }
        }

        /// <summary>Puts the ball where it will be at `ball` when the next step ends, and tells the player what to do with
        /// it.</summary>
        public void Serve(PlayerActionType wish, FixVector3 ball, FixVector3 velocity, FixVector3? aim = null)
        {
            orders.Aim = aim ?? FixVector3.UnitX;
            FixVector3 place = Player.GetPosition() + Player.GetVelocity() / 100;
            Ball.ResetSituation((place + ToPitch(ball - velocity / 100)).ToSVector3());
            Ball.Touch(ToPitch(velocity), PlayerActionType.Interfere, situation.Player(1, 5));
            orders.Wish = wish;
        }

        static FixVector3 ToPitch(FixVector3 seen) => new(-seen.y, seen.x, seen.z);
        public static FixVector3 ToBody(FixVector3 pitch) => new(pitch.y, -pitch.x, pitch.z);
    }

    public sealed record Road(string Clip, PlayerActionType Wish, int Place, double From, int Speed,
        (double X, double Y, double Z) Ball,
        (double X, double Y, double Z) Velocity, int Frame, int Delay, (double X, double Y, double Z) Target, double After,
        int Degrees)
    {
        public override string ToString() => Clip;
    }

    public static TheoryData<Road> Roads => new((Road[])
    [
        new("trap_idle_000", PlayerActionType.Trap, 9, 0, 0, (-.1, -2.83, 0), (0, 5.4, 0), 29, 370, (-.1, -1.05, .16), .4, 0),
        new("ballcontrol_walk_000", PlayerActionType.BallControl, 9, 0, 5, (-.1, -1.01, 0), (0, -5.4, 0), 29, 370,
            (-.1, -2.77, .16), 6.2, 0),
        new("shot_walk_000", PlayerActionType.Shot, 9, 28, 5, (-.1, -1.05, 0), (0, -5.1, 0), 35, 220, (-.1, -2.05, .16), 30.7, 9),
        new("shot_idle_header", PlayerActionType.Shot, 9, 42, 0, (0, -5, 3.45), (0, 11, -2.2), 28, 360, (0, -1.11, 2.07),
            21.7, -10),
        new("deflect_3dive_mid", PlayerActionType.Deflect, 0, -52, 0, (.92, -5.2, 1), (1.7, 14.5, 1.7), 30, 310,
            (1.43, -.8, 1.15), 0, 0),
    ]);

    [Theory]
    [MemberData(nameof(Roads))]
    public void TheBallIsMetWhereItWasExpected(Road road)
    {
        var duel = new Duel(road.Place, road.From, road.Speed);
        duel.Serve(road.Wish, Metres(road.Ball.X, road.Ball.Y, road.Ball.Z),
            Metres(road.Velocity.X, road.Velocity.Y, road.Velocity.Z));
        ClipPlayback clip = duel.Player.GetPlayback();
        for (int i = 0; i < 6 && clip.actionType != road.Wish; i++) duel.Step();

        Assert.Equal(road.Clip, clip.anim.GetName().Replace("_mirror", ""));
        Assert.Equal(road.Frame, clip.contactFrame);
        Assert.InRange((int)(clip.clockMark - clip.startClock), road.Delay - 30, road.Delay);
        FixVector3 target = Duel.ToBody(clip.fitTarget - duel.Player.GetPosition()).WithZ(clip.fitTarget.z);
        Assert.InRange((target - Metres(road.Target.X, road.Target.Y, road.Target.Z)).Magnitude(), 0, 3000);

        while (duel.Match.GetMatchTimeMs() < clip.clockMark) duel.Step();
        Assert.InRange((duel.Ball.PredictL(10) - clip.fitTarget).Magnitude(), 0, 100);
        duel.Step();
        FixVector3 way = duel.Ball.GetMovementL();
        Assert.InRange(way.Magnitude() / 10000.0, road.After - 0.5, road.After + 0.5);
        if (road.Degrees != 0)
            Assert.InRange(Math.Atan2(way.z, way.FlattenZ().Magnitude()) * 180 / Math.PI, road.Degrees - 1.5, road.Degrees + 1.5);
        Assert.Equal(road.Wish == PlayerActionType.Deflect, duel.Match.GetHolder() == duel.Player);

        // The save also reports that the attack of the away team has failed, for the sounds of the crowd.
        int[] sighs = road.Wish == PlayerActionType.Deflect ? [1] : [];
        Assert.Equal(sighs, duel.Match.TakeSignals().Where(signal => signal.Kind == MatchSignalKind.AttackFailedSound)
            .Select(signal => signal.Side));
    }

    /// <summary>Regression: a player with his back to the goal did not turn round, and the ball flew out behind his
    /// heel.</summary>
    [Theory]
    [InlineData(0, 70)]
    [InlineData(0, 110)]
    [InlineData(0, -150)]
    [InlineData(5, 70)]
    [InlineData(5, -150)]
    public void WhoShootsTurnsToWhereTheBallGoes(int speed, int degrees)
    {
        var duel = new Duel(9, 28, speed);
        FixVector3 aim = FixVector3.UnitX.RotateXY(SFix.kPi * degrees / 180);
        duel.Serve(PlayerActionType.Shot, Metres(-.1, speed == 0 ? -.34 : -1.05), Metres(0, speed == 0 ? 0 : -5.1), aim);
        ClipPlayback clip = duel.Player.GetPlayback();
        for (int i = 0; i < 60 && clip.actionType != PlayerActionType.Shot; i++) duel.Step();
        Assert.Equal(PlayerActionType.Shot, clip.actionType);
        while (duel.Match.GetMatchTimeMs() < clip.clockMark) duel.Step();
        Assert.InRange(Math.Abs((float)duel.Player.GetStateVectorC().AngleTo(aim)) * 180 / MathF.PI, 0, 60);
    }

    [Theory]
    [InlineData(0, "deflect_9miss_mid")]
    [InlineData(5, "deflect_9run_mid")]
    public void AKeeperDivesForAShotThatHeDoesNotReach(int speed, string dive)
    {
        var duel = new Duel(0, -52, speed);
        duel.Serve(PlayerActionType.Deflect, Metres(2.9, -9, 1), Metres(0, 25, 2));
        for (int i = 0; i < 40 && duel.Player.GetPlayback().actionType != PlayerActionType.Deflect; i++) duel.Step();

        Assert.Equal(dive, duel.Player.GetPlayback().anim.GetName().Replace("_mirror", ""));
    }

    /// <summary>On the line the ball is still in play, and players must not just wait beside it.</summary>
    [Theory]
    [InlineData(0, 53.1, 20)]
    [InlineData(1, 53.1, 20)]
    [InlineData(1, 20, 33.05)]
    public void ABallThatRestsOnTheLineIsPlayed(int side, double x, double y)
    {
        Situation moment = new();
        MatchPlayer player = moment.Place(side, 4, x - 1, y - 1);
        moment.Ball(x, y);
        for (int i = 0; i < 200 && player.GetBallTakenTime() == 0; i++) moment.Step();
        Assert.InRange(player.GetBallTakenTime(), 1ul, 2000ul);
        Assert.True(moment.Match.IsClockRunning());
    }

    /// <summary>Neither a touch nor the change to the next clip may look like a stop or a sprint.</summary>
    [Fact]
    public void ADribblerKeepsHisPaceThroughEveryTouch()
    {
        var duel = new Duel(9, -40, 5);
        duel.Serve(PlayerActionType.BallControl, Metres(0, -1), Metres(0, -5.4));
        int touches = 0;
        FixVector3 start = duel.Player.GetPosition();
        for (int i = 0; i < 350; i++)
        {
            ulong before = duel.Player.GetBallTakenTime();
            duel.Step();
            if (duel.Player.GetBallTakenTime() != before) touches++;
            Assert.InRange(duel.Player.GetVelocity().Magnitude(), 45000, 58000);
            Assert.InRange((duel.Ball.PredictL(0).FlattenZ() - duel.Player.GetPosition()).Magnitude(), 0, 25000);
        }
        Assert.InRange(touches, 4, 10);
        Assert.InRange((duel.Player.GetPosition() - start).x, 168000, 182000);
    }
}
