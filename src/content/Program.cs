namespace Content;

static class Program
{
    static int Main(string[] arguments)
    {
        Console.WriteLine("Nothing to build yet.");
        return 0;
    }
}
