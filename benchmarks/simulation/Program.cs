namespace Benchmarks;

static class Program
{
    static void Main() => Console.WriteLine("No benchmark yet.");
}
