using System.Collections.Concurrent;
using System.Diagnostics;
using System.Globalization;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>The clock, the tree and the window. Ticks come exactly Rate times a second, whatever the monitor does;
/// drawing is skipped when it is late. Without a window nothing is drawn or heard and all else works.</summary>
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

    /// <summary>All that must stay when the scene changes hangs at Root.</summary>
    public static Node Root { get; } = new("", null, true);
    public static Node Scene { get; private set; } = new("scene", Root, true);
    internal static Node Lost { get; } = new("lost", null, true) { Active = false };

    /// <summary>Set these before Start.</summary>
    public static string Title { get; set; } = "";
    public static int Width { get; set; } = 1280;
    public static int Height { get; set; } = 720;
    /// <summary>The part of the window that stays dark at each side, for screens that cut off their edge. The picture is what is
    /// left: nobody who draws need know of it.</summary>
    public static float Edge { get; set; }

    /// <summary>Seconds of all ticks so far.</summary>
    public static double Now { get; private set; }
    public static float Delta { get; private set; } = 1f / 60;
    public static long Ticked { get; private set; }
    public static bool HasWindow { get; private set; }

    /// <summary>Without a frame, as large as the screen; else in the window that it was before. The player changes it with F11
    /// and Alt+Enter, too.</summary>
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
    /// <summary>All of the window can be seen.</summary>
    public static bool FitsScreen => !HasWindow || Window.Fits;
    public static event Action<bool>? ScreenFilled;

    /// <summary>The player has left it for another one.</summary>
    public static bool IsAway { get; private set; }
    /// <summary>There are no ticks while the window is minimised: who comes back finds all as he has left it. Without it only
    /// pictures are left out.</summary>
    public static bool RestsMinimised { get; set; }
    /// <summary>The one that ticks.</summary>
    public static bool IsMainThread => Environment.CurrentManagedThreadId == mainThread;
    /// <summary>All that were drawn so far: a late tick has none.</summary>
    public static long Pictures { get; private set; }
    public static float CurrentFPS { get; private set; }
    /// <summary>How long the last picture took to draw, and the last tick without it, in seconds.</summary>
    public static double PictureTime { get; private set; }
    public static double TickTime { get; private set; }
    public static HttpClient Web => web.Value;

    /// <summary>Ticks a second: 30 or 60.</summary>
    public static int Rate
    {
        get => rate;
        set
        {
            rate = value <= 30 ? 30 : 60;
            Delta = 1f / rate;
        }
    }

    /// <summary>1 once the scene that was opened stands.</summary>
    public static float Progress { get; private set; } = 1;

    /// <summary>TickBegins: whoever works beside the ticks must have finished. TickEnds: it may go on until the next
    /// one.</summary>
    public static event Action? TickBegins, TickEnds, Quits;
    /// <summary>True when the player has left the window, false when he is back.</summary>
    public static event Action<bool>? Pauses;

    /// <summary>Anywhere in the tree.</summary>
    public static Node? Find(string name) => Root.All<Node>().FirstOrDefault(node => node.Name == name);
    public static Node? Tagged(string tag) => Root.All<Node>().FirstOrDefault(node => node.Tag == tag);

    /// <summary>Replaces the scene in the next tick.</summary>
    public static void Open(string scene)
    {
        wanted = scene;
        Progress = 0;
    }

    /// <summary>Calls it in the next tick, from any thread.</summary>
    public static void Post(Action call) => posted.Enqueue(call);

    public static void Quit() => quitting = true;

    /// <summary>Writes the next picture to a PNG file.</summary>
    public static void SavePicture(string file, Action<string>? taken = null) => (picture, pictureTaken) = (file, taken);

    /// <summary>False when a window was wanted and cannot be had: the log says what is missing.</summary>
    public static bool Start(bool window)
    {
        mainThread = Environment.CurrentManagedThreadId;
        CultureInfo.CurrentCulture = CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;
        // Fonts and pictures need a library that wakes up slowly.
        if (window) Task.Run(Glyphs.Wake);
        if (window && !HasWindow) HasWindow = Window.Open(Title, Width, Height);
        if (HasWindow && fillsScreen) Window.SwitchFrame();
        if (HasWindow) Compiler.GiveWay();
        Input.Begin();
        return HasWindow || !window;
    }

    /// <summary>Until Quit, until the window is closed, or until somebody ends the program from outside.</summary>
    public static void Run()
    {
        using var stopped = PosixSignalRegistration.Create(PosixSignal.SIGTERM, Leave);
        using var interrupted = PosixSignalRegistration.Create(PosixSignal.SIGINT, Leave);
        var clock = Stopwatch.StartNew();
        double due = 0;
        quitting = false;
        while (!quitting && !Window.Closing)
        {
            // Ticks that are missing are made up for without pictures; after a long halt they are let go.
            double late = clock.Elapsed.TotalSeconds - due;
            if (late > 0.5) due += late;
            bool minimised = Window.IsMinimised;
            if (!minimised || !RestsMinimised) Tick(late < Delta && !minimised);
            due += Delta;
            Window.WaitUntil(clock, due);
        }
        Stop();
    }

    /// <summary>As if the player had left. Asked for a second time the program ends at once.</summary>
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
        // A slow machine may have asked for less; the next run begins as every first one.
        Rate = 60;
        Input.LetGo();
        // Who came last needs those who were there before.
        foreach (Node child in Root.Children.Reverse().ToArray()) child.Destroy();
        // A widget may have hung here.
        Root.Inner = 1;
        Scene = new("scene", Root, true);
        Settings.Save();
        // The last news are for those who listened to this run.
        Log.Deliver();
        Mixer.Close();
        if (HasWindow) Window.Close();
        HasWindow = fillsScreen = false;
    }

    /// <summary>Without a picture it is over sooner. One that is to be saved is drawn all the same.</summary>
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
        // Here nobody sees a halt, and a driver that fails later takes nothing along.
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
            catch (Exception fault) { Log.Error("A part of the tick", fault); }
    }
}
