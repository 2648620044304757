namespace Simulation;

/// <summary>The signals of a match in the order they were sent. They wait here until the step that sent them can no longer be
/// undone; the runner hands them out on the main thread while the worker stands still.</summary>
public sealed class MatchSignals : IMatchView, ISnapshots
{
    readonly List<MatchSignal> waiting = new(256);
    readonly List<int> lengths = new(32);
    int cutAt = -1;

    [Scratch] readonly Func<ulong> clock;

    public MatchSignals(Func<ulong> clock) => this.clock = clock;

    public void Show(in MatchSignal signal)
    {
        Cut();
        waiting.Add(signal with { Time = clock() });
    }

    /// <summary>Steps run again from a restored state: what they sent the first time is dropped.</summary>
    public void Cut()
    {
        if (cutAt < 0) return;
        GiveBack(cutAt, waiting.Count);
        waiting.RemoveRange(cutAt, waiting.Count - cutAt);
        cutAt = -1;
    }

    /// <summary>Hands out everything that no undo can reach any more.</summary>
    public void DispatchQueued(IMatchView view)
    {
        Cut();
        int final = lengths.Count > 0 ? lengths[0] : waiting.Count;
        if (final == 0) return;
        for (int i = 0; i < final; i++) view.Show(waiting[i]);
        GiveBack(0, final);
        waiting.RemoveRange(0, final);
        for (int i = 0; i < lengths.Count; i++) lengths[i] -= final;
    }

    /// <summary>Records that were lent for these signals.</summary>
    void GiveBack(int from, int to)
    {
        for (int i = from; i < to; i++) (waiting[i].Record as ResettableItem)?.Reset();
    }

    public void TakeSnapshot()
    {
        Cut();
        lengths.Add(waiting.Count);
    }

    public void RestoreSnapshot(bool oldest)
    {
        if (lengths.Count > 0) cutAt = lengths[oldest ? 0 : ^1];
    }

    public void DiscardSnapshot(bool oldest)
    {
        if (lengths.Count > 0) lengths.RemoveAt(oldest ? 0 : lengths.Count - 1);
    }

    public void ClearSnapshots()
    {
        // What a restored state left behind will be sent again.
        Cut();
        lengths.Clear();
    }
}
