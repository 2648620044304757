using System.Net;
using System.Net.Sockets;
using Microsoft.AspNetCore.Connections;

namespace Server;

/// <summary>Where a line comes from, as far as one person can choose it.</summary>
static class Callers
{
    /// <summary>Null: from no network.</summary>
    public static IPAddress? HouseOf(this ConnectionContext context) =>
        (context.RemoteEndPoint as IPEndPoint)?.Address is { } address ? HouseOf(address) : null;

    /// <summary>An IPv6 provider gives each house up to 65,536 nets of addresses: all of them count as one.</summary>
    public static IPAddress HouseOf(IPAddress address)
    {
        if (address.IsIPv4MappedToIPv6) return address.MapToIPv4();
        if (address.AddressFamily != AddressFamily.InterNetworkV6 || IPAddress.IsLoopback(address)) return address;
        byte[] net = address.GetAddressBytes();
        net.AsSpan(6).Clear();
        return new IPAddress(net);
    }
}

/// <summary>So often may something come from one house; whoever has used it up gets some of it back with time.</summary>
sealed class Allowance(int most, double minutes)
{
    const int mostKnown = 10000;

    readonly Dictionary<IPAddress, (double Left, long At)> houses = [];

    public bool Take(IPAddress house)
    {
        lock (houses)
        {
            double left = Left(house);
            if (left < 1) return false;
            houses[house] = (left - 1, Environment.TickCount64);
            return true;
        }
    }

    /// <summary>Everybody gets it, but after this time.</summary>
    public TimeSpan TakeLater(IPAddress house)
    {
        lock (houses)
        {
            double left = Left(house) - 1;
            houses[house] = (left, Environment.TickCount64);
            return TimeSpan.FromMinutes(Math.Max(0, -left) * minutes / most);
        }
    }

    double Left(IPAddress house)
    {
        if (houses.Count > mostKnown)
            foreach (var (known, one) in houses)
                if (Now(one) >= most) houses.Remove(known);
        return houses.TryGetValue(house, out var before) ? Now(before) : most;

        double Now((double Left, long At) one) =>
            Math.Min(most, one.Left + (Environment.TickCount64 - one.At) * most / (60000.0 * minutes));
    }
}
