using System.Diagnostics;
using System.Globalization;

namespace Game;

/// <summary>Shows memory use, frame rate, network traffic, and how much of an online match is only predicted so far.</summary>
public sealed class MemoryProfile : OverlayWindow
{
    const long megabyte = 1_000_000;

    /// <summary>In seconds.</summary>
    public float itsFPSUpdateInterval { get; set; } = 1;
    public float ItsCurrentFPS { get; private set; }

    protected override void OnStart()
    {
        Update();
        Every(itsFPSUpdateInterval, Update);
    }

    void Update()
    {
        FPS fps = FPS.Instance;
        ItsCurrentFPS = fps.ItsCurrentFPS;
        using Process game = Process.GetCurrentProcess();
        long used = game.WorkingSet64, reserved = Math.Max(used, game.PrivateMemorySize64);
        long live = GC.GetTotalMemory(false), heap = Math.Max(live, GC.GetGCMemoryInfo().TotalCommittedBytes);
        Write(0, $"总内存:{reserved / megabyte}MB"); // reserved memory
        Write(1, $"已占用内存:{used / megabyte}MB"); // memory in use
        Write(2, $"空闲中内存:{(reserved - used) / megabyte}MB"); // free memory
        Write(3, $"总Mono堆内存:{heap / megabyte}MB"); // managed heap
        Write(4, $"已占用Mono堆内存:{live / megabyte}MB"); // managed heap in use
        Write(5, string.Create(CultureInfo.InvariantCulture, $"FPS:{ItsCurrentFPS:F2}"));
        Write(6, string.Create(CultureInfo.InvariantCulture,
            $"{fps.Work.Mean:0.0} ms per frame, maximum {fps.Work.Max:0.0}"));
        string guessed = Launch.Instance.Alive()?.Match is { HasPredictedSteps: true } match
            ? $", {match.GetMatchTimeMs() - match.GetSnapshotClock()} ms predicted" : "";
        Write(7, LuaFramework.NetTrafficCounter.GetReport() + guessed);
    }
}
