namespace Simulation.Tests;

/// <summary>How a body finds the clip that plays the ball, and where the ball goes then. In the coordinates of the body, forward
/// is -y and left is +x.</summary>
public class ContactTests
{
    static FixVector3 Metres(double x, double y, double z = 0) => new((long)(x * 10000), (long)(y * 10000), (long)(z * 10000));

    static AnimClip Clip(string name) => TestContent.Animations.GetClips().First(clip => clip.GetName() == name);

    static ContactOutcome Judge(string clip, PlayerActionType action, double speed, double ballSpeed, FixVector3 ball,
        FixVector3 contact, FixVector3 ideal, SFix reach)
    {
        FixVector3 run = Metres(0, -speed);
        var moment = new ContactMoment
        {
            clip = Clip(clip), touch = contact, entryVelocity = run, contactVelocity = run, followVelocity = run,
        };
        var command = new PlayerCommand { actionType = action };
        return ContactReach.EvaluateBallControl(command, moment, Metres(0, -ballSpeed), ball, ideal, reach, 0);
    }

    /// <summary>`x`, `y`: offset of the ball from the foot, in metres. `reach`: tolerance in mm.</summary>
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
    // With a pending kick the reach is small, so that the player rarely takes another touch before it.
    [InlineData("ballcontrol_walk_000", 5, 4, 115, 0, 0, false)]
    [InlineData("ballcontrol_walk_000", 5, 4, 115, 0, 0.3, true)]
    public void PlayersReachBallsAroundAndBehindTheirFoot(string clip, int speed, int ballSpeed, int reach, double x, double y,
        bool reached)
    {
        FixVector3 contact = speed == 0 ? Metres(-0.1, -0.34) : Metres(-0.1, -2.49);
        ContactOutcome outcome = Judge(clip, speed == 0 ? PlayerActionType.Trap : PlayerActionType.BallControl, speed, ballSpeed,
            contact + Metres(x, y), contact, contact.WithX(0), new SFix(reach, 1000));
        Assert.Equal(reached ? ContactOutcome.Reached : ContactOutcome.OutOfReach, outcome);
    }

    [Theory]
    [InlineData(2.94, 0.22, ContactOutcome.MustDive)]
    [InlineData(2.9, -0.15, ContactOutcome.MustDive)]
    [InlineData(2.9, -0.9, ContactOutcome.TooEarly)]
    [InlineData(-2.9, -0.9, ContactOutcome.OutOfReach)]
    public void GoalkeepersOnlyDiveHopelesslyForShotsThatPassThem(double x, double y, ContactOutcome outcome)
    {
        FixVector3 hands = Metres(1.9, -0.1);
        Assert.Equal(outcome, Judge("deflect_9miss_mid", PlayerActionType.Deflect, 0, -18, Metres(x, y), hands, hands,
            new SFix(382, 1000)));
    }

    /// <summary>Controller that runs along the pitch, and can be told to perform one other action.</summary>
    sealed class ScriptedController(MatchSimulation match, int speed) : PlayerControllerBase(match)
    {
        public PlayerActionType Action = PlayerActionType.Movement;
        public FixVector3 Aim = FixVector3.UnitX;

        public override int GetReactionDelay() => 0;

        public override void Step(PlayerCommandList commands)
        {
            if (Action != PlayerActionType.Movement)
            {
                PlayerCommand command = Add(commands, Action);
                command.hasKickMotion = Action == PlayerActionType.Shot;
                command.kickMotion.kickPower = new SFix(6, 10);
                command.kickMotion.kickDirection = Aim;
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
    sealed class ContactScene
    {
        readonly Situation situation = new(0);
        readonly ScriptedController controller;
        public readonly MatchPlayer Player;
        public Ball Ball => situation.Match.GetBall();
        public MatchSimulation Match => situation.Match;

        public ContactScene(int playerIndex, double x, int speed)
        {
            foreach (MatchPlayer player in situation.Team(0).GetPlayers().Concat(situation.Team(1).GetPlayers()))
            {
                for (var stat = PlayerProperty.PhyBalance; stat <= PlayerProperty.KeeperCatch; stat++)
                    player.GetPlayerData().SetStat((int)stat, new SFix(3, 4), true);
                player.GetPlayerData().SetStat((int)PlayerProperty.PhyAgility, new SFix(3, 4), true);
                player.GetPlayerData().SetStat((int)PlayerProperty.SpecialShotHeight, 0, true);
                player.GetPlayerData().SetStat((int)PlayerProperty.PhyShotPower, SFix.kDotEight, true);
                player.GetPlayerData().Height = 180;
            }
            Player = situation.Place(0, playerIndex, x, 0);
            controller = new ScriptedController(Match, speed);
            situation.Ball(x, 25);
            Step(speed == 0 ? 99 : 136);
        }

        public void Step(int steps = 1)
        {
            for (int i = 0; i < steps; i++)
            {
                Player.SetOverrideController(controller);
                controller.SaveAlert = Player.IsGoalkeeper() && controller.Action == PlayerActionType.Deflect;
                situation.Step();
            }
        }

        /// <summary>Puts the ball where it will be at `ball` when the next step ends, and tells the player what to do with
        /// it.</summary>
        public void PlayBall(PlayerActionType action, FixVector3 ball, FixVector3 velocity, FixVector3? aim = null)
        {
            controller.Aim = aim ?? FixVector3.UnitX;
            FixVector3 position = Player.GetPosition() + Player.GetVelocity() / 100;
            Ball.ResetSituation((position + ToPitch(ball - velocity / 100)).ToSVector3());
            Ball.Touch(ToPitch(velocity), PlayerActionType.Interfere, situation.Player(1, 5));
            controller.Action = action;
        }

        static FixVector3 ToPitch(FixVector3 body) => new(-body.y, body.x, body.z);
        public static FixVector3 ToBody(FixVector3 pitch) => new(pitch.y, -pitch.x, pitch.z);
    }

    public sealed record ContactCase(string Clip, PlayerActionType Action, int PlayerIndex, double StartX, int Speed,
        (double X, double Y, double Z) Ball, (double X, double Y, double Z) Velocity, int Frame, int Delay,
        (double X, double Y, double Z) Target, double SpeedAfter, int Elevation)
    {
        public override string ToString() => Clip;
    }

    public static TheoryData<ContactCase> ContactCases => new((ContactCase[])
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
    [MemberData(nameof(ContactCases))]
    public void TheBallIsPlayedWhereTheClipExpectsIt(ContactCase test)
    {
        var scene = new ContactScene(test.PlayerIndex, test.StartX, test.Speed);
        scene.PlayBall(test.Action, Metres(test.Ball.X, test.Ball.Y, test.Ball.Z),
            Metres(test.Velocity.X, test.Velocity.Y, test.Velocity.Z));
        ClipPlayback clip = scene.Player.GetPlayback();
        for (int i = 0; i < 6 && clip.actionType != test.Action; i++) scene.Step();

        Assert.Equal(test.Clip, clip.anim.GetName().Replace("_mirror", ""));
        Assert.Equal(test.Frame, clip.contactFrame);
        Assert.InRange((int)(clip.clockMark - clip.startClock), test.Delay - 30, test.Delay);
        FixVector3 target = ContactScene.ToBody(clip.fitTarget - scene.Player.GetPosition()).WithZ(clip.fitTarget.z);
        Assert.InRange((target - Metres(test.Target.X, test.Target.Y, test.Target.Z)).Magnitude(), 0, 3000);

        while (scene.Match.GetMatchTimeMs() < clip.clockMark) scene.Step();
        Assert.InRange((scene.Ball.PredictL(10) - clip.fitTarget).Magnitude(), 0, 100);
        scene.Step();
        FixVector3 velocity = scene.Ball.GetMovementL();
        Assert.InRange(velocity.Magnitude() / 10000.0, test.SpeedAfter - 0.5, test.SpeedAfter + 0.5);
        if (test.Elevation != 0)
            Assert.InRange(Math.Atan2(velocity.z, velocity.FlattenZ().Magnitude()) * 180 / Math.PI, test.Elevation - 1.5,
                test.Elevation + 1.5);
        Assert.Equal(test.Action == PlayerActionType.Deflect, scene.Match.GetHolder() == scene.Player);

        // The save also reports that the attack of the away team has failed, for the sounds of the crowd.
        int[] failedAttacks = test.Action == PlayerActionType.Deflect ? [1] : [];
        Assert.Equal(failedAttacks, scene.Match.TakeSignals().Where(signal => signal.Kind == MatchSignalKind.AttackFailedSound)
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
    public void ShootersTurnInTheDirectionOfTheShot(int speed, int degrees)
    {
        var scene = new ContactScene(9, 28, speed);
        FixVector3 aim = FixVector3.UnitX.RotateXY(SFix.kPi * degrees / 180);
        scene.PlayBall(PlayerActionType.Shot, Metres(-.1, speed == 0 ? -.34 : -1.05), Metres(0, speed == 0 ? 0 : -5.1), aim);
        ClipPlayback clip = scene.Player.GetPlayback();
        for (int i = 0; i < 60 && clip.actionType != PlayerActionType.Shot; i++) scene.Step();
        Assert.Equal(PlayerActionType.Shot, clip.actionType);
        while (scene.Match.GetMatchTimeMs() < clip.clockMark) scene.Step();
        Assert.InRange(Math.Abs((float)scene.Player.GetStateVectorC().AngleTo(aim)) * 180 / MathF.PI, 0, 60);
    }

    [Theory]
    [InlineData(0, "deflect_9miss_mid")]
    [InlineData(5, "deflect_9run_mid")]
    public void GoalkeepersAlsoDiveForShotsOutOfReach(int speed, string dive)
    {
        var scene = new ContactScene(0, -52, speed);
        scene.PlayBall(PlayerActionType.Deflect, Metres(2.9, -9, 1), Metres(0, 25, 2));
        for (int i = 0; i < 40 && scene.Player.GetPlayback().actionType != PlayerActionType.Deflect; i++) scene.Step();

        Assert.Equal(dive, scene.Player.GetPlayback().anim.GetName().Replace("_mirror", ""));
    }

    /// <summary>A ball on the line is still in play: players must not just wait beside it.</summary>
    [Theory]
    [InlineData(0, 53.1, 20)]
    [InlineData(1, 53.1, 20)]
    [InlineData(1, 20, 33.05)]
    public void ABallThatRestsOnTheLineIsPlayed(int side, double x, double y)
    {
        Situation situation = new();
        MatchPlayer player = situation.Place(side, 4, x - 1, y - 1);
        situation.Ball(x, y);
        for (int i = 0; i < 200 && player.GetBallTakenTime() == 0; i++) situation.Step();
        Assert.InRange(player.GetBallTakenTime(), 1ul, 2000ul);
        Assert.True(situation.Match.IsClockRunning());
    }

    /// <summary>Neither a touch nor the change to the next clip may look like a stop or a sprint.</summary>
    [Fact]
    public void DribblersKeepTheirSpeedWithEveryTouch()
    {
        var scene = new ContactScene(9, -40, 5);
        scene.PlayBall(PlayerActionType.BallControl, Metres(0, -1), Metres(0, -5.4));
        int touches = 0;
        FixVector3 start = scene.Player.GetPosition();
        for (int i = 0; i < 350; i++)
        {
            ulong before = scene.Player.GetBallTakenTime();
            scene.Step();
            if (scene.Player.GetBallTakenTime() != before) touches++;
            Assert.InRange(scene.Player.GetVelocity().Magnitude(), 45000, 58000);
            Assert.InRange((scene.Ball.PredictL(0).FlattenZ() - scene.Player.GetPosition()).Magnitude(), 0, 25000);
        }
        Assert.InRange(touches, 4, 10);
        Assert.InRange((scene.Player.GetPosition() - start).x, 168000, 182000);
    }
}
