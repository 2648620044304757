using System.Net;
using System.Net.Sockets;
using System.Runtime.InteropServices;

namespace Server;

/// <summary>One of this computer's addresses, for use as the source of datagrams. Clients ignore datagrams from any address but
/// the one that they have contacted, while the system by default prefers a temporary IPv6 address.</summary>
sealed class LocalAddress(IPAddress address)
{
    // The layout of `msghdr` on Linux, for 32 and 64 bits.
    [StructLayout(LayoutKind.Sequential)]
    struct MessageHeader
    {
        public nint Name;
        public int NameSize;
        public nint Buffers, BufferCount, Control, ControlSize;
        public int Flags;
    }

    const int ipv6 = 41, packetInfo = 50, addressSize = 16, dataOffset = 128;
    static readonly int controlHeaderSize = nint.Size + 8;

    [ThreadStatic] static byte[]? buffer;

    readonly byte[] address = address.MapToIPv6().GetAddressBytes();

    [DllImport("libc")] static extern nint sendmsg(SafeHandle socket, in MessageHeader message, int flags);

    /// <summary>Sends a datagram from this address. Returns false if the system does not support this, or no longer has the
    /// address.</summary>
    public bool Send(Socket socket, ReadOnlySpan<byte> datagram, SocketAddress to)
    {
        if (!OperatingSystem.IsLinux() || socket.AddressFamily != AddressFamily.InterNetworkV6) return false;
        buffer ??= GC.AllocateArray<byte>(dataOffset + 2048, pinned: true);
        nint start = Marshal.UnsafeAddrOfPinnedArrayElement(buffer, 0);
        // Fill the buffer with the destination, a reference to the data, and a control message: its size, its type, and the
        // source address.
        const int buffersOffset = 32, controlOffset = 64;
        to.Buffer.Span[..to.Size].CopyTo(buffer);
        MemoryMarshal.Write(buffer.AsSpan(buffersOffset), start + dataOffset);
        MemoryMarshal.Write(buffer.AsSpan(buffersOffset + nint.Size), (nint)datagram.Length);
        MemoryMarshal.Write(buffer.AsSpan(controlOffset), (nint)(controlHeaderSize + addressSize + 4));
        MemoryMarshal.Write(buffer.AsSpan(controlOffset + nint.Size), ipv6);
        MemoryMarshal.Write(buffer.AsSpan(controlOffset + nint.Size + 4), packetInfo);
        address.CopyTo(buffer, controlOffset + controlHeaderSize);
        datagram.CopyTo(buffer.AsSpan(dataOffset));
        return sendmsg(socket.SafeHandle, new()
        {
            Name = start, NameSize = to.Size, Buffers = start + buffersOffset, BufferCount = 1, Control = start + controlOffset,
            ControlSize = controlHeaderSize + addressSize + 8 & -nint.Size,
        }, 0) >= 0;
    }
}
