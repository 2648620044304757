using System.Net;
using System.Net.Sockets;
using Microsoft.AspNetCore.Connections;

namespace Server;

/// <summary>The network that a client connects from: its IPv4 address, or its IPv6 /48, since a client can pick any address
/// within that. Rate limits apply per network.</summary>
readonly record struct House
{
    readonly IPAddress? net;

    /// <summary>`null`: unknown. All unknown addresses count as one network.</summary>
    public House(IPAddress? address)
    {
        net = address is { IsIPv4MappedToIPv6: true } ? address.MapToIPv4() : address;
        if (net is not { AddressFamily: AddressFamily.InterNetworkV6 } || IsHere) return;
        // A provider assigns up to 65,536 subnets to each customer.
        byte[] bytes = net.GetAddressBytes();
        bytes.AsSpan(6).Clear();
        net = new IPAddress(bytes);
    }

    public static House Of(ConnectionContext context) => new((context.RemoteEndPoint as IPEndPoint)?.Address);

    /// <summary>Whether it is this computer.</summary>
    public bool IsHere => net != null && IPAddress.IsLoopback(net);

    /// <summary>The larger network around it, which usually belongs to one provider: its IPv4 /16 or IPv6 /32.</summary>
    public House Provider
    {
        get
        {
            if (net == null) return this;
            byte[] bytes = net.GetAddressBytes();
            bytes.AsSpan(bytes.Length == 4 ? 2 : 4).Clear();
            return new(new IPAddress(bytes));
        }
    }

    public override string ToString() => $"{net}";
}

/// <summary>Token-bucket rate limiter with one bucket per client network. A bucket holds `most` tokens, and an empty one is full
/// again after `minutes`.</summary>
sealed class Allowance(int most, double minutes)
{
    const int mostKnown = 10000;

    readonly Dictionary<House, (double Left, long At)> houses = [];
    /// <summary>Number of buckets at which full ones are removed.</summary>
    int many = mostKnown;

    public bool Take(House house)
    {
        lock (houses)
        {
            double left = Left(house);
            if (left < 1) return false;
            houses[house] = (left - 1, Environment.TickCount64);
            return true;
        }
    }

    /// <summary>Never refuses, but returns how long to wait, up to `longest`.</summary>
    public TimeSpan TakeLater(House house, TimeSpan longest)
    {
        lock (houses)
        {
            double left = Math.Max(Left(house) - 1, -longest.TotalMinutes * most / minutes);
            houses[house] = (left, Environment.TickCount64);
            return TimeSpan.FromMinutes(Math.Max(0, -left) * minutes / most);
        }
    }

    double Left(House house)
    {
        if (houses.Count > many)
        {
            foreach (var (known, one) in houses)
                if (Now(one) >= most) houses.Remove(known);
            // Otherwise each new client would cause a search through all of them.
            many = Math.Max(mostKnown, 2 * houses.Count);
        }
        return houses.TryGetValue(house, out var before) ? Now(before) : most;

        double Now((double Left, long At) one) =>
            Math.Min(most, one.Left + (Environment.TickCount64 - one.At) * most / (60000.0 * minutes));
    }
}
