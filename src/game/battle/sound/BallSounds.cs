using Simulation;

namespace Game;

/// <summary>Sounds of the ball: touches and impacts. Volume depends on their force, stereo position on the ball's place on the
/// screen.</summary>
public sealed class BallSounds : Component
{
    /// <summary>Volume of dribbling, below all other sounds, and minimum volume at which a sound is played at all.</summary>
    const float dribbling = 0.35f, quietest = 0.12f;
    /// <summary>Random variation of the pitch, so that no two touches sound alike.</summary>
    const float varies = 0.07f;
    /// <summary>Minimum seconds between two sounds of the same kind.</summary>
    const float apart = 0.09f;

    Speaker speaker = null!;
    readonly Dictionary<string, (Sound? Sound, double Last)> sounds = [];
    uint chance = 1;

    /// <summary>Name of the last sound played.</summary>
    public string Last { get; private set; } = "";

    protected override void OnStart()
    {
        speaker = Node.Need<Speaker>();
        foreach (Node one in Node.Children) sounds[one.Name] = (one.Find<Speaker>()?.Sound, -1);
        if (Launch.Instance is not { } launch) return;
        launch.Signals.On(MatchSignalKind.HeadBarText, this,
            signal => Gather((HeadBarTextType)signal.A, signal.Side == launch.Match?.GetUserSide(), signal.Text));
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

    /// <summary>Plays the start of a skill or technique, quieter for the opponent's. Those without a speaker of their own share
    /// one.</summary>
    internal void Gather(HeadBarTextType what, bool own, string name)
    {
        if (what is HeadBarTextType.SkillText or HeadBarTextType.TechText)
            Play(sounds.ContainsKey(name) ? name : "skill", own ? 0.9f : 0.5f);
    }

    /// <summary>Repeats a sound in slow motion. The pitch drops, but less than on a slowed-down tape.</summary>
    internal void Again(string name, float pace) => Play(name, 0.5f, MathF.Sqrt(pace));

    void Play(string name, float volume, float pitch = 1)
    {
        if (volume < quietest || !sounds.TryGetValue(name, out var one) || App.Now - one.Last < apart) return;
        sounds[name] = (one.Sound, App.Now);
        Last = name;
        chance = chance * 1664525 + 1013904223;
        speaker.Pitch = pitch * (1 + varies * ((chance >> 8) / 8388608f - 1));
        speaker.Pan = Side();
        speaker.PlayOnce(one.Sound, MathF.Min(1, volume) * Near());
    }

    /// <summary>Slight stereo pan towards the ball's place on the screen.</summary>
    internal static float Side() => Launch.Instance?.Scene is { } scene ? Side(scene.Ball.WorldPosition) : 0;

    internal static float Side(Vector3 place)
    {
        const float widest = 0.45f;
        if (Camera.Main is not { } camera) return 0;
        Vector3 seen = camera.ToScreen(place);
        return seen.Z <= 0 ? 0 : Math.Clamp(seen.X / App.Width * 2 - 1, -1, 1) * widest;
    }

    /// <summary>Volume of the ball relative to a camera in the stand. Distance matters far less than in reality, since
    /// microphones stand all around the pitch.</summary>
    internal static float Near()
    {
        const float stand = 45, quieter = 0.75f, louder = 1.35f;
        if (Camera.Main is not { } camera || Launch.Instance?.Scene is not { } scene) return 1;
        float away = Vector3.Distance(camera.Node.WorldPosition, scene.Ball.WorldPosition);
        return Math.Clamp(MathF.Sqrt(stand / MathF.Max(1, away)), quieter, louder);
    }
}

/// <summary>Footsteps of players near the camera.</summary>
public sealed class StepSounds : Component
{
    /// <summary>In metres: range in which steps are heard, and a distance that no player covers in one tick.</summary>
    const float audible = 12, leap = 1;

    Speaker speaker = null!;
    readonly List<(Vector3 Place, float Way)> men = [];
    readonly Random chance = new(3);

    /// <summary>Number of steps played, for tests.</summary>
    internal int Heard { get; private set; }

    public override int Order => 60;

    protected override void OnStart() => speaker = Node.Need<Speaker>();

    protected override void OnLateUpdate()
    {
        if (Camera.Main is not { } camera || Launch.Instance.Alive()?.Scene is not { } scene) return;
        Vector3 ear = camera.Node.WorldPosition;
        for (int i = 0; i < scene.Players.Count; i++)
        {
            Vector3 place = scene.Players[i].Place;
            if (i == men.Count) men.Add((place, 0));
            var (before, way) = men[i];
            float moved = Vector3.Distance(place, before), away = Vector3.Distance(place, ear);
            // Strides get longer with speed.
            float pace = moved / MathF.Max(App.Delta, 0.001f), stride = 0.6f + 0.14f * pace;
            way += moved < leap ? moved : 0;
            bool steps = way > stride;
            men[i] = (place, steps ? 0 : way);
            if (!steps || away > audible || pace < 0.5f) continue;
            Heard++;
            speaker.Pitch = 0.88f + 0.24f * chance.NextSingle();
            speaker.Pan = BallSounds.Side(place);
            speaker.PlayOnce(speaker.Sound, (1 - away / audible) * Math.Clamp(0.25f + 0.09f * pace, 0, 1));
        }
    }
}

/// <summary>Songs of the home end in random order, with pauses, and one soon after a home goal.</summary>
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

/// <summary>Shouts and rhythmic clapping at random times, so that listeners don't notice the loop in the crowd's sound.</summary>
public sealed class CrowdCalls : Component
{
    const float shortest = 2.5f, longest = 11;

    Speaker[] calls = [];
    float pause = shortest;
    readonly Random chance = new(13);

    protected override void OnStart() => calls = [.. Node.Children.Select(one => one.Need<Speaker>())];

    protected override void OnUpdate()
    {
        if (calls.Length == 0 || (pause -= App.Delta) > 0) return;
        pause = Maths.Lerp(shortest, longest, chance.NextSingle());
        Speaker call = calls[chance.Next(calls.Length)];
        if (call.Playing) return;
        (call.Volume, call.Pitch, call.Pan) = (Maths.Lerp(0.35f, 1, chance.NextSingle()),
            Maths.Lerp(0.87f, 1.13f, chance.NextSingle()), Maths.Lerp(-0.8f, 0.8f, chance.NextSingle()));
        call.Play();
    }
}

/// <summary>Varies the volume in irregular waves, so that listeners don't notice the loop in the crowd's sound.</summary>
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
