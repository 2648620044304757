namespace LuaFramework;

/// <summary>State of a progress bar that moves smoothly towards the real progress, and never back. All progress in
/// percent.</summary>
public sealed class LoadProgressState
{
    /// <summary>Percent per second at which the first 10% are filled. Once loading is complete, the last 5% are filled at half
    /// this speed.</summary>
    public float speed { get; set; } = 20;
    public float value { get; set; }
    public float lastRealProgress { get; set; }
    /// <summary>In each tick, the bar covers this fraction of the remaining distance: seconds since `startTime`, divided by
    /// `lerpDivisor`. So a high value makes it follow slowly.</summary>
    public float lerpDivisor { get; set; } = 1000;
    /// <summary>When loading began, in seconds of `App.Now`.</summary>
    public double startTime { get; set; } = App.Now;
}
