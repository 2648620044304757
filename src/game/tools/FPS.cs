namespace Game;

/// <summary>How many pictures a second there are, and how much work each of the last ones was. It begins to count when somebody
/// first asks.</summary>
public sealed class FPS : Component
{
    static FPS? instance;
    public static FPS Instance => instance = instance.Alive() ?? new Node("FPS", App.Root).Add<FPS>();

    /// <summary>In seconds.</summary>
    public float itsFPSUpdateInterval { get; set; } = 1;
    public float ItsCurrentFPS { get; private set; }
    /// <summary>Of the last two seconds, in ms.</summary>
    public SampleWindow Work { get; } = new(120);

    protected override void OnStart()
    {
        Count();
        Every(itsFPSUpdateInterval, Count);
    }

    void Count() => ItsCurrentFPS = App.CurrentFPS;

    protected override void OnUpdate() => Work.Add((float)(App.TickTime + App.PictureTime) * 1000);
}
