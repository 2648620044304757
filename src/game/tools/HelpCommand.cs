namespace Game;

/// <summary>Runs the commands of `./play`, and prints help on all of them or on the one that was misspelt.</summary>
static class HelpCommand
{
    static readonly (string Name, Func<string[], int> Run)[] commands =
    [
        ("help", _ => Show(rows!)), ("start", StartCommand.Run), ("server", ServerCommand.Run), ("online", OnlineCommand.Run),
        ("measure frames", FramesCommand.Run), ("measure", MeasureCommand.Run), ("evening", EveningCommand.Run),
        ("match", PlayCommand.Run), ("simulate", SimulateCommand.Run), ("clip", AnimationViewer.Run),
        ("rectangle", PointInMatrixTestA.Run), ("walk", StadiumWalk.Run), ("screen", ScreenCommand.Run),
    ];

    /// <summary>Rows without a command continue the previous one.</summary>
    static readonly (string Command, string Does)[] rows =
    [
        ("./play", "start the game"),
        ("./play --server HOST#LETTERS", "play on a friend's computer from now on; 127.0.0.1 for the own one"),
        ("./play server", "serve friends from this computer, without a window; who, out NAME and in CODE while it runs;"),
        ("", "--records FILE: how players fare, of those games whose settings name this server for it"),
        ("./play online --matches N",
        "programmed players over the real server, 5 minutes a match; --delay PING --jitter MS --loss PERCENT --seed S --json;"),
        ("", "--burst MS: now and then nothing comes, then much of it twice; --cut SECONDS: the main line breaks"),
        ("./play start --report", "how long the way to the login panel takes; --keys Enter,Down --after SECONDS --picture FILE"),
        ("./play start --develop", "the game with the keys below, and switches that leave out matches, story and guides"),
        ("./play measure",
        "how long a player waits and how smoothly it goes, up to the tenth match; 10 minutes on a quiet machine"),
        ("./play measure frames",
        "what each picture of a whole match costs: the least of three times, without what only the machine held up; 15 minutes"),
        ("./play evening",
        "somebody programmed plays his own club from the first start on; --hands keys|mouse --lessons|--season --pictures DIR;"),
        ("", "--return: he comes back to his club the next day; --stubborn: he reads nothing and presses whatever there is"),
        ("./play match", "straight to a match; --home SQUAD --away SQUAD --seed S --side 0|1 --view tv"),
        ("./play --watch", "a match that takes over each line of C# as soon as it is saved; any command may follow"),
        ("./play match --at corner --picture FILE.png",
            "a picture of a moment: kickoff, play, corner, shot, goal, save, card, redcard, offside, replay, extratime,"),
        ("", "shootout, end;"),
        ("", "--at SECONDS: so long after the start; --hold KEY,KEY: held from that moment on;"),
        ("", "--series N --every SECONDS for several, --notes with what each player wants over his head;"),
        ("", "--after SECONDS --size WIDTHxHEIGHT --men 3|5|11 --level PERCENT --lesson NAME --watch --report;"),
        ("./play match --skill SkillBurst --picture FILE.png", "the first time that somebody uses this skill, with --series N"),
        ("./play match --try SkillBurst", "everybody has this skill or technique: Space shows what it does;"),
        ("", "or wears this effect, such as Fx_title"),
        ("./play match --again FILE", "a match that somebody played, played again; the last one lies beside the settings"),
        ("./play simulate --matches N", "matches without a window and what happened in them; --seed S --json --undo 1..9;"),
        ("", "--home SQUAD --away SQUAD --kind ROW: of the table MatchDefine, 3 for three a side"),
        ("./play simulate --skills random", "the same with skills thrown together by chance: none may stop a match"),
        ("./play simulate --start penalty --matches N",
        "only what comes of one restart: penalty, corner, freekick, throwin, goalkick"),
        ("./play clip NAME",
        "one movement of the body, by name or number, from all sides; without a NAME a list; --frame N --picture FILE"),
        ("./play clip NAME --frame N --bones", "where each bone is then, as the match reckons it"),
        ("./play rectangle",
        "is a point inside a strip of the pitch? Drag the ball and both ends; --at SECONDS --seed S --picture FILE: in a match"),
        ("./play walk", "through the stadium while nobody plays, with arrows, pad or a finger; --picture FILE.png"),
        ("./play screen NAME --picture FILE.png", "one panel of the menus; all --picture FOLDER: each of them;"),
        ("", "--keys Down,Enter --after SECONDS --size WIDTHxHEIGHT --pages PAGES=NAME --language chinese --report"),
        ("dotnet run -c Release --project src/content -- sheets NAME", "pictures of clips in build/sheets"),
        ("dotnet run -c Release --project src/content -- hitboxes", "how much room a footballer takes, for content/rig.txt"),
        ("dotnet run -c Release --project src/content -- check", "measures all clips and tries them in a match"),
        ("dotnet run -c Release --project src/content -- news FILE --key KEY", "news that players know to come from the makers;"),
        ("", "news new-key KEY: makes the key, once"),
        ("dotnet run -c Release --project src/content -- release 1.1 --key FILE", "an update for players, in build/www;"),
        ("", "release new-key FILE: makes the key, once;"),
        ("", "--program FOLDER: with the packed game for those who have an older one"),
        ("dotnet run -c Release --project benchmarks/server", "how many matches one core carries; MATCHES SECONDS ATTACKERS"),
        ("dotnet run -c Release --project benchmarks/simulation", "what a step, a snapshot, a match cost"),
        ("", ""),
        ("F3 in a match", "records what you play, for a scene of a lesson that begins with recorded hands"),
        ("F4 in a match",
            "over each head: wish, clip, time to the ball, effects; who gets it first, his hit boxes, its way, its area"),
        ("F5", "make changed content anew: the screen that shows, or the match, which goes on at the same minute"),
        ("F6", "memory, pictures a second, and what goes over the line"),
        ("F7", "which part of a panel the pointer is on"),
        ("F8 in a match", "give it a result of your choice, and end it or play on; kick its ball"),
        ("F9", "which packages are loaded, and who holds them"),
        ("F10 in a match", "stick and buttons for fingers, their measures, and when they are pressed"),
    ];

    internal static int Run(string[] arguments)
    {
        if (arguments is [] or ["--server", ..]) return StartCommand.Run(arguments);
        if (arguments is ["--help" or "-h", ..]) return Show(rows);
        // Options without a command are those of `match`.
        if (arguments[0].StartsWith('-')) return PlayCommand.Run(arguments);
        string line = string.Join(' ', arguments) + " ";
        foreach (var (name, run) in commands)
            if (line.StartsWith(name + " ", StringComparison.Ordinal))
            {
                int code = run(arguments[name.Split(' ').Length..]);
                // Errors in the log count as a failure.
                return code == 0 && Log.Errors > 0 ? 1 : code;
            }
        return NotKnown(line.Trim());
    }

    static int NotKnown(string command)
    {
        Console.Error.WriteLine($"There is no command \"{command}\"; ./play help lists them.");
        return 2;
    }

    /// <summary>Prints an error and the help of the command.</summary>
    internal static void Refuse(string command, string name, string value)
    {
        string wrong = $"{name} {value}".Trim();
        Console.Error.WriteLine(wrong == "" ? "That is too little. What is understood:" : $"{wrong} is not understood. What is:");
        bool its = false;
        Show(rows.Where(row => row.Command == "" ? its : its = $"{row.Command} ".StartsWith($"./play {command} ")
            // `start` may be omitted.
            || command == "start" && row.Command.StartsWith("./play --server")), Console.Error);
        if (name is "--home" or "--away") Console.Error.WriteLine($"Clubs are: {string.Join(' ', GameContent.SquadNames())}");
    }

    static int Show(IEnumerable<(string Command, string Does)> shown, TextWriter? to = null)
    {
        foreach (var (command, does) in shown)
            (to ?? Console.Out).WriteLine(command.Length > 46 ? $"{command}\n{"",-48}{does}" : $"{command,-48}{does}");
        return 0;
    }
}
