using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>Limits the time and memory of each call from the game. It runs on a thread of its own: when a call exceeds its
/// limits, the next instruction of any script in it raises an error.</summary>
sealed class ScriptWatchdog : IDisposable
{
    const double interval = 0.1;

    /// <summary>Serves as the hook that Lua calls before each instruction. The text of its error is meaningless.</summary>
    static readonly nint raiseError = GetAddress("luaL_error");

    readonly nint state;
    readonly Lock gate = new();
    readonly Timer timer;
    bool isWatching, isStopped, isDisposed;
    double usedTime;
    volatile bool isInScript;

    /// <summary>In seconds.</summary>
    internal double TimeLimit = 2;
    /// <summary>In megabytes.</summary>
    internal int MemoryLimit = 512;
    /// <summary>Whether a script is running, and not the game's own code that it has called.</summary>
    internal bool IsInScript { set => isInScript = value; }

    internal ScriptWatchdog(nint state)
    {
        this.state = state;
        timer = new(_ => CheckLimits(), null, TimeSpan.FromSeconds(interval), TimeSpan.FromSeconds(interval));
    }

    /// <summary>Starts to watch a call, unless it is nested in another one. Returns whether it is the outermost call, to which
    /// the limits apply.</summary>
    internal bool BeginCall()
    {
        bool isOutermost = !isWatching;
        if (isOutermost)
            lock (gate) (usedTime, isStopped, isWatching) = (0, false, true);
        isInScript = true;
        return isOutermost;
    }

    /// <summary>Ends a call. Returns true if it had to be stopped.</summary>
    internal bool EndCall(bool isOutermost)
    {
        isInScript = false;
        if (!isOutermost) return isStopped;
        lock (gate)
        {
            isWatching = false;
            if (isStopped) SetHook(state, 0, 0, 0);
            return isStopped;
        }
    }

    void CheckLimits()
    {
        lock (gate)
        {
            if (!isWatching || isStopped || isDisposed) return;
            // Time spent in the game's own code, for example to load a panel, hardly counts.
            usedTime += isInScript ? interval : interval / 10;
            const int gcCount = 3, countHook = 8;
            if (usedTime <= TimeLimit && Gc(state, gcCount, 0) < MemoryLimit * 1024) return;
            isStopped = true;
            SetHook(state, raiseError, countHook, 1);
        }
    }

    /// <summary>Stops the watchdog. Call before the Lua state is closed.</summary>
    public void Dispose()
    {
        lock (gate) isDisposed = true;
        timer.Dispose();
    }
}
