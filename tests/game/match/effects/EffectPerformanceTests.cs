using System.Globalization;
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>Measures what each effect adds to a frame, in ms of CPU time of all threads together. Frames with and without it
/// alternate, so that other programs distort the result little. Writes the results to a file.</summary>
[Trait("Speed", "slow")]
public sealed class EffectPerformanceTests
{
    const int pairs = 16;

    readonly List<string> lines = [];

    [DllImport("libc")] static extern int clock_gettime(int clock, long[] secondsAndNanoseconds);

    static double GetCpuTime()
    {
        const int allThreads = 2;
        long[] time = new long[2];
        clock_gettime(allThreads, time);
        return time[0] * 1000 + time[1] / 1e6;
    }

    static double MeasureFrame()
    {
        double start = GetCpuTime();
        Renderer.Draw();
        Window.Present();
        return GetCpuTime() - start;
    }

    void Compare(string name, Action<bool> setEnabled)
    {
        List<double> with = [], without = [];
        for (int i = 0; i < 2 * pairs + 4; i++)
        {
            setEnabled(i % 2 == 0);
            double cost = MeasureFrame();
            if (i >= 4) (i % 2 == 0 ? with : without).Add(cost);
        }
        setEnabled(true);
        with.Sort();
        without.Sort();
        // No single effect may cost as much as everything else together.
        Assert.True(with[pairs / 2] < 2 * without[pairs / 2],
            $"{name}: {with[pairs / 2]:0.0} ms, {without[pairs / 2]:0.0} without it");
        lines.Add(string.Create(CultureInfo.InvariantCulture,
            $"{name,-34} {with[pairs / 2] - without[pairs / 2],6:0.00}   {with[pairs / 2],6:0.0} with it"));
    }

    [Fact]
    public void NoEffectDoublesTheCostOfAFrame()
    {
        try
        {
            Assert.True(PlayCommand.OpenWindow());
            // The seed determines the time of day.
            foreach (var (mood, seed) in new[] { ("by day", 4u), ("in the evening", 5u) })
            {
                lines.Add(mood);
                OpenMatch(new() { Home = "ironquay", Away = "saltmere", UserSide = -1, Seed = seed });
                MeasureMatch();
            }
            File.WriteAllLines(GetOutputPath("effect-costs.txt"), lines);
        }
        finally
        {
            App.Stop();
        }
    }

    [Fact]
    public void NoMenuEffectDoublesTheCostOfAFrame()
    {
        try
        {
            Assert.True(PlayCommand.OpenWindow());
            ScreenCommand.Open(["Home"]);
            WaitSeconds(1.5);
            Node man = App.Root.All<Image>()
                .Single(image => image.Node.Path.EndsWith("men/front", StringComparison.Ordinal)).Node;
            man.Touched!(new() { Step = PointerStep.Enter });
            WaitSeconds(0.7);
            GlowPrePass pass = App.Root.All<GlowPrePass>().Single(candidate => candidate.Enabled);
            Image light = App.Root.All<GlowComposite>().Single(glow => glow.Source == pass).Node.Require<Image>();
            Camera glowCamera = pass.Node.Require<Camera>();
            Compare("glow under the pointer", on => (glowCamera.Enabled, light.Visible) = (on, on));
            ScreenCommand.Open(["Card", "Talent"]);
            WaitSeconds(1.5);
            Node effect = App.Root.All<Node>().Single(node => node.Name == "Effect_UI_Card_P4" && node.ActiveInTree);
            // This camera does not render in every frame.
            Camera stage = App.Root.All<Camera>()
                .Single(camera => camera.Only is { } only && only.All<Node>().Contains(effect));
            Compare("best effect for a new player", on =>
            {
                stage.Enabled = true;
                foreach (Model model in effect.All<Model>()) model.Enabled = on;
                foreach (Particles particles in effect.All<Particles>()) particles.Node.Layer = on ? 0 : 31;
            });
            File.WriteAllLines(GetOutputPath("effect-costs-menus.txt"), lines);
        }
        finally
        {
            App.Stop();
        }
    }

    void MeasureMatch()
    {
        WaitSeconds(1);
        MatchScene scene = Launch.Instance!.Scene!;
        if (App.Find("tifo") is { Active: true } cloth) Compare("banner at the kick-off", on => cloth.Active = on);
        WaitSeconds(9);
        Node staff = App.Find("staff")!;
        Compare("people beside the pitch", on => staff.Active = on);
        Compare("shadows", on => Quality.Shadows = on ? Shadows.Soft : Shadows.None);
        Light sun = App.Scene.All<Light>().First(light => light.Shadows);
        Vector3[] lamps = sun.Lamps;
        if (lamps.Length > 0) Compare("four lamps instead of the sun", on => sun.Lamps = on ? lamps : []);
        if (App.Find("floodlights") is { Active: true } lights) Compare("glow around the lamps", on => lights.Active = on);
        Compare("all widgets", on => { foreach (Canvas canvas in App.Root.All<Canvas>()) canvas.Visible = on; });
        foreach (var (name, men) in new[]
            { ("Fx_body_buff2", 22), ("Fx_body_fast3", 22), ("Fx_title", 2), ("MotionTrailEffect", 10), ("Fx_wings", 10) })
        {
            MatchPlayerView[] wearers = [.. scene.Players.Where(view => view.Player.IsOnPitch()).Take(men)];
            foreach (MatchPlayerView view in wearers) Send(view, name, EffectAction.Add);
            WaitSeconds(0.5);
            Node[] worn = [.. App.Root.All<Node>().Where(node => node.Name == name && node.ActiveInTree)];
            Band[] trails = [.. App.Root.All<Band>().Where(band => band.Node.Name == "trail" && band.Visible)];
            Compare($"{name} of {men}", on =>
            {
                foreach (Model model in worn.SelectMany(node => node.All<Model>())) model.Enabled = on;
                foreach (Band band in trails) band.Visible = on;
            });
            foreach (MatchPlayerView view in wearers) Send(view, name, EffectAction.Delete);
        }
    }

    static void Send(MatchPlayerView view, string name, EffectAction action) => Launch.Instance!.Signals.Show(
        new(MatchSignalKind.PlayerEffect, view.Player.GetTeamIndex(), view.Player.GetPlayerIndex(), A: (int)action, Text: name));
}
