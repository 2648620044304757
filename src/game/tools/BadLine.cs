using System.Diagnostics;

namespace Game;

/// <summary>The internet between a player and the server, as it is on a bad day: everything takes its time, some of it more, and
/// some never comes. Each player has his own.</summary>
sealed class BadLine(int seed, double ping, double jitter, double loss) : KcpUdpClient.ILine, IDisposable
{
    readonly Random random = new(seed);
    readonly PriorityQueue<(byte[] Datagram, Action<byte[]> Deliver), double> under = new();
    readonly Lock gate = new();
    Thread? postman;
    bool stops;

    /// <summary>Nothing comes through.</summary>
    public bool IsCut { get; set; }

    static double Now => Stopwatch.GetTimestamp() * 1000.0 / Stopwatch.Frequency;

    public void Send(byte[] datagram, Action<byte[]> send) => Post(datagram, send);
    public void Receive(byte[] datagram, Action<byte[]> receive) => Post(datagram, receive);

    void Post(byte[] datagram, Action<byte[]> deliver)
    {
        lock (gate)
        {
            if (IsCut || random.NextDouble() * 100 < loss) return;
            under.Enqueue((datagram, deliver), Now + ping / 2 + random.NextDouble() * jitter);
            if (postman != null) return;
            postman = new Thread(Work) { IsBackground = true, Name = "bad line" };
            postman.Start();
        }
    }

    void Work()
    {
        while (!stops)
        {
            Action<byte[]>? deliver = null;
            byte[] datagram = [];
            lock (gate)
                if (under.TryPeek(out var next, out double due) && due <= Now)
                {
                    (datagram, deliver) = next;
                    under.Dequeue();
                }
            if (deliver != null) deliver(datagram);
            else Thread.Sleep(1);
        }
    }

    public void Dispose() => stops = true;
}
