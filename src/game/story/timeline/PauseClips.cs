namespace Game;

// Clips and components that pause and resume timelines.

/// <summary>Pauses a timeline, unless `TutorialTimeline.disablePauseForOnce` is set.</summary>
public sealed class PauseControlAsset : ClipAsset
{
    public string pd = ".";

    public override ClipBehaviour Create(Director director) => new DirectorControlClipBehaviour(director.Resolve<Director>(pd));
}

sealed class DirectorControlClipBehaviour(Director? pd) : ClipBehaviour
{
    public override void OnStart()
    {
        if (pd.Alive() is { } director && director.Node.Find<TutorialTimeline>()?.disablePauseForOnce != true) director.Speed = 0;
    }
}

/// <summary>Belongs to the timeline of a lesson, and stops it while the match is paused. `disablePauseForOnce`: pause clips have
/// no effect until the next exercise begins.</summary>
public sealed class TutorialTimeline : Component
{
    public static TutorialTimeline? Instance { get; private set; }
    public bool disablePauseForOnce;

    protected override void OnCreate() => Instance = this;

    protected override void OnUpdate()
    {
        // Disabled, not paused: a paused timeline would restart its clips and repeat the last task.
        if (Node.Find<Director>() is { } director) director.Enabled = Launch.Instance is not { IsPaused: true };
    }

    /// <summary>Ends the lesson; the scripts remember it as learnt.</summary>
    public void Skip() => Util.CallMethod("Game", "EventBrocast", "Learnt", Node.Name);

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }
}

/// <summary>Pauses the timeline `pd` whenever this component is enabled.</summary>
public sealed class PauseTimeline : Component
{
    public Director? pd;

    protected override void OnEnable()
    {
        if (pd.Alive() is { } director) director.Speed = 0;
    }
}

/// <summary>Resumes the timeline `pd` as soon as a node comes near.</summary>
public sealed class ResumeTimeline : Component
{
    public Director? pd;
    /// <summary>The node to wait for, and how near it has to come, in metres.</summary>
    public Node? who;
    public float reach = 1;
    bool inside;

    protected override void OnUpdate()
    {
        bool now = who.Alive() is { } body && Vector3.Distance(body.WorldPosition, Node.WorldPosition) < reach;
        if (now && !inside) OnEnter();
        inside = now;
    }

    public void OnEnter()
    {
        if (pd.Alive() is not { } director) return;
        director.Time += 1;
        director.Speed = 1;
    }
}

/// <summary>Plays the timeline of its own node.</summary>
public sealed class PlayTimeline : Component
{
    public void Play() => Node.Find<Director>()?.Play();
}
