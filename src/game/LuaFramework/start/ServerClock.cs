namespace LuaFramework;

/// <summary>The server's time, in seconds since 1970, and when its day begins anew. Moving this machine's clock changes
/// nothing.</summary>
public static class ServerClock
{
    const long day = 24 * 60 * 60, hour = 60 * 60;

    static double syncRealtime;
    static long syncServerSeconds, localOffset, nextResetAt, lastResetAt;

    /// <summary>From the server's zone to UTC.</summary>
    public static int zoneHours { get; set; }
    /// <summary>For whoever needs to remember a time.</summary>
    public static long Mark { get; set; }

    /// <summary>Seconds that only run forward.</summary>
    internal static Func<double> RealTime { get; set; } = () => Environment.TickCount64 / 1000.0;

    public static long Now => syncServerSeconds + (long)(RealTime() - syncRealtime);
    public static long LocalNow => Now + localOffset;
    public static long SecondsSinceReset => Now - lastResetAt;
    /// <summary>The day here, as the server counts time; without one, as this machine does.</summary>
    public static DateTime Today => (syncServerSeconds > 0 ? FromUnixSeconds(LocalNow) : DateTime.Now).Date;
    public static DateTime NowAsDate => FromUnixSeconds(Now);
    public static DateTimeOffset NowInServerZone =>
        DateTimeOffset.FromUnixTimeSeconds(Now).ToOffset(TimeSpan.FromHours(zoneHours));

    public static DateTime FromUnixSeconds(long seconds) => DateTime.UnixEpoch.AddSeconds(seconds);

    public static void Sync(long serverSeconds)
    {
        (syncServerSeconds, syncRealtime) = (serverSeconds, RealTime());
        localOffset = (long)(DateTime.Now - DateTime.UnixEpoch).TotalSeconds - serverSeconds;
        lastResetAt = serverSeconds;
        FindNextReset();
    }

    public static void CheckDailyReset()
    {
        if (Now < nextResetAt) return;
        lastResetAt = nextResetAt;
        FindNextReset();
    }

    /// <summary>Midnight in the server's zone.</summary>
    static void FindNextReset()
    {
        long now = Now, time = now % day, reset = (24 - zoneHours) * hour % day;
        nextResetAt = now + reset - time + (time >= reset ? day : 0);
    }
}
