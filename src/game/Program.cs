namespace Game;

static class Program
{
    static int Main(string[] arguments)
    {
        Console.WriteLine("The match is still being built.");
        return 0;
    }
}
