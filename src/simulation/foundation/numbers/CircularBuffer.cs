namespace Simulation;

/// <summary>The last values of something that is recorded again and again. Position 0 is the oldest one held.</summary>
public sealed class CircularBuffer<T>(int capacity)
{
    readonly T[] values = new T[capacity];
    int startIndex;

    /// <summary>Empties the buffer right before the next value comes in.</summary>
    public bool clearOnNextAdd;

    public int StoredCount { get; private set; }

    public int Count() => StoredCount;

    public bool IsFull() => StoredCount == values.Length;

    public void Add(T value)
    {
        if (clearOnNextAdd)
        {
            Clear();
            clearOnNextAdd = false;
        }
        if (StoredCount < values.Length)
        {
            values[StoredCount++] = value;
            return;
        }
        values[startIndex] = value;
        startIndex = (startIndex + 1) % values.Length;
    }

    public T GetValue(int position)
    {
        int index = position + startIndex;
        if (index >= values.Length)
            index -= values.Length;
        return values.AsSpan(0, StoredCount)[index];
    }

    public T GetOldest() => GetValue(0);

    public void Clear()
    {
        Array.Clear(values, 0, StoredCount);
        startIndex = 0;
        StoredCount = 0;
    }
}
