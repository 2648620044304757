using Simulation;

namespace Content;

/// <summary>Reads the hand-written files from which several steps build.</summary>
static class ContentFiles
{
    /// <summary>Returns the words of each line, without comments.</summary>
    public static IEnumerable<string[]> ReadWords(string file) =>
        WordLines.Read(File.ReadAllText(file)).Select(line => line.Words);

    /// <summary>Reads the bones and hitboxes that all players share.</summary>
    public static Rig ReadRig(string content)
    {
        try { return Rig.Parse(File.ReadAllText(Path.Combine(content, "rig.txt"))); }
        catch (FormatException fault) { throw new ContentException(fault.Message); }
    }

    /// <summary>Wraps work that depends on hand-written values: errors name the place in the file instead of a line in the
    /// tool.</summary>
    public static Action WithLocation(string location, Action work) => () =>
    {
        try { work(); }
        catch (IndexOutOfRangeException) { throw new ContentException($"{location}: a value is missing"); }
        catch (Exception fault) when (fault is FormatException or ArgumentException)
        {
            throw new ContentException($"{location}: {fault.Message}");
        }
    };
}
