namespace Engine;

/// What can be heard, as it was loaded.
public sealed class Sound
{
    internal float[] Samples = [];
    internal int Channels = 1, SampleRate = 44100;
    public float Length => Samples.Length / (float)(Channels * SampleRate);
}
