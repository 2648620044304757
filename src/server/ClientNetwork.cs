using System.Net;
using System.Net.Sockets;
using Microsoft.AspNetCore.Connections;

namespace Server;

/// <summary>The network that a client connects from: its IPv4 address, or its IPv6 /48, since a client can pick any address
/// within that. Rate limits apply per network.</summary>
readonly record struct ClientNetwork
{
    readonly IPAddress? prefix;

    /// <summary>`null`: unknown. All unknown addresses count as one network.</summary>
    public ClientNetwork(IPAddress? address)
    {
        prefix = address is { IsIPv4MappedToIPv6: true } ? address.MapToIPv4() : address;
        if (prefix is not { AddressFamily: AddressFamily.InterNetworkV6 } || IsLocal) return;
        // A provider assigns up to 65,536 subnets to each customer.
        byte[] bytes = prefix.GetAddressBytes();
        bytes.AsSpan(6).Clear();
        prefix = new IPAddress(bytes);
    }

    public static ClientNetwork Of(ConnectionContext context) => new((context.RemoteEndPoint as IPEndPoint)?.Address);

    /// <summary>Whether it is this computer.</summary>
    public bool IsLocal => prefix != null && IPAddress.IsLoopback(prefix);

    /// <summary>The larger network around it, which usually belongs to one provider: its IPv4 /16 or IPv6 /32.</summary>
    public ClientNetwork Provider
    {
        get
        {
            if (prefix == null) return this;
            byte[] bytes = prefix.GetAddressBytes();
            bytes.AsSpan(bytes.Length == 4 ? 2 : 4).Clear();
            return new(new IPAddress(bytes));
        }
    }

    public override string ToString() => $"{prefix}";
}

/// <summary>Token-bucket rate limiter with one bucket per client network. A bucket holds `capacity` tokens, and an empty one is
/// full again after `minutes`.</summary>
sealed class RateLimiter(int capacity, double minutes)
{
    const int minCleanupSize = 10000;

    readonly Dictionary<ClientNetwork, (double Tokens, long Time)> buckets = [];
    /// <summary>Number of buckets at which full ones are removed.</summary>
    int cleanupSize = minCleanupSize;

    public bool Take(ClientNetwork network)
    {
        lock (buckets)
        {
            double tokens = GetTokens(network);
            if (tokens < 1) return false;
            buckets[network] = (tokens - 1, Environment.TickCount64);
            return true;
        }
    }

    /// <summary>Never refuses, but returns how long to wait, up to `maxWait`.</summary>
    public TimeSpan Reserve(ClientNetwork network, TimeSpan maxWait)
    {
        lock (buckets)
        {
            double tokens = Math.Max(GetTokens(network) - 1, -maxWait.TotalMinutes * capacity / minutes);
            buckets[network] = (tokens, Environment.TickCount64);
            return TimeSpan.FromMinutes(Math.Max(0, -tokens) * minutes / capacity);
        }
    }

    double GetTokens(ClientNetwork network)
    {
        if (buckets.Count > cleanupSize)
        {
            foreach (var (other, state) in buckets)
                if (GetCurrent(state) >= capacity) buckets.Remove(other);
            // Otherwise each new client would cause a search through all of them.
            cleanupSize = Math.Max(minCleanupSize, 2 * buckets.Count);
        }
        return buckets.TryGetValue(network, out var bucket) ? GetCurrent(bucket) : capacity;

        double GetCurrent((double Tokens, long Time) one) =>
            Math.Min(capacity, one.Tokens + (Environment.TickCount64 - one.Time) * capacity / (60000.0 * minutes));
    }
}
