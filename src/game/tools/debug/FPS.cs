namespace Game;

/// <summary>Frame rate, and work time of the latest frames. Starts counting when it is first used.</summary>
public sealed class FPS : Component
{
    static FPS? instance;
    public static FPS Instance => instance = instance.Alive() ?? new Node("FPS", App.Root).Add<FPS>();

    /// <summary>In seconds.</summary>
    public float itsFPSUpdateInterval { get; set; } = 1;
    public float ItsCurrentFPS { get; private set; }
    /// <summary>Work time per frame in ms, over the last two seconds.</summary>
    public SampleWindow Work { get; } = new(120);

    protected override void OnStart()
    {
        Count();
        Every(itsFPSUpdateInterval, Count);
    }

    void Count() => ItsCurrentFPS = App.CurrentFPS;

    protected override void OnUpdate() => Work.Add((float)(App.TickTime + App.FrameTime) * 1000);
}
