using System.Buffers.Binary;
using System.Diagnostics;
using System.Security.Cryptography;

namespace Server;

/// <summary>The KCP protocol: delivers messages reliably and in order, over datagrams that may get lost. It has neither a socket
/// nor a lock: its owner passes datagrams in, and sends those that it produces.</summary>
public sealed class KcpSession
{
    public const int HeaderSize = 24;
    public const int MostFragments = 255;

    const byte commandPush = 81, commandAck = 82, commandRequestWindow = 83, commandSendWindow = 84;
    const int mtu = 1400, mss = mtu - HeaderSize;
    const int noDelayMinRto = 30, defaultMinRto = 100, initialRto = 200, maxRto = 60000;
    const int minWindow = 2;
    const int minProbeWait = 7000, maxProbeWait = 120000;
    /// <summary>Maximum age, in ms, of a returned timestamp that proves that the peer reads our datagrams. Guessing one would
    /// cost an attacker more data than there is to gain.</summary>
    const int maxProofAge = 2000;
    /// <summary>Maximum number of pending acknowledgements, in case a peer repeats the same segments without end. An honest one
    /// repeats a segment only until it is acknowledged.</summary>
    const int maxAcknowledgements = 1024;

    sealed class Segment
    {
        public byte Fragment;
        public uint Timestamp, Number, ResendAt;
        public int Rto, Skips, Transmissions;
        public readonly PooledByteBuf Data = PooledByteBuf.Allocate(64, false);
    }

    public delegate void DatagramSink(byte[] bytes, int length);
    public delegate void SegmentSink(ReadOnlySpan<byte> data);

    static readonly long start = Stopwatch.GetTimestamp();
    /// <summary>Returns a time in ms, which wraps around to 0. Replaced by tests.</summary>
    internal Func<uint> Clock = static () => ToMilliseconds(Stopwatch.GetElapsedTime(start));

    /// <summary>Converts to ms, wrapping around to 0 after 49 days. Converting a `double` would saturate instead, and stop the
    /// clock.</summary>
    internal static uint ToMilliseconds(TimeSpan passed) => (uint)(passed.Ticks / TimeSpan.TicksPerMillisecond);

    readonly uint conv;
    readonly DatagramSink output;
    readonly byte[] datagram = new byte[mtu];
    int datagramLength;

    // Sending
    readonly Queue<Segment> sendQueue = new();
    readonly List<Segment> sendBuffer = new();
    uint sendUna, sendNext;
    int sendWindow = 32, remoteWindow = 32;

    // Receiving
    readonly Queue<Segment> receiveQueue = new();
    readonly List<Segment> receiveBuffer = new();
    uint receiveNext;
    int receiveWindow = 32;
    readonly List<(uint Number, uint Timestamp)> acknowledgements = new();
    readonly Stack<Segment> unusedSegments = new();

    // Time
    int roundTrip, roundTripVariation;
    int rto = initialRto, minRto = defaultMinRto;
    int interval = 100;
    bool hasTicked;
    uint flushAt;
    bool noDelay;
    /// <summary>Random offset of all timestamps that are sent, and so of those that come back.</summary>
    uint timestampOffset;

    // Congestion
    int fastResend;
    bool noCongestionWindow;
    int congestionWindow, slowStartThreshold = minWindow, increase;

    // Window probes, for when the peer cannot receive any more
    bool requestsWindow, sendsWindow;
    uint probeAt;
    int probeWait;

    public KcpSession(uint conv, DatagramSink output)
    {
        this.conv = conv;
        this.output = output;
    }

    /// <summary>Whether the peer has proved that it reads our datagrams, by returning one of their timestamps.</summary>
    public bool IsPeerVerified { get; private set; }
    /// <summary>Number of segments that are not acknowledged yet.</summary>
    public int Unacknowledged => sendQueue.Count + sendBuffer.Count;

    /// <summary>Number of unacknowledged segments that are sent again along with each new one: a lost datagram then only costs
    /// the time until the next one, not a round trip. The peer needs no support for this.</summary>
    public int RedundantSegments { get; set; }

    /// <summary>Called at once with the content of each new segment, even while earlier ones are missing.</summary>
    public SegmentSink? SegmentReceived { get; set; }

    public int NoDelay(int nodelay, int interval, int resend, int nc)
    {
        if (nodelay > 0) (noDelay, minRto) = (true, noDelayMinRto);
        if (interval >= 0) this.interval = Math.Clamp(interval, 10, 5000);
        if (resend >= 0) fastResend = resend;
        if (nc >= 0) noCongestionWindow = nc != 0;
        return 0;
    }

    public int WndSize(int snd, int rcv)
    {
        if (snd > 0) sendWindow = snd;
        if (rcv > 0) receiveWindow = rcv;
        return 0;
    }

    /// <summary>Marks the peer as not verified. Call when it has a new address.</summary>
    public void OnPeerMoved() =>
        (timestampOffset, IsPeerVerified) = (BitConverter.ToUInt32(RandomNumberGenerator.GetBytes(4)), false);

    // Messages in and out

    public int Send(byte[] data, int index, int length) => Send(data.AsSpan(index, length));

    public int Send(ReadOnlySpan<byte> message)
    {
        int count = Math.Max(1, (message.Length + mss - 1) / mss);
        if (count > MostFragments) return -2;
        for (int i = count - 1; i >= 0; i--)
        {
            int size = Math.Min(message.Length, mss);
            Segment segment = NewSegment(message[..size]);
            segment.Fragment = (byte)i;
            sendQueue.Enqueue(segment);
            message = message[size..];
        }
        return 0;
    }

    /// <summary>Returns the size of the next message, or -1 if none is complete.</summary>
    public int PeekSize()
    {
        int size = 0;
        foreach (Segment segment in receiveQueue)
        {
            size += segment.Data.ReadableBytes;
            if (segment.Fragment == 0) return size;
        }
        return -1;
    }

    public int Recv(Span<byte> buffer)
    {
        int size = PeekSize();
        if (size < 0) return -1;
        if (size > buffer.Length) return -2;
        bool wasFull = receiveQueue.Count >= receiveWindow;
        while (true)
        {
            Segment segment = receiveQueue.Dequeue();
            segment.Data.Readable.CopyTo(buffer);
            buffer = buffer[segment.Data.ReadableBytes..];
            bool last = segment.Fragment == 0;
            Recycle(segment);
            if (last) break;
        }
        MoveInOrder();
        if (wasFull && receiveQueue.Count < receiveWindow) sendsWindow = true;
        return size;
    }

    // Datagrams in

    /// <summary>Processes a datagram. Returns a negative number if it is damaged or belongs to another session. `regular`: it
    /// comes directly from the peer, so its window size and timestamps are current. `ackNoDelay`: acknowledges it at
    /// once.</summary>
    public int Input(byte[] data, int index, int size, bool regular, bool ackNoDelay) =>
        Input(data.AsSpan(index, size), regular, ackNoDelay);

    public int Input(ReadOnlySpan<byte> data, bool regular, bool ackNoDelay)
    {
        if (data.Length < HeaderSize) return -1;
        uint unaBefore = sendUna, latestAck = 0;
        bool acknowledged = false;
        while (data.Length >= HeaderSize)
        {
            if (BinaryPrimitives.ReadUInt32LittleEndian(data) != conv) return -1;
            byte command = data[4], fragment = data[5];
            ushort window = BinaryPrimitives.ReadUInt16LittleEndian(data[6..]);
            uint timestamp = BinaryPrimitives.ReadUInt32LittleEndian(data[8..]);
            uint number = BinaryPrimitives.ReadUInt32LittleEndian(data[12..]);
            uint una = BinaryPrimitives.ReadUInt32LittleEndian(data[16..]);
            uint length = BinaryPrimitives.ReadUInt32LittleEndian(data[20..]);
            data = data[HeaderSize..];
            if (length > data.Length) return -2;
            if (command is < commandPush or > commandSendWindow) return -3;

            if (regular) remoteWindow = window;
            AcknowledgeBefore(una);
            switch (command)
            {
                case commandAck:
                    latestAck = timestamp - timestampOffset;
                    Acknowledge(number, latestAck);
                    acknowledged = true;
                    break;
                case commandPush:
                    Push(number, timestamp, fragment, data[..(int)length]);
                    break;
                case commandRequestWindow:
                    sendsWindow = true;
                    break;
            }
            data = data[(int)length..];
        }
        if (acknowledged && regular && Difference(Clock(), latestAck) is >= 0 and < maxRto and var elapsed)
        {
            MeasureRoundTrip(elapsed);
            IsPeerVerified |= elapsed < maxProofAge;
        }
        if (!noCongestionWindow && Difference(sendUna, unaBefore) > 0) GrowCongestionWindow();
        if (ackNoDelay && acknowledgements.Count > 0) Flush(true);
        return 0;
    }

    void AcknowledgeBefore(uint una)
    {
        int count = 0;
        while (count < sendBuffer.Count && Difference(una, sendBuffer[count].Number) > 0) Recycle(sendBuffer[count++]);
        sendBuffer.RemoveRange(0, count);
        sendUna = sendBuffer.Count > 0 ? sendBuffer[0].Number : sendNext;
    }

    void Acknowledge(uint number, uint timestamp)
    {
        if (Difference(number, sendUna) < 0 || Difference(number, sendNext) >= 0) return;
        for (int i = 0; i < sendBuffer.Count && Difference(number, sendBuffer[i].Number) >= 0; i++)
        {
            if (sendBuffer[i].Number != number)
            {
                if (Difference(timestamp, sendBuffer[i].Timestamp) >= 0) sendBuffer[i].Skips++;
                continue;
            }
            Recycle(sendBuffer[i]);
            sendBuffer.RemoveAt(i);
            break;
        }
        sendUna = sendBuffer.Count > 0 ? sendBuffer[0].Number : sendNext;
    }

    void Push(uint number, uint timestamp, byte fragment, ReadOnlySpan<byte> data)
    {
        if (Difference(number, receiveNext + (uint)receiveWindow) >= 0) return;
        if (acknowledgements.Count < maxAcknowledgements) acknowledgements.Add((number, timestamp));
        if (Difference(number, receiveNext) < 0) return;
        int index = receiveBuffer.Count;
        while (index > 0 && Difference(receiveBuffer[index - 1].Number, number) > 0) index--;
        if (index > 0 && receiveBuffer[index - 1].Number == number) return;
        Segment segment = NewSegment(data);
        (segment.Number, segment.Fragment) = (number, fragment);
        receiveBuffer.Insert(index, segment);
        SegmentReceived?.Invoke(data);
        MoveInOrder();
    }

    void MoveInOrder()
    {
        int moved = 0;
        while (moved < receiveBuffer.Count && receiveBuffer[moved].Number == receiveNext && receiveQueue.Count < receiveWindow)
        {
            receiveQueue.Enqueue(receiveBuffer[moved++]);
            receiveNext++;
        }
        receiveBuffer.RemoveRange(0, moved);
    }

    void MeasureRoundTrip(int measured)
    {
        if (roundTrip == 0)
        {
            roundTrip = measured;
            roundTripVariation = measured / 2;
        }
        else
        {
            roundTripVariation = (3 * roundTripVariation + Math.Abs(measured - roundTrip)) / 4;
            roundTrip = Math.Max(1, (7 * roundTrip + measured) / 8);
        }
        rto = Math.Clamp(roundTrip + Math.Max(interval, 4 * roundTripVariation), minRto, maxRto);
    }

    void GrowCongestionWindow()
    {
        if (congestionWindow >= remoteWindow) return;
        if (congestionWindow < slowStartThreshold)
        {
            congestionWindow++;
            increase += mss;
        }
        else
        {
            increase = Math.Max(increase, mss);
            increase += mss * mss / increase + mss / 16;
            if ((congestionWindow + 1) * mss <= increase) congestionWindow++;
        }
        if (congestionWindow > remoteWindow) (congestionWindow, increase) = (remoteWindow, remoteWindow * mss);
    }

    // Timing, and outgoing datagrams

    public void Tick()
    {
        uint now = Clock();
        if (!hasTicked)
        {
            hasTicked = true;
            flushAt = now;
        }
        int late = Difference(now, flushAt);
        if (late is >= 10000 or < -10000)
        {
            flushAt = now;
            late = 0;
        }
        if (late < 0) return;
        flushAt += (uint)interval;
        if (Difference(now, flushAt) >= 0) flushAt = now + (uint)interval;
        Flush(false);
    }

    /// <summary>Sends all unacknowledged segments again at once, however long their timeouts have become. For connections that
    /// work again after an interruption.</summary>
    public void ResendAll()
    {
        foreach (Segment segment in sendBuffer) (segment.Rto, segment.ResendAt) = (rto, Clock());
    }

    public void Flush(bool ackOnly)
    {
        uint now = Clock();
        foreach (var (number, timestamp) in acknowledgements) Write(commandAck, 0, timestamp, number, default);
        acknowledgements.Clear();
        if (!ackOnly)
        {
            Probe(now);
            if (requestsWindow) Write(commandRequestWindow, 0, 0, 0, default);
            if (sendsWindow) Write(commandSendWindow, 0, 0, 0, default);
            requestsWindow = sendsWindow = false;
            SendData(now);
        }
        SendDatagram();
    }

    void Probe(uint now)
    {
        if (remoteWindow != 0)
        {
            probeAt = 0;
            probeWait = 0;
        }
        else if (probeWait == 0)
        {
            probeWait = minProbeWait;
            probeAt = now + minProbeWait;
        }
        else if (Difference(now, probeAt) >= 0)
        {
            probeWait = Math.Min(Math.Max(probeWait, minProbeWait) * 3 / 2, maxProbeWait);
            probeAt = now + (uint)probeWait;
            requestsWindow = true;
        }
    }

    void SendData(uint now)
    {
        int window = Math.Min(sendWindow, remoteWindow);
        if (!noCongestionWindow) window = Math.Min(window, congestionWindow);
        uint firstNew = sendNext;
        while (sendQueue.Count > 0 && Difference(sendNext, sendUna + (uint)window) < 0)
        {
            Segment segment = sendQueue.Dequeue();
            segment.Number = sendNext++;
            (segment.Skips, segment.Transmissions) = (0, 0);
            sendBuffer.Add(segment);
        }
        int repeatFrom = sendNext == firstNew ? int.MaxValue : -RedundantSegments;
        bool lost = false, skipped = false;
        foreach (Segment segment in sendBuffer)
        {
            if (segment.Transmissions == 0)
            {
                segment.Rto = rto;
                segment.ResendAt = now + (uint)rto + (uint)(noDelay ? 0 : rto / 8);
            }
            else if (Difference(now, segment.ResendAt) >= 0)
            {
                segment.Rto += noDelay ? segment.Rto / 2 : Math.Max(segment.Rto, rto);
                segment.ResendAt = now + (uint)segment.Rto;
                lost = true;
            }
            else if (fastResend > 0 && segment.Skips >= fastResend)
            {
                segment.Skips = 0;
                segment.ResendAt = now + (uint)segment.Rto;
                skipped = true;
            }
            else
            {
                if (Difference(segment.Number, firstNew) >= repeatFrom)
                    Write(commandPush, segment.Fragment, now + timestampOffset, segment.Number, segment.Data.Readable);
                continue;
            }
            segment.Timestamp = now;
            segment.Transmissions++;
            Write(commandPush, segment.Fragment, now + timestampOffset, segment.Number, segment.Data.Readable);
        }
        if (skipped)
        {
            slowStartThreshold = Math.Max((int)(sendNext - sendUna) / 2, minWindow);
            congestionWindow = slowStartThreshold + fastResend;
            increase = congestionWindow * mss;
        }
        if (lost) slowStartThreshold = Math.Max(congestionWindow / 2, minWindow);
        if (lost || congestionWindow < 1) (congestionWindow, increase) = (1, mss);
    }

    void Write(byte command, byte fragment, uint timestamp, uint number, ReadOnlySpan<byte> data)
    {
        if (datagramLength + HeaderSize + data.Length > mtu) SendDatagram();
        Span<byte> target = datagram.AsSpan(datagramLength);
        BinaryPrimitives.WriteUInt32LittleEndian(target, conv);
        target[4] = command;
        target[5] = fragment;
        BinaryPrimitives.WriteUInt16LittleEndian(target[6..], (ushort)Math.Max(0, receiveWindow - receiveQueue.Count));
        BinaryPrimitives.WriteUInt32LittleEndian(target[8..], timestamp);
        BinaryPrimitives.WriteUInt32LittleEndian(target[12..], number);
        BinaryPrimitives.WriteUInt32LittleEndian(target[16..], receiveNext);
        BinaryPrimitives.WriteUInt32LittleEndian(target[20..], (uint)data.Length);
        data.CopyTo(target[HeaderSize..]);
        datagramLength += HeaderSize + data.Length;
    }

    void SendDatagram()
    {
        if (datagramLength == 0) return;
        output(datagram, datagramLength);
        datagramLength = 0;
    }

    Segment NewSegment(ReadOnlySpan<byte> data)
    {
        if (!unusedSegments.TryPop(out Segment? segment)) segment = new Segment();
        segment.Data.Clear();
        segment.Data.WriteBytes(data);
        return segment;
    }

    void Recycle(Segment segment) => unusedSegments.Push(segment);

    /// <summary>Difference between two segment numbers. Correct even after the numbers have wrapped around to 0.</summary>
    static int Difference(uint later, uint earlier) => (int)(later - earlier);
}
