using System.Diagnostics;

namespace Game;

/// <summary>The game in a program of its own, as a player starts it: nothing of it is compiled or loaded yet.</summary>
static class AnotherGame
{
    /// <summary>What may name a player's folders beside HOME.</summary>
    public static readonly string[] OtherHomes = ["XDG_CONFIG_HOME", "XDG_DATA_HOME"];

    /// <summary>`words`: what stands behind `./play`. `home`: where it finds and keeps a player's files, in place of his own
    /// folders. False: it did not end well.</summary>
    public static bool Play(string[] words, string? home = null)
    {
        ProcessStartInfo start = new("dotnet", [typeof(AnotherGame).Assembly.Location, .. words]);
        if (home != null)
        {
            start.Environment["HOME"] = home;
            foreach (string name in OtherHomes) start.Environment.Remove(name);
        }
        using Process game = Process.Start(start)!;
        game.WaitForExit();
        return game.ExitCode == 0;
    }
}
