using System.Numerics;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Shows each effect on a player in turn, and saves a screenshot of it from close up. EFFECT_PICTURES selects some by
/// name.</summary>
[Trait("Speed", "slow")]
public sealed class EffectScreenshots
{
    static readonly string folder = GetOutputPath("effect-pictures");

    static MatchSimulation Match => Launch.Instance!.Match!;

    static void Send(MatchSignalKind kind, MatchPlayer player, string text, long a, int other = -1) =>
        Launch.Instance!.Signals.Show(
        new(kind, player.GetTeamIndex(), player.GetPlayerIndex(), other, A: a, Text: text) { Time = Match.GetMatchTimeMs() });

    static void SaveScreenshot(string name, Vector3 at, float distance)
    {
        Camera camera = Camera.Main!;
        camera.Node.Find<CameraFollow>()!.Enabled = false;
        Quality.UseBest();
        camera.Node.WorldPosition = at + new Vector3(0, distance * 0.42f, -distance);
        camera.Node.WorldRotation = Maths.Look(at - camera.Node.WorldPosition, Vector3.UnitY);
        (camera.Fov, camera.Near) = (25, 1);
        App.SaveScreenshot(Path.Combine(folder, name + ".png"));
        App.Tick();
        (Quality.Level, Quality.Scale, Quality.Shadows) = (2, 0.5f, Shadows.None);
    }

    [Fact]
    public void EveryEffectIsShownWithoutErrors()
    {
        List<string> errors = [];
        void Note(LogEntry entry) { if (entry.IsError) errors.Add(entry.Text); }
        Directory.CreateDirectory(folder);
        Log.Written += Note;
        string[] selected = (Environment.GetEnvironmentVariable("EFFECT_PICTURES") ?? "").Split(',',
            StringSplitOptions.RemoveEmptyEntries);
        bool IsSelected(string name) => selected.Length == 0 || selected.Contains(name);
        try
        {
            Assert.True(PlayCommand.OpenWindow());
            Quality.Level = 2;
            OpenMatch(new() { Home = "ironquay", Away = "saltmere", UserSide = -1, Seed = 4 });
            WaitSeconds(7);
            MatchPlayerView Runner() =>
                Launch.Instance!.Scene!.Players.Where(view => view.Player.IsOnPitch() && !view.Player.IsGoalkeeper())
                .MaxBy(view => (float)view.Player.GetVelocity().Magnitude()
                    - 3000 * Vector3.Distance(view.GroundPosition, Launch.Instance.Scene.Ball.WorldPosition))!;
            foreach (var (name, seconds) in new[]
            {
                ("Fx_body_buff2", 0.6), ("Fx_body_buff1_Yellow", 0.6), ("Fx_body_fast3", 0.6), ("Fx_body_buff5_yellow", 0.25),
                ("Fx_body_shield_through", 0.35), ("Fx_body_shell", 0.7), ("Target_Ring", 0.6), ("Fx_body_strike3", 0.2),
                ("Fx_Tactics_Blue", 0.6), ("Fx_title", 0.6), ("MotionTrailEffect", 0.8), ("Fx_wings", 0.8),
            })
            {
                if (!IsSelected(name)) continue;
                MatchPlayerView view = Runner();
                Send(MatchSignalKind.PlayerEffect, view.Player, name, (long)EffectAction.Add);
                WaitSeconds(seconds);
                SaveScreenshot(name, view.GroundPosition, 14);
                Send(MatchSignalKind.PlayerEffect, view.Player, name, (long)EffectAction.Delete);
            }
            foreach (string name in new[] { PlayerEffectManager.kChain3Effect, PlayerEffectManager.kChain1Effect })
            {
                if (!IsSelected(name)) continue;
                MatchPlayerView from = Runner();
                bool isToTeammate = name == PlayerEffectManager.kChain3Effect;
                int side = isToTeammate ? from.Player.GetTeamIndex() : 1 - from.Player.GetTeamIndex();
                MatchPlayerView to =
                    Launch.Instance!.Scene!.Players.Where(view => view != from && view.Player.GetTeamIndex() == side
                        && view.Player.IsOnPitch())
                    .MinBy(view => MathF.Abs(Vector3.Distance(view.GroundPosition, from.GroundPosition) - 11))!;
                Send(MatchSignalKind.PlayerChain, from.Player, name, 1, to.Player.GetPlayerIndex());
                WaitSeconds(0.9);
                SaveScreenshot(name, (from.GroundPosition + to.GroundPosition) / 2, 36);
                Send(MatchSignalKind.PlayerChain, from.Player, name, 0, to.Player.GetPlayerIndex());
            }
            if (IsSelected("ball"))
            {
                Ticks(900, () => Match.GetBall().GetMovementL().Magnitude() >= 130000);
                Launch.Instance!.Queue(match => match.GetBall().SetBallTouchState(1, match.GetPossessionPlayer(), 5000));
                WaitSeconds(0.4);
                SaveScreenshot("ball", Launch.Instance.Scene!.Ball.WorldPosition, 24);
            }
            // Last, since it covers everything else.
            if (IsSelected("pause"))
            {
                MatchPanelView.Instance!.Menu.Pause();
                WaitSeconds(0.5);
                App.SaveScreenshot(Path.Combine(folder, "pause.png"));
                App.Tick();
                Assert.Null(Camera.Main);
                foreach (ImageEffect_BlurBox blur in App.Root.All<ImageEffect_BlurBox>().ToArray()) blur.Destroy();
                Assert.NotNull(Camera.Main);
            }
            Assert.Empty(errors);
        }
        finally
        {
            Log.Written -= Note;
            App.Stop();
        }
    }

    [Fact]
    public void PlayersGlowUnderThePointer()
    {
        Directory.CreateDirectory(folder);
        try
        {
            Assert.True(PlayCommand.OpenWindow());
            ScreenCommand.Open(["Home"]);
            WaitSeconds(1.5);
            foreach (string name in (string[])["front", "left"])
            {
                Node man =
                    App.Root.All<Image>().Single(image => image.Node.Path.EndsWith("men/" + name, StringComparison.Ordinal)).Node;
                man.Touched!(new() { Step = PointerStep.Enter });
                WaitSeconds(0.7);
                App.SaveScreenshot(Path.Combine(folder, $"glow-{name}.png"));
                App.Tick();
                man.Touched!(new() { Step = PointerStep.Leave });
                WaitSeconds(1);
            }
            Assert.DoesNotContain(App.Root.All<GlowPrePass>(), pass => pass.Enabled);
        }
        finally
        {
            App.Stop();
        }
    }

    [Fact]
    public void StoryCharactersPlayTheirActions()
    {
        Directory.CreateDirectory(folder);
        List<string> errors = [];
        void Note(LogEntry entry) { if (entry.IsError) errors.Add(entry.Text); }
        Log.Written += Note;
        try
        {
            Assert.True(PlayCommand.OpenWindow());
            ScreenCommand.Open(["Episode", "1"]);
            WaitSeconds(1.5);
            foreach (string action in (string[])["nod", "no", "point", "give", "shake", "crossed", "ball", "cheer"])
            {
                DialogueHelper.Current!.PlayAction("Halvard", action);
                foreach (double after in (double[])[0.25, 0.6])
                {
                    WaitSeconds(after);
                    App.SaveScreenshot(Path.Combine(folder, $"people-{action}-{after}.png"));
                    App.Tick();
                }
                DialogueHelper.Current.PlayAction("Halvard", "stand");
                WaitSeconds(0.7);
            }
            Assert.Empty(errors);
        }
        finally
        {
            Log.Written -= Note;
            App.Stop();
        }
    }
}
