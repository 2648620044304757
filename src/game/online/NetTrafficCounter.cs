using System.Globalization;
using System.Net.NetworkInformation;

namespace LuaFramework;

/// <summary>Counts network traffic, for debugging.</summary>
public static class NetTrafficCounter
{
    static long current, total, max;

    public static long currentBytes => Interlocked.Read(ref current);
    public static long totalBytes => Interlocked.Read(ref total);
    public static long maxBytes => Interlocked.Read(ref max);

    public static long AddBytes(long count)
    {
        Interlocked.Add(ref current, count);
        return Interlocked.Add(ref total, count);
    }

    public static string FormatBytes(long count) => count switch
    {
        >= 1 << 20 => string.Create(CultureInfo.InvariantCulture, $"{(float)count / (1 << 20):f2} MB"),
        >= 1 << 10 => string.Create(CultureInfo.InvariantCulture, $"{(float)count / (1 << 10):f2} KB"),
        _ => $"{count} B",
    };

    /// <summary>Returns a text with the number of bytes since the last report, the total, and the maximum between two
    /// reports.</summary>
    public static string GetReport()
    {
        string all = FormatBytes(totalBytes);
        long now = Interlocked.Exchange(ref current, 0);
        if (now > maxBytes) Interlocked.Exchange(ref max, now);
        string line = NetworkInterface.GetIsNetworkAvailable() ? "WIFI " : "NO ";
        return $"{line}net: {FormatBytes(now)}/{all}  Max:{FormatBytes(maxBytes)}";
    }
}
