using System.Numerics;

namespace Simulation;

/// <summary>A recorded position and rotation, with a timestamp and a tag.</summary>
public interface ITransformSample<in TTag>
{
    void Set(ulong time, Vector3 position, Quaternion rotation, TTag? tag);
    void Clear();
}

/// <summary>Ring buffer with the recorded path of a scene object. All samples are allocated up front and reused.</summary>
public sealed class CircularBufferList<T, TTag> where T : class, ITransformSample<TTag>, new()
{
    readonly T[] items;
    int writeIndex;
    int startIndex;
    bool isFull;

    /// <summary>Clears the recording when the next sample is added.</summary>
    public bool clearOnNextAdd;

    public CircularBufferList(int capacity)
    {
        items = new T[capacity];
        for (int i = 0; i < capacity; i++)
            items[i] = new T();
    }

    /// <summary>Returns the capacity, not the number of recorded samples.</summary>
    public int Count() => items.Length;

    /// <summary>Whether old samples are being overwritten. Until then, `WriteIndex` is the number of recorded samples.</summary>
    public bool IsFull() => isFull;

    public int WriteIndex() => writeIndex;

    public void Add(ulong time, Vector3 position, Quaternion rotation, TTag? tag)
    {
        if (clearOnNextAdd)
        {
            Clear();
            clearOnNextAdd = false;
        }
        if (writeIndex >= items.Length)
        {
            writeIndex = 0;
            isFull = true;
        }
        items[writeIndex].Set(time, position, rotation, tag);
        writeIndex++;
        if (isFull)
            startIndex = writeIndex;
    }

    /// <summary>Returns the sample at a position; 0 is the oldest. Positions past the end log an error, but still return a
    /// sample.</summary>
    public T GetValue(int position)
    {
        if (position >= items.Length)
            MatchDebugLog.LogError($"CircularBuffer GetValue 数组越界{position}"); // index out of range
        int index = position + startIndex;
        if (index >= items.Length)
            index -= items.Length;
        if (index < items.Length)
            return items[index];
        MatchDebugLog.LogError($"CircularBuffer GetValue  数组越界{index}"); // index out of range
        return items[^1];
    }

    internal void Clear()
    {
        writeIndex = 0;
        startIndex = 0;
        isFull = false;
        foreach (T item in items)
            item.Clear();
    }
}
