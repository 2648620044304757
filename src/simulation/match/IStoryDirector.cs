namespace Simulation;

/// <summary>Watches a match of a story and judges its tasks. Whoever knows the tasks hands him over with the options.</summary>
public interface IStoryDirector
{
    void Step();
    void Reset();

    /// <summary>For the panel; three at most.</summary>
    IReadOnlyList<StoryTaskEntry> GetTasks() => [];

    /// <summary>When the rest may be skipped: the key of the text, and the number in it.</summary>
    (string Key, int Value) SkipTip => ("", 0);
}

/// <summary>A task of a match: the key of its text, and whether it is fulfilled now.</summary>
public sealed class StoryTaskEntry(string text)
{
    public string Text => text;
    public bool done { get; set; }
}
