namespace Simulation.Tests;

public class BallBodyContactTests
{
    static readonly SFix quarter = SFix.kPiOver2;

    static AnimClip Clip(string name) => TestContent.Animations.GetClips().First(clip => clip.GetName() == name);

    /// <summary>The ankles of a standing player are below his hips. Those of a running player stay within the distance and height
    /// of a stride.</summary>
    [Fact]
    public void AnklePositionsFollowTheClip()
    {
        AnimClip still = TestClips.Load().GetClip(0);
        FixVector3 left = BallBodyContact.GetAnklePosition(TestClips.Rig, true, still, 0);
        Assert.InRange(FixVector3.Distance(new(950, 0, 800), left), 0, 3);

        AnimClip run = Clip("ballcontrol_walk_000");
        for (int frame = 0; frame < run.Info.contactFrame; frame++)
        {
            FixVector3 apart = run.GetAnkles(frame).LeftAnklePosition - run.GetAnkles(frame).RightAnklePosition;
            Assert.InRange(apart.Magnitude(), 500, 15000);
            Assert.InRange(run.GetAnkles(frame).LeftAnklePosition.z, 500, 9000);
        }
        FixVector3 movement = run.GetAnkles(11).LeftAnklePosition - run.GetAnkles(9).LeftAnklePosition;
        Assert.Equal(movement / 3, run.GetAnkles(10).LeftAnkleVelocity);
    }

    [Fact]
    public void TheMatrixCacheMatchesSeparatelyComputedBones()
    {
        AnimClip run = Clip("ballcontrol_walk_045");
        Rig rig = TestContent.Rig;
        FixVector3 position = new(120000, -80000, 0), scale = new(10300, 10300, 10300);
        var all = new SFixMatrix[rig.Nodes.Count];
        BallBodyContact.FillNodeMatrixCache(all, rig, run, 20, quarter, position, scale, true);
        for (int i = 0; i < all.Length; i++)
        {
            FixVector3 root = position;
            Assert.Equal(all[i], BallBodyContact.GetNodeMatrix(rig, rig.Nodes[i].name, run, 20, quarter, ref root, scale, true,
                false));
            Assert.InRange(FixVector3.Distance(position, BallBodyContact.PositionOf(all[i])), 0, 20000);
            Assert.Equal((position.x, position.y), (root.x, root.y));
        }
        // The scale makes this player 3% taller than the average.
        int neck = rig.Nodes.ToList().FindIndex(node => node.name == "neck");
        Assert.InRange(BallBodyContact.PositionOf(all[neck]).z, 14000, 16000);
    }

    [Theory]
    [InlineData(2.5, 1.5, false)]
    [InlineData(2.5, 1.7, true)]
    [InlineData(-3, 0.1, true)]
    public void TheForwardConeOpensTowardsTheOpponentsGoal(double x, double y, bool outside) =>
        Assert.Equal(outside, BallBodyContact.IsOutsideForwardCone(-1, default, new((float)x, (float)y, 0)));

    [Fact]
    public void SprintSpeedsDependOnThePlayersTopSpeed()
    {
        Assert.Equal(new SFix(59, 10), BallBodyContact.RemapSprintSpeed(new SFix(59, 10), 8, 7));
        Assert.Equal((SFix)7, BallBodyContact.RemapSprintSpeed(8, 8, 7));
        Assert.Equal(new SFix(75, 10), BallBodyContact.RemapSprintSpeed(9, 8, 7));
    }

    /// <summary>An average player who runs towards the opponents' goal. `distance`: from the centre of the goal line.</summary>
    sealed class Scene
    {
        public readonly MatchSimulation Match;
        public readonly MatchPlayer Player;
        public readonly ClipPlayback Playback = new();
        public readonly HumanoidMotionState State = new();
        public readonly FixVector3 Forward;

        public Scene(string clip, long distance, int side = 0)
        {
            Match = new MatchSimulation(TestContent.Options(), TestContent.LineUp("redmoor"), TestContent.LineUp("bluehaven"));
            Match.SetHoldFlag();
            foreach (MatchPlayer player in Match.GetTeam(0)!.GetPlayers().Concat(Match.GetTeam(1)!.GetPlayers()))
                for (var stat = PlayerProperty.PhyBalance; stat <= PlayerProperty.KeeperCatch; stat++)
                    player.GetPlayerData().SetStat((int)stat, new SFix(3, 4), true);
            foreach (MatchPlayer player in Match.GetTeam(side)!.GetPlayers())
            {
                player.GetPlayerData().SetStat((int)PlayerProperty.SpecialShotHeight, SFix.kZero, true);
                player.GetPlayerData().SetStat((int)PlayerProperty.PhyShotPower, SFix.kDotEight, true);
            }

            MatchTeam team = Match.GetTeam(side)!;
            Player = team.GetPlayerAt(9);
            Forward = FixVector3.UnitX * team.GetAttackDirection();
            FixVector3 position = Forward.WithLength(530000 - distance);
            Player.PlaceAndFace(position, Forward * 53);
            Match.GetBall().ResetSituation((position + Forward * 6 / 10).ToSVector3());
            Match.GetBall().Touch(Forward * 4, PlayerActionType.BallControl, Player);

            Playback.anim = Clip(clip);
            Playback.frame = Playback.anim.Info.contactFrame;
            State.heading = quarter * team.GetAttackDirection();
            State.direction = State.facing = Forward;
        }

        public SVector3 Shoot(FixVector3 aim, SFix power)
        {
            PlayerPairMotion kick = Playback.command.kickMotion;
            kick.kickDirection = kick.aimDirection = aim;
            kick.kickPower = power;
            SFix spinX = default, spinY = default, spinZ = default;
            return BallBodyContact.ComputeKick(Match, Player, Playback, State, default, ref spinX, ref spinY, ref spinZ);
        }
    }

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void ShotsOnTheRunAreHardAndLow(int side)
    {
        var scene = new Scene("shot_walk_000", 180000, side);
        SVector3 shot = scene.Shoot(scene.Forward, SFix.kDotSix);
        Assert.Equal(30.7, (float)shot.GetLength(), 1.0);
        Assert.InRange((float)(SFix.Atan2(shot.z, shot.Get2D().GetLength()) * 180 / SFix.kPi), 5, 13);
        Assert.True(shot.x * scene.Match.GetTeam(side)!.GetAttackDirection() > 29);
    }

    /// <summary>The sign of the error depends on the side of the pitch. If it were wrong, the inaccurate shots of one team would
    /// go towards the goal.</summary>
    [Theory]
    [InlineData(0, 1)]
    [InlineData(0, -1)]
    [InlineData(1, 1)]
    [InlineData(1, -1)]
    public void InaccurateShotsPassThePostAtWhichTheyWereAimed(int side, int post)
    {
        var scene = new Scene("shot_walk_000", 180000, side);
        int misses = 0;
        for (int i = 0; i < 300; i++)
        {
            SVector3 shot = scene.Shoot((scene.Forward + new FixVector3(0, 20000 * post, 0)).Normalized(), SFix.kDotSix);
            SFix offset = shot.y / SFix.Abs(shot.x) * 17;
            if (SFix.Abs(offset) < 4) continue;
            Assert.Equal(post, SFixMath.Sign(offset));
            misses++;
        }
        Assert.InRange(misses, 5, 100);
    }

    [Fact]
    public void DribblersPlayTheBallAheadOfThemselves()
    {
        var scene = new Scene("ballcontrol_walk_000", 530000);
        scene.Playback.command.desiredDirection = scene.Forward;
        scene.Playback.command.desiredVelocity = 5;
        SFix spinX = default, spinY = default;
        SVector3 touch = BallBodyContact.ComputeDribbleTouch(scene.Match.GetBall(), scene.Player, new(1, 0, 0), quarter, quarter,
            new(5, 0, 0), scene.Playback, scene.Playback.frame, scene.State, ref spinX, ref spinY, default);
        // The ball is faster than the player. Otherwise it would stay under his feet.
        Assert.Equal(6.3, (float)touch.x, 0.5);
        Assert.Equal(0, (float)touch.y, 0.1);
        Assert.True(spinY > 0);
    }

    /// <summary>A player with perfect ball control makes no errors. Those of other players stay between 0 and 1.</summary>
    [Theory]
    [InlineData(100, true)]
    [InlineData(40, false)]
    public void BallControlPreventsErrors(int control, bool perfect)
    {
        var scene = new Scene("ballcontrol_walk_000", 530000);
        scene.Player.GetPlayerData().SetStat((int)PlayerProperty.TechBallControl, new SFix(control, 100), true);
        scene.Match.GetBall().Touch(new(-250000, 0, 0), PlayerActionType.Shot, null);
        BallBodyContact.ComputeTouchErrorFactors(scene.Match, scene.Player, new(1, 0, 0),
            out SFix distance, out SFix height, out SFix movement);
        foreach (SFix error in (SFix[])[distance, height, movement]) Assert.InRange((float)error, 0, perfect ? 0 : 1);
        Assert.Equal(perfect, distance == 0);
    }
}
