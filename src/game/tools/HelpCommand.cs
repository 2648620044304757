/*
 * Turns the words after `./play` into one call of a command and hands back its result code. Run
 * first settles the forms that name no command, then looks for the rest in the table `commands`
 * and passes on whatever follows the name. The table `rows` holds the help text; Show prints all
 * of it, or the part that ReportInvalid picks when a command's arguments are wrong. The two tables
 * are tied only by spelling, so a renamed command needs its `./play NAME` rows renamed too, or its
 * usage comes out empty. The order of entries carries meaning in both.
 */
namespace Game;

/// <summary>Runs the commands of `./play`, and prints help on all of them or on the one that was misspelt.</summary>
static class HelpCommand
{
    /// <summary>
    /// The first name that fits wins, so a longer name has to stand before its own beginning: with
    /// "measure" ahead of "measure frames", the latter would reach MeasureCommand with "frames" as
    /// an argument. The entry for "help" reads `rows` inside a lambda because static fields are
    /// filled in textual order and `rows` is still null while this table is built.
    /// </summary>
    static readonly (string Name, Func<string[], int> Run)[] commands =
    [
        ("help", _ => Show(rows!)), ("start", StartCommand.Run), ("server", ServerCommand.Run), ("online", OnlineCommand.Run),
        ("measure frames", FramesCommand.Run), ("measure", MeasureCommand.Run), ("evening", EveningCommand.Run),
        ("match", PlayCommand.Run), ("simulate", SimulateCommand.Run), ("clip", AnimationViewer.Run),
        ("rectangle", PointInMatrixTestA.Run), ("walk", StadiumWalk.Run), ("screen", ScreenCommand.Run),
    ];

    /// <summary>Headings have no text. Options are indented and belong to the command above.</summary>
    static readonly (string Command, string Help)[] rows =
    [
        ("Playing", ""),
        ("./play", "start the game"),
        ("./play --server HOST#LETTERS", "play on a friend's server from now on; 127.0.0.1 is your own"),
        ("./play server", "run a server for friends on this computer, without a window"),
        ("  --records FILE", "save reports on guides, matches and errors from games that are set to send them here"),
        ("./play match", "start a match directly"),
        ("  --home SQUAD", "home team: the name of a squad, or a file"),
        ("  --away SQUAD", "away team"),
        ("  --side 0|1", "play for the home or the away team"),
        ("  --men 3|5|11", "players per team"),
        ("  --level PERCENT", "strength of the computer, 40 to 200"),
        ("  --view VIEW", "camera: classic, tv, dynamic or follow"),
        ("  --lesson NAME", "play a lesson"),
        ("  --try NAME", "give all players a skill or technique (press Space), or an effect such as Fx_title"),
        ("  --watch", "let the computer play both teams"),
        ("  --again FILE", "replay a recorded match; last-match.txt beside the settings has the last one"),

        ("\nScreenshots and measurements", ""),
        ("./play match", "go to a moment, take screenshots, measure; the computer plays, unless you add --side"),
        ("  --at MOMENT", "skip to a moment: kickoff, play, corner, shot, goal, save, replay, freekick, throwin,"),
        ("", "goalkick, penalty, slide, card, redcard, offside, halftime, extratime, shootout, end"),
        ("  --at SECONDS", "skip to a match time"),
        ("  --skill NAME", "skip to the first use of a skill, such as SkillBurst"),
        ("  --after SECONDS", "wait after the moment"),
        ("  --hold KEY,KEY", "hold keys from the moment on"),
        ("  --picture FILE.png", "save a screenshot and quit"),
        ("  --series N", "save several screenshots"),
        ("  --every SECONDS", "time between them"),
        ("  --notes", "show what each player intends to do, as F4 does"),
        ("  --size WIDTHxHEIGHT", "window size"),
        ("  --seed S", "random seed; the same seed gives the same match"),
        ("  --report", "print frame times"),
        ("  --seconds SECONDS", "quit after this time"),
        ("./play screen NAME", "show one screen of the menus"),
        ("  --picture FILE.png", "save a screenshot and quit"),
        ("  --keys KEY,KEY", "press keys first"),
        ("  --after SECONDS", "wait before the screenshot"),
        ("  --pages PAGES=NAME", "select a page of the screen"),
        ("  --size WIDTHxHEIGHT", "window size"),
        ("  --language NAME", "such as chinese"),
        ("  --report", "print frame times"),
        ("./play screen all --picture FOLDER", "save screenshots of all menu screens"),
        ("./play start --report", "measure the time from the start to the login screen"),
        ("  --keys KEY,KEY", "press keys there"),
        ("  --after SECONDS", "wait before the screenshot"),
        ("  --picture FILE.png", "save a screenshot and quit"),
        ("./play measure", "measure waiting and frame times up to the tenth match; 10 minutes on an idle machine"),
        ("./play measure frames", "measure each frame of a match as the minimum of three runs; 15 minutes"),

        ("\nDevelopment", ""),
        ("./play --watch", "start a match that applies changes to C# files as soon as they are saved;"),
        ("", "another command may follow"),
        ("./play start --develop", "start the game with the keys below, and options to skip matches, story and guides"),
        ("./play simulate", "play matches without a window and print statistics"),
        ("  --matches N", "number of matches"),
        ("  --home SQUAD", "home team"),
        ("  --away SQUAD", "away team"),
        ("  --kind ROW", "row of the table MatchDefine, such as 3 for three players per team"),
        ("  --start RESTART", "play only one restart: penalty, corner, freekick, throwin, goalkick"),
        ("  --skills random", "use random skills, to check that none can stop a match"),
        ("  --undo 1..9", "test undoing this many steps, again and again"),
        ("  --seed S", "random seed of the first match"),
        ("  --json", "print JSON"),
        ("./play online", "let simulated users play each other over the real server; 5 minutes per match"),
        ("  --matches N", "number of matches at the same time"),
        ("  --delay MS", "latency"),
        ("  --jitter MS", "variation of the latency"),
        ("  --loss PERCENT", "packet loss"),
        ("  --burst MS", "from time to time, no packets arrive for up to MS, then many of them twice"),
        ("  --cut SECONDS", "interrupt the main connection about this often"),
        ("  --seed S", "random seed of the first match"),
        ("  --json", "print JSON"),
        ("./play evening", "let a simulated user play the game from its first start"),
        ("  --hands keys|mouse", "use only the keyboard, or only the mouse"),
        ("  --lessons", "play lessons, a training session, and matches up to the second story evening"),
        ("  --season", "play a whole season"),
        ("  --return", "return to the club of the last run"),
        ("  --stubborn", "read nothing, and press random keys"),
        ("  --pictures FOLDER", "save screenshots"),
        ("./play clip NAME", "show an animation clip, by name or number; without NAME, choose one from a list"),
        ("  --frame N", "first frame to show"),
        ("  --picture FILE.png", "save a screenshot of it and quit"),
        ("  --bones", "print the position of each bone in it"),
        ("./play walk", "walk through the empty stadium, with arrow keys, gamepad or touch"),
        ("  --picture FILE.png", "save a screenshot and quit"),
        ("./play rectangle", "test whether a point is inside a strip of the pitch; drag the ball and both ends"),
        ("  --at SECONDS", "take the positions from a match"),
        ("  --seed S", "random seed of the match"),
        ("  --picture FILE.png", "save a screenshot and quit"),

        ("\nContent", ""),
        ("dotnet run -c Release --project src/content -- COMMAND", "build the content, or run one of these commands:"),
        ("  sheets NAME", "save pictures of clips to build/sheets"),
        ("  hitboxes", "measure the size of a footballer, for content/rig.txt"),
        ("  check", "measure all clips and try them in a match"),
        ("  news FILE --key KEY", "sign news, to prove to players that they are genuine"),
        ("  news new-key KEY", "create the key; needed once"),
        ("  release 1.1 --key FILE", "create an update for players in build/www"),
        ("    --program FOLDER", "include the packed game for players with an older program"),
        ("  release new-key FILE", "create the key; needed once"),

        ("\nBenchmarks", ""),
        ("dotnet run -c Release --project benchmarks/server", "matches per core; add MATCHES SECONDS ATTACKERS"),
        ("dotnet run -c Release --project benchmarks/simulation", "time for a step, a snapshot and a match"),

        ("\nDeveloper keys", ""),
        ("  F3", "in a match: record your input for a scene of a lesson"),
        ("  F4", "in a match: show each player's intention, clip, time to the ball and effects; who gets"),
        ("", "there first, and his hitboxes; and the ball's path and area"),
        ("  F5", "rebuild changed content, then reload the screen or continue the match at the same minute"),
        ("  F6", "show memory use, frame rate and network traffic"),
        ("  F7", "show which part of a panel is below the pointer"),
        ("  F8", "in a match: set the result, end the match, or kick the ball"),
        ("  F9", "show loaded packages and what uses them"),
        ("  F10", "in a match: show and adjust the touch controls, and log their use"),
    ];

    /// <summary>
    /// Returns 2 if no command fits, otherwise what the chosen command returns, which for a command
    /// from the table also depends on the log. The tests run from special to general, and each
    /// relies on those before it having failed.
    /// </summary>
    internal static int Run(string[] arguments)
    {
        // An empty array must be caught here, since `arguments[0]` is read below. `--server` has
        // to be caught before the test for a leading dash, which would send it to PlayCommand. The
        // array is passed on whole, so StartCommand still sees the option.
        if (arguments is [] or ["--server", ..]) return StartCommand.Run(arguments);
        // Looks at the first argument only: `./play evening --help` goes to EveningCommand with
        // `--help` among its arguments. Like `--server`, it must come before the test for a
        // leading dash.
        if (arguments is ["--help" or "-h", ..]) return Show(rows);
        // Options without a command are those of `match`.
        if (arguments[0].StartsWith('-')) return PlayCommand.Run(arguments);
        // The space at the end makes a name match whole words only. "measure" alone becomes
        // "measure " and is found, while "matches" becomes "matches " and does not start with
        // "match ".
        string line = string.Join(' ', arguments) + " ";
        foreach (var (name, run) in commands)
            if (line.StartsWith(name + " ", StringComparison.Ordinal))
            {
                // Cuts off as many arguments as the name has words: `evening --hands mouse` passes
                // on `--hands mouse`, and `measure frames` drops two and passes on an empty array.
                int code = run(arguments[name.Split(' ').Length..]);
                // Errors in the log count as a failure.
                return code == 0 && Log.ErrorCount > 0 ? 1 : code;
            }
        // Trim takes off the space added for the comparison, so that it does not show inside the
        // quotes. The message repeats the arguments too, not just the first word.
        return ReportUnknown(line.Trim());
    }

    /// <summary>
    /// Gives 2, as EveningCommand does for arguments it cannot read, which keeps a mistyped call
    /// apart from the 1 for errors in the log.
    /// </summary>
    static int ReportUnknown(string command)
    {
        Console.Error.WriteLine($"Unknown command \"{command}\". \"./play help\" lists all commands.");
        return 2;
    }

    /// <summary>Prints an error and the help of the command.</summary>
    internal static void ReportInvalid(string command, string name, string value)
    {
        // With both `name` and `value` empty only the space between them is left, and trimming it
        // gives "", which selects the message about missing arguments. An option without a value
        // is shown without a trailing space.
        string wrong = $"{name} {value}".Trim();
        Console.Error.WriteLine(wrong == "" ? "Arguments are missing. Usage:" : $"Invalid arguments: {wrong}. Usage:");
        // Remembers, from row to row, whether the last row that was not indented or empty belongs
        // to the command. This works because Show goes through the filter once and in order.
        bool its = false;
        // Indented and empty rows inherit the answer of the row above; any other row, headings
        // included, sets it anew. For "evening", `./play evening` turns it on, its six options
        // follow, and `./play clip NAME` turns it off. Testing for "" first keeps `[0]` from
        // failing on continuation rows. The added space stops "./play server" from passing for a
        // longer name, yet "measure" also brings up `./play measure frames`.
        Show(rows.Where(row => row.Command == "" || row.Command[0] == ' ' ? its
            : its = $"{row.Command} ".StartsWith($"./play {command} ")
                // `start` may be omitted.
                || command == "start" && row.Command.StartsWith("./play --server")), Console.Error);
        // These two options take the name of a squad, which the usage rows cannot list because the
        // names come from the content.
        if (name is "--home" or "--away") Console.Error.WriteLine($"Squads: {string.Join(' ', GameContent.SquadNames())}");
    }

    /// <summary>
    /// Always returns 0, so that Run and the table can use printing help as a successful command.
    /// Without `to`, it writes to standard output; ReportInvalid passes the error stream instead.
    /// </summary>
    static int Show(IEnumerable<(string Command, string Does)> shown, TextWriter? to = null)
    {
        // Help texts start at column 32. A command of up to 30 characters is padded, which leaves
        // at least two spaces; a longer one, such as `./play screen all --picture FOLDER` with 34,
        // gets its text on the next line. A row without help is a heading and ends in a colon, and
        // the line break at the start of later headings makes the blank line between sections.
        foreach (var (command, does) in shown)
            (to ?? Console.Out).WriteLine(does == "" ? $"{command}:" : command.Length > 30 ? $"{command}\n{"",-32}{does}"
                : $"{command,-32}{does}");
        return 0;
    }
}
