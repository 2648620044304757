namespace Engine;

/// <summary>A sliding window over the most recent samples of a measured value.</summary>
public sealed class SampleWindow(uint capacity)
{
    readonly Queue<float> samples = new();

    public float Mean => samples.Count == 0 ? 0 : samples.Average();
    public float Max => samples.Count == 0 ? 0 : samples.Max();

    public void Add(float sample)
    {
        if (samples.Count == capacity) samples.Dequeue();
        samples.Enqueue(sample);
    }

    public void Clear() => samples.Clear();
}
