using System.Buffers.Binary;
using System.Net;
using System.Security.Cryptography;
using System.Text;

namespace Server;

/// <summary>Sends the input batches of a match to one client, and receives its input: over UDP or, if that is blocked, over the
/// client's TCP connection. The choice is made whenever the client loads the match, and not changed after that: messages could
/// overtake each other.</summary>
sealed class ClientTransport(MatchRelay relay, MatchClient client)
{
    /// <summary>If more messages than this are unacknowledged, UDP counts as blocked. That many are sent in 18 seconds.</summary>
    const int maxUnacknowledged = 600;
    /// <summary>A client repeats its answer to `SendEndpoint` every second until it gets the server's. After this many answers,
    /// datagrams to it count as blocked.</summary>
    const int maxAnswers = 4;
    /// <summary>Silence of a client, in ms, after which everything unacknowledged is sent again as soon as the client is
    /// back.</summary>
    const int maxSilence = 300;
    /// <summary>Bytes before the content of each datagram: the number of the conversation, and the client's token.</summary>
    const int headSize = 8;

    /// <summary>Random number in the client's datagrams, so that nobody else can send any in its name. Pings have 0
    /// instead.</summary>
    uint token;
    /// <summary>`null`: the client has not answered over UDP yet, or uses TCP.</summary>
    KcpSession? kcp;
    /// <summary>`null`: the client is on this computer, where nobody can intercept datagrams.</summary>
    DatagramSeal? seal;
    SocketAddress? address;
    /// <summary>Bytes that may still be sent to an unverified address: three times what has arrived from there. This prevents
    /// amplification attacks.</summary>
    int unverifiedBudget;
    /// <summary>This computer's address to which the client has connected.</summary>
    LocalAddress? localAddress;
    long offeredAt;
    int answerCount;
    /// <summary>Whether the client can send datagrams, but does not receive any. It then uses TCP until the end of the
    /// match.</summary>
    bool isUdpBlocked;

    /// <summary>Number in the client's datagrams that says to which match and client they belong. 0: none.</summary>
    public uint Conversation { get; private set; }
    /// <summary>Whether UDP or TCP has been chosen.</summary>
    public bool IsChosen { get; private set; }
    /// <summary>Whether the client gets each input batch as it is made.</summary>
    public bool IsStreaming { get; private set; }

    /// <summary>Tells the client where to get its input batches.</summary>
    public void SendEndpoint(RunningMatch match)
    {
        Close();
        address = null;
        unverifiedBudget = 0;
        localAddress = client.Connection?.LocalAddress;
        offeredAt = MatchRelay.Now;
        answerCount = 0;
        IsChosen = isUdpBlocked;
        Conversation = relay.OpenConversation(match, client);
        token = (uint)RandomNumberGenerator.GetInt32(1, int.MaxValue);
        byte[] host = Encoding.UTF8.GetBytes(client.Player.Host),
            key = client.Connection is { HasTls: true } ? DatagramSeal.NewKey() : [];
        seal = key.Length > 0 ? new(key, true) : null;
        PooledByteBuf endpoint = PooledByteBuf.Allocate(64, false);
        endpoint.WriteInt(relay.Port);
        endpoint.WriteUInt(Conversation);
        endpoint.WriteUInt(token);
        endpoint.WriteUShort((ushort)host.Length);
        endpoint.WriteBytes(host);
        endpoint.WriteBytes(key);
        client.Connection?.Send(ServerMessage.Of(MessageId.UdpEndpoint, endpoint.Readable));
    }

    public void Close()
    {
        relay.CloseConversation(Conversation);
        Conversation = 0;
        kcp = null;
        IsChosen = IsStreaming = false;
    }

    /// <summary>Chooses TCP if the client has not answered over UDP in time.</summary>
    public void CheckTimeout() => IsChosen |= MatchRelay.Now - offeredAt > relay.Options.UdpTimeout * 1000;

    public void StartStream() => IsStreaming = true;

    /// <summary>Sends a message if the stream has started.</summary>
    public void Send(ReadOnlySpan<byte> message)
    {
        if (!IsStreaming) return;
        if (kcp != null) kcp.Send(message);
        else client.Connection?.Send(message);
    }

    /// <summary>Sends pending datagrams. Returns false if the client receives nothing over UDP.</summary>
    public bool Flush()
    {
        if (kcp != null && (isUdpBlocked || kcp.Unacknowledged > maxUnacknowledged)) return false;
        kcp?.Flush(false);
        return true;
    }

    /// <summary>Handles a datagram of this conversation. Input takes effect at once, even if earlier datagrams are missing;
    /// `TryRead` returns all messages in order.</summary>
    public void Receive(ReadOnlySpan<byte> datagram, SocketAddress from)
    {
        uint sender = BinaryPrimitives.ReadUInt32LittleEndian(datagram[4..]);
        // False if the datagram may be a copy of an earlier one that somebody has intercepted.
        bool isFresh = true;
        if (seal?.Open(ref datagram, out isFresh) == false || datagram.Length < headSize + 2) return;
        ReadOnlySpan<byte> content = datagram[headSize..];
        if (sender == 0) AnswerPing(content, from);
        else if (sender != token) return;
        else if (content.Length == 2)
        {
            if (ServerMessage.IdOf(content) == MessageId.UdpAnswer && isFresh) ChooseUdp(from);
        }
        else if (kcp != null)
        {
            // A client's address changes when it switches to another network.
            if (isFresh) SetAddress(kcp, from);
            if (!kcp.IsPeerVerified) unverifiedBudget += 3 * content.Length;
            if (MatchRelay.Now - client.Input.LastReceivedAt > maxSilence) kcp.ResendAll();
            kcp.Input(content, true, false);
        }
    }

    /// <summary>Sends the timestamp of a ping back. The sender is not authenticated, so the response is shorter than the
    /// request.</summary>
    void AnswerPing(ReadOnlySpan<byte> timestamp, SocketAddress from)
    {
        if (timestamp.Length < 4 || address?.Equals(from) != true) return;
        Span<byte> response = stackalloc byte[6];
        BinaryPrimitives.WriteUInt16LittleEndian(response, MessageId.Ping);
        timestamp[..4].CopyTo(response[2..]);
        SendDatagram(response, from);
        // Pings raise the budget, too: clients that are catching up with the match send nothing else, but need all batches made
        // meanwhile.
        unverifiedBudget += 3 * timestamp.Length;
    }

    /// <summary>Handles the client's answer to `SendEndpoint`: chooses UDP, unless TCP has been chosen already, and tells the
    /// client.</summary>
    void ChooseUdp(SocketAddress from)
    {
        if (!IsChosen)
        {
            IsChosen = true;
            kcp = new KcpSession(Conversation, SendLimited)
            {
                RedundantSegments = 2,
                SegmentReceived = client.Input.Receive,
            };
            kcp.NoDelay(1, 10, 2, 1);
            kcp.WndSize(128, 128);
        }
        isUdpBlocked |= kcp != null && ++answerCount >= maxAnswers;
        // If the stream has already started, the client first has to load the match again, see `Flush`.
        if (isUdpBlocked && !IsStreaming) kcp = null;
        if (kcp != null) SetAddress(kcp, from);
        SendDatagram([MessageId.UdpAnswer, 0, (byte)(kcp != null ? 1 : 0)], from);
    }

    /// <summary>Sets the address to send datagrams to. It counts as unverified, as a sender can fake its address.</summary>
    void SetAddress(KcpSession session, SocketAddress from)
    {
        if (address?.Equals(from) == true) return;
        address = new(from.Family, from.Size);
        from.Buffer.Span[..from.Size].CopyTo(address.Buffer.Span);
        session.OnPeerMoved();
    }

    /// <summary>Reads the next message that has arrived over UDP, in order. Returns false if there is none.</summary>
    public bool TryRead(Span<byte> buffer, out int length)
    {
        length = kcp?.PeekSize() ?? -1;
        if (length > buffer.Length)
        {
            // No valid message is this long: stop using the session.
            kcp = null;
            return false;
        }
        if (length >= 0) kcp!.Recv(buffer);
        return length >= 0;
    }

    /// <summary>Sends a datagram of the KCP session, or drops it if the address is not verified and `unverifiedBudget` is used
    /// up. KCP sends it again later.</summary>
    void SendLimited(byte[] bytes, int length)
    {
        if (address == null) return;
        if (kcp is { IsPeerVerified: false })
        {
            if (unverifiedBudget <= 0) return;
            unverifiedBudget -= length;
        }
        SendDatagram(bytes.AsSpan(0, length), address);
    }

    void SendDatagram(ReadOnlySpan<byte> bytes, SocketAddress to)
    {
        Span<byte> datagram = stackalloc byte[bytes.Length + DatagramSeal.Size];
        bytes.CopyTo(datagram);
        relay.Send(datagram[..(seal?.Close(datagram, bytes.Length) ?? bytes.Length)], to, localAddress);
    }
}
