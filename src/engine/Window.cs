using System.Diagnostics;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>The native window: opens it, measures it, polls its input and presents frames.</summary>
static unsafe class Window
{
    static bool wasFocused = true;

    /// <summary>Whether the user has closed the window. Raylib reports it only until the next poll.</summary>
    internal static bool CloseRequested { get; private set; }
    internal static bool IsMinimised => App.HasWindow && Raylib.IsWindowMinimized();

    [DllImport("libc")] static extern int mallopt(int what, int value);
    [DllImport("libX11.so.6")] static extern nint XOpenDisplay(nint name);
    [DllImport("libGL.so.1")] static extern int glXQueryExtension(nint display, out int errors, out int events);

    // An X server whose last client disconnects resets and refuses connections meanwhile, which would crash Raylib. So the
    // connection that probed the server stays open.
    static nint display;

    internal static bool Open(string title, int width, int height)
    {
        if (OperatingSystem.IsLinux())
        {
            if (FindMissingRequirement() is { } problem)
            {
                Log.ShowError(problem);
                return false;
            }
            // Raises the trim threshold of `malloc` (-1) to 256 MB. With the default, memory is returned to the system after
            // every draw call, which makes drawing many times slower.
            try { mallopt(-1, 256 << 20); }
            catch (Exception fault) when (fault is DllNotFoundException or EntryPointNotFoundException) { }
        }
        Raylib.SetTraceLogLevel(TraceLogLevel.Error);
        // Without `AlwaysRunWindow`, Raylib blocks while the window is minimised, and the program ignores signals to end it.
        Raylib.SetConfigFlags(ConfigFlags.ResizableWindow | ConfigFlags.AlwaysRunWindow);
        Raylib.InitWindow(width, height, title);
        if (!Raylib.IsWindowReady())
        {
            Log.ShowError("The window could not be opened: the graphics driver does not support OpenGL 3.3.");
            return false;
        }
        Raylib.SetExitKey(KeyboardKey.Null);
        Gl.Load();
        Measure();
        Renderer.Begin();
        if (display != 0)
        {
            ShortClickDetector.Start(display);
            KeyboardLayout.Start(display);
        }
        return true;
    }

    static string? FindMissingRequirement()
    {
        if (string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")))
            return "No display found: DISPLAY is not set. On a machine without a screen, use xvfb-run.";
        if (!NativeLibrary.TryLoad("libGL.so.1", out _)) return "OpenGL is missing: install libgl1 and libgl1-mesa-dri.";
        try
        {
            for (int tries = 0; display == 0 && tries < 40; tries++)
            {
                if (tries > 0) Thread.Sleep(50);
                display = XOpenDisplay(0);
            }
            string name = Environment.GetEnvironmentVariable("DISPLAY")!;
            return display == 0 ? $"The display {name} (DISPLAY) does not respond."
                : glXQueryExtension(display, out _, out _) == 0 ? $"The display {name} (DISPLAY) does not support OpenGL." : null;
        }
        catch (DllNotFoundException) { return "X11 is missing: install libx11-6."; }
    }

    /// <summary>Size of the whole window, and the offset of the viewport in it, in pixels.</summary>
    internal static int Width { get; private set; }
    internal static int Height { get; private set; }
    internal static int Left { get; private set; }
    internal static int Bottom { get; private set; }

    static void Measure()
    {
        (Width, Height) = (Math.Max(1, Raylib.GetRenderWidth()), Math.Max(1, Raylib.GetRenderHeight()));
        (Left, Bottom) = ((int)(Width * App.Overscan), (int)(Height * App.Overscan));
        (App.Width, App.Height) = (Width - 2 * Left, Height - 2 * Bottom);
    }

    /// <summary>Converts the position of the mouse or a finger to pixels of the viewport.</summary>
    internal static Vector2 ToViewport(Vector2 point) =>
        point * (Width / (float)Math.Max(1, Raylib.GetScreenWidth())) - new Vector2(Left, Bottom);

    /// <summary>Polls the window. Returns true if it has just lost the focus, false if it has regained it, otherwise
    /// `null`.</summary>
    internal static bool? Update()
    {
        Poll();
        Measure();
        bool isFocused = IsFocused;
        if (isFocused == wasFocused) return null;
        wasFocused = isFocused;
        // A full-screen window on top of everything would hide the program that the user has switched to.
        if (isFocused && App.IsFullScreen) Raylib.SetWindowState(ConfigFlags.TopmostWindow);
        else Raylib.ClearWindowState(ConfigFlags.TopmostWindow);
        return !isFocused;
    }

    /// <summary>Whether no other window has the focus.</summary>
    internal static bool IsFocused => Raylib.IsWindowFocused() || !everFocused;

    // Whether the window has ever had the focus. On a virtual display such as Xvfb it never gets it, but counts as focused.
    static bool everFocused;

    static void Poll()
    {
        // If the button was already down at the last poll, Raylib has reported this click: it must not count twice.
        bool clicked = !Raylib.IsMouseButtonDown(MouseButton.Left) & ShortClickDetector.WasPressed();
        Raylib.PollInputEvents();
        CloseRequested |= Raylib.WindowShouldClose();
        everFocused |= Raylib.IsWindowFocused();
        // A click beside the window, or on another window in front of it, is not meant for the game.
        InputDevices.Read(clicked && Raylib.IsCursorOnScreen() && IsFocused);
    }

    /// <summary>Waits until the clock shows this time, in seconds. Keeps polling the input meanwhile, so that short key presses
    /// are not missed.</summary>
    internal static void WaitUntil(Stopwatch clock, double time)
    {
        while (true)
        {
            double remaining = time - clock.Elapsed.TotalSeconds;
            if (remaining <= 0) return;
            if (remaining > 0.006)
            {
                Thread.Sleep(4);
                if (App.HasWindow) Poll();
            }
            else if (remaining > 0.0015) Thread.Sleep(1);
            else Thread.SpinWait(50);
        }
    }

    internal static void Present() => Raylib.SwapScreenBuffer();

    static Vector2 Size => new(Raylib.GetScreenWidth(), Raylib.GetScreenHeight());

    /// <summary>Size of the monitor that shows the window; 0, 0: unknown.</summary>
    static Vector2 MonitorSize => new(Raylib.GetMonitorWidth(Raylib.GetCurrentMonitor()),
        Raylib.GetMonitorHeight(Raylib.GetCurrentMonitor()));

    /// <summary>Whether the whole window fits on its monitor.</summary>
    internal static bool Fits => FitsMonitor(Size);

    static bool FitsMonitor(Vector2 size) => MonitorSize == default || Vector2.Min(size, MonitorSize) == size;

    /// <summary>Resizes the window and centres it on its monitor, with a margin around it.</summary>
    static void Resize(Vector2 size)
    {
        if (MonitorSize == default) return;
        size = Vector2.Min(size, MonitorSize * 0.9f);
        Vector2 corner = Raylib.GetMonitorPosition(Raylib.GetCurrentMonitor()) + (MonitorSize - size) / 2;
        Raylib.SetWindowSize((int)size.X, (int)size.Y);
        Raylib.SetWindowPosition((int)corner.X, (int)corner.Y);
    }

    /// <summary>Enlarges the window by the scale factor of the desktop, which is 2 on many 4K screens. macOS does that by
    /// itself.</summary>
    internal static void ApplyDesktopScale()
    {
        float scale = OperatingSystem.IsMacOS() ? 1 : Raylib.GetWindowScaleDPI().X;
        if (scale > 1) Resize(Size * scale);
        Measure();
    }

    /// <summary>Size of the window before it became full screen.</summary>
    static Vector2 sizeBefore;

    /// <summary>Toggles borderless full screen. The monitor keeps its resolution, so that the image stays sharp, and switching to
    /// another program takes no time.</summary>
    internal static void ToggleFullScreen()
    {
        if (App.IsFullScreen) sizeBefore = Size;
        Raylib.ToggleBorderlessWindowed();
        // A window larger than the screen could not be reached completely.
        if (!App.IsFullScreen && !FitsMonitor(sizeBefore)) Resize(sizeBefore);
        Measure();
    }

    internal static void SetIcon(Texture icon)
    {
        fixed (byte* pixels = icon.Pixels)
            Raylib.SetWindowIcon(new()
            {
                Data = pixels, Width = icon.Width, Height = icon.Height, Mipmaps = 1,
                Format = PixelFormat.UncompressedR8G8B8A8,
            });
    }

    internal static void Close()
    {
        Renderer.End();
        Raylib.CloseWindow();
        CloseRequested = false;
    }

    internal static bool IsCursorVisible
    {
        set
        {
            if (value != Raylib.IsCursorHidden()) return;
            if (value) Raylib.ShowCursor();
            else Raylib.HideCursor();
        }
    }

    static bool hasHandCursor;

    /// <summary>Shows a hand as the mouse cursor, for things that can be clicked.</summary>
    internal static bool HasHandCursor
    {
        set
        {
            if (value != hasHandCursor)
                Raylib.SetMouseCursor((hasHandCursor = value) ? MouseCursor.PointingHand : MouseCursor.Default);
        }
    }
}
