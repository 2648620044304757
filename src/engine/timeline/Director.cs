namespace Engine;

/// <summary>Plays a timeline: starts, updates and stops its clips.</summary>
public class Director : Component
{
    readonly Dictionary<Track, Node> bindings = [];
    ClipBehaviour[] behaviours = [];
    Track? timeline;
    double time, previousTime;
    bool wasTimeSet, paused;

    public Track? Timeline
    {
        get => timeline;
        set
        {
            Stop();
            timeline = value;
            bindings.Clear();
            // The old timeline may have been held with a speed of 0, and nothing would release the new one.
            Speed = 1;
        }
    }

    /// <summary>Position in the timeline, in seconds. Setting it skips the clips in between.</summary>
    public double Time
    {
        get => time;
        set => (time, wasTimeSet) = (Math.Max(0, value), true);
    }

    /// <summary>Time at which `Play` begins.</summary>
    public double StartTime { get; set; }
    /// <summary>Speed of playback; 1: normal. 0 holds the timeline, but active clips are still updated.</summary>
    public float Speed { get; set; } = 1;
    public bool PlayOnEnable { get; set; }
    public bool Playing { get; private set; }
    public double Length { get; private set; }

    public void Bind(Track track, Node node) => bindings[track] = node;

    /// <summary>Returns the node that a track animates: the one bound to it, else the one with its name.</summary>
    public Node? NodeOf(Track track) => bindings.GetValueOrDefault(track).Alive() ?? Node.Find<Node>(track.Name);

    /// <summary>Finds a node or component by its path from the director's node; ".": that node itself. Returns `null` if the path
    /// is empty or does not exist.</summary>
    public T? Resolve<T>(string reference) where T : class => reference switch
    {
        "" => null,
        "." => Node.Find<T>(),
        _ => Node.Find<T>(reference),
    };

    public void Play()
    {
        Stop();
        if (timeline == null) return;
        behaviours = [.. timeline.All.Select(clip =>
        {
            ClipBehaviour behaviour = clip.Create(this);
            behaviour.Director = this;
            behaviour.Clip = clip;
            return behaviour;
        })];
        Length = behaviours.Length == 0 ? 0 : behaviours.Max(behaviour => behaviour.Clip.End);
        Playing = true;
        paused = false;
        time = previousTime = StartTime;
        wasTimeSet = true;
    }

    public void Stop()
    {
        if (!Playing) return;
        Playing = false;
        foreach (ClipBehaviour behaviour in behaviours) StopClip(behaviour);
    }

    public void Pause() => paused = true;

    /// <summary>Continues after `Pause`, and calls `OnStart` again for the clips that were playing.</summary>
    public void Resume()
    {
        if (!paused) return;
        paused = false;
        foreach (ClipBehaviour behaviour in behaviours) behaviour.IsActive = false;
        wasTimeSet = true;
    }

    protected override void OnEnable()
    {
        if (PlayOnEnable) Play();
    }

    protected override void OnUpdate()
    {
        if (!Playing || paused) return;
        Evaluate();
        if (!Playing || paused) return;
        if (time >= Length && !wasTimeSet)
        {
            Stop();
            return;
        }
        previousTime = time;
        time += App.Delta * Speed;
    }

    void Evaluate()
    {
        bool wasSet = wasTimeSet;
        wasTimeSet = false;
        double now = time, from = previousTime;
        ClipBehaviour[] current = behaviours;
        foreach (ClipBehaviour behaviour in current)
        {
            bool inside = now >= behaviour.Clip.Start && now < behaviour.Clip.End;
            // The clip was shorter than a tick and must run all the same.
            bool passed = !wasSet && !inside && !behaviour.IsActive && behaviour.Clip.Start > from && behaviour.Clip.End <= now;
            if ((inside || passed) && !behaviour.IsActive)
            {
                behaviour.IsActive = true;
                Guard(behaviour.OnStart);
            }
            // A clip may end the timeline, or start another one.
            if (!Playing || behaviours != current) return;
            if (behaviour.IsActive && inside) Guard(behaviour.OnTick);
            else if (behaviour.IsActive) StopClip(behaviour);
            if (!Playing || behaviours != current) return;
        }
        // A starting clip may set the time: the next tick continues there.
        if (wasTimeSet) previousTime = time;
    }

    static void StopClip(ClipBehaviour behaviour)
    {
        if (!behaviour.IsActive) return;
        behaviour.IsActive = false;
        Guard(behaviour.OnStop);
    }

    static void Guard(Action call)
    {
        try { call(); }
        catch (Exception fault) { Log.Error("Error in a clip of a timeline", fault); }
    }

    protected override void OnDestroy() => Stop();
}
