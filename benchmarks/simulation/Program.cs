namespace Benchmarks;

static class Program
{
    static void Main()
    {
        Clips.Measure();
        Numbers.Measure();
    }
}
