namespace Simulation;

/// Watches a match of a story and judges its tasks. Whoever knows the tasks hands him over with the options.
public interface IStoryDirector
{
    void Step();
    void Reset();

    /// For the panel; three at most.
    IReadOnlyList<StoryTaskEntry> GetTasks() => [];

    /// When the rest may be skipped: the key of the text, and the number in it.
    (string Key, int Value) SkipTip => ("", 0);
}

/// A task of a match: the key of its text, and whether it is fulfilled now.
public sealed class StoryTaskEntry(string text)
{
    public string Text => text;
    public bool done { get; set; }
}
