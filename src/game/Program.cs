namespace Game;

static class Program
{
    static int Main(string[] arguments)
    {
        MatchErrors.Install();
        return arguments switch
        {
            ["simulate", ..] => SimulateCommand.Run(arguments[1..]),
            ["clip", ..] => ClipViewer.Run(arguments[1..]),
            ["screen", ..] => ScreenCommand.Run(arguments[1..]),
            _ => PlayCommand.Run(arguments),
        };
    }
}
