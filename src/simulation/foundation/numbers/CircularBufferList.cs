using System.Numerics;

namespace Simulation;

/// <summary>Where something was at a moment, with what hung on it then.</summary>
public interface ITransformSample<in TTag>
{
    void Set(ulong time, Vector3 position, Quaternion rotation, TTag? tag);
    void Clear();
}

/// <summary>The recorded way of one thing in the scene. All samples are made at the start and filled in place.</summary>
public sealed class CircularBufferList<T, TTag> where T : class, ITransformSample<TTag>, new()
{
    readonly T[] items;
    int writeIndex;
    int startIndex;
    bool isFull;

    /// <summary>Starts the recording afresh right before the next sample comes in.</summary>
    public bool clearOnNextAdd;

    public CircularBufferList(int capacity)
    {
        items = new T[capacity];
        for (int i = 0; i < capacity; i++)
            items[i] = new T();
    }

    /// <summary>All samples, recorded or not.</summary>
    public int Count() => items.Length;

    /// <summary>True once old samples are being overwritten; until then WriteIndex tells how many are recorded.</summary>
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

    /// <summary>Counted from the oldest. A position past the end is reported and still gives a sample.</summary>
    public T GetValue(int position)
    {
        if (position >= items.Length)
            MatchDebugLog.LogError($"CircularBuffer GetValue 数组越界{position}"); // beyond the end
        int index = position + startIndex;
        if (index >= items.Length)
            index -= items.Length;
        if (index < items.Length)
            return items[index];
        MatchDebugLog.LogError($"CircularBuffer GetValue  数组越界{index}"); // beyond the end
        return items[^1];
    }

    public void Clear()
    {
        writeIndex = 0;
        startIndex = 0;
        isFull = false;
        foreach (T item in items)
            item.Clear();
    }
}
