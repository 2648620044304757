using Simulation;

namespace Game;

/// <summary>What the ball is heard to do: every touch, and what it meets. Louder when harder, from where it is in the
/// picture.</summary>
public sealed class BallSounds : Component
{
    /// <summary>Dribbling is heard under everything else.</summary>
    const float dribbling = 0.35f, quietest = 0.12f;
    /// <summary>No two touches sound alike.</summary>
    const float varies = 0.07f;
    /// <summary>The next sound of the same kind comes so many seconds later at the earliest.</summary>
    const float apart = 0.09f;

    Speaker speaker = null!;
    readonly Dictionary<string, (Sound? Sound, double Last)> sounds = [];
    uint chance = 1;

    /// <summary>What was heard last.</summary>
    public string Last { get; private set; } = "";

    protected override void OnStart()
    {
        speaker = Node.Need<Speaker>();
        foreach (Node one in Node.Children) sounds[one.Name] = (one.Find<Speaker>()?.Sound, -1);
        if (Launch.Instance is not { } launch) return;
        launch.Signals.On(MatchSignalKind.KickSound, this, signal => Touch((PlayerActionType)signal.B, signal.A / 100f));
        launch.Signals.On(MatchSignalKind.BallSound, this, signal => Meet((BallObstacle)signal.B, signal.A / 100f));
        launch.Signals.On(MatchSignalKind.HeadBarText, this,
            signal => Gather((HeadBarTextType)signal.A, signal.Side == launch.Match?.GetUserSide()));
    }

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

    internal void Meet(BallObstacle what, float force)
    {
        switch (what)
        {
            case BallObstacle.Grass: Play("bounce", 0.8f * force); break;
            case BallObstacle.GoalFrame: Play("post", 0.4f + 0.6f * force); break;
            case BallObstacle.Net: Play("net", 0.3f + 0.7f * force); break;
            case BallObstacle.Boards: Play("board", 0.9f * force); break;
        }
    }

    /// <summary>A skill or technique begins: the opponent's must be heard, too, but one's own is nearer.</summary>
    internal void Gather(HeadBarTextType what, bool own)
    {
        if (what is HeadBarTextType.SkillText or HeadBarTextType.TechText) Play("skill", own ? 0.9f : 0.5f);
    }

    /// <summary>Slower is deeper, though not as much as on a tape.</summary>
    internal void Again(string name, float pace) => Play(name, 0.5f, MathF.Sqrt(pace));

    void Play(string name, float volume, float pitch = 1)
    {
        if (volume < quietest || !sounds.TryGetValue(name, out var one) || App.Now - one.Last < apart) return;
        sounds[name] = (one.Sound, App.Now);
        Last = name;
        chance = chance * 1664525 + 1013904223;
        speaker.Pitch = pitch * (1 + varies * ((chance >> 8) / 8388608f - 1));
        speaker.Pan = Side();
        speaker.PlayOnce(one.Sound, MathF.Min(1, volume));
    }

    /// <summary>A little to the side on which it is seen.</summary>
    internal static float Side()
    {
        const float widest = 0.45f;
        if (Camera.Main is not { } camera || Launch.Instance?.Scene is not { } scene) return 0;
        Vector3 seen = camera.ToScreen(scene.Ball.WorldPosition);
        return seen.Z <= 0 ? 0 : Math.Clamp(seen.X / App.Width * 2 - 1, -1, 1) * widest;
    }
}

/// <summary>The home end sings: now one song, now another, with pauses, and soon after its side has scored.</summary>
public sealed class CrowdSongs : Component
{
    const float shortest = 9, longest = 32, afterGoal = 8;

    Speaker[] songs = [];
    int last;
    float pause = shortest;
    readonly Random chance = new(7);

    protected override void OnStart()
    {
        songs = [.. Node.Children.Select(one => one.Need<Speaker>())];
        Launch.Instance?.Signals.On(MatchSignalKind.Goal, this, signal =>
        {
            foreach (Speaker song in songs) song.Stop();
            pause = signal.Side == MatchAudioMgr.Host ? afterGoal : longest;
        });
    }

    protected override void OnUpdate()
    {
        if (songs.Length == 0 || Array.Exists(songs, song => song.Playing) || (pause -= App.Delta) > 0) return;
        pause = shortest + (longest - shortest) * chance.NextSingle();
        last = (last + 1 + chance.Next(Math.Max(1, songs.Length - 1))) % songs.Length;
        songs[last].Play();
    }
}

/// <summary>Attention comes and goes in waves, which no loop repeats.</summary>
public sealed class CrowdWaves : Component
{
    const float lowest = 0.68f, highest = 1.3f, shortest = 3, longest = 9;

    static readonly Random chance = new(11);
    Speaker speaker = null!;
    float from = 1, to = 1, since, lasts;

    protected override void OnStart() => speaker = Node.Need<Speaker>();

    protected override void OnUpdate()
    {
        if ((since += App.Delta) >= lasts)
            (from, to, since, lasts) = (to, Maths.Lerp(lowest, highest, chance.NextSingle()), 0,
                Maths.Lerp(shortest, longest, chance.NextSingle()));
        speaker.Volume = Maths.Lerp(from, to, 0.5f - 0.5f * MathF.Cos(MathF.PI * since / lasts));
    }
}
