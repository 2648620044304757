namespace Game;

static class Program
{
    static int Main(string[] arguments)
    {
        if (arguments is ["simulate", ..]) return SimulateCommand.Run(arguments[1..]);
        Console.Error.WriteLine("There is no window yet. ./play simulate plays matches without one.");
        return 1;
    }
}
