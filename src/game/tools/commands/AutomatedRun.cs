/*
 * Ends an unattended run of the game at a match time or after some seconds. Begin stores the goal,
 * and OnUpdate checks it on each update, then takes screenshots, measures or quits. Screenshots in
 * a series and the second half of a measurement reuse the same check: they set targetTime to 0 and
 * move endTime on. A match that ends or stalls before its goal is logged as an error and ends the
 * run.
 */
using System.Globalization;

namespace Game;

/// <summary>Lets the game run until a given time, takes screenshots or reports frame times, then ends the game.</summary>
sealed class AutomatedRun : Component
{
    const double warmUp = 2, emptyDuration = 3, defaultDuration = 5, stallLimit = 30;

    public bool IsOver { get; private set; }
    public Func<bool> Fails { get; set; } = () => false;

    PlayOptions options = new();
    /// <summary>
    /// In milliseconds of match time; 0 means that endTime decides, in seconds of this component's
    /// own count.
    /// </summary>
    ulong targetTime;
    ulong lastMatchTime;
    double endTime, elapsedSeconds, timeSinceTarget, lastFrameTime, lastAdvance;
    int screenshotCount;
    List<(double Tick, double Draw)> frameTimes = [];
    /// <summary>
    /// Null until the match has been measured, which also tells Measure and OnUpdate which half of
    /// the report is running.
    /// </summary>
    List<(double Tick, double Draw)>? matchTimes;

    public void Begin(PlayOptions options, ulong targetTime)
    {
        (this.options, this.targetTime) = (options, targetTime);
        endTime = targetTime == 0 && options.Seconds == 0 ? defaultDuration : options.Seconds;
        // Off for reports and pictures, so that the quality doesn't change in the middle of them.
        QualityWatchdog.IsEnabled = !options.Report && options.Picture == null;
    }

    protected override void OnUpdate()
    {
        if (Launch.Instance is { IsPlaying: false })
        {
            // The log says why no match could be created.
            if (Fails()) End();
            return;
        }
        // Starts counting once the launch is playing, so loading takes nothing from the time.
        elapsedSeconds += App.Delta;
        // Skips the warm-up, but at most half of a run limited by seconds: with 3 seconds, frames
        // count from 1.5 on instead of 2. A FrameTime equal to the last one isn't counted again.
        if (options.Report && elapsedSeconds > (targetTime == 0 && matchTimes == null ? Math.Min(warmUp, endTime / 2) : warmUp)
            && App.FrameTime != lastFrameTime)
            frameTimes.Add((App.TickTime * 1000, (lastFrameTime = App.FrameTime) * 1000));
        // Without a match the comparison with null is false, so the target counts as not reached.
        bool isTargetReached = targetTime != 0 && Launch.Instance?.Match?.GetMatchTimeMs() >= targetTime;
        // Just once: the statement below makes timeSinceTarget greater than 0 in the same update.
        if (isTargetReached && timeSinceTarget == 0) options.HoldKeys();
        bool reached = targetTime == 0
            ? elapsedSeconds >= endTime : isTargetReached && (timeSinceTarget += App.Delta) > options.After;
        if (!reached)
        {
            if (targetTime == 0 || Launch.Instance?.Match is not { } played || played.GetMatchTimeMs() >= targetTime) return;
            if (played.GetMatchTimeMs() != lastMatchTime)
                (lastMatchTime, lastAdvance) = (played.GetMatchTimeMs(), elapsedSeconds);
            // lastAdvance is when the match time last changed. If that was at 40 seconds, the
            // match counts as stalled after 70.
            bool hasStalled = elapsedSeconds > lastAdvance + stallLimit;
            if (!hasStalled && !played.IsGameOver()) return;
            // A match stalls, for example, if a lesson waits for the user to choose.
            Log.Error($"The match {(hasStalled ? "has stalled" : "ended")} after {lastMatchTime / 1000} seconds.");
            End();
            return;
        }
        if (options.Picture != null && !options.Report) TakeScreenshot();
        else if (options.Report) Measure();
        else App.Quit();
    }

    void TakeScreenshot()
    {
        // Without a series the first picture is the last and keeps its name. A series of 3 to
        // a.png gives a-1.png, a-2.png and a-3.png.
        bool last = ++screenshotCount >= options.Series;
        Quality.UseBest();
        string file = options.Picture!;
        if (options.Series > 1) file = Path.ChangeExtension(file, null) + $"-{screenshotCount}.png";
        // The last picture sets IsOver once it is saved, and doesn't quit by itself.
        App.SaveScreenshot(file, _ => IsOver = last);
        (targetTime, endTime) = (0, last ? double.MaxValue : elapsedSeconds + options.Every);
    }

    /// <summary>Measures the match, then the same window with an empty scene, to find out what the match itself
    /// costs.</summary>
    void Measure()
    {
        // First call: puts the match's frames aside and empties the scene. The second call,
        // emptyDuration later, prints both.
        if (matchTimes == null)
        {
            if (Launch.Instance?.Match is not { } played)
            {
                Log.Error("No match to measure.");
                End();
                return;
            }
            (matchTimes, frameTimes) = (frameTimes, []);
            Console.WriteLine(
                $"match time: {played.GetMatchTimeMs()} ms in {Launch.Instance.Ticks} ticks at "
                + $"{played.Options.TickRate} a second");
            // The scene is cleared after the picture is saved, or the picture would show it empty.
            if (options.Picture != null) App.SaveScreenshot(options.Picture, _ => Clear());
            else App.Post(Clear);
            (targetTime, endTime) = (0, elapsedSeconds + emptyDuration);
            return;

            static void Clear()
            {
                // Copied to an array, because destroying a child changes the collection that is
                // being walked.
                foreach (Node child in App.Scene.Children.ToArray()) child.Destroy();
                new Node("camera").Add<Camera>();
            }
        }
        Print("match", matchTimes);
        // Leaves out the first 30 frames, which may still include the clearing of the scene,
        // unless there are no more than that.
        Print("empty", frameTimes.Count > 30 ? frameTimes[30..] : frameTimes);
        App.Quit();
    }

    static void Print(string name, List<(double Tick, double Draw)> times) => Console.WriteLine(times.Count == 0
        ? $"{name}: no frames measured; use a higher value for --seconds"
        : string.Create(CultureInfo.InvariantCulture,
        $"{name}: {times.Average(frame => frame.Tick + frame.Draw):0.0} ms per frame on average, "
        + $"maximum {times.Max(frame => frame.Tick + frame.Draw):0.0}, {times.Count} frames; "
        + $"median {Median(times, frame => frame.Tick):0.0} for the tick and "
        + $"{Median(times, frame => frame.Draw):0.0} for drawing"));

    /// <summary>
    /// For an even count this is the upper of the two middle values: of 4, the third. Needs at
    /// least one frame, which Print checks first.
    /// </summary>
    static double Median(List<(double Tick, double Draw)> times, Func<(double Tick, double Draw), double> part) =>
        times.Select(part).Order().ElementAt(times.Count / 2);

    void End()
    {
        IsOver = true;
        App.Quit();
    }
}
