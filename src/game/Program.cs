namespace Game;

static class Program
{
    static int Main(string[] arguments)
    {
        MatchErrors.Install(Log.Error);
        return HelpCommand.Run(arguments);
    }
}
