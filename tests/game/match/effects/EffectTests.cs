/*
 * Checks headlessly what a match shows and plays: effects on players and the ball, their replay,
 * an animated texture, ball sounds, glow and skill areas. The match tests open a game with a fixed
 * seed, send signals or queue changes to the simulation, advance it by ticks and then inspect the
 * node tree. The remaining tests build or load just the nodes they need. A signal takes effect at
 * once, while a queued change needs ticks before its result can be seen.
 */
using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

public sealed class EffectTests : HeadlessGameTest
{
    /// <summary>If an effect returned to its pool twice, or never, that would only become visible after many minutes of
    /// play.</summary>
    [Fact]
    public void PlayerEffectsStartEndAndAreReused()
    {
        OpenMatch(new() { Seed = 3, UserSide = -1 });
        Launch launch = Launch.Instance!;
        MatchPlayerView view = launch.Scene!.Players[9];
        Node root = view.GetHumanoidInfo().GetEffectRoot()!;
        // Addresses each signal to the same player by taking both indices from the view. The
        // action travels as a number in A and the effect's name in Text.
        void Send(EffectAction action, string name) => launch.Signals.Show(
            new(MatchSignalKind.PlayerEffect, view.Player.GetTeamIndex(), view.Player.GetPlayerIndex(), A: (int)action,
                Text: name));

        Send(EffectAction.Add, "Fx_body_buff2");
        // No tick is needed before this, because the signal creates the effect immediately.
        // Assert.Single also returns that one child.
        Node shown = Assert.Single(root.Children);
        Mark ring = shown.All<Mark>().Single(mark => mark.Shape == MarkShape.Ring);
        // The newest ring hides the older one.
        Send(EffectAction.Add, "Fx_Tactics_Blue");
        Assert.True(ring.Hidden);
        // Deleting the newer ring has to bring back the older one, which was hidden but is still
        // attached.
        Send(EffectAction.Delete, "Fx_Tactics_Blue");
        Assert.False(ring.Hidden);
        Send(EffectAction.Stop, "Fx_body_buff2");
        Send(EffectAction.Delete, "Fx_body_buff2");
        // The second Delete finds nothing left to remove. It must neither fail nor put the same
        // object into the pool again.
        Send(EffectAction.Delete, "Fx_body_buff2");
        Assert.Empty(root.Children);
        Send(EffectAction.Add, "Fx_body_buff2");
        Send(EffectAction.Add, "MotionTrailEffect");
        Send(EffectAction.Delete, "MotionTrailEffect");
        // An unknown name must add no node, so the buff from above stays the only child, and the
        // check of the warnings below shows that it is ignored silently.
        Send(EffectAction.Add, "not an effect");
        Assert.Single(root.Children);
        App.Tick();
        Assert.Empty(warnings);
    }

    /// <summary>Several effects can change on one player in the same frame. Those that have already ended in it must not stay
    /// visible for the whole replay.</summary>
    [Fact]
    public void AReplayShowsTheEffectsOfEachMoment()
    {
        OpenMatch(new() { Seed = 3, UserSide = -1 });
        Launch launch = Launch.Instance!;
        GoalReplay replay = launch.Scene!.Replay!;
        MatchPlayerView view = launch.Scene.Players[9];
        void Send(EffectAction action, string name) => launch.Signals.Show(new(MatchSignalKind.PlayerEffect,
            view.Player.GetTeamIndex(), view.Player.GetPlayerIndex(), A: (int)action, Text: name));

        Ticks(20);
        // Marks a recorded frame shortly before the effects begin. With 20 recorded frames, this
        // would be 15.
        int before = replay.GetReplayFrameCount() - 5;
        // There is no tick between these three signals, so they fall into the same frame. The
        // first effect has then already ended when the frame is recorded.
        Send(EffectAction.Add, "Fx_body_buff2");
        Send(EffectAction.Delete, "Fx_body_buff2");
        Send(EffectAction.Add, "Fx_Tactics_Blue");
        Ticks(10);
        launch.Queue(match => match.EnterPlayback());
        Ticks(2);
        Assert.True(replay.IsShowing);
        // While paused, the replay stays at the position set below instead of playing on during
        // the tick.
        replay.IsPaused = true;
        // The later frame is checked first, so the second step jumps backwards and must also
        // remove an effect that is already on show.
        foreach (var (frame, shown) in new[] { (replay.GetReplayFrameCount() - 2, "Fx_Tactics_Blue"), (before, "") })
        {
            replay.PlaybackPosition = frame;
            Ticks(1);
            // Joining the names checks number and order at once: a buff left over from the same
            // frame would appear as an extra name.
            Assert.Equal(shown, string.Join(" ", view.GetHumanoidInfo().ReplayEffectRoot.Children.Select(effect => effect.Name)));
        }
    }

    /// <summary>The effect also has to end when the goalkeeper catches the ball, without kicking it.</summary>
    [Fact]
    public void ABallEffectEndsWhenTheOtherTeamWinsTheBall()
    {
        OpenMatch(new() { Seed = 3, UserSide = -1, StartAt = 7000 });
        Launch launch = Launch.Instance!;
        BallView ball = launch.Scene!.Ball.Find<BallView>()!;
        MatchTeam shooting = launch.Match!.GetTeam(0)!, saving = launch.Match.GetTeam(1)!;
        // The change of possession is queued for the simulation, and two ticks let it be carried
        // out and reach the ball's view before the caller checks it.
        void GiveBall(MatchTeam side, int place)
        {
            launch.Queue(match => match.Possession.GiveTo(side.GetPlayerAt(place)));
            App.Tick();
            App.Tick();
        }

        GiveBall(shooting, 9);
        launch.Signals.Show(new(MatchSignalKind.BallEffect, 0, shooting.GetPlayerAt(9).GetPlayerIndex(), A: 4000,
            Text: "Fx_ball_trail")
        { Time = launch.Match.GetMatchTimeMs() });
        // Giving the ball to the same player again must not end the effect. Only the change to the
        // other team below may do that.
        GiveBall(shooting, 9);
        Assert.Equal(1, ball.Count);
        GiveBall(saving, 0);
        Assert.Equal(0, ball.Count);
    }

    /// <summary>Two golden arcs mark a team of champions. They lie at the feet of the ball carrier only, not of everybody who has
    /// had the ball.</summary>
    [Fact]
    public void TheChampionEffectFollowsTheBallCarrier()
    {
        TeamData champions = GameContent.Instance.LineUp("redmoor");
        // Only the first team gets the title, so arcs at the feet of a player with team index 1
        // would be an error.
        champions.ActivateClubTitle.Add(102);
        OpenMatch(new() { Seed = 3, UserSide = -1, Teams = [champions, GameContent.Instance.LineUp("bluehaven")] });
        HashSet<int> carriers = [];
        for (int i = 0; i < 40 * App.Rate; i++)
        {
            App.Tick();
            // This is empty while nobody carries arcs, for example when the other team has the
            // ball, so both no player and one player are accepted.
            MatchPlayerView[] now =
                [.. Launch.Instance!.Scene!.Players.Where(view =>
                    view.GetHumanoidInfo().GetEffectRoot()!.Find("Fx_title") != null)];
            Assert.True(now.Length < 2);
            if (now.Length == 1) carriers.Add(now[0].Player.GetPlayerIndex());
            Assert.All(now, view => Assert.Equal(0, view.Player.GetTeamIndex()));
        }
        // Without this check, the test would also pass if the arcs never appeared or stayed with
        // one player.
        Assert.True(carriers.Count > 2);
    }

    [Fact]
    public void ATextureAnimationCanRestartAfterItWasDisabled()
    {
        Node node = new("flame");
        node.Add<Model>();
        // With fps equal to the tick rate, the animation advances about one cell per tick, so six
        // ticks bring it past index 3.
        AnimatedTextureUV flame = node.Add<AnimatedTextureUV>(x => (x.totalCells, x.fps, x.loop) = (16, App.Rate, true));
        flame.Play();
        Ticks(6);
        Assert.True(flame.index > 3);
        // The 16 cells form a grid of 4 by 4, so each covers 1/4 = 0.25 of the texture in both
        // directions.
        Assert.Equal(new(0.25f, 0.25f), node.Find<Model>()!.Material.Tiling);
        // Switching the node off interrupts the running animation. Play must work again afterwards
        // and not take it for still running.
        node.Active = false;
        node.Active = true;
        flame.Play();
        Ticks(6);
        Assert.True(flame.index > 3);

        // Without cells, the animation would loop forever.
        flame.Stop();
        flame.totalCells = 0;
        flame.Play();
        Assert.False(flame.isPlaying);
    }

    /// <summary>Every kind of contact with the ball has its sound, and so has everything that the ball hits.</summary>
    [Theory]
    [InlineData(PlayerActionType.Header, "header")]
    [InlineData(PlayerActionType.Trap, "trap")]
    [InlineData(PlayerActionType.Catch, "save")]
    [InlineData(PlayerActionType.Sliding, "tackle")]
    [InlineData(PlayerActionType.BallControl, "touch")]
    [InlineData(PlayerActionType.Shot, "")]
    public void BallSoundsDependOnTheContact(PlayerActionType action, string expected)
    {
        BallSounds sounds = Assets.Make("Audio/Audios", App.Scene)!.Find<BallSounds>("ball")!;
        App.Tick();
        sounds.Touch(action, 0.6f);
        Assert.Equal(expected, sounds.LastSound);
        // An impact replaces the sound of the contact, whichever action came before it.
        sounds.PlayImpact(BallObstacle.GoalFrame, 0.5f);
        Assert.Equal("post", sounds.LastSound);
        Assert.Empty(warnings);
    }

    /// <summary>A glow that fades comes ever closer to black without reaching it. Without a threshold, it would be rendered
    /// forever.</summary>
    [Fact]
    public void AGlowEndsAndItsTextureFollowsTheWindowSize()
    {
        Texture texture = new(680, 680);
        Camera camera = new Node("film").Add<Camera>(x => x.Target = texture);
        GlowPrePass pass = new Node("glow", camera.Node).Add<GlowPrePass>(x => x.SourceCamera = camera);
        GlowObject man = new Node("man", camera.Node).Add<GlowObject>(x => x.GlowColor = new(1, 0, 0, 1));
        Model body = man.Node.Add<Model>();
        App.Tick();
        Assert.False(man.IsGlowing || man.Enabled);

        man.SetHovered(true);
        App.Tick();
        // One tick moves the red channel from 0 towards 1 by 10 * App.Delta, so the glow fades in
        // and doesn't jump.
        Assert.Equal(10 * App.Delta, body.Material.Get("_GlowColor").X, 0.001);
        Ticks(90);
        // The colour has to reach its target exactly. The object then stops updating itself,
        // although it still glows.
        Assert.Equal((new Vector4(1, 0, 0, 1), true, false), (man.CurrentColor, man.IsGlowing, man.Enabled));
        // The blurred texture has a quarter of the target's width and height: 680 / 4 = 170, and
        // 1020 / 4 = 255 after the resize.
        Assert.Equal((170, 170), (pass.blurredTexture.Width, pass.blurredTexture.Height));
        texture.Resize(1020, 1020);
        App.Tick();
        Assert.Equal(255, pass.blurredTexture.Width);
        man.SetHovered(false);
        Ticks(90);
        Assert.False(man.IsGlowing || man.Enabled);
    }

    /// <summary>The area of a skill lies ahead of the player, whichever way his team attacks, and is mirrored on the other
    /// wing.</summary>
    [Fact]
    public void ASkillAreaIsOutlinedOnBothWings()
    {
        OpenMatch(new() { Seed = 3, UserSide = -1 });
        // One player of each team, so that both directions of attack are covered.
        MatchPlayer[] players = [Launch.Instance!.Match!.GetTeam(0)!.GetPlayerAt(5),
            Launch.Instance.Match.GetTeam(1)!.GetPlayerAt(5)];
        DrawArea area = DrawArea.Instance!;
        foreach (MatchPlayer player in players)
        {
            int side = player.GetTeam().GetDefendedSide();
            area.AddLine([-309999, 100000, -150000, 250000], player);
            // This second area must add no lines: the eight below are four edges on each of the
            // two wings, all from the first area.
            area.AddLine([0, 0, 10000, 10000], player);
            Mark[] lines = [.. area.Lines];
            Assert.Equal(8, lines.Length);
            // 10000 units are one metre. The edge runs from 100000 to 250000, so its centre is at
            // 17.5 and its length is 15. The sign of X follows the defended side.
            Assert.Equal((30 * side, 17.5f, 15),
                (lines[0].Node.Position.X, lines[0].Node.Position.Z, MathF.Round(lines[0].Size.X)));
            Assert.Equal(-17.5f, lines[4].Node.Position.Z);
            // The area is shared by both rounds, so lines left over here would be counted for the
            // next player.
            area.Hide();
            Assert.Empty(area.Lines);
        }
    }
}
