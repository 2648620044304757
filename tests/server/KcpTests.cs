namespace Server.Tests;

public class KcpTests
{
    /// <summary>Two sessions and a simulated connection between them, with latency, packet loss and a clock of its own.</summary>
    sealed class SimulatedConnection
    {
        readonly PriorityQueue<(bool ToB, byte[] Datagram), (uint, int)> queue = new();
        readonly Random random = new(7);
        readonly int delay, loss;
        int sent;
        uint now = uint.MaxValue - 2000;

        public readonly KcpSession A, B;
        /// <summary>Whether all datagrams are lost.</summary>
        public bool IsCut;

        public SimulatedConnection(int delay, int loss)
        {
            (this.delay, this.loss) = (delay, loss);
            A = CreateSession(true);
            B = CreateSession(false);
        }

        KcpSession CreateSession(bool toB)
        {
            KcpSession made = new(60001, (bytes, length) =>
            {
                if (!IsCut && random.Next(100) >= loss)
                    queue.Enqueue((toB, bytes.AsSpan(0, length).ToArray()), (now + (uint)delay - (uint.MaxValue - 2000), sent++));
            })
            { Clock = () => now };
            made.NoDelay(1, 10, 2, 1);
            made.WndSize(128, 128);
            return made;
        }

        public void Pass(int ms)
        {
            for (int i = 0; i < ms; i++)
            {
                now++;
                while (queue.TryPeek(out var next, out var due) && due.Item1 <= now - (uint.MaxValue - 2000))
                {
                    queue.Dequeue();
                    (next.ToB ? B : A).Input(next.Datagram, true, true);
                }
                A.Tick();
                B.Tick();
            }
        }

        public static List<byte[]> TakeAll(KcpSession end)
        {
            List<byte[]> messages = [];
            while (end.PeekSize() is >= 0 and var size)
            {
                byte[] message = new byte[size];
                Assert.Equal(size, end.Recv(message));
                messages.Add(message);
            }
            return messages;
        }
    }

    /// <summary>All messages arrive in order over a poor connection, even if the clock overflows, and large messages of many
    /// datagrams are among small ones.</summary>
    [Fact]
    public void MessagesArriveOnceAndInOrderDespitePacketLoss()
    {
        SimulatedConnection pair = new(delay: 40, loss: 20);
        Random random = new(3);
        List<byte[]> sent = [], received = [];
        for (int i = 0; i < 600; i++)
        {
            byte[] message = new byte[i % 50 == 7 ? 5000 : random.Next(0, 40)];
            random.NextBytes(message);
            sent.Add(message);
            Assert.Equal(0, pair.A.Send(message));
            pair.Pass(15);
            received.AddRange(SimulatedConnection.TakeAll(pair.B));
        }
        for (int i = 0; i < 100 && received.Count < sent.Count; i++)
        {
            pair.Pass(100);
            received.AddRange(SimulatedConnection.TakeAll(pair.B));
        }
        Assert.Equal(sent, received);
        Assert.Equal(0, pair.A.Unacknowledged);
    }

    /// <summary>With redundant segments, the loss of a datagram delays its data until the next datagram, not by a round
    /// trip.</summary>
    [Fact]
    public void LostSegmentsAreRepeatedInTheNextDatagram()
    {
        SimulatedConnection pair = new(delay: 200, loss: 0);
        pair.A.RedundantSegments = 2;
        for (int i = 0; i < 3; i++)
        {
            pair.IsCut = i == 1;
            pair.A.Send([(byte)i]);
            pair.A.Flush(false);
            pair.IsCut = false;
            pair.Pass(1);
        }
        pair.Pass(200);
        Assert.Equal([[0], [1], [2]], SimulatedConnection.TakeAll(pair.B));
    }

    /// <summary>A segment that arrives before an earlier one is reported at once, and only once.</summary>
    [Fact]
    public void SegmentsAreReportedBeforeTheirTurn()
    {
        SimulatedConnection pair = new(delay: 10, loss: 0);
        List<byte> early = [];
        pair.B.SegmentReceived = data => early.Add(data[0]);
        pair.IsCut = true;
        pair.A.Send([1]);
        pair.A.Flush(false);
        pair.IsCut = false;
        pair.A.Send([2]);
        pair.A.Flush(false);
        pair.Pass(12);
        Assert.Equal([2], early);
        Assert.Equal(-1, pair.B.PeekSize());
        pair.Pass(1000);
        Assert.Equal([2, 1], early);
        Assert.Equal([[1], [2]], SimulatedConnection.TakeAll(pair.B));
    }

    /// <summary>Regression: after 25 days, a server no longer resent lost datagrams.</summary>
    [Theory]
    [InlineData(25)]
    [InlineData(50)]
    public void TheClockIsCorrectHoweverLongTheServerRuns(int days) => Assert.Equal(7u,
        KcpSession.ToMilliseconds(TimeSpan.FromDays(days) + TimeSpan.FromMilliseconds(7))
        - KcpSession.ToMilliseconds(TimeSpan.FromDays(days)));

    /// <summary>After an interruption, the data is sent again at once, although the retransmission timeouts have grown
    /// meanwhile.</summary>
    [Fact]
    public void AfterAnInterruptionEverythingIsResentAtOnce()
    {
        SimulatedConnection pair = new(delay: 20, loss: 0);
        pair.B.Send([0]);
        pair.Pass(100);
        pair.IsCut = true;
        for (int i = 0; i < 100; i++)
        {
            pair.A.Send([(byte)i]);
            pair.Pass(80);
        }
        pair.IsCut = false;
        pair.A.ResendAll();
        pair.Pass(60);
        Assert.Equal(100, SimulatedConnection.TakeAll(pair.B).Count);
    }

    /// <summary>Pending acknowledgements do not pile up without limit while nothing is sent, as when a match loads.</summary>
    [Fact]
    public void AcknowledgementsOfRepeatedSegmentsAreLimited()
    {
        byte[] datagram = [];
        int responseBytes = 0;
        KcpSession sender = new(7, (bytes, length) => datagram = bytes[..length]),
            receiver = new(7, (_, length) => responseBytes += length);
        sender.NoDelay(1, 10, 2, 1);
        sender.Send([1]);
        sender.Flush(false);
        for (int i = 0; i < 100000; i++) receiver.Input(datagram, false, false);
        receiver.Flush(false);
        Assert.InRange(responseBytes, KcpSession.HeaderSize, 50000);
    }

    /// <summary>Regression: reading such a message threw an exception, so a client could flood the server's log.</summary>
    [Fact]
    public void AMessageWithoutItsLastFragmentIsNeverComplete()
    {
        List<byte[]> datagrams = [];
        KcpSession sender = new(7, (bytes, length) => datagrams.Add(bytes[..length])), receiver = new(7, (_, _) => { });
        sender.NoDelay(1, 10, 2, 1);
        sender.Send(new byte[2752]);
        sender.Flush(false);
        datagrams[1][5] = 1;
        foreach (byte[] datagram in datagrams) receiver.Input(datagram, true, true);
        Assert.Equal(-1, receiver.PeekSize());
        Assert.Equal(-1, receiver.Recv(new byte[4096]));
    }

    [Fact]
    public void InvalidDatagramsAreRejected()
    {
        List<byte[]> datagrams = [];
        KcpSession session = new(7, (bytes, length) => datagrams.Add(bytes.AsSpan(0, length).ToArray())),
            otherSession = new(8, (_, _) => { });
        Assert.Equal(-2, session.Send(new byte[1376 * 255 + 1]));
        session.Send(new byte[2752]);
        session.NoDelay(1, 10, 2, 1);
        session.Flush(false);
        Assert.Equal([1, 0], datagrams.Select(datagram => (int)datagram[5]));
        Assert.Equal(-1, otherSession.Input(datagrams[0], true, true));
        Assert.Equal(-1, session.Input(new byte[23], true, true));
        Assert.Equal(-2, session.Input(datagrams[0].AsSpan(0, 100), true, true));
        datagrams[0][4] = 85;
        Assert.Equal(-3, session.Input(datagrams[0], true, true));
    }
}
