using System.Diagnostics;
using System.Globalization;
using System.Net;
using System.Net.Sockets;
using Game;

namespace EndToEnd.Tests;

/// <summary>Two scripted users start with empty folders and get as far as a match against each other. One of them only has a
/// keyboard, the other only a mouse.</summary>
public sealed class EndToEndTests : IDisposable
{
    static readonly string[] devices = ["keys", "mouse"];
    readonly string folder = Directory.CreateTempSubdirectory("evening").FullName;
    readonly List<Process> running = [];

    public void Dispose() => Directory.Delete(folder, true);

    [Fact, Trait("Speed", "slow")]
    public void TwoNewUsersPlayEachOtherAndReturnToTheirClubs()
    {
        int port = FindFreePort();
        string meet = Directory.CreateDirectory(Path.Combine(folder, "meet")).FullName;
        string[] first = PlayBoth(port, "--meet", meet), second = PlayBoth(port, "--return");
        for (int i = 0; i < devices.Length; i++)
        {
            string club = first[i].Split('\n').Single(line => line.Contains("  Club "))[9..];
            Assert.True(second[i].Contains(club), $"With {devices[i]}, the second start has a different club.\n{second[i]}");
        }
    }

    /// <summary>Starts the game twice. The second start has to continue with the club as the first one left it.</summary>
    [Theory, InlineData("keys"), InlineData("mouse"), Trait("Speed", "slow")]
    public void ADrillAndAStoryMatchCountForTheClub(string device)
    {
        int port = FindFreePort();
        for (int start = 0; start < 2; start++) Play(device, port, ["--lessons"]);
    }

    [Fact, Trait("Speed", "slow")]
    public void AWholeSeasonLeadsToTheNextOne() => Play("keys", FindFreePort(), ["--season"]);

    /// <summary>Starts the game twice. The second start has to continue where the user has quit.</summary>
    [Fact, Trait("Speed", "slow")]
    public void UsersWhoPressEverythingAndQuitHalfwayStillGetThrough()
    {
        int port = FindFreePort();
        for (int start = 0; start < 2; start++) Play("keys", port, ["--stubborn"]);
    }

    string[] PlayBoth(int port, params string[] options)
    {
        Task<string>[] both = [.. devices.Select(device => Task.Run(() => Play(device, port, options)))];
        Task.WaitAll(both);
        return [.. both.Select(game => game.Result)];
    }

    string Play(string device, int port, string[] options)
    {
        string home = Directory.CreateDirectory(Path.Combine(folder, device)).FullName;
        ProcessStartInfo start = new("dotnet", [typeof(Launch).Assembly.Location, "evening", "--hands", device,
            "--port", port.ToString(CultureInfo.InvariantCulture), .. options])
        { RedirectStandardOutput = true, RedirectStandardError = true };
        start.Environment["HOME"] = home;
        foreach (string name in (string[])["XDG_CONFIG_HOME", "XDG_DATA_HOME"]) start.Environment.Remove(name);
        using Process game = Process.Start(start)!;
        lock (running) running.Add(game);
        Task<string> errors = game.StandardError.ReadToEndAsync();
        string output = game.StandardOutput.ReadToEnd();
        game.WaitForExit();
        lock (running)
        {
            running.Remove(game);
            // Stops the others: they may be waiting for an opponent who will not come any more.
            if (game.ExitCode != 0) running.ForEach(other => other.Kill());
        }
        Assert.True(game.ExitCode == 0, $"With {device}:\n{output}\n{errors.Result}");
        return output;
    }

    static int FindFreePort()
    {
        using TcpListener listener = new(IPAddress.Loopback, 0);
        listener.Start();
        return ((IPEndPoint)listener.LocalEndpoint).Port;
    }
}
