using Server;

namespace Game;

/// <summary>`./play evening`: a simulated user plays the game from its first start, with only the keyboard or only the mouse, in
/// matches of one minute. Needs no window. Fails if something does not appear in time.</summary>
static class EveningCommand
{
    /// <summary>Number of ticks for each drawn frame, during a match and otherwise.</summary>
    const int drawIntervalInMatch = 200, drawInterval = 6;

    /// <summary>`Continuation`: what to do with the club of the last run; `null`: starts with a new one.</summary>
    sealed record CommandOptions(string Hands, string? Meet, Action<Playthrough>? Continuation, int Port, string? Pictures);

    public static int Run(string[] arguments)
    {
        if (Read(arguments) is not { } options) return 2;
        UseOwnFolders(options.Hands, options.Continuation == null);
        GameSettings.UsesOneMinuteMatches = true;
        // Menus are only created when they are drawn.
        if (options.Pictures != null)
            SimulatedUser.Tick = () =>
                App.Tick(App.TickCount % (Launch.Instance is { IsPlaying: true } ? drawIntervalInMatch : drawInterval) == 0);
        return Play(options.Port, options.Pictures != null, () =>
        {
            Playthrough playthrough = new(new SimulatedUser(options.Hands == "mouse", options.Pictures), options.Meet);
            if (options.Continuation == null) playthrough.Play();
            else options.Continuation(playthrough);
            Console.WriteLine("Finished without errors.");
        });
    }

    /// <summary>Uses separate folders, to leave the club of the computer's user alone.</summary>
    static void UseOwnFolders(string hands, bool isNew)
    {
        string home = Path.Combine(Path.GetDirectoryName(GameSettings.File)!, "evening-" + hands);
        if (isNew && Directory.Exists(home)) Directory.Delete(home, true);
        Directory.CreateDirectory(home);
        Environment.SetEnvironmentVariable("HOME", home);
        foreach (string name in GameProcess.FolderVariables) Environment.SetEnvironmentVariable(name, null);
    }

    static CommandOptions? Read(string[] arguments)
    {
        CommandLine given = new("evening", arguments);
        Action<Playthrough>? continuation = given.Has("--return") ? playthrough => playthrough.ComeBack()
            : given.Has("--lessons") ? playthrough => playthrough.PlayLessons()
            : given.Has("--season") ? playthrough => playthrough.PlaySeason()
            : given.Has("--stubborn") ? playthrough => playthrough.PressRandomKeys()
            : null;
        CommandOptions options = new(given.Text("--hands", hands => hands is "keys" or "mouse") ?? "keys",
            given.Text("--meet"), continuation, given.Number("--port", ServerOptions.DefaultPort), given.Text("--pictures"));
        return given.IsValid() ? options : null;
    }

    /// <summary>Runs the game as a user starts it, with its own server, until `action` has finished. Returns 1 if something did
    /// not appear in time.</summary>
    internal static int Play(int port, bool window, Action action)
    {
        Settings.File = GameSettings.File;
        AppConst.LoginServerPort = port;
        if (!StartCommand.Open(window)) return 1;
        // Begin with the lowest difficulty, as new users do, so that the game never suggests a lower one.
        GameSettings.Instance.SetMatchDifficulty(0);
        try
        {
            action();
            return 0;
        }
        catch (TimeoutException lost)
        {
            Console.Error.WriteLine(lost.Message);
            return 1;
        }
        finally
        {
            App.Stop();
        }
    }
}
