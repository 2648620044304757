/*
 * Fills an array from slot 0, then overwrites the oldest value with each new one, so adding never
 * shifts the others.
 */
namespace Simulation;

/// <summary>Ring buffer that keeps the last `capacity` values. Position 0 is the oldest.</summary>
public sealed class CircularBuffer<T>(int capacity)
{
    readonly T[] values = new T[capacity];
    int startIndex;

    /// <summary>Clears the buffer when the next value is added.</summary>
    public bool clearOnNextAdd;

    internal int StoredCount { get; private set; }

    public int Count() => StoredCount;

    internal bool IsFull() => StoredCount == values.Length;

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
        // With capacity 3, the fourth value goes to slot 0 and `startIndex` becomes 1, so position
        // 2 reads slot 2 + 1 - 3 = 0.
        values[startIndex] = value;
        startIndex = (startIndex + 1) % values.Length;
    }

    public T GetValue(int position)
    {
        int index = position + startIndex;
        if (index >= values.Length)
            index -= values.Length;
        // The span covers only stored values, so reading a slot not yet filled throws.
        return values.AsSpan(0, StoredCount)[index];
    }

    internal T GetOldest() => GetValue(0);

    internal void Clear()
    {
        Array.Clear(values, 0, StoredCount);
        // `Add` refills from slot 0, so position 0 must map there again.
        startIndex = 0;
        StoredCount = 0;
    }
}
