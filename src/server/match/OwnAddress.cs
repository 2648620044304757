using System.Net;
using System.Net.Sockets;
using System.Runtime.InteropServices;

namespace Server;

/// <summary>One of this computer's addresses, to send datagrams from. Clients ignore answers from any other address than the one
/// they have contacted, but by default the system prefers its temporary address to the one that friends know.</summary>
sealed class OwnAddress(IPAddress address)
{
    // The layout of `msghdr` on Linux, for 32 and 64 bits.
    [StructLayout(LayoutKind.Sequential)]
    struct Message
    {
        public nint To;
        public int ToSize;
        public nint Parts, PartCount, Wishes, WishesSize;
        public int Flags;
    }

    const int ipv6 = 41, addressOfPacket = 50, addressSize = 16, room = 128;
    static readonly int headSize = nint.Size + 8;

    [ThreadStatic] static byte[]? given;

    readonly byte[] address = address.MapToIPv6().GetAddressBytes();

    [DllImport("libc")] static extern nint sendmsg(SafeHandle socket, in Message message, int flags);

    /// <summary>Returns false if the system does not support this, or no longer has this address.</summary>
    public bool Send(Socket socket, ReadOnlySpan<byte> datagram, SocketAddress to)
    {
        if (!OperatingSystem.IsLinux() || socket.AddressFamily != AddressFamily.InterNetworkV6) return false;
        given ??= GC.AllocateArray<byte>(room + 2048, pinned: true);
        nint start = Marshal.UnsafeAddrOfPinnedArrayElement(given, 0);
        // Destination, reference to the data, and a control message with the source address, after its size and type.
        const int parts = 32, wishes = 64;
        to.Buffer.Span[..to.Size].CopyTo(given);
        MemoryMarshal.Write(given.AsSpan(parts), start + room);
        MemoryMarshal.Write(given.AsSpan(parts + nint.Size), (nint)datagram.Length);
        MemoryMarshal.Write(given.AsSpan(wishes), (nint)(headSize + addressSize + 4));
        MemoryMarshal.Write(given.AsSpan(wishes + nint.Size), ipv6);
        MemoryMarshal.Write(given.AsSpan(wishes + nint.Size + 4), addressOfPacket);
        address.CopyTo(given, wishes + headSize);
        datagram.CopyTo(given.AsSpan(room));
        return sendmsg(socket.SafeHandle, new()
        {
            To = start, ToSize = to.Size, Parts = start + parts, PartCount = 1, Wishes = start + wishes,
            WishesSize = headSize + addressSize + 8 & -nint.Size,
        }, 0) >= 0;
    }
}
