using Game;

namespace Benchmarks;

static class Program
{
    /// <summary>Half an hour in ms, in case a match never ends.</summary>
    public const ulong MatchLimit = 1800000;

    /// <summary>Runs all benchmarks, or only those that are named: matches, keys, levels, clips, numbers. Numbers among the
    /// arguments are the AI levels for keys and levels. Other benchmarks only run when they are named, with arguments of their
    /// own: `clubs` and `skills` (see the classes `Clubs` and `Skills`); `crosses`, `deadballs`, `slides` and `turns`, with a
    /// number of matches and the first seed; `corners`, also with a level; `humans MATCHES SEED LEVEL...`, the human-like users
    /// of `levels` alone.</summary>
    static void Main(string[] arguments)
    {
        switch (arguments)
        {
            case ["skills", .. string[] words]: Skills.Measure(words); return;
            case ["clubs", .. string[] words]: Clubs.Measure(words); return;
            case ["crosses", string matches, string seed]: Crosses.Measure(int.Parse(matches), int.Parse(seed)); return;
            case ["humans", string matches, string seed, .. string[] words]:
                Levels.Measure([.. words.Select(int.Parse)], int.Parse(matches), int.Parse(seed), onlyHumanLike: true);
                return;
            case ["corners", string matches, string seed, string level]:
                Corners.Measure(int.Parse(matches), int.Parse(seed), int.Parse(level));
                return;
            case ["slides", string matches, string seed]: Slides.Measure(int.Parse(matches), int.Parse(seed)); return;
            case ["deadballs", string tries, string seed]: DeadBalls.Measure(int.Parse(tries), int.Parse(seed)); return;
            case ["turns", string matches, string seed]: Turns.Measure(int.Parse(matches), int.Parse(seed)); return;
        }
        if (Wanted("matches")) Matches.Measure();
        int[] levels = [.. arguments.Select(word => int.TryParse(word, out int level) ? level : 0).Where(level => level > 0)];
        if (Wanted("keys")) Keys.Measure(levels);
        if (Wanted("levels")) Levels.Measure(levels.Length > 0 ? levels : GameSettings.Levels);
        if (Wanted("clips")) Clips.Measure();
        if (Wanted("numbers")) Numbers.Measure();

        bool Wanted(string name) => arguments.Length == 0 || arguments.Contains(name);
    }
}
