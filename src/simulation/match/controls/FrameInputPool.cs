namespace Simulation;

/// <summary>Records of orders that nobody needs any more, for the next ones. They may come back on another thread than that which
/// takes them.</summary>
public sealed class FrameInputPool
{
    readonly object lockObject = new();
    readonly Queue<FrameInput> freeRecords = new();

    /// <summary>A blank one: that which has been free for longest, or a new one.</summary>
    public FrameInput Acquire()
    {
        lock (lockObject)
            if (freeRecords.TryDequeue(out FrameInput? record))
            {
                record.Reset();
                return record;
            }
        return new();
    }

    public void Release(FrameInput record)
    {
        lock (lockObject) freeRecords.Enqueue(record);
    }

    /// <summary>All of them; the list is empty then.</summary>
    public void Release(List<FrameInput> records)
    {
        lock (lockObject)
            foreach (FrameInput record in records) freeRecords.Enqueue(record);
        records.Clear();
    }

    public void Release(Queue<FrameInput> records)
    {
        lock (lockObject)
            while (records.TryDequeue(out FrameInput? record)) freeRecords.Enqueue(record);
    }
}
