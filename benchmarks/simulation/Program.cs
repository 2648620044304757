namespace Benchmarks;

static class Program
{
    /// Everything, or only what is named: matches, keys, clips, numbers.
    static void Main(string[] wanted)
    {
        if (Wanted("matches")) Matches.Measure();
        if (Wanted("keys")) Keys.Measure();
        if (Wanted("clips")) Clips.Measure();
        if (Wanted("numbers")) Numbers.Measure();

        bool Wanted(string name) => wanted.Length == 0 || wanted.Contains(name);
    }
}
