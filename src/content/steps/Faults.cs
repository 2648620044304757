namespace Content;

/// <summary>All that is wrong with the sources of one step, each with its name, so that one run of the build shows
/// everything.</summary>
sealed class Faults
{
    readonly List<string> faults = [];

    public IReadOnlyList<string> All => faults;

    public void Add(string fault) => faults.Add(fault);

    /// <summary>Notes a fault when the condition does not hold.</summary>
    public void Expect(bool holds, string otherwise)
    {
        if (!holds) faults.Add(otherwise);
    }

    public void Check()
    {
        if (faults.Count > 0) throw new ContentException(string.Join(Environment.NewLine, faults));
    }

    /// <summary>Does all of it side by side, and tells together what is wrong with the sources. A fault of the tool stays
    /// one.</summary>
    public static void RunAll(IEnumerable<Action> work)
    {
        try { Parallel.ForEach(work, one => one()); }
        catch (AggregateException wrong) when (wrong.InnerExceptions.All(fault => fault is ContentException))
        {
            IEnumerable<string> faults = wrong.InnerExceptions.Select(fault => fault.Message).Order();
            throw new ContentException(string.Join(Environment.NewLine, faults));
        }
    }
}

/// <summary>The sources are wrong, not the tool: the message is for the person who edits them.</summary>
sealed class ContentException(string message) : Exception(message);
