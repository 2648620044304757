namespace Simulation;

public sealed partial class MatchStatistics
{
    const int kCounters = 16;
    const int kTimes = 2;

    sealed class MatchStatisticsSnapshot
    {
        public SFix possessionFactor;
        public readonly int[] counters = new int[kCounters * 2];
        public readonly ulong[] times = new ulong[kTimes * 2];
    }

    [Scratch] readonly SnapshotRing<MatchStatisticsSnapshot> snapshots = new();

    /// Everything that is counted per side.
    [Scratch] readonly int[][] counters;
    [Scratch] readonly ulong[][] times;

    public void TakeSnapshot()
    {
        MatchStatisticsSnapshot snapshot = snapshots.Push();
        snapshot.possessionFactor = possessionFactor;
        for (int i = 0; i < counters.Length; i++) counters[i].CopyTo(snapshot.counters, i * 2);
        for (int i = 0; i < times.Length; i++) times[i].CopyTo(snapshot.times, i * 2);
    }

    public void RestoreSnapshot(bool oldest)
    {
        MatchStatisticsSnapshot snapshot = snapshots.Peek(oldest);
        possessionFactor = snapshot.possessionFactor;
        for (int i = 0; i < counters.Length; i++) Array.Copy(snapshot.counters, i * 2, counters[i], 0, 2);
        for (int i = 0; i < times.Length; i++) Array.Copy(snapshot.times, i * 2, times[i], 0, 2);
    }

    public void DiscardSnapshot(bool oldest) => snapshots.Drop(oldest);

    public void ClearSnapshots() => snapshots.Clear();
}
