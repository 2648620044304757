namespace Game;

/// <summary>Footsteps of players near the camera.</summary>
public sealed class StepSounds : MatchComponent
{
    /// <summary>In metres: range in which steps are heard, and a distance that no player covers in one tick.</summary>
    const float audible = 12, jumpDistance = 1;

    Speaker speaker = null!;
    readonly List<(Vector3 Position, float Distance)> runners = [];
    readonly Random random = new(3);

    /// <summary>Number of steps played, for tests.</summary>
    internal int StepCount { get; private set; }

    public override int Order => 60;

    protected override void OnStart() => speaker = Node.Require<Speaker>();

    protected override void OnLateUpdate()
    {
        if (Camera.Main is not { } camera || Scene is not { } scene) return;
        Vector3 ear = camera.Node.WorldPosition;
        for (int i = 0; i < scene.Players.Count; i++)
        {
            Vector3 position = scene.Players[i].GroundPosition;
            if (i == runners.Count) runners.Add((position, 0));
            var (before, distance) = runners[i];
            float moved = Vector3.Distance(position, before), away = Vector3.Distance(position, ear);
            // Strides get longer with speed.
            float pace = moved / MathF.Max(App.Delta, 0.001f), stride = 0.6f + 0.14f * pace;
            distance += moved < jumpDistance ? moved : 0;
            bool steps = distance > stride;
            runners[i] = (position, steps ? 0 : distance);
            if (!steps || away > audible || pace < 0.5f) continue;
            StepCount++;
            speaker.Pitch = 0.88f + 0.24f * random.NextSingle();
            speaker.Pan = BallSounds.GetPan(position);
            speaker.PlayOnce(speaker.Sound, (1 - away / audible) * Math.Clamp(0.25f + 0.09f * pace, 0, 1));
        }
    }
}
