namespace Simulation;

/// <summary>Signals of a match in the order in which they were sent. They are held back until their step can no longer be rolled
/// back. The runner then dispatches them on the main thread, while the match is not running.</summary>
public sealed class MatchSignals : ISnapshots
{
    readonly List<MatchSignal> pending = new(256);
    readonly List<int> snapshotLengths = new(32);
    int truncateAt = -1;

    [Scratch] readonly Func<ulong> clock;

    internal MatchSignals(Func<ulong> clock) => this.clock = clock;

    public void Send(in MatchSignal signal)
    {
        Truncate();
        pending.Add(signal with { Time = clock() });
    }

    /// <summary>Discards the signals of steps that were rolled back. These steps run again and send their signals anew.</summary>
    public void Truncate()
    {
        if (truncateAt < 0) return;
        ReleaseRecords(truncateAt, pending.Count);
        pending.RemoveRange(truncateAt, pending.Count - truncateAt);
        truncateAt = -1;
    }

    /// <summary>Sends `view` all signals that can no longer be rolled back.</summary>
    public void DispatchQueued(IMatchView view)
    {
        Truncate();
        int confirmedCount = snapshotLengths.Count > 0 ? snapshotLengths[0] : pending.Count;
        if (confirmedCount == 0) return;
        for (int i = 0; i < confirmedCount; i++) view.Show(pending[i]);
        ReleaseRecords(0, confirmedCount);
        pending.RemoveRange(0, confirmedCount);
        for (int i = 0; i < snapshotLengths.Count; i++) snapshotLengths[i] -= confirmedCount;
    }

    /// <summary>Returns the records of these signals to their pools.</summary>
    void ReleaseRecords(int from, int to)
    {
        for (int i = from; i < to; i++) (pending[i].Record as ResettableItem)?.Reset();
    }

    public void TakeSnapshot()
    {
        Truncate();
        snapshotLengths.Add(pending.Count);
    }

    public void RestoreSnapshot(bool oldest)
    {
        if (snapshotLengths.Count > 0) truncateAt = snapshotLengths[oldest ? 0 : ^1];
    }

    public void DiscardSnapshot(bool oldest)
    {
        if (snapshotLengths.Count > 0) snapshotLengths.RemoveAt(oldest ? 0 : snapshotLengths.Count - 1);
    }

    public void ClearSnapshots()
    {
        // Steps that were rolled back will send their signals again.
        Truncate();
        snapshotLengths.Clear();
    }
}
