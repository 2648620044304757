namespace Game;

static class Program
{
    static int Main(string[] arguments)
    {
        MatchErrors.Install(Log.Error);
        try
        {
            return Commands.Run(arguments);
        }
        catch (Exception fault) when (fault.GetBaseException().Message == GameContent.Missing)
        {
            Console.Error.WriteLine(GameContent.Missing);
            return 1;
        }
    }
}
