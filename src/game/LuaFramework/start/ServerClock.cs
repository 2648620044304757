namespace LuaFramework;

/// <summary>The server's time, in seconds since 1970, and when its day begins anew. Moving this machine's clock changes
/// nothing.</summary>
public static class ServerClock
{
    const long hour = 60 * 60, day = 24 * hour;

    static double syncRealtime;
    static long syncServerSeconds, localOffset, nextResetAt, lastResetAt;

    /// <summary>From UTC to the server's zone. It says so with the time.</summary>
    public static int zoneHours { get; set; } = TimeZoneInfo.Local.GetUtcOffset(DateTime.UtcNow).Hours;
    /// <summary>For whoever needs to remember a time.</summary>
    public static long Mark { get; set; }

    /// <summary>Seconds that only run forward.</summary>
    internal static Func<double> RealTime { get; set; } = () => Environment.TickCount64 / 1000.0;

    /// <summary>Until a server has said what time it is, this machine says it.</summary>
    static ServerClock() => Sync(DateTimeOffset.UtcNow.ToUnixTimeSeconds());

    public static long Now => syncServerSeconds + (long)(RealTime() - syncRealtime);
    public static long LocalNow => Now + localOffset;
    /// <summary>So long its day has lasted.</summary>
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

    /// <summary>Midnight in the server's zone.</summary>
    static void FindNextReset()
    {
        // Asked twice it might say two different seconds, and the day would begin twice.
        long now = Now;
        nextResetAt = now + day - (now + zoneHours * hour) % day;
    }
}
