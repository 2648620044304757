using System.Collections.Concurrent;
using System.Diagnostics;
using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>The main loop. Ticks run at a fixed `Rate`, independent of the monitor; when a tick is late, its frame is skipped.
/// Without a window (headless), it neither draws nor plays sounds, but everything else works.</summary>
public static class App
{
    static readonly ConcurrentQueue<Action> posted = new();
    static string? nextScene, screenshotFile;
    static Action<string>? screenshotTaken;
    static volatile bool quitting;
    static int rate = 60, framesThisSecond;
    static long lastFrameSecond;
    static int mainThread;

    /// <summary>Top of the node tree. Survives scene changes, unlike `Scene`.</summary>
    public static Node Root { get; } = Node.CreateRoot("");
    public static Node Scene { get; private set; } = new("scene", Root);
    /// <summary>Inactive parent for nodes that do not belong to the tree, such as the stand-ins of `Node.Require`.</summary>
    internal static Node Detached { get; } = Node.CreateRoot("detached", false);

    /// <summary>Window title and size; set them before `Start`. From then on, the size is that of the viewport.</summary>
    public static string Title { get; set; } = "";
    public static int Width { get; set; } = 1280;
    public static int Height { get; set; } = 720;
    /// <summary>Name of the image that represents the window in the taskbar. Set it before `Start`.</summary>
    public static string Icon { get; set; } = "";
    /// <summary>Overscan margin: the fraction of the window left black on each side, for screens that crop their edges. The
    /// renderer handles it; drawing code only sees the remaining viewport.</summary>
    public static float Overscan { get; set; }

    /// <summary>Seconds since the start. Advances once per tick.</summary>
    public static double Now { get; private set; }
    public static float Delta { get; private set; } = 1f / 60;
    public static long TickCount { get; private set; }
    public static bool HasWindow { get; private set; }

    /// <summary>Borderless full screen. Users can also toggle it with F11 and Alt+Enter.</summary>
    public static bool IsFullScreen
    {
        get => isFullScreen;
        set
        {
            if (value == isFullScreen) return;
            isFullScreen = value;
            if (HasWindow) Window.ToggleFullScreen();
            InvokeAll(FullScreenChanged, value);
        }
    }
    static bool isFullScreen;
    /// <summary>Enlarges the window by the scale factor of the desktop, so that text is as large as in other programs.</summary>
    public static void ApplyDesktopScale()
    {
        if (HasWindow) Window.ApplyDesktopScale();
    }

    /// <summary>Whether the window fits on the screen completely.</summary>
    public static bool FitsScreen => !HasWindow || Window.Fits;
    public static event Action<bool>? FullScreenChanged;

    /// <summary>Whether another window has the focus.</summary>
    public static bool IsInBackground { get; private set; }
    /// <summary>Whether ticks stop while the window is minimised, so that users return to the state they left. Otherwise only
    /// drawing stops.</summary>
    public static bool PausesWhenMinimised { get; set; }
    public static bool IsMainThread => Environment.CurrentManagedThreadId == mainThread;
    /// <summary>Frames drawn so far. Late ticks draw none.</summary>
    public static long FrameCount { get; private set; }
    public static float CurrentFPS { get; private set; }
    /// <summary>`FrameTime`: seconds spent on drawing the last frame. `TickTime`: seconds spent on the last tick, without
    /// drawing.</summary>
    public static double FrameTime { get; private set; }
    public static double TickTime { get; private set; }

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
    public static float LoadingProgress { get; private set; } = 1;

    /// <summary>`TickBegins`: background work on the game's state must be finished before the handlers return. `TickEnds`: such
    /// work may continue until the next tick. `Quits`: the application quits.</summary>
    public static event Action? TickBegins, TickEnds, Quits;
    /// <summary>Raised with true when the window loses the focus, with false when it regains it.</summary>
    public static event Action<bool>? FocusChanged;

    /// <summary>Finds the first node of this name in the whole tree.</summary>
    public static Node? Find(string name) => Root.All<Node>().FirstOrDefault(node => node.Name == name);
    public static Node? FindByTag(string tag) => Root.All<Node>().FirstOrDefault(node => node.Tag == tag);

    /// <summary>Replaces the scene at the next tick.</summary>
    public static void OpenScene(string scene)
    {
        nextScene = scene;
        LoadingProgress = 0;
    }

    /// <summary>Queues a call for the next tick. Thread-safe.</summary>
    public static void Post(Action call) => posted.Enqueue(call);

    public static void Quit() => quitting = true;

    /// <summary>Saves the next frame as a PNG file.</summary>
    public static void SaveScreenshot(string file, Action<string>? saved = null) =>
        (screenshotFile, screenshotTaken) = (file, saved);

    /// <summary>Starts the engine. Returns false if a window was requested but cannot be opened; the log says why.</summary>
    public static bool Start(bool window)
    {
        mainThread = Environment.CurrentManagedThreadId;
        CultureInfo.CurrentCulture = CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;
        // Preloads the library for fonts and images in the background, because it is slow to load.
        if (window) Task.Run(GlyphAtlas.Preload);
        if (window && !HasWindow) HasWindow = Window.Open(Title, Width, Height);
        if (HasWindow && Assets.Load<Texture>(Icon) is { } icon) Window.SetIcon(icon);
        if (HasWindow && isFullScreen) Window.ToggleFullScreen();
        if (HasWindow) BackgroundCompiler.LowerPriority();
        Input.Begin();
        return HasWindow || !window;
    }

    /// <summary>Runs ticks until `Quit` is called, the window is closed, or SIGTERM or SIGINT arrives.</summary>
    public static void Run()
    {
        using var stopped = PosixSignalRegistration.Create(PosixSignal.SIGTERM, OnSignal);
        using var interrupted = PosixSignalRegistration.Create(PosixSignal.SIGINT, OnSignal);
        var clock = Stopwatch.StartNew();
        double nextTick = 0;
        quitting = false;
        while (!quitting && !Window.CloseRequested)
        {
            // Late ticks are caught up without drawing; after a halt of more than half a second they are dropped.
            double delay = clock.Elapsed.TotalSeconds - nextTick;
            if (delay > 0.5) nextTick += delay;
            bool minimised = Window.IsMinimised;
            if (!minimised || !PausesWhenMinimised) Tick(delay < Delta && !minimised);
            else Mixer.Mute();
            nextTick += Delta;
            Window.WaitUntil(clock, nextTick);
        }
        Stop();
    }

    /// <summary>Handles SIGTERM and SIGINT: quits as if the user had closed the window. A second signal ends the program at
    /// once.</summary>
    static void OnSignal(PosixSignalContext context)
    {
        context.Cancel = !quitting;
        quitting = true;
    }

    public static void Tick() => Tick(true);

    /// <summary>Ends the run: destroys the tree and closes the window.</summary>
    public static void Stop()
    {
        InvokeAll(Quits);
        // The rate may have been lowered on a slow machine; the next run starts with the default.
        Rate = 60;
        Input.ClearSetValues();
        // Last first, because children may depend on those added before them.
        foreach (Node child in Root.Children.Reverse().ToArray()) child.Destroy();
        // A widget attached to the root changes the scale of the root's children.
        Root.ChildScale = 1;
        Scene = new("scene", Root);
        Settings.Save();
        // Delivers the last log entries while this run's listeners still exist.
        Log.Deliver();
        Mixer.Close();
        if (HasWindow) Window.Close();
        HasWindow = isFullScreen = false;
    }

    /// <summary>Runs one tick and, unless `draw` is false, draws a frame. A requested screenshot is drawn in any case.</summary>
    public static void Tick(bool draw)
    {
        long start = Stopwatch.GetTimestamp();
        mainThread = Environment.CurrentManagedThreadId;
        TickCount++;
        Now += 1.0 / rate;
        InvokeAll(TickBegins);
        RenderQueue.ClearSingleDraws();
        if (HasWindow && Window.Update() is { } isInBackground)
        {
            IsInBackground = isInBackground;
            InvokeAll(FocusChanged, isInBackground);
        }
        Input.Tick();
        if (nextScene != null) SwitchScene();
        for (int remaining = posted.Count; remaining > 0 && posted.TryDequeue(out Action? call); remaining--) InvokeAll(call);
        Log.Deliver();
        Settings.Tick();
        Timers.Tick();
        Routine.Tick();
        Tween.Tick();
        ComponentUpdates.Update();
        ComponentUpdates.LateUpdate();
        Mixer.Tick();
        InvokeAll(TickEnds);
        TickTime = Stopwatch.GetElapsedTime(start).TotalSeconds;
        if (HasWindow && (draw || screenshotFile != null)) Draw();
    }

    static void Draw()
    {
        long start = Stopwatch.GetTimestamp();
        Renderer.Draw();
        if (screenshotFile != null)
        {
            string file = screenshotFile;
            screenshotFile = null;
            Renderer.SaveFrame(file);
            screenshotTaken?.Invoke(file);
        }
        Window.Present();
        FrameTime = Stopwatch.GetElapsedTime(start).TotalSeconds;
        FrameCount++;
        framesThisSecond++;
        long second = start / Stopwatch.Frequency;
        if (second == lastFrameSecond) return;
        CurrentFPS = framesThisSecond / (float)Math.Max(1, lastFrameSecond == 0 ? 1 : second - lastFrameSecond);
        lastFrameSecond = second;
        framesThisSecond = 0;
    }

    static void SwitchScene()
    {
        string scene = nextScene!;
        nextScene = null;
        // Saves the settings here, where a delay goes unnoticed, in case a graphics driver crashes later.
        Settings.Save();
        Scene.Destroy();
        Scene = new("scene", Root);
        Assets.Make(scene, Scene);
        if (nextScene == null) LoadingProgress = 1;
    }

    static void InvokeAll(Action? calls)
    {
        if (calls == null) return;
        foreach (Action call in Delegate.EnumerateInvocationList(calls))
            try { call(); }
            catch (Exception fault) { Log.Error("Error in a tick", fault); }
    }

    static void InvokeAll(Action<bool>? handlers, bool value)
    {
        if (handlers == null) return;
        foreach (Action<bool> handler in Delegate.EnumerateInvocationList(handlers)) InvokeAll(() => handler(value));
    }
}
