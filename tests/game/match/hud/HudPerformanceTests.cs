using System.Diagnostics;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>Measures what the HUD costs: runs the same match with and without it in turns, so that other load on the machine
/// affects both equally.</summary>
[Trait("Speed", "slow")]
public sealed class HudPerformanceTests(ITestOutputHelper output)
{
    const int blockTicks = 12, warmUpTicks = 3, blocks = 100;

    [Fact]
    public void TheHudIsCheapToDraw()
    {
        try
        {
            Assert.True(PlayCommand.OpenWindow());
            QualityWatchdog.IsEnabled = false;
            GameSettings.Instance.SetCameraMoveType((int)ECameraMove.TV);
            // There is no goal in the match with this seed: celebrations and replays would distort the result.
            OpenMatch(new() { UserSide = 0, Seed = 5 });
            MatchPanelView panel = MatchPanelView.Instance!;
            Widget main = panel.Node.Require<Widget>("Main");
            List<double>[] frameMs = [[], []], cpuMs = [[], []];
            long[] bytes = new long[2];
            Random keys = new(1);
            for (int i = 0; i < blocks; i++)
            {
                int hudOn = i & 1;
                (panel.Enabled, main.Visible) = (hudOn == 1, hudOn == 1);
                if (hudOn == 0) HideWorldMarkers();
                if (i % 4 == 0)
                    foreach (string key in new[] { "Left", "Right", "Up", "Down", "S", "A", "E" })
                        Input.Set("key:" + key, keys.Next(4) == 0 ? 1 : 0);
                if (Launch.Instance!.Match!.IsPlayback()) Launch.Instance.Scene!.Replay!.Close();
                Ticks(warmUpTicks);
                using Process own = Process.GetCurrentProcess();
                double before = own.TotalProcessorTime.TotalMilliseconds;
                long start = Stopwatch.GetTimestamp(), allocated = GC.GetAllocatedBytesForCurrentThread();
                Ticks(blockTicks);
                bytes[hudOn] += GC.GetAllocatedBytesForCurrentThread() - allocated;
                frameMs[hudOn].Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds / blockTicks);
                own.Refresh();
                cpuMs[hudOn].Add((own.TotalProcessorTime.TotalMilliseconds - before) / blockTicks);
            }
            double Median(List<double> all) => all.Order().ElementAt(all.Count / 2);
            double ExtraCost(List<double>[] times) => Median([.. times[1].Zip(times[0], (with, without) => with - without)]);
            output.WriteLine($"the HUD adds {ExtraCost(frameMs):0.00} ms per frame, {ExtraCost(cpuMs):0.00} ms of CPU time; "
                + $"{bytes[1] / (blocks / 2 * blockTicks)} bytes per tick instead of {bytes[0] / (blocks / 2 * blockTicks)}");
            // 3 ms per frame can mean more CPU time, since several threads share the work. On a busy machine, where frames wait
            // for other programs, only the CPU time is reliable.
            Assert.True(ExtraCost(frameMs) < 3 || ExtraCost(cpuMs) < 4,
                $"{ExtraCost(frameMs):0.00} ms per frame, {ExtraCost(cpuMs):0.00} ms of CPU time");
        }
        finally
        {
            foreach (string key in new[] { "Left", "Right", "Up", "Down", "S", "A", "E" }) Input.Set("key:" + key, 0);
            App.Stop();
        }
    }

    static void HideWorldMarkers()
    {
        PlayerHubMgr.Instance?.HideUI();
        BallRoute.Instance?.Hide2D();
        foreach (TacticLineView lines in App.Scene.All<TacticLineView>()) lines.Clear();
    }
}
