namespace Game;

/// <summary>The commands of `./play`.</summary>
static class Commands
{
    static readonly (string Name, Func<string[], int> Run)[] commands =
    [
        ("help", HelpText.Run), ("start", StartCommand.Run), ("server", ServerCommand.Run), ("online", OnlineCommand.Run),
        ("measure frames", FramesCommand.Run), ("measure", MeasureCommand.Run), ("evening", EveningCommand.Run),
        ("match", PlayCommand.Run), ("simulate", SimulateCommand.Run), ("clip", AnimationViewer.Run),
        ("rectangle", PointInMatrixTestA.Run), ("walk", StadiumWalk.Run), ("screen", ScreenCommand.Run),
    ];

    /// <summary>Runs the command that the arguments begin with, and returns its exit code.</summary>
    public static int Run(string[] arguments)
    {
        if (arguments is [] or ["--server", ..]) return StartCommand.Run(arguments);
        if (arguments is ["--help" or "-h", ..]) return HelpText.Run([]);
        // Options without a command are those of `match`.
        if (arguments[0].StartsWith('-')) return PlayCommand.Run(arguments);
        string line = string.Join(' ', arguments) + " ";
        foreach (var (name, run) in commands)
            if (line.StartsWith(name + " ", StringComparison.Ordinal))
            {
                int code = run(arguments[name.Split(' ').Length..]);
                // Errors in the log count as a failure.
                return code == 0 && Log.ErrorCount > 0 ? 1 : code;
            }
        return HelpText.ReportUnknown(line.Trim());
    }
}
