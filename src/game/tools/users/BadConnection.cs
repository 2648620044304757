using System.Diagnostics;

namespace Game;

/// <summary>Simulates a bad internet connection between a client and the server, with latency, jitter and packet loss. Each
/// client has its own. `burst`: every few seconds no packets arrive for up to this many ms, and others arrive out of order or
/// several times.</summary>
sealed class BadConnection(int seed, double ping, double jitter, double loss, double burst = 0)
    : KcpUdpClient.IDatagramFilter, IDisposable
{
    readonly Random random = new(seed);
    readonly PriorityQueue<(byte[] Datagram, Action<byte[]> Deliver), double> inTransit = new();
    readonly Lock gate = new();
    Thread? thread;
    bool isStopping;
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
                inTransit.Enqueue((datagram, deliver), Now + ping / 2 + random.NextDouble() * jitter
                    + (burst > 0 && random.Next(10) == 0 ? random.NextDouble() * burst : 0));
            if (thread != null) return;
            thread = new Thread(Work) { IsBackground = true, Name = "bad connection" };
            thread.Start();
        }
    }

    bool IsInBurst()
    {
        const int minInterval = 5000, maxInterval = 15000;
        double now = Now;
        if (now > nextBurst)
        {
            if (nextBurst > 0) burstUntil = now + random.NextDouble() * burst;
            nextBurst = now + random.Next(minInterval, maxInterval);
        }
        return now < burstUntil;
    }

    void Work()
    {
        while (!isStopping)
        {
            Action<byte[]>? deliver = null;
            byte[] datagram = [];
            lock (gate)
                if (inTransit.TryPeek(out var next, out double due) && due <= Now)
                {
                    (datagram, deliver) = next;
                    inTransit.Dequeue();
                }
            if (deliver != null) deliver(datagram);
            else Thread.Sleep(1);
        }
    }

    public void Dispose() => isStopping = true;
}
