using Server;

namespace Game;

/// <summary>`./play evening`: a programmed person plays an evening from the first start of the game on, only with keys or only
/// with the mouse, in matches of one minute. No window is needed; what does not come in time ends the run.</summary>
static class EveningCommand
{
    /// <summary>Of so many ticks one is drawn, in a match and outside it.</summary>
    const int seldom = 200, often = 6;

    /// <summary>`GoesOn`: what he does where he left last time; null: he begins anew.</summary>
    sealed record Wishes(string Hands, string? Meet, Action<Evening>? GoesOn, int Port, string? Pictures);

    public static int Run(string[] arguments)
    {
        if (Read(arguments) is not { } wishes) return 2;
        MoveIn(wishes.Hands, wishes.GoesOn == null);
        GameSettings.OneMinute = true;
        // Menus are made while they are drawn.
        if (wishes.Pictures != null)
            Guest.Tick = () => App.Tick(App.Ticked % (Launch.Instance is { IsPlaying: true } ? seldom : often) == 0);
        return Play(wishes.Port, wishes.Pictures != null, () =>
        {
            Evening evening = new(new Guest(wishes.Hands == "mouse", wishes.Pictures), wishes.Meet);
            if (wishes.GoesOn == null) evening.Play();
            else wishes.GoesOn(evening);
            Console.WriteLine("The evening went well.");
        });
    }

    /// <summary>He has folders of his own: the club of whoever calls him is not his to play.</summary>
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

    /// <summary>The game as a player starts it, with a server of its own, until he has done what he wants. 1: something did not
    /// come.</summary>
    internal static int Play(int port, bool window, Action doing)
    {
        Settings.File = GameSettings.File;
        AppConst.LoginServerPort = port;
        if (!StartCommand.Open(window)) return 1;
        // He has never played before, and nobody has to ask him whether others would suit him better.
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
