using Simulation;

namespace Game;

/// <summary>Sounds of the ball: touches and impacts. Their volume depends on the force, their stereo pan on the ball's position
/// on the screen.</summary>
public sealed class BallSounds : MatchComponent
{
    /// <summary>Volume of dribbling, below all other sounds, and minimum volume at which a sound is played at all.</summary>
    const float dribbling = 0.35f, minVolume = 0.12f;
    /// <summary>Random variation of the pitch, so that no two touches sound alike.</summary>
    const float pitchVariation = 0.07f;
    /// <summary>Minimum seconds between two sounds of the same kind.</summary>
    const float minInterval = 0.09f;

    Speaker speaker = null!;
    readonly Dictionary<string, (Sound? Sound, double Last)> sounds = [];
    uint randomState = 1;

    /// <summary>Name of the last sound played.</summary>
    public string LastSound { get; private set; } = "";

    protected override void OnStart()
    {
        speaker = Node.Require<Speaker>();
        foreach (Node child in Node.Children) sounds[child.Name] = (child.Find<Speaker>()?.Sound, -1);
    }

    protected override void Listen(MatchSignalHub signals) => signals.On(MatchSignalKind.HeadBarText, this,
        signal => PlaySkill((HeadBarTextType)signal.A, signal.Side == Match?.GetUserSide(), signal.Text));

    internal void Touch(PlayerActionType how, float volume)
    {
        switch (how)
        {
            // Passes and shots have their own speakers.
            case PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.ChipPass
                or PlayerActionType.HighPass or PlayerActionType.CrossPass or PlayerActionType.Shot or PlayerActionType.ChipShot:
                break;
            case PlayerActionType.Header: Play("header", 0.4f + 0.6f * volume); break;
            case PlayerActionType.Deflect or PlayerActionType.Catch: Play("save", 0.5f + 0.5f * volume); break;
            case PlayerActionType.Sliding or PlayerActionType.Interfere: Play("tackle", 0.5f + 0.5f * volume); break;
            case PlayerActionType.Trap: Play("trap", 0.25f + 0.6f * volume); break;
            default: Play("touch", dribbling * (0.5f + volume)); break;
        }
    }

    internal void PlayImpact(BallObstacle what, float force)
    {
        switch (what)
        {
            case BallObstacle.Grass: Play("bounce", 0.8f * force); break;
            case BallObstacle.GoalFrame: Play("post", 0.4f + 0.6f * force); break;
            case BallObstacle.Net: Play("net", 0.3f + 0.7f * force); break;
            case BallObstacle.Boards: Play("board", 0.9f * force); break;
        }
    }

    /// <summary>Plays the sound with which a skill or technique begins, quieter for the opponent's. Skills without a sound of
    /// their own share one.</summary>
    internal void PlaySkill(HeadBarTextType what, bool own, string name)
    {
        if (what is HeadBarTextType.SkillText or HeadBarTextType.TechText)
            Play(sounds.ContainsKey(name) ? name : "skill", own ? 0.9f : 0.5f);
    }

    /// <summary>Repeats a sound in slow motion. The pitch drops, but less than on a slowed-down tape.</summary>
    internal void PlaySlowed(string name, float pace) => Play(name, 0.5f, MathF.Sqrt(pace));

    void Play(string name, float volume, float pitch = 1)
    {
        if (volume < minVolume || !sounds.TryGetValue(name, out var sound) || App.Now - sound.Last < minInterval) return;
        sounds[name] = (sound.Sound, App.Now);
        LastSound = name;
        randomState = randomState * 1664525 + 1013904223;
        speaker.Pitch = pitch * (1 + pitchVariation * ((randomState >> 8) / 8388608f - 1));
        speaker.Pan = GetBallPan(Scene);
        speaker.PlayOnce(sound.Sound, MathF.Min(1, volume) * GetBallVolume(Scene));
    }

    /// <summary>Returns a slight stereo pan towards the ball's position on the screen.</summary>
    internal static float GetBallPan(MatchScene? scene) => scene == null ? 0 : GetPan(scene.Ball.WorldPosition);

    internal static float GetPan(Vector3 position)
    {
        const float widest = 0.45f;
        if (Camera.Main is not { } camera) return 0;
        Vector3 seen = camera.ToScreen(position);
        return seen.Z <= 0 ? 0 : Math.Clamp(seen.X / App.Width * 2 - 1, -1, 1) * widest;
    }

    /// <summary>Returns the volume of the ball relative to a camera in the stand. Distance matters far less than in reality,
    /// since microphones stand all around the pitch.</summary>
    internal static float GetBallVolume(MatchScene? scene)
    {
        const float standDistance = 45, quieter = 0.75f, louder = 1.35f;
        if (Camera.Main is not { } camera || scene == null) return 1;
        float away = Vector3.Distance(camera.Node.WorldPosition, scene.Ball.WorldPosition);
        return Math.Clamp(MathF.Sqrt(standDistance / MathF.Max(1, away)), quieter, louder);
    }
}
