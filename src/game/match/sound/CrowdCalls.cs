namespace Game;

/// <summary>Shouts and rhythmic clapping at random times, so that listeners don't notice the loop in the crowd's sound.</summary>
public sealed class CrowdCalls : Component
{
    const float minPause = 2.5f, maxPause = 11;

    Speaker[] calls = [];
    float pause = minPause;
    readonly Random random = new(13);

    protected override void OnStart() => calls = [.. Node.Children.Select(child => child.Require<Speaker>())];

    protected override void OnUpdate()
    {
        if (calls.Length == 0 || (pause -= App.Delta) > 0) return;
        pause = Maths.Lerp(minPause, maxPause, random.NextSingle());
        Speaker call = calls[random.Next(calls.Length)];
        if (call.Playing) return;
        (call.Volume, call.Pitch, call.Pan) = (Maths.Lerp(0.35f, 1, random.NextSingle()),
            Maths.Lerp(0.87f, 1.13f, random.NextSingle()), Maths.Lerp(-0.8f, 0.8f, random.NextSingle()));
        call.Play();
    }
}
