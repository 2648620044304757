namespace Game;

// What holds a timeline, and what lets it go on.

/// Holds the timeline that it names, unless that may pass once.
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

/// Beside the timeline of a lesson: its pauses may be passed. It rests with the match.
public sealed class TutorialTimeline : Component
{
    public static TutorialTimeline? Instance { get; private set; }
    public bool disablePauseForOnce;
    bool rests;

    protected override void OnCreate() => Instance = this;

    protected override void OnUpdate()
    {
        if (Launch.Instance is not { } launch || launch.IsPaused == rests || Node.Find<Director>() is not { } director) return;
        rests = launch.IsPaused;
        if (rests) director.Pause();
        else director.Resume();
    }

    /// The scripts end it, and remember that he knows it.
    public void Skip() => Util.CallMethod("Game", "EventBrocast", "Learnt", Node.Name);

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }
}

/// Holds its timeline whenever it is switched on.
public sealed class PauseTimeline : Component
{
    public Director? pd;

    protected override void OnEnable()
    {
        if (pd.Alive() is { } director) director.Speed = 0;
    }
}

/// Lets its timeline go on as soon as somebody steps onto its place.
public sealed class ResumeTimeline : Component
{
    public Director? pd;
    /// Who is waited for, and how near he has to come, in metres.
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

/// Plays the timeline of its own node.
public sealed class PlayTimeline : Component
{
    public void Play() => Node.Find<Director>()?.Play();
}
