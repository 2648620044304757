using System.Globalization;

namespace Game;

/// <summary>`./play measure frames`: measures the frame times of a whole match, from its first frame after a start. Any machine
/// delays a frame now and then, but hardly ever the same one three times: the match is played three times, and the minimum of
/// each frame counts.</summary>
static class FramesCommand
{
    const string inside = "--inside";
    const int runs = 3;
    const uint seed = 5;

    public static int Run(string[] arguments)
    {
        if (arguments is [inside, var kept]) return Play(kept);
        if (arguments is not [])
        {
            HelpText.ReportInvalid("measure frames", arguments);
            return 2;
        }
        string file = Path.GetTempFileName();
        try
        {
            double[]? minimum = null;
            for (int run = 1; run <= runs; run++)
            {
                if (!GameProcess.Play(["measure", "frames", inside, file])) return 1;
                double[] frames = [.. File.ReadLines(file).Select(line => double.Parse(line, CultureInfo.InvariantCulture))];
                Console.WriteLine($"Match {run}    {FrameTimer.Summarise(frames)}");
                minimum = minimum == null ? frames : [.. minimum.Zip(frames, Math.Min)];
            }
            Console.WriteLine($"Minimum    {FrameTimer.Summarise(minimum!)}");
            var slowest = minimum!.Index().OrderByDescending(frame => frame.Item).Take(5);
            var times = slowest.Select(frame =>
                string.Create(CultureInfo.InvariantCulture, $"{frame.Index * App.Delta:0.0} s ({frame.Item:0.0})"));
            Console.WriteLine($"Slowest frames (ms) at {string.Join(", ", times)}");
            return 0;
        }
        finally
        {
            File.Delete(file);
        }
    }

    static int Play(string file)
    {
        if (!PlayCommand.OpenWindow()) return 1;
        QualityWatchdog.IsEnabled = false;
        StadiumScene.Open(new() { Seed = seed, UserSide = 0 });
        SimulatedUser user = new(false, null) { Patience = 600 };
        user.WaitUntil(() => Launch.Instance is { IsPlaying: true }, "Kick-off");
        FrameTimer timer = new();
        SimulatedUser.Tick = timer.Tick;
        user.WaitUntil(() => Launch.Instance!.Match!.IsGameOver(), "End of the match", user.PlayMatch);
        File.WriteAllLines(file, timer.Frames.Select(frame => frame.ToString(CultureInfo.InvariantCulture)));
        return 0;
    }
}
