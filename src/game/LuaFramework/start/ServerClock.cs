namespace LuaFramework;

/// <summary>The server's time, in seconds since 1970, and its daily reset. Changing this computer's clock has no
/// effect.</summary>
public static class ServerClock
{
    const long hour = 60 * 60, day = 24 * hour;

    static double syncRealtime;
    static long syncServerSeconds, localOffset, nextResetAt, lastResetAt;

    /// <summary>Offset of the server's time zone from UTC. The server sends it with its time.</summary>
    public static int zoneHours { get; set; } = TimeZoneInfo.Local.GetUtcOffset(DateTime.UtcNow).Hours;
    /// <summary>A value that callers can store here. The clock does not use it.</summary>
    public static long Mark { get; set; }

    /// <summary>A monotonic clock, in seconds.</summary>
    internal static Func<double> RealTime { get; set; } = () => Environment.TickCount64 / 1000.0;

    /// <summary>Until a server has sent its time, this computer's time applies.</summary>
    static ServerClock() => Sync(DateTimeOffset.UtcNow.ToUnixTimeSeconds());

    public static long Now => syncServerSeconds + (long)(RealTime() - syncRealtime);
    public static long LocalNow => Now + localOffset;
    /// <summary>Seconds since the last daily reset.</summary>
    public static long SecondsSinceReset => Now - lastResetAt;
    public static DateTime NowAsDate => FromUnixSeconds(Now);
    public static DateTimeOffset NowInServerZone =>
        new DateTimeOffset(NowAsDate, TimeSpan.Zero).ToOffset(TimeSpan.FromHours(zoneHours));

    public static DateTime FromUnixSeconds(long seconds) => DateTime.UnixEpoch.AddSeconds(seconds);

    public static void Sync(long serverSeconds)
    {
        (syncServerSeconds, syncRealtime) = (serverSeconds, RealTime());
        localOffset = (long)(DateTime.Now - DateTime.UnixEpoch).TotalSeconds - serverSeconds;
        FindNextReset();
        lastResetAt = nextResetAt - day;
    }

    public static void CheckDailyReset()
    {
        if (Now < nextResetAt) return;
        lastResetAt = nextResetAt;
        FindNextReset();
    }

    /// <summary>The next midnight in the server's time zone.</summary>
    static void FindNextReset()
    {
        // Read the clock only once: two readings could be in different seconds, and the reset would happen twice.
        long now = Now;
        nextResetAt = now + day - (now + zoneHours * hour) % day;
    }
}
