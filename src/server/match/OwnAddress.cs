using System.Net;
using System.Net.Sockets;
using System.Runtime.InteropServices;

namespace Server;

/// <summary>One of the addresses that this computer has. Whoever called it takes no answer from another one, and left to itself
/// the system prefers that of today to the one that friends know.</summary>
sealed class OwnAddress(IPAddress address)
{
    // As the system's own headers have them, for 32 and 64 bits.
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

    /// <summary>False: the system can't do it, or no longer has this address.</summary>
    public bool Send(Socket socket, ReadOnlySpan<byte> datagram, SocketAddress to)
    {
        if (!OperatingSystem.IsLinux() || socket.AddressFamily != AddressFamily.InterNetworkV6) return false;
        given ??= GC.AllocateArray<byte>(room + 2048, pinned: true);
        nint start = Marshal.UnsafeAddrOfPinnedArrayElement(given, 0);
        // To whom, what, and from where: the last one with its size and its kind in front.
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
