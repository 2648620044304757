namespace Content;

/// <summary>Collects the errors in the sources of a build step, so that one run reports all of them.</summary>
sealed class Faults
{
    readonly List<string> faults = [];

    public IReadOnlyList<string> All => faults;

    public void Add(string fault) => faults.Add(fault);

    /// <summary>Adds an error if the condition is false.</summary>
    public void Expect(bool condition, string error)
    {
        if (!condition) faults.Add(error);
    }

    public void ThrowIfAny()
    {
        if (faults.Count > 0) throw new ContentException(string.Join(Environment.NewLine, faults));
    }

    /// <summary>Runs the actions in parallel and reports the content errors of all of them together. Any other exception is a bug
    /// in the tool and passes through.</summary>
    public static void RunAll(IEnumerable<Action> actions)
    {
        try { Parallel.ForEach(actions, action => action()); }
        catch (AggregateException wrong) when (wrong.InnerExceptions.All(fault => fault is ContentException))
        {
            IEnumerable<string> faults = wrong.InnerExceptions.Select(fault => fault.Message).Order();
            throw new ContentException(string.Join(Environment.NewLine, faults));
        }
    }
}

/// <summary>An error in the content files, not in the tool. The message is for the person who edits them.</summary>
sealed class ContentException(string message) : Exception(message);
