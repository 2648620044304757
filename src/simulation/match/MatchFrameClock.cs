namespace Simulation;

/// <summary>Runs on through replays, and no undo and no new beginning sets it back: what is on the screen times itself by it. In
/// ms.</summary>
[Scratch]
public sealed class MatchFrameClock
{
    ulong time;

    public ulong GetTime() => time;
    public void Tick() => time += GameDefines.kLogicFrameTime;

    /// <summary>The match comes on the screen.</summary>
    public void Restart() => time = 0;
}
