namespace Simulation;

/// <summary>Ring buffer of an object's snapshots, one per step, oldest first. Slots are reused; the ring grows when full and
/// never shrinks. One slot always stays free.</summary>
sealed class SnapshotRing<T> where T : class, new()
{
    readonly List<T> slots = [new T()];
    int head;
    int writeIndex;

    /// <summary>Returns the slot for a new latest snapshot. It still holds an old one: overwrite every field.</summary>
    public T Push()
    {
        T slot = slots[writeIndex];
        if (writeIndex + 1 == slots.Count && head == 0)
        {
            slots.Add(new T());
        }
        else if (writeIndex + 1 == head)
        {
            slots.Insert(head, new T());
            head++;
        }
        writeIndex = (writeIndex + 1) % slots.Count;
        return slot;
    }

    public T Peek(bool oldest) => slots[oldest ? head : BeforeWriteIndex];

    /// <summary>Returns a snapshot; index 0 is the oldest.</summary>
    public T GetAt(int i) => slots[(head + i) % slots.Count];

    public int GetCount() => writeIndex >= head ? writeIndex - head : writeIndex + slots.Count - head;

    public void Drop(bool oldest)
    {
        if (oldest)
            head = (head + 1) % slots.Count;
        else
            writeIndex = BeforeWriteIndex;
    }

    public void Clear() => head = writeIndex = 0;

    int BeforeWriteIndex => (writeIndex + slots.Count - 1) % slots.Count;
}
