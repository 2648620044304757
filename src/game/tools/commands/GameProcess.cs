using System.Diagnostics;

namespace Game;

/// <summary>Starts the game as a separate process, as a user does, with nothing compiled or loaded yet.</summary>
static class GameProcess
{
    /// <summary>Environment variables besides HOME that locate a user's folders.</summary>
    public static readonly string[] FolderVariables = ["XDG_CONFIG_HOME", "XDG_DATA_HOME"];

    /// <summary>Starts the game and waits until it has ended. `arguments`: those of `./play`. `home`: a folder for saved files,
    /// instead of the user's own folders. Returns false if the game has failed.</summary>
    public static bool Play(string[] arguments, string? home = null)
    {
        ProcessStartInfo start = new("dotnet", [typeof(GameProcess).Assembly.Location, .. arguments]);
        if (home != null)
        {
            start.Environment["HOME"] = home;
            foreach (string name in FolderVariables) start.Environment.Remove(name);
        }
        using Process game = Process.Start(start)!;
        game.WaitForExit();
        return game.ExitCode == 0;
    }
}
