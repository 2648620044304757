using System.Net;
using System.Net.Sockets;
using Microsoft.AspNetCore.Connections;

namespace Server;

/// <summary>Where somebody comes from, as far as he can choose it himself. Whatever is limited is limited for a house.</summary>
readonly record struct House
{
    readonly IPAddress? net;

    /// <summary>Null: nobody knows. All of those are one house, too.</summary>
    public House(IPAddress? address)
    {
        net = address is { IsIPv4MappedToIPv6: true } ? address.MapToIPv4() : address;
        if (net is not { AddressFamily: AddressFamily.InterNetworkV6 } || IsHere) return;
        // A provider gives each house up to 65,536 nets of addresses.
        byte[] bytes = net.GetAddressBytes();
        bytes.AsSpan(6).Clear();
        net = new IPAddress(bytes);
    }

    public static House Of(ConnectionContext context) => new((context.RemoteEndPoint as IPEndPoint)?.Address);

    /// <summary>This computer.</summary>
    public bool IsHere => net != null && IPAddress.IsLoopback(net);

    /// <summary>All houses that one provider serves, or many of them.</summary>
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

/// <summary>So often may something come from one house; whoever has used it up gets some of it back with time.</summary>
sealed class Allowance(int most, double minutes)
{
    const int mostKnown = 10000;

    readonly Dictionary<House, (double Left, long At)> houses = [];
    /// <summary>With so many houses those who have all of it back are forgotten.</summary>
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

    /// <summary>Everybody gets it, but after this time: `longest` at most.</summary>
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
            // Else each newcomer would have all of them looked at.
            many = Math.Max(mostKnown, 2 * houses.Count);
        }
        return houses.TryGetValue(house, out var before) ? Now(before) : most;

        double Now((double Left, long At) one) =>
            Math.Min(most, one.Left + (Environment.TickCount64 - one.At) * most / (60000.0 * minutes));
    }
}
