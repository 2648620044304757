using System.Buffers.Binary;
using System.Diagnostics;
using System.Globalization;
using System.Net;
using System.Net.Sockets;
using System.Text.Json.Nodes;
using Server;
using Server.Tests;

namespace Benchmarks;

/// <summary>Measures how many matches one CPU core can serve. The server runs in this process, the players in a second one, and
/// attackers from a number of client networks in a third one.
///     dotnet run -c Release --project benchmarks/server [MATCHES] [SECONDS] [ATTACKERS]</summary>
static class Program
{
    static async Task<int> Main(string[] arguments)
    {
        if (arguments is ["players", var port, var count, var time])
        {
            Players.Play(int.Parse(port), int.Parse(count), double.Parse(time, CultureInfo.InvariantCulture));
            return 0;
        }
        if (arguments is ["attackers", var serverPort, var networkCount])
        {
            Attackers.Attack(int.Parse(serverPort), int.Parse(networkCount));
            return 0;
        }
        if (Environment.GetEnvironmentVariable("DOTNET_GCgen0size") == null)
        {
            // The same settings as in ./play server.
            Environment.SetEnvironmentVariable("DOTNET_GCgen0size", "0x4000000");
            Environment.SetEnvironmentVariable("DOTNET_ThreadPool_UnfairSemaphoreSpinLimit", "0");
            using Process restarted = Start(arguments);
            await restarted.WaitForExitAsync();
            return restarted.ExitCode;
        }
        if (!arguments.All(word => double.TryParse(word, CultureInfo.InvariantCulture, out _)))
        {
            Console.Error.WriteLine("Usage: [MATCHES] [SECONDS] [ATTACKERS]");
            return 2;
        }
        int attackers = arguments.Length > 2 ? int.Parse(arguments[2]) : 0;
        int matches = arguments.Length > 0 ? int.Parse(arguments[0]) : 200;
        double seconds = arguments.Length > 1 ? double.Parse(arguments[1], CultureInfo.InvariantCulture) : 15;
        string folder = Directory.CreateTempSubdirectory("server").FullName;
        await using (GameServer server = (await GameServer.Start(new()
        {
            Port = 0, DataFile = Path.Combine(folder, "data.db"), MaxConnections = 10000,
            Log = Console.WriteLine,
        }))!)
        {
            using Process players =
                Start("players", $"{server.Port}", $"{matches}", (2 * seconds + 25).ToString(CultureInfo.InvariantCulture));
            while (server.BatchesSent < matches * 33 && !players.HasExited) await Task.Delay(50);
            await Task.Delay(2000);
            double alone = await Measure(server, seconds);
            if (attackers > 0)
            {
                using Process attackerProcess = Start("attackers", $"{server.Port}", $"{attackers}");
                await Task.Delay(20000);
                double attacked = await Measure(server, seconds);
                attackerProcess.Kill();
                Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                    $"Under attack from {attackers} networks, a core can serve {attacked / alone:0.00} times as many matches."));
            }
            players.Kill();
        }
        Directory.Delete(folder, true);
        return 0;
    }

    /// <summary>Returns how many matches one core can serve.</summary>
    static async Task<double> Measure(GameServer server, double seconds)
    {
        Process process = Process.GetCurrentProcess();
        TimeSpan before = process.TotalProcessorTime;
        long batches = server.BatchesSent, late = server.LateBatches, start = Stopwatch.GetTimestamp();
        await Task.Delay(TimeSpan.FromSeconds(seconds));
        process.Refresh();
        double elapsed = Stopwatch.GetElapsedTime(start).TotalSeconds,
            cpuMs = (process.TotalProcessorTime - before).TotalMilliseconds;
        double playing = (server.BatchesSent - batches) * 0.03 / elapsed, msPerMatch = cpuMs / playing / elapsed;
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"{playing:0} matches for {elapsed:0} s: {msPerMatch:0.00} ms of CPU time per match and second, so one core can "
            + $"serve {1000 / msPerMatch:0}. "
            + $"{server.LateBatches - late} of {server.BatchesSent - batches} input batches were sent more than 20 ms late. "
            + $"Memory: {process.WorkingSet64 >> 20} MB."));
        return 1000 / msPerMatch;
    }

    static Process Start(params string[] arguments) => Process.Start(Environment.ProcessPath!,
        [.. Environment.ProcessPath!.EndsWith("dotnet") ? [typeof(Program).Assembly.Location] : Array.Empty<string>(),
        .. arguments]);
}

/// <summary>Simulated attackers. Each client network has sixteen connections, which request everything that is expensive: new
/// accounts, saved clubs under changing names, invalid messages, and datagrams into other people's matches.</summary>
static class Attackers
{
    public static void Attack(int port, int networks)
    {
        Thread[] all = [.. Enumerable.Range(0, networks * 16).Select(i => new Thread(() => Harass(port, i)))];
        foreach (Thread thread in all) thread.Start();
        foreach (Thread thread in all) thread.Join();
    }

    static void Harass(int port, int number)
    {
        Random random = new(number);
        IPAddress network = new([127, 3, 0, (byte)(1 + number / 16)]);
        byte[] nonsense = new byte[1200];
        while (true)
        {
            try
            {
                if (number % 16 == 0)
                {
                    using UdpClient datagrams = new();
                    datagrams.Connect(IPAddress.Loopback, port);
                    for (int i = 0; i < 1000; i++)
                    {
                        random.NextBytes(nonsense);
                        datagrams.Send(nonsense, random.Next(nonsense.Length));
                        if (i % 10 == 0) Thread.Sleep(10);
                    }
                    continue;
                }
                using TestClient client = new(port) { OwnAddress = network };
                client.SignIn();
                for (int rev = 1; ; rev++)
                {
                    client.Send(MessageId.SaveClub, new()
                    {
                        ["rev"] = rev, ["club"] = new JsonObject { ["name"] = $"{number}-{rev}", ["x"] = new string('x', 29000) },
                    });
                    client.Send(MessageId.LoadClub, []);
                    client.Ping();
                    if (random.Next(100) == 0) client.SendBytes(nonsense);
                }
            }
            catch (Exception fault) when (fault is IOException or SocketException or InvalidOperationException
                or InvalidDataException)
            { Thread.Sleep(50); }
        }
    }
}

/// <summary>Simulated players, who only send input and receive what the server sends.</summary>
static class Players
{
    sealed class Connection(Socket socket, KcpSession kcp)
    {
        readonly byte[] input = new byte[12], datagram = new byte[2048];
        int step;

        public void Tick()
        {
            while (socket.Available > 0)
            {
                int length = socket.Receive(datagram);
                if (length >= 16) kcp.Input(datagram, 0, length, true, false);
            }
            while (kcp.PeekSize() > 0) kcp.Recv(datagram);
            BinaryPrimitives.WriteInt16LittleEndian(input, MessageId.Input);
            BinaryPrimitives.WriteInt32LittleEndian(input.AsSpan(2), step += 3);
            BinaryPrimitives.WriteInt32LittleEndian(input.AsSpan(6), step / 60 % 16 << 24 | 1 << 23);
            BinaryPrimitives.WriteInt16LittleEndian(input.AsSpan(10), -1);
            kcp.Send(input);
            kcp.Flush(false);
        }

        public static Connection Open(TestClient guest)
        {
            var (client, head) = guest.OpenUdp();
            Socket socket = client.Client;
            socket.ReceiveTimeout = 5000;
            byte[] datagram = new byte[2048];
            socket.Send([.. head, 203, 0]);
            socket.Receive(datagram);
            KcpSession kcp = new(BinaryPrimitives.ReadUInt32LittleEndian(head),
                (bytes, length) => socket.Send([.. head, .. bytes.AsSpan(0, length)]));
            kcp.NoDelay(1, 10, 2, 1);
            kcp.WndSize(128, 128);
            return new(socket, kcp);
        }
    }

    public static void Play(int port, int matches, double seconds)
    {
        List<Connection>[] parts = [.. Enumerable.Range(0, 4).Select(_ => new List<Connection>())];
        List<TestClient> guests = [];
        for (int i = 0; i < matches; i++)
        {
            // Eight players per client network.
            IPAddress network = new([127, 2, (byte)(i / 4 / 250), (byte)(1 + i / 4 % 250)]);
            TestClient host = new(port) { OwnAddress = network }, guest = new(port) { OwnAddress = network };
            host.SignIn();
            guest.SignIn();
            host.Befriend(guest);
            host.Send(MessageId.Invite, new() { ["user"] = guest.User, ["lineup"] = "a", ["auto"] = true });
            guest.Wait(MessageId.Invite);
            guest.Send(MessageId.Answer, new() { ["user"] = host.User, ["yes"] = true, ["lineup"] = "b", ["auto"] = true });
            foreach (TestClient client in new[] { host, guest })
            {
                parts[i % parts.Length].Add(Connection.Open(client));
                client.Send(MessageId.Loading, new JsonObject { ["mark"] = 100, ["sum"] = "0" });
                guests.Add(client);
            }
        }
        long start = Stopwatch.GetTimestamp();
        Thread[] threads = [.. parts.Select(part => new Thread(() =>
        {
            for (double due = 0; due < (seconds + 60) * 1000; due += 1000.0 / 30)
            {
                foreach (Connection connection in part) connection.Tick();
                double remaining = due - Stopwatch.GetElapsedTime(start).TotalMilliseconds;
                if (remaining > 0) Thread.Sleep((int)remaining);
            }
        }))];
        foreach (Thread thread in threads) thread.Start();
        foreach (Thread thread in threads) thread.Join();
        GC.KeepAlive(guests);
    }
}
