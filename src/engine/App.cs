using System.Collections.Concurrent;
using System.Diagnostics;
using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>The main loop. Ticks run at a fixed `Rate`, independent of the monitor; when a tick is late, its frame is skipped.
/// Without a window (headless), nothing is drawn or played and everything else works.</summary>
public static class App
{
    static readonly ConcurrentQueue<Action> posted = new();
    static readonly Lazy<HttpClient> web = new(() => new HttpClient { Timeout = TimeSpan.FromSeconds(20) });
    static string? wanted, picture;
    static Action<string>? pictureTaken;
    static volatile bool quitting;
    static int rate = 60, pictures;
    static long pictureSecond;
    static int mainThread;

    /// <summary>Survives scene changes, unlike `Scene`.</summary>
    public static Node Root { get; } = new("", null, true);
    public static Node Scene { get; private set; } = new("scene", Root, true);
    internal static Node Lost { get; } = new("lost", null, true) { Active = false };

    /// <summary>Window title and size. Set before `Start`.</summary>
    public static string Title { get; set; } = "";
    public static int Width { get; set; } = 1280;
    public static int Height { get; set; } = 720;
    /// <summary>Overscan margin: the fraction of the window left black on each side, for screens that crop their edges. The
    /// renderer handles it; drawing code only sees the remaining viewport.</summary>
    public static float Edge { get; set; }

    /// <summary>Seconds since the start, in whole ticks.</summary>
    public static double Now { get; private set; }
    public static float Delta { get; private set; } = 1f / 60;
    public static long Ticked { get; private set; }
    public static bool HasWindow { get; private set; }

    /// <summary>Borderless full screen. Users can also toggle it with F11 and Alt+Enter.</summary>
    public static bool FillsScreen
    {
        get => fillsScreen;
        set
        {
            if (value == fillsScreen) return;
            fillsScreen = value;
            if (HasWindow) Window.SwitchFrame();
            ScreenFilled?.Invoke(value);
        }
    }
    static bool fillsScreen;
    /// <summary>Whether the window fits on the screen completely.</summary>
    public static bool FitsScreen => !HasWindow || Window.Fits;
    public static event Action<bool>? ScreenFilled;

    /// <summary>Whether another window has the focus.</summary>
    public static bool IsAway { get; private set; }
    /// <summary>Whether ticks stop while the window is minimised, so that users return to the state they left. Otherwise only
    /// drawing stops.</summary>
    public static bool RestsMinimised { get; set; }
    public static bool IsMainThread => Environment.CurrentManagedThreadId == mainThread;
    /// <summary>Frames drawn so far. Late ticks skip theirs.</summary>
    public static long Pictures { get; private set; }
    public static float CurrentFPS { get; private set; }
    /// <summary>Seconds that the last frame took to draw, and the last tick without drawing.</summary>
    public static double PictureTime { get; private set; }
    public static double TickTime { get; private set; }
    public static HttpClient Web => web.Value;

    /// <summary>Ticks per second: 30 or 60.</summary>
    public static int Rate
    {
        get => rate;
        set
        {
            rate = value <= 30 ? 30 : 60;
            Delta = 1f / rate;
        }
    }

    /// <summary>Loading progress of the scene being opened, from 0 to 1.</summary>
    public static float Progress { get; private set; } = 1;

    /// <summary>`TickBegins`: background work on game state must be finished. `TickEnds`: it may continue until the next
    /// tick.</summary>
    public static event Action? TickBegins, TickEnds, Quits;
    /// <summary>True when the window loses the focus, false when it regains it.</summary>
    public static event Action<bool>? Pauses;

    /// <summary>Searches the whole tree.</summary>
    public static Node? Find(string name) => Root.All<Node>().FirstOrDefault(node => node.Name == name);
    public static Node? Tagged(string tag) => Root.All<Node>().FirstOrDefault(node => node.Tag == tag);

    /// <summary>Replaces the scene at the next tick.</summary>
    public static void Open(string scene)
    {
        wanted = scene;
        Progress = 0;
    }

    /// <summary>Queues a call for the next tick. Thread-safe.</summary>
    public static void Post(Action call) => posted.Enqueue(call);

    public static void Quit() => quitting = true;

    /// <summary>Saves the next frame as a PNG file.</summary>
    public static void SavePicture(string file, Action<string>? taken = null) => (picture, pictureTaken) = (file, taken);

    /// <summary>Returns false if a window was requested but cannot be opened; the log says why.</summary>
    public static bool Start(bool window)
    {
        mainThread = Environment.CurrentManagedThreadId;
        CultureInfo.CurrentCulture = CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;
        // Fonts and images need a library that is slow to load.
        if (window) Task.Run(Glyphs.Wake);
        if (window && !HasWindow) HasWindow = Window.Open(Title, Width, Height);
        if (HasWindow && fillsScreen) Window.SwitchFrame();
        if (HasWindow) Compiler.GiveWay();
        Input.Begin();
        return HasWindow || !window;
    }

    /// <summary>Runs until `Quit`, until the window is closed, or until SIGTERM or SIGINT.</summary>
    public static void Run()
    {
        using var stopped = PosixSignalRegistration.Create(PosixSignal.SIGTERM, Leave);
        using var interrupted = PosixSignalRegistration.Create(PosixSignal.SIGINT, Leave);
        var clock = Stopwatch.StartNew();
        double due = 0;
        quitting = false;
        while (!quitting && !Window.Closing)
        {
            // Late ticks are caught up without drawing; after a halt of more than half a second they are dropped.
            double late = clock.Elapsed.TotalSeconds - due;
            if (late > 0.5) due += late;
            bool minimised = Window.IsMinimised;
            if (!minimised || !RestsMinimised) Tick(late < Delta && !minimised);
            due += Delta;
            Window.WaitUntil(clock, due);
        }
        Stop();
    }

    /// <summary>Quits as if the user had closed the window. A second signal ends the program at once.</summary>
    static void Leave(PosixSignalContext signal)
    {
        signal.Cancel = !quitting;
        quitting = true;
    }

    public static void Tick() => Tick(true);

    /// <summary>Ends the run: destroys the tree and closes the window.</summary>
    public static void Stop()
    {
        Call(Quits);
        // The rate may have been lowered on a slow machine; the next run starts with the default.
        Rate = 60;
        Input.LetGo();
        // Children added last may depend on earlier ones.
        foreach (Node child in Root.Children.Reverse().ToArray()) child.Destroy();
        // A widget attached to the root has changed the scale of its children.
        Root.Inner = 1;
        Scene = new("scene", Root, true);
        Settings.Save();
        // Delivers the last log entries while this run's listeners still exist.
        Log.Deliver();
        Mixer.Close();
        if (HasWindow) Window.Close();
        HasWindow = fillsScreen = false;
    }

    /// <summary>Runs one tick and, unless `draw` is false, draws a frame. A requested screenshot is drawn in any case.</summary>
    public static void Tick(bool draw)
    {
        long start = Stopwatch.GetTimestamp();
        mainThread = Environment.CurrentManagedThreadId;
        Ticked++;
        Now += 1.0 / rate;
        Call(TickBegins);
        Renderer.Forget();
        if (HasWindow && Window.Watch() is { } away)
        {
            IsAway = away;
            Pauses?.Invoke(away);
        }
        Input.Tick();
        if (wanted != null) Replace();
        for (int left = posted.Count; left > 0 && posted.TryDequeue(out Action? call); left--) Call(call);
        Log.Deliver();
        Settings.Tick();
        Timers.Tick();
        Routine.Tick();
        Tween.Tick();
        Ticks.Update();
        Ticks.LateUpdate();
        Mixer.Tick();
        Call(TickEnds);
        TickTime = Stopwatch.GetElapsedTime(start).TotalSeconds;
        if (HasWindow && (draw || picture != null)) Draw();
    }

    static void Draw()
    {
        long start = Stopwatch.GetTimestamp();
        Renderer.Draw();
        if (picture != null)
        {
            string file = picture;
            picture = null;
            Renderer.Save(file);
            pictureTaken?.Invoke(file);
        }
        Window.Show();
        PictureTime = Stopwatch.GetElapsedTime(start).TotalSeconds;
        Pictures++;
        pictures++;
        long second = start / Stopwatch.Frequency;
        if (second == pictureSecond) return;
        CurrentFPS = pictures / (float)Math.Max(1, pictureSecond == 0 ? 1 : second - pictureSecond);
        (pictureSecond, pictures) = (second, 0);
    }

    static void Replace()
    {
        string scene = wanted!;
        wanted = null;
        // A delay goes unnoticed here, and a graphics driver that crashes later cannot take the settings with it.
        Settings.Save();
        Scene.Destroy();
        Scene = new("scene", Root, true);
        Assets.Make(scene, Scene);
        if (wanted == null) Progress = 1;
    }

    static void Call(Action? calls)
    {
        if (calls == null) return;
        foreach (Action call in Delegate.EnumerateInvocationList(calls))
            try { call(); }
            catch (Exception fault) { Log.Error("Error in a tick", fault); }
    }
}
