namespace Simulation;

/// <summary>List of pooled records in the order they were added, with snapshots. Restoring one brings back the same objects with
/// their old contents.</summary>
public sealed class RecordList<T> : ISnapshots where T : ResettableItem, new()
{
    internal sealed class Snapshot
    {
        public readonly List<T> records = new();
        /// <summary>Copies of the fields of `records`, at the same indexes. Reused, so there may be more of them than
        /// records.</summary>
        public readonly List<T> contents = new();
    }

    readonly List<T> records = new();
    [Scratch] readonly List<T> spares = new();
    [Scratch] readonly SnapshotRing<Snapshot> snapshots = new();

    public int Count => records.Count;
    public T this[int index] => records[index];

    internal T Add()
    {
        T record = spares.Count > 0 ? spares[^1] : new T();
        if (spares.Count > 0) spares.RemoveAt(spares.Count - 1);
        record.isFree = false;
        records.Add(record);
        return record;
    }

    internal void RemoveAt(int index)
    {
        records[index].Reset();
        spares.Add(records[index]);
        records.RemoveAt(index);
    }

    internal void Clear()
    {
        while (records.Count > 0) RemoveAt(records.Count - 1);
    }

    public void TakeSnapshot()
    {
        Snapshot s = snapshots.Push();
        GameplayTuning.CopyList(s.records, records);
        while (s.contents.Count < records.Count) s.contents.Add(new T());
        for (int i = 0; i < records.Count; i++) CopyPlan.CopyAll(records[i], s.contents[i]);
    }

    public void RestoreSnapshot(bool oldest)
    {
        Clear();
        Snapshot s = snapshots.Peek(oldest);
        for (int i = 0; i < s.records.Count; i++)
        {
            T record = s.records[i];
            spares.Remove(record);
            CopyPlan.CopyAll(s.contents[i], record);
            record.isFree = false;
            records.Add(record);
        }
    }

    public void DiscardSnapshot(bool oldest) => snapshots.Drop(oldest);
    public void ClearSnapshots() => snapshots.Clear();
}
