using Game;

namespace Benchmarks;

static class Program
{
    /// <summary>Half an hour in ms, in case a match never ends.</summary>
    public const ulong MatchLimit = 1800000;

    const string usage = """
        Without a name, these run one after the other:
          matches                            speed of a match, of parallel matches, and of a rollback
          keys [LEVEL...]                    how a match responds to keys, at these strengths of the computer
          levels [LEVEL...]                  results of beginners, good players and autoplay
          clips                              loading and choosing animation clips
          numbers                            fixed-point calculations
        Others:
          humans MATCHES SEED LEVEL...       "levels", but only beginners and good players
          clubs [MATCHES SEED HOME-AWAY...]  matches between clubs, see Clubs.cs
          skills KIND [MATCHES SEED ID]      the value of skills, see Skills.cs; KIND: sides, person, key, keyless, uses, worth
          corners MATCHES SEED LEVEL         goals after the opponents' corners
          crosses MATCHES SEED               where crosses land
          deadballs TRIES SEED               goals from penalties and free kicks
          slides MATCHES SEED                slide tackles, compared with pressing
          turns MATCHES SEED                 how long players take to turn round
        """;

    static int Main(string[] arguments)
    {
        try
        {
            if (Run(arguments)) return 0;
        }
        catch (FormatException fault)
        {
            Console.Error.WriteLine(fault.Message);
        }
        Console.Error.WriteLine(usage);
        return 2;
    }

    /// <summary>Returns false if there is no such benchmark.</summary>
    static bool Run(string[] arguments)
    {
        switch (arguments)
        {
            case ["skills", "sides" or "person" or "key" or "keyless" or "uses" or "worth", ..]:
                Skills.Measure(arguments[1..]);
                return true;
            case ["clubs", .. var words]: Clubs.Measure(words); return true;
            case ["crosses", var matches, var seed]: Crosses.Measure(int.Parse(matches), int.Parse(seed)); return true;
            case ["humans", var matches, var seed, .. var words]:
                Levels.Measure([.. words.Select(int.Parse)], int.Parse(matches), int.Parse(seed), onlyHumanLike: true);
                return true;
            case ["corners", var matches, var seed, var level]:
                Corners.Measure(int.Parse(matches), int.Parse(seed), int.Parse(level));
                return true;
            case ["slides", var matches, var seed]: Slides.Measure(int.Parse(matches), int.Parse(seed)); return true;
            case ["deadballs", var tries, var seed]: DeadBalls.Measure(int.Parse(tries), int.Parse(seed)); return true;
            case ["turns", var matches, var seed]: Turns.Measure(int.Parse(matches), int.Parse(seed)); return true;
        }
        string[] names = [.. arguments.Where(word => !int.TryParse(word, out _))];
        if (names.Except(["matches", "keys", "levels", "clips", "numbers"]).Any()) return false;
        int[] levels = [.. arguments.Except(names).Select(int.Parse)];
        if (IsWanted("matches")) Matches.Measure();
        if (IsWanted("keys")) Keys.Measure(levels);
        if (IsWanted("levels")) Levels.Measure(levels.Length > 0 ? levels : GameSettings.Levels);
        if (IsWanted("clips")) Clips.Measure();
        if (IsWanted("numbers")) Numbers.Measure();
        return true;

        bool IsWanted(string name) => names.Length == 0 || names.Contains(name);
    }
}
