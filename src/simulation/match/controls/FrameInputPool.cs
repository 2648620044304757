namespace Simulation;

/// <summary>Thread-safe pool of `FrameInput` records.</summary>
sealed class FrameInputPool
{
    readonly object lockObject = new();
    readonly Queue<FrameInput> freeRecords = new();

    /// <summary>Returns a blank record: the one that has been free for longest, or a new one.</summary>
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

    /// <summary>Releases all records and clears the list.</summary>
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
