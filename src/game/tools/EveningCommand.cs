using Server;

namespace Game;

/// <summary>`./play evening`: a simulated user plays the game from its first start, with only the keyboard or only the mouse, in
/// matches of one minute. Needs no window. Fails if something does not appear in time.</summary>
static class EveningCommand
{
    /// <summary>One of this many ticks is drawn, during a match and otherwise.</summary>
    const int seldom = 200, often = 6;

    /// <summary>`GoesOn`: what to do with the club of the last run; `null`: starts with a new one.</summary>
    sealed record Wishes(string Hands, string? Meet, Action<Evening>? GoesOn, int Port, string? Pictures);

    public static int Run(string[] arguments)
    {
        if (Read(arguments) is not { } wishes) return 2;
        MoveIn(wishes.Hands, wishes.GoesOn == null);
        GameSettings.OneMinute = true;
        // Menus are only created when they are drawn.
        if (wishes.Pictures != null)
            Guest.Tick = () => App.Tick(App.Ticked % (Launch.Instance is { IsPlaying: true } ? seldom : often) == 0);
        return Play(wishes.Port, wishes.Pictures != null, () =>
        {
            Evening evening = new(new Guest(wishes.Hands == "mouse", wishes.Pictures), wishes.Meet);
            if (wishes.GoesOn == null) evening.Play();
            else wishes.GoesOn(evening);
            Console.WriteLine("Finished without errors.");
        });
    }

    /// <summary>Uses separate folders, to leave the club of the computer's user alone.</summary>
    static void MoveIn(string hands, bool anew)
    {
        string home = Path.Combine(Path.GetDirectoryName(GameSettings.File)!, "evening-" + hands);
        if (anew && Directory.Exists(home)) Directory.Delete(home, true);
        Directory.CreateDirectory(home);
        Environment.SetEnvironmentVariable("HOME", home);
        foreach (string name in AnotherGame.OtherHomes) Environment.SetEnvironmentVariable(name, null);
    }

    static Wishes? Read(string[] arguments)
    {
        CommandLine given = new("evening", arguments);
        Action<Evening>? goesOn = given.Has("--return") ? evening => evening.ComeBack()
            : given.Has("--lessons") ? evening => evening.Learn()
            : given.Has("--season") ? evening => evening.PlaySeason()
            : given.Has("--stubborn") ? evening => evening.Stumble()
            : null;
        Wishes wishes = new(given.Text("--hands", hands => hands is "keys" or "mouse") ?? "keys", given.Text("--meet"), goesOn,
            given.Number("--port", ServerOptions.DefaultPort), given.Text("--pictures"));
        return given.IsUnderstood() ? wishes : null;
    }

    /// <summary>Runs the game as a user starts it, with its own server, until `doing` has finished. Returns 1 if something did
    /// not appear in time.</summary>
    internal static int Play(int port, bool window, Action doing)
    {
        Settings.File = GameSettings.File;
        AppConst.LoginServerPort = port;
        if (!StartCommand.Open(window)) return 1;
        // Set the level of a new user, so that the game does not offer another one.
        GameSettings.Instance.SetMatchDifficulty(0);
        try
        {
            doing();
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
