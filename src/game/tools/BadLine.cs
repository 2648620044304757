using System.Diagnostics;

namespace Game;

/// <summary>Simulates a bad internet connection between a client and the server, with latency, jitter and packet loss. Each
/// client has its own. `burst`: every few seconds no packets arrive for up to this many ms, and others arrive out of order or
/// several times.</summary>
sealed class BadLine(int seed, double ping, double jitter, double loss, double burst = 0) : KcpUdpClient.ILine, IDisposable
{
    readonly Random random = new(seed);
    readonly PriorityQueue<(byte[] Datagram, Action<byte[]> Deliver), double> under = new();
    readonly Lock gate = new();
    Thread? postman;
    bool stops;
    double burstUntil, nextBurst;

    /// <summary>Whether no packets get through at all.</summary>
    public bool IsCut { get; set; }

    static double Now => Stopwatch.GetTimestamp() * 1000.0 / Stopwatch.Frequency;

    public void Send(byte[] datagram, Action<byte[]> send) => Post(datagram, send);
    public void Receive(byte[] datagram, Action<byte[]> receive) => Post(datagram, receive);

    void Post(byte[] datagram, Action<byte[]> deliver)
    {
        lock (gate)
        {
            if (IsCut || random.NextDouble() * 100 < loss || burst > 0 && IsInBurst()) return;
            for (int times = burst > 0 && random.Next(12) == 0 ? random.Next(2, 7) : 1; times > 0; times--)
                under.Enqueue((datagram, deliver), Now + ping / 2 + random.NextDouble() * jitter
                    + (burst > 0 && random.Next(10) == 0 ? random.NextDouble() * burst : 0));
            if (postman != null) return;
            postman = new Thread(Work) { IsBackground = true, Name = "bad line" };
            postman.Start();
        }
    }

    bool IsInBurst()
    {
        const int least = 5000, most = 15000;
        double now = Now;
        if (now > nextBurst)
        {
            if (nextBurst > 0) burstUntil = now + random.NextDouble() * burst;
            nextBurst = now + random.Next(least, most);
        }
        return now < burstUntil;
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
