using System.Net;
using System.Net.NetworkInformation;
using System.Net.Sockets;
using System.Runtime.InteropServices;
using Server;

namespace Game;

/// <summary>`./play server`: runs a server for friends on this computer, without a window. After Ctrl+C, it ends as soon as all
/// matches are over; pressing it again ends it at once.</summary>
static class ServerCommand
{
    static readonly Lock printing = new();

    public static int Run(string[] arguments)
    {
        CommandLine given = new("server", arguments);
        string? records = given.Text("--records") is { } file ? Path.GetFullPath(file) : null;
        if (!given.IsValid()) return 2;
        using MatchJudge judge = new();
        if (Start(judge, records) is not { } server) return 1;
        PrintWelcome(server, records);
        using ManualResetEventSlim stop = new();
        int signalCount = 0;
        // Ended by Ctrl+C, or by a service manager.
        using var interrupted = PosixSignalRegistration.Create(PosixSignal.SIGINT, End);
        using var stopped = PosixSignalRegistration.Create(PosixSignal.SIGTERM, End);
        new Thread(() => ReadCommands(server)) { IsBackground = true, Name = "commands" }.Start();
        stop.Wait();
        server.DisposeAsync().AsTask().GetAwaiter().GetResult();
        return 0;

        void End(PosixSignalContext signal)
        {
            signal.Cancel = true;
            if (signalCount++ == 0 && server.MatchCount > 0)
                Print($"Waiting for the end of all matches ({server.MatchCount}). Press Ctrl+C again to stop them now.");
            if (signalCount > 1) stop.Set();
            else _ = server.FinishMatches().ContinueWith(_ => stop.Set());
        }
    }

    /// <summary>Starts the server. If that fails, prints why and returns `null`.</summary>
    static GameServer? Start(MatchJudge judge, string? records)
    {
        try
        {
            // Use the files of the latest update, as the game does.
            if (GameCopy.IsCurrent()) GameContent.UseFolder(GameFolders.Data);
            IPAddress all = Socket.OSSupportsIPv6 ? IPAddress.IPv6Any : IPAddress.Any;
            GameServer? server = LocalServer.Start(all, Print, judge, records).GetAwaiter().GetResult();
            if (server == null)
                Console.Error.WriteLine(
                    $"Port {ServerOptions.DefaultPort} is in use by a game or another server on this computer. "
                    + "Close it, start this server, and then the game again.");
            return server;
        }
        // For expected errors, such as a damaged file or a full disk, print only the message.
        catch (Exception fault) when (fault is InvalidDataException or IOException or UnauthorizedAccessException
            or System.Data.Common.DbException)
        {
            Console.Error.WriteLine(fault.Message);
            return null;
        }
    }

    static void PrintWelcome(GameServer server, string? records)
    {
        Console.WriteLine($"Server running on port {server.Port} (TCP and UDP).");
        Console.WriteLine("To join, friends on your home network start the game once with:");
        foreach (string address in OwnAddresses()) Console.WriteLine($"    ./play --server {address}#{server.KeyCode}");
        Console.WriteLine("Friends elsewhere use the address of your router, which has to forward this port to this computer.");
        Console.WriteLine("The code after # identifies this server by its key, so that nobody can impersonate it.");
        Console.WriteLine($"To send updates to players, put them into {LocalServer.Updates}");
        if (records != null) Console.WriteLine($"Reports from players' games are saved to {records}");
        Console.WriteLine("Commands: \"who\" lists the players, \"out NAME\" bans one, \"in CODE\" lifts the ban.");
    }

    static void Print(string text)
    {
        lock (printing) Console.WriteLine($"{DateTime.Now:MM-dd HH:mm:ss}  {text}");
    }

    /// <summary>Runs the operator's commands until the standard input ends. A service has none.</summary>
    static void ReadCommands(GameServer server)
    {
        while (Console.ReadLine() is { } line)
        {
            foreach (string reply in RunCommand(server, line)) Print(reply);
        }
    }

    /// <summary>Runs a command typed by the operator, and returns the reply.</summary>
    internal static IEnumerable<string> RunCommand(GameServer server, string line)
    {
        string[] words = line.Split(' ', 2, StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);
        switch (words)
        {
            case []: return [];
            case ["who"]:
                return [.. server.ConnectedPlayers.Select(player =>
                    $"{player.Code}  {player.Name}, from {player.Address}, since {player.OnlineSince:HH:mm}"
                    + (player.Opponent == null ? "" : $", playing {player.Opponent}")),
                    $"Players: {server.ConnectedPlayers.Count}, matches: {server.MatchCount}."];
            case ["out", var who]:
                return [server.Ban(who) is not { } gone ? $"There is no player called {who}, or more than one."
                    : $"{gone.Name} is banned. \"in {gone.Code}\" lifts the ban."];
            case ["in", var code]:
                return [server.Unban(code) ? $"{code} is no longer banned." : $"No banned player has the code {code}."];
            default: return ["Unknown command. Use: who, out NAME or CODE, in CODE"];
        }
    }

    /// <summary>Addresses at which other computers can reach this one, without link-local ones. Networks with a router come
    /// first: the others may only connect this computer with its own virtual machines.</summary>
    static IEnumerable<string> OwnAddresses() => NetworkInterface.GetAllNetworkInterfaces()
        .Where(network => network.OperationalStatus == OperationalStatus.Up
            && network.NetworkInterfaceType != NetworkInterfaceType.Loopback)
        .Select(network => network.GetIPProperties()).OrderByDescending(network => network.GatewayAddresses.Count > 0)
        .SelectMany(network => network.UnicastAddresses).Select(unicast => unicast.Address)
        .Where(address => address.AddressFamily == AddressFamily.InterNetwork || !address.IsIPv6LinkLocal)
        .OrderBy(address => address.AddressFamily).Select(address => address.ToString());
}
