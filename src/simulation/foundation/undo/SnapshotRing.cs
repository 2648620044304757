namespace Simulation;

/// <summary>The copies that something in the match keeps of itself, one per step, oldest first. Slots are made once and
/// filled again and again; the ring grows when it has to and never shrinks. One slot always stays free.</summary>
public sealed class SnapshotRing<T> where T : class, new()
{
    readonly List<T> slots = [new T()];
    int head;
    int writeIndex;

    /// <summary>The slot for a new latest copy. It still holds an old one: overwrite every field.</summary>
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

    /// <summary>Counted from the oldest.</summary>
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
