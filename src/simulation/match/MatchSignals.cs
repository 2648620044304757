namespace Simulation;

/// <summary>Signals of a match in the order in which they were sent. They are held back until their step can no longer be rolled
/// back. The runner then dispatches them on the main thread, while the match is not running.</summary>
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

    /// <summary>Steps run again after a rollback: discards what they sent the first time.</summary>
    public void Cut()
    {
        if (cutAt < 0) return;
        GiveBack(cutAt, waiting.Count);
        waiting.RemoveRange(cutAt, waiting.Count - cutAt);
        cutAt = -1;
    }

    /// <summary>Dispatches all signals that can no longer be rolled back.</summary>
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

    /// <summary>Returns the records of these signals to their pools.</summary>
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
        // Signals from before the rollback will be sent again.
        Cut();
        lengths.Clear();
    }
}
