namespace Simulation;

/// <summary>Clock for everything on the screen, in ms. It runs on during replays, and neither a rollback nor a new start of the
/// match sets it back.</summary>
[Scratch]
public sealed class MatchFrameClock
{
    ulong time;

    public ulong GetTime() => time;
    public void Tick() => time += GameDefines.kLogicFrameTime;

    /// <summary>Sets the clock to 0. Called when the match appears on the screen.</summary>
    public void Restart() => time = 0;
}
