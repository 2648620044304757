namespace Game;

/// <summary>Text for `./play help`, and for the error messages after mistyped commands.</summary>
static class HelpText
{
    /// <summary>All lines, by command. Headings have no text. Options are indented and belong to the command above.</summary>
    static readonly (string Command, string Help)[] rows =
    [
        ("./play help COMMAND", "describe one of these commands, such as match"),

        ("\nPlaying", ""),
        ("./play", "start the game"),
        ("./play --server HOST#CODE", "play on a friend's server from now on; 127.0.0.1 is your own"),
        ("./play server", "run a server for friends on this computer, without a window"),
        ("  --records FILE", "save reports on guides, matches and errors from games that are set to send them here"),
        ("./play match", "start a match directly"),
        ("  --home SQUAD", "home team: the name of a squad, or a file"),
        ("  --away SQUAD", "away team"),
        ("  --side 0|1", "play for the home or the away team"),
        ("  --men 3|5|11", "players per team"),
        ("  --level PERCENT", "strength of the computer, 40 to 200"),
        ("  --view VIEW", "camera: classic, tv, dynamic or follow"),
        ("  --lesson NAME", "play a lesson, such as First"),
        ("  --try NAME", "give all players a skill or technique (press Space), or an effect, such as Fx_title"),
        ("  --auto", "let the computer play both teams"),
        ("  --again FILE", "replay a recorded match; last-match.txt beside the settings has the last one"),

        ("\nScreenshots and measurements", ""),
        ("./play match", "more options, to look at a situation of a match; the computer plays, unless you add --side"),
        ("  --at SITUATION", "skip to a situation: kickoff, play, corner, shot, goal, save, replay, freekick, throwin,"),
        ("", "goalkick, penalty, slide, card, redcard, offside, halftime, extratime, shootout, end"),
        ("  --at SECONDS", "skip to a match time"),
        ("  --skill NAME", "skip to the first use of a skill, such as SkillBurst"),
        ("  --after SECONDS", "wait after the situation"),
        ("  --hold KEY,KEY", "hold keys from then on"),
        ("  --picture FILE.png", "save a screenshot and quit"),
        ("  --series N", "with --picture: save several screenshots"),
        ("  --every SECONDS", "time between them"),
        ("  --notes", "show what each player intends to do, as F4 does"),
        ("  --size WIDTHxHEIGHT", "window size"),
        ("  --seed S", "random seed; the same seed gives the same match"),
        ("  --report", "print frame times"),
        ("  --seconds SECONDS", "quit after this time"),
        ("./play screen NAME", "show one screen of the menus, such as Home; add a page (Squad LineUp), and one of the"),
        ("", "clubs in Sample.lua (Home Won)"),
        ("  --picture FILE.png", "save a screenshot and quit"),
        ("  --keys KEY,KEY", "press keys first"),
        ("  --after SECONDS", "wait before the screenshot"),
        ("  --pages PAGES=NAME", "select a page of a layout, such as serverList=open for Login"),
        ("  --size WIDTHxHEIGHT", "window size"),
        ("  --language NAME", "such as chinese"),
        ("  --report", "print frame times"),
        ("./play screen all --picture FOLDER", "save screenshots of all menu screens"),
        ("./play start --report", "measure the time from the start to the login screen"),
        ("  --keys KEY,KEY", "press keys there"),
        ("  --after SECONDS", "wait before the screenshot"),
        ("  --picture FILE.png", "save a screenshot and quit"),
        ("./play measure", "measure loading and frame times, from the first start to the tenth match; takes 10 minutes"),
        ("./play measure frames", "measure each frame of a match, as the minimum of three runs; takes 15 minutes"),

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
        ("./play online", "let simulated users play each other over the real server; takes 5 minutes"),
        ("  --matches N", "number of matches at the same time"),
        ("  --kind ROW", "row of the table MatchDefine, such as 90 for a match of one minute"),
        ("  --seconds SECONDS", "stop after this time"),
        ("  --delay MS", "latency"),
        ("  --jitter MS", "variation of the latency"),
        ("  --loss PERCENT", "packet loss"),
        ("  --burst MS", "from time to time, no packets arrive for up to MS, then many of them twice"),
        ("  --cut SECONDS", "interrupt the main connection about this often"),
        ("  --seed S", "random seed of the first match"),
        ("  --json", "print JSON"),
        ("./play evening", "let a simulated user play the game from its first start"),
        ("  --hands keys|mouse", "use only the keyboard, or only the mouse"),
        ("  --lessons", "play lessons, a training session, and matches up to the second story episode"),
        ("  --season", "play a whole season"),
        ("  --return", "return to the club of the last run"),
        ("  --stubborn", "read nothing, and press random keys"),
        ("  --pictures FOLDER", "save screenshots"),
        ("  --meet FOLDER", "also play a friend: a second simulated user with the other --hands and the same folder"),
        ("  --port PORT", "port of the server"),
        ("./play clip NAME", "show an animation clip, by name or number; without NAME, choose one from a list"),
        ("  --frame N", "first frame to show"),
        ("  --picture FILE.png", "save a screenshot of it and quit"),
        ("  --bones", "print the position of each bone in it"),
        ("./play walk", "walk around the stadium, with arrow keys, gamepad or touch"),
        ("  --picture FILE.png", "save a screenshot and quit"),
        ("./play rectangle", "test whether a point is inside a strip of the pitch; drag the ball and both ends"),
        ("  --at SECONDS", "take the positions from a match"),
        ("  --seed S", "random seed of the match"),
        ("  --picture FILE.png", "save a screenshot and quit"),

        ("\nContent", ""),
        ("dotnet run -c Release --project src/content -- COMMAND", "build the content, or run one of these commands:"),
        ("  sheets NAME", "save pictures of clips to build/sheets"),
        ("  pose CLIP FRAME", "print a frame of a clip as a key pose"),
        ("  check", "measure all clips and try them in a match"),
        ("  turns", "measure how long players take to turn with the ball"),
        ("  hitboxes", "measure the size of a footballer, for content/rig.txt"),
        ("  spectra NAME", "save spectrograms of sounds to build/spectra.png"),
        ("  news FILE --key KEY", "sign news, to prove to players that they are genuine"),
        ("  news new-key KEY", "create the key; needed once"),
        ("  release 1.1 --key FILE", "create an update for players in build/www"),
        ("    --program FOLDER", "include the packed game for players with an older program"),
        ("  release new-key FILE", "create the key; needed once"),

        ("\nBenchmarks", ""),
        ("dotnet run -c Release --project benchmarks/server",
            "measure how many matches one core can serve; add MATCHES SECONDS ATTACKERS"),
        ("dotnet run -c Release --project benchmarks/simulation -- matches",
            "measure the speed of matches; \"help\" instead of \"matches\" lists all benchmarks"),

        ("\nKeys in ./play match, ./play screen and ./play start --develop", ""),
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

    /// <summary>`./play help`: describes all commands, or one of them.</summary>
    public static int Run(string[] command)
    {
        if (command is []) return Show(rows, Console.Out);
        string name = string.Join(' ', command);
        return FindRows(name).Any() ? Show(FindRows(name), Console.Out) : ReportUnknown(name);
    }

    /// <summary>Prints that a command does not exist, and returns the exit code for such an error.</summary>
    public static int ReportUnknown(string command)
    {
        Console.Error.WriteLine($"Unknown command \"{command}\". \"./play help\" lists all commands.");
        return 2;
    }

    /// <summary>Prints what is wrong with the arguments that a command has not understood, and how to correct it.</summary>
    public static void ReportInvalid(string command, IReadOnlyList<string> remaining)
    {
        if (remaining is [])
        {
            Console.Error.WriteLine("An argument is missing. Usage:");
            Show(FindRows(command), Console.Error);
            return;
        }
        string name = remaining[0];
        bool isOption = name.StartsWith('-');
        var option = FindRows(command, name);
        if (!isOption || !option.Any())
        {
            Console.Error.WriteLine($"Unknown {(isOption ? "option" : "argument")} {name}. "
                + $"See \"./play help {command}\", or \"./play help\" for all commands.");
            return;
        }
        Console.Error.WriteLine(remaining is [_, var value, ..] && !value.StartsWith("--")
            ? $"\"{value}\" is not a valid value for {name}:" : $"{name} needs a value:");
        Show(option, Console.Error);
        IEnumerable<string> values = name switch
        {
            "--home" or "--away" => GameContent.GetSquadNames(),
            "--lesson" => PlayOptions.LessonNames,
            "--skill" or "--try" => PlayOptions.SkillNames,
            "--language" => ScreenCommand.GetLanguages(),
            "--hold" or "--keys" => ["Left", "Enter", "Space", "E"],
            _ => [],
        };
        if (values.Any()) Console.Error.WriteLine($"For example: {string.Join(' ', values)}");
    }

    /// <summary>Returns the rows of a command, or only those of one of its options.</summary>
    static IEnumerable<(string Command, string Help)> FindRows(string command, string option = "")
    {
        bool isCommand = false, isFound = false;
        foreach (var row in rows)
        {
            if (!row.Command.StartsWith(' ') && row.Command != "")
                isCommand = $"{row.Command} ".StartsWith($"./play {command} ")
                    // `start` may be omitted.
                    || command == "start" && (row.Command == "./play" || row.Command.StartsWith("./play --server"));
            // Rows without a command continue the previous one.
            if (row.Command != "") isFound = isCommand && (option == "" || $"{row.Command} ".Contains($" {option} "));
            if (isFound) yield return row;
        }
    }

    static int Show(IEnumerable<(string Command, string Help)> shown, TextWriter output)
    {
        foreach (var (command, help) in shown)
            output.WriteLine(help == "" ? $"{command}:" :
                command.Length > 30 ? $"{command}\n{"",-32}{help}" : $"{command,-32}{help}");
        return 0;
    }
}
