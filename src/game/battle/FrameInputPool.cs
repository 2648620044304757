using Simulation;

namespace Game;

/// Input records that come and go 30 times a second, kept for the next time. From any thread.
public sealed class FrameInputPool
{
    readonly Lock gate = new();
    readonly Queue<FrameInput> freeRecords = new();

    public FrameInput Acquire()
    {
        lock (gate)
            if (freeRecords.TryDequeue(out FrameInput? record))
            {
                record.Reset();
                return record;
            }
        return new FrameInput();
    }

    public void Release(FrameInput record)
    {
        lock (gate) freeRecords.Enqueue(record);
    }

    /// Empties the list.
    public void Release(List<FrameInput> records)
    {
        lock (gate)
        {
            foreach (FrameInput record in records) freeRecords.Enqueue(record);
            records.Clear();
        }
    }

    public void Release(Queue<FrameInput> records)
    {
        lock (gate)
            while (records.TryDequeue(out FrameInput? record)) freeRecords.Enqueue(record);
    }
}
