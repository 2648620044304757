namespace Game;

static class Program
{
    static int Main(string[] arguments)
    {
        MatchErrors.Install(Log.Error);
        return Run(arguments);
    }

    internal static int Run(string[] arguments) => arguments switch
    {
        ["help" or "--help" or "-h", ..] => HelpCommand.Run(),
        [] => StartCommand.Run(),
        ["--server", ..] => StartCommand.Run(arguments),
        ["start", ..] => StartCommand.Run(arguments[1..]),
        ["match", ..] => PlayCommand.Run(arguments[1..]),
        ["simulate", ..] => SimulateCommand.Run(arguments[1..]),
        ["measure", "frames", ..] => FramesCommand.Run(arguments[2..]),
        ["measure", ..] => MeasureCommand.Run(arguments[1..]),
        ["evening", ..] => EveningCommand.Run(arguments[1..]),
        ["server", ..] => ServerCommand.Run(arguments[1..]),
        ["online", ..] => OnlineCommand.Run(arguments[1..]),
        ["clip", ..] => AnimationViewer.Run(arguments[1..]),
        ["rectangle", ..] => PointInMatrixTestA.Run(arguments[1..]),
        ["screen", ..] => ScreenCommand.Run(arguments[1..]),
        [var word, ..] when !word.StartsWith('-') => HelpCommand.NotKnown(string.Join(' ', arguments)),
        _ => PlayCommand.Run(arguments),
    };
}
