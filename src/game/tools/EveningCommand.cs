using System.Globalization;
using LuaFramework;

namespace Game;

/// `./play evening`: a programmed person plays an evening from the first start of the game on, only with keys or only with
/// the mouse, in matches of one minute. No window is needed; what does not come in time ends the run.
static class EveningCommand
{
    const string usage =
        "./play evening [--hands keys|mouse] [--meet FOLDER] [--return|--lessons|--stubborn] [--port N] [--pictures FOLDER]";

    public static int Run(string[] arguments)
    {
        string? Value(string name) => arguments.SkipWhile(word => word != name).ElementAtOrDefault(1);
        string hands = Value("--hands") ?? "keys";
        if (hands is not ("keys" or "mouse")
            || !int.TryParse(Value("--port") ?? "14000", CultureInfo.InvariantCulture, out int port))
        {
            Console.Error.WriteLine(usage);
            return 2;
        }
        string? pictures = Value("--pictures");
        GameSettings.OneMinute = true;
        return Play(port, pictures != null, () =>
        {
            // He has never played before.
            GameSettings.Instance.SetMatchDifficulty(0);
            Evening evening = new(new Guest(hands == "mouse", pictures), Value("--meet"));
            if (arguments.Contains("--return")) evening.ComeBack();
            else if (arguments.Contains("--lessons")) evening.Learn();
            else if (arguments.Contains("--stubborn")) evening.Stumble();
            else evening.Play();
            Console.WriteLine("The evening went well.");
        });
    }

    /// The game as a player starts it, with a server of its own, until he has done what he wants. 1: something did not come.
    internal static int Play(int port, bool window, Action doing)
    {
        if (!Begin(port, window)) return 1;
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

    static bool Begin(int port, bool window)
    {
        Settings.File = GameSettings.File;
        AppConst.WebPort = port;
        App.Title = "Vela";
        Assets.AddFolder(GameManager.CopyIsCurrent() ? GameFolders.Data : GameFolders.Packaged);
        if (!App.Start(window)) return false;
        GameSettings.Instance.Init();
        StartCommand.Begin();
        return true;
    }
}
