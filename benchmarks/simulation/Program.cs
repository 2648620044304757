namespace Benchmarks;

static class Program
{
    /// Everything, or only what is named: matches, keys, clips, numbers. With numbers, keys are pressed against these levels.
    static void Main(string[] wanted)
    {
        if (Wanted("matches")) Matches.Measure();
        if (Wanted("keys"))
            Keys.Measure([.. wanted.Select(word => int.TryParse(word, out int level) ? level : 0).Where(level => level > 0)]);
        if (Wanted("clips")) Clips.Measure();
        if (Wanted("numbers")) Numbers.Measure();

        bool Wanted(string name) => wanted.Length == 0 || wanted.Contains(name);
    }
}
