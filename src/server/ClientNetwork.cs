using System.Net;
using System.Net.Sockets;
using Microsoft.AspNetCore.Connections;

namespace Server;

/// <summary>The network that a client connects from: its IPv4 address, or its IPv6 /48, since a client can pick any address
/// within that. Rate limits apply per network.</summary>
readonly record struct ClientNetwork
{
    readonly IPAddress? prefix;

    /// <summary>Creates the network of a client with this address. `null`: unknown; all unknown addresses count as one
    /// network.</summary>
    public ClientNetwork(IPAddress? address)
    {
        prefix = address is { IsIPv4MappedToIPv6: true } ? address.MapToIPv4() : address;
        if (prefix is not { AddressFamily: AddressFamily.InterNetworkV6 } || IsLocal) return;
        // Keep only the first 48 bits: a provider assigns up to 65,536 subnets of 64 bits to each customer.
        byte[] bytes = prefix.GetAddressBytes();
        bytes.AsSpan(6).Clear();
        prefix = new IPAddress(bytes);
    }

    public static ClientNetwork Of(ConnectionContext context) => new((context.RemoteEndPoint as IPEndPoint)?.Address);

    /// <summary>Whether the client is on this computer.</summary>
    public bool IsLocal => prefix != null && IPAddress.IsLoopback(prefix);

    /// <summary>The surrounding IPv4 /16 or IPv6 /32, which usually belongs to a single provider.</summary>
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
