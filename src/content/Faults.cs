namespace Content;

/// All that is wrong with the sources of one step, each with its name, so that one run of the build shows everything.
sealed class Faults
{
    readonly List<string> faults = [];

    public IReadOnlyList<string> All => faults;

    public void Add(string fault) => faults.Add(fault);

    /// Notes a fault when the condition does not hold.
    public void Expect(bool holds, string otherwise)
    {
        if (!holds) faults.Add(otherwise);
    }

    public void Check()
    {
        if (faults.Count > 0) throw new ContentException(string.Join(Environment.NewLine, faults));
    }

    /// Does all of it side by side, and tells together what is wrong with the sources. A fault of the tool stays one.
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

/// The sources are wrong, not the tool: the message is for the person who edits them.
sealed class ContentException(string message) : Exception(message);
