/*
 * Runs the game's server from the terminal until a signal ends it. Run starts the server, prints
 * what friends need to join and then blocks on an event, while End, called by the signals on
 * another thread, decides when that event is set. The server is then disposed of before Run
 * returns.
 */
using System.Net;
using System.Net.NetworkInformation;
using System.Net.Sockets;
using System.Runtime.InteropServices;
using Server;

namespace Game;

/// <summary>`./play server`: this computer serves friends, without a window. It ends with Ctrl+C, when the last match is
/// over.</summary>
static class ServerCommand
{
    public static int Run()
    {
        GameServer? server = OwnServer.Start(IPAddress.Any).GetAwaiter().GetResult();
        if (server == null)
        {
            Console.Error.WriteLine(
                $"Port {ServerOptions.DefaultPort} is taken: a game or another server runs on this computer. End it first.");
            return 1;
        }
        Console.WriteLine($"Serving on port {server.Port}, TCP and UDP. A friend in this house starts once with:");
        foreach (string address in OwnAddresses()) Console.WriteLine($"    ./play --server {address}");
        Console.WriteLine("Friends elsewhere use the address of your router, which has to hand that port on to this computer.");
        Console.WriteLine($"Updates to hand on go into {OwnServer.Updates}");
        using ManualResetEventSlim stop = new();
        int asked = 0;
        // By Ctrl+C, or by whatever runs the services of this computer.
        using var interrupted = PosixSignalRegistration.Create(PosixSignal.SIGINT, End);
        using var stopped = PosixSignalRegistration.Create(PosixSignal.SIGTERM, End);
        stop.Wait();
        server.DisposeAsync().AsTask().GetAwaiter().GetResult();
        return 0;

        void End(PosixSignalContext signal)
        {
            // Without this the signal would end the process at once, in the middle of matches.
            signal.Cancel = true;
            if (asked++ == 0 && server.Matches > 0)
                Console.WriteLine($"{server.Matches} matches are played to their end; Ctrl+C again ends them now.");
            // The first signal makes asked 1 and sets the event when the task of Finish ends, even
            // with an error. The second makes it 2 and no longer waits for the matches.
            if (asked > 1) stop.Set();
            else _ = server.Finish().ContinueWith(_ => stop.Set());
        }
    }

    /// <summary>
    /// IPv4 only, and one line for each address: a computer on cable and wireless at once may print
    /// two.
    /// </summary>
    static IEnumerable<string> OwnAddresses() => NetworkInterface.GetAllNetworkInterfaces()
        .Where(one => one.OperationalStatus == OperationalStatus.Up && one.NetworkInterfaceType != NetworkInterfaceType.Loopback)
        .SelectMany(one => one.GetIPProperties().UnicastAddresses)
        .Where(one => one.Address.AddressFamily == AddressFamily.InterNetwork).Select(one => one.Address.ToString());
}
