using System.Globalization;

namespace LuaFramework;

/// <summary>The server's time, in seconds since 1970, and its daily reset. Changing this computer's clock has no
/// effect.</summary>
public static class ServerClock
{
    const long hour = 60 * 60, day = 24 * hour;

    static readonly SampleWindow pings = new(5);
    static double syncRealtime;
    static long syncServerSeconds, localOffset, nextResetAt, lastResetAt;

    /// <summary>Offset of the server's time zone from UTC. The server sends it with its time.</summary>
    public static int zoneHours { get; set; } = TimeZoneInfo.Local.GetUtcOffset(DateTime.UtcNow).Hours;
    /// <summary>A value that callers can store here. The clock does not use it.</summary>
    public static long Mark { get; set; }

    /// <summary>Milliseconds by which the server's clock is ahead of this computer's.</summary>
    internal static double timeDifferencems { get; private set; }
    /// <summary>Mean round-trip time in ms, so that a single late response hardly matters.</summary>
    internal static int PingTime => (int)pings.Mean;
    internal static DateTime SyncClientTime { get; private set; }
    internal static DateTime SyncServerTime { get; private set; }

    /// <summary>A monotonic clock, in seconds.</summary>
    internal static Func<double> RealTime { get; set; } = () => Environment.TickCount64 / 1000.0;

    /// <summary>Uses this computer's time until a server has sent its own.</summary>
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

    /// <summary>Synchronises the clock, assuming that the response took half of the round trip. Times in ms since 1970: `server`
    /// when it responded, `asked` and `now` on this computer. `zone`: the server's time zone in hours.</summary>
    internal static void Sync(double server, double asked, double now, int? zone)
    {
        double roundTrip = now - asked;
        pings.Add((float)roundTrip);
        server += roundTrip / 2;
        timeDifferencems = server - now;
        zoneHours = zone ?? zoneHours;
        Sync((long)(server / 1000));
        (SyncServerTime, SyncClientTime) = (DateTime.UnixEpoch.AddMilliseconds(server).ToLocalTime(), DateTime.Now);
    }

    /// <summary>Forgets the measured latency. Call when the connection is lost: the next one may be faster or slower.</summary>
    internal static void ClearPings() => pings.Clear();

    /// <summary>Returns the time at the server, such as "20:15". Empty if it is the same as the local time.</summary>
    internal static string GetDisplayTime()
    {
        // Difference in minutes up to which both times count as the same. Clocks are rarely accurate, and `zoneHours` leaves out
        // the half hour of some time zones.
        const double tolerance = 45;
        DateTime there = NowInServerZone.DateTime, here = FromUnixSeconds(LocalNow);
        return Math.Abs((there - here).TotalMinutes) < tolerance ? "" : there.ToString("HH:mm", CultureInfo.InvariantCulture);
    }

    /// <summary>Starts a new day if the last one has ended. Called once per second, since that may happen at any time.</summary>
    public static void CheckDailyReset()
    {
        if (Now < nextResetAt) return;
        lastResetAt = nextResetAt;
        FindNextReset();
    }

    internal sealed class DailyReset : ITimerBehaviour
    {
        public void TimerUpdate() => CheckDailyReset();
    }

    /// <summary>Sets `nextResetAt` to the next midnight in the server's time zone.</summary>
    static void FindNextReset()
    {
        // Read the clock only once: two readings could be in different seconds, and the reset would happen twice.
        long now = Now;
        nextResetAt = now + day - (now + zoneHours * hour) % day;
    }
}
