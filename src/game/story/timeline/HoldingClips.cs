namespace Game;

// What holds a timeline, and what lets it go on.

/// <summary>Holds the timeline that it names, unless that may pass once.</summary>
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

/// <summary>Beside the timeline of a lesson: its pauses may be passed. It rests with the match.</summary>
public sealed class TutorialTimeline : Component
{
    public static TutorialTimeline? Instance { get; private set; }
    public bool disablePauseForOnce;

    protected override void OnCreate() => Instance = this;

    protected override void OnUpdate()
    {
        // Paused by itself it would begin its clips anew, and he would be asked again for what he has just done.
        if (Node.Find<Director>() is { } director) director.Enabled = Launch.Instance is not { IsPaused: true };
    }

    /// <summary>The scripts end it, and remember that he knows it.</summary>
    public void Skip() => Util.CallMethod("Game", "EventBrocast", "Learnt", Node.Name);

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }
}

/// <summary>Holds its timeline whenever it is switched on.</summary>
public sealed class PauseTimeline : Component
{
    public Director? pd;

    protected override void OnEnable()
    {
        if (pd.Alive() is { } director) director.Speed = 0;
    }
}

/// <summary>Lets its timeline go on as soon as somebody steps onto its place.</summary>
public sealed class ResumeTimeline : Component
{
    public Director? pd;
    /// <summary>Who is waited for, and how near he has to come, in metres.</summary>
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
