namespace Game;

/// <summary>Varies the volume in irregular waves, so that listeners don't notice the loop in the crowd's sound.</summary>
public sealed class CrowdWaves : Component
{
    const float minVolume = 0.68f, maxVolume = 1.3f, minDuration = 3, maxDuration = 9;

    static readonly Random random = new(11);
    Speaker speaker = null!;
    float from = 1, to = 1, elapsed, duration;

    protected override void OnStart() => speaker = Node.Require<Speaker>();

    protected override void OnUpdate()
    {
        if ((elapsed += App.Delta) >= duration)
            (from, to, elapsed, duration) = (to, Maths.Lerp(minVolume, maxVolume, random.NextSingle()), 0,
                Maths.Lerp(minDuration, maxDuration, random.NextSingle()));
        speaker.Volume = Maths.Lerp(from, to, 0.5f - 0.5f * MathF.Cos(MathF.PI * elapsed / duration));
    }
}
