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
            // Otherwise memory is returned to the system after every draw call, which makes drawing many times slower.
            try { mallopt(-1, 256 << 20); }
            catch (Exception fault) when (fault is DllNotFoundException or EntryPointNotFoundException) { }
        }
        Raylib.SetTraceLogLevel(TraceLogLevel.Error);
        // Otherwise Raylib blocks while the window is minimised, and the program ignores signals to end it.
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
        if (display != 0) ShortClickDetector.Start(display);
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
        bool isFocused = Raylib.IsWindowFocused() || !everFocused;
        if (isFocused == wasFocused) return null;
        wasFocused = isFocused;
        // A full-screen window on top of everything would hide the program that the user has switched to.
        if (isFocused && App.IsFullScreen) Raylib.SetWindowState(ConfigFlags.TopmostWindow);
        else Raylib.ClearWindowState(ConfigFlags.TopmostWindow);
        return !isFocused;
    }

    // On a virtual display such as Xvfb the window never gets the focus.
    static bool everFocused;

    static void Poll()
    {
        // If the button was already down at the last poll, Raylib has reported this click: it must not count twice.
        bool clicked = !Raylib.IsMouseButtonDown(MouseButton.Left) & ShortClickDetector.WasPressed();
        Raylib.PollInputEvents();
        CloseRequested |= Raylib.WindowShouldClose();
        everFocused |= Raylib.IsWindowFocused();
        // A click beside the window, or on another window in front of it, is not meant for the game.
        InputDevices.Read(clicked && Raylib.IsCursorOnScreen() && (Raylib.IsWindowFocused() || !everFocused));
    }

    /// <summary>Keeps polling the input while it waits, so that short key presses are not missed.</summary>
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

    internal static void Show() => Raylib.SwapScreenBuffer();

    /// <summary>Whether the whole window fits on its monitor.</summary>
    internal static bool Fits
    {
        get
        {
            int monitor = Raylib.GetCurrentMonitor(), width = Raylib.GetMonitorWidth(monitor);
            // Not every monitor reports its size.
            return width == 0 || width >= Raylib.GetScreenWidth() && Raylib.GetMonitorHeight(monitor) >= Raylib.GetScreenHeight();
        }
    }

    /// <summary>Toggles borderless full screen. The monitor keeps its resolution, so that other programs appear at once and
    /// nothing is drawn more coarsely.</summary>
    internal static void ToggleFullScreen()
    {
        Raylib.ToggleBorderlessWindowed();
        Measure();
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

/// <summary>Keys, mouse and gamepad in the current tick. Anything pressed since the last tick counts as held in this one, even if
/// it has been released since.</summary>
static unsafe class InputDevices
{
    static readonly HashSet<int> held = [], pending = [], justPressed = [];
    /// <summary>Keys and buttons pressed since the last tick, including those that were held before.</summary>
    static readonly HashSet<int> pressed = [];
    static readonly Dictionary<string, int> codes = BuildCodes();
    static float wheel, pendingWheel;
    static string pendingText = "";

    // Button codes: keys as in Raylib, then mouse buttons, then gamepad buttons.
    const int firstMouse = 1000, firstPad = 2000;

    internal static Vector2 Pointer;
    /// <summary>Text typed since the last tick, in the user's keyboard layout; \b and \x7f delete a letter, \x1 selects
    /// all.</summary>
    internal static string TypedText = "";
    internal static bool WasPadUsedLast { get; private set; }
    internal static bool HasPad => App.HasWindow && Raylib.IsGamepadAvailable(0);

    static Dictionary<string, int> BuildCodes()
    {
        Dictionary<string, int> all = new(StringComparer.OrdinalIgnoreCase);
        foreach (KeyboardKey key in Enum.GetValues<KeyboardKey>()) all.TryAdd("key:" + key, (int)key);
        string[] digits = ["Zero", "One", "Two", "Three", "Four", "Five", "Six", "Seven", "Eight", "Nine"];
        for (int i = 0; i < 10; i++) all["key:" + i] = all["key:" + digits[i]];
        string[] mouse = ["Left", "Right", "Middle", "Side", "Extra", "Forward", "Back"];
        for (int i = 0; i < mouse.Length; i++) all["mouse:" + mouse[i]] = firstMouse + i;
        foreach (var (name, button) in new[]
        {
            ("Up", GamepadButton.LeftFaceUp), ("Right", GamepadButton.LeftFaceRight), ("Down", GamepadButton.LeftFaceDown),
            ("Left", GamepadButton.LeftFaceLeft), ("Y", GamepadButton.RightFaceUp), ("B", GamepadButton.RightFaceRight),
            ("A", GamepadButton.RightFaceDown), ("X", GamepadButton.RightFaceLeft), ("LB", GamepadButton.LeftTrigger1),
            ("LT", GamepadButton.LeftTrigger2), ("RB", GamepadButton.RightTrigger1), ("RT", GamepadButton.RightTrigger2),
            ("Back", GamepadButton.MiddleLeft), ("Start", GamepadButton.MiddleRight), ("LS", GamepadButton.LeftThumb),
            ("RS", GamepadButton.RightThumb),
        }) all["pad:" + name] = firstPad + (int)button;
        return all;
    }

    internal static bool IsKnown(string name) => codes.ContainsKey(name) || FindAxis(name) != null;

    static GamepadAxis? FindAxis(string name) => name.ToLowerInvariant() switch
    {
        "pad:leftx" => GamepadAxis.LeftX,
        "pad:lefty" => GamepadAxis.LeftY,
        "pad:rightx" => GamepadAxis.RightX,
        "pad:righty" => GamepadAxis.RightY,
        _ => null,
    };

    internal static void Read(bool hadShortClick)
    {
        if (hadShortClick) pressed.Add(firstMouse);
        ReadKeys();
        for (int i = 0; i < 7; i++)
            if (Raylib.IsMouseButtonDown((MouseButton)i)) pending.Add(firstMouse + i);
        if (Raylib.IsGamepadAvailable(0))
            for (int i = 1; i <= (int)GamepadButton.RightThumb; i++)
                if (Raylib.IsGamepadButtonDown(0, (GamepadButton)i)) pending.Add(firstPad + i);
        pendingWheel += Raylib.GetMouseWheelMove();
        Pointer = Window.ToViewport(Raylib.GetMousePosition());
    }

    /// <summary>Reads every key pressed since the last poll, however briefly, in the order of the presses.</summary>
    static void ReadKeys()
    {
        for (int key; (key = Raylib.GetKeyPressed()) != 0;)
        {
            pressed.Add(key);
            if (IsPrintable(key)) ReadLetter();
            AppendDeletion((KeyboardKey)key);
            if (!IsHeld(KeyboardKey.LeftControl) && !IsHeld(KeyboardKey.RightControl)) continue;
            if (key == (int)KeyboardKey.V) pendingText += Raylib.GetClipboardText_();
            if (key == (int)KeyboardKey.A) pendingText += '\x1';
        }
        // Characters repeated by held keys, or typed with several keys at once.
        while (ReadLetter()) { }
        foreach (KeyboardKey key in (ReadOnlySpan<KeyboardKey>)[KeyboardKey.Backspace, KeyboardKey.Delete])
            if (Raylib.IsKeyPressedRepeat(key)) AppendDeletion(key);

        static bool ReadLetter()
        {
            int letter = Raylib.GetCharPressed();
            if (letter != 0) pendingText += char.ConvertFromUtf32(letter);
            return letter != 0;
        }

        static void AppendDeletion(KeyboardKey key) =>
            pendingText += key switch { KeyboardKey.Backspace => "\b", KeyboardKey.Delete => "\x7f", _ => "" };
    }

    /// <summary>Also true for a key pressed since the last tick that has been released already, as on a slow machine.</summary>
    static bool IsHeld(KeyboardKey key) => Raylib.IsKeyDown(key) || pending.Contains((int)key) || pressed.Contains((int)key);

    /// <summary>Touch points, on screens that report more than one.</summary>
    internal static IReadOnlyList<(int Id, Vector2 At)> GetFingers()
    {
        int count = Raylib.GetTouchPointCount();
        // A single touch point may be the mouse.
        if (count < 2 && fingers.Count == 0) return fingers;
        fingers.Clear();
        for (int i = 0; i < count; i++) fingers.Add((Raylib.GetTouchPointId(i), Window.ToViewport(Raylib.GetTouchPosition(i))));
        return fingers;
    }

    static readonly List<(int, Vector2)> fingers = [];

    /// <summary>The key or button pressed in this tick, such as "key:S"; `null`: none.</summary>
    internal static string? Newest { get; private set; }
    internal static bool WasPressed(string name) => codes.TryGetValue(name, out int code) && justPressed.Contains(code);

    internal static void Tick()
    {
        Newest = null;
        justPressed.Clear();
        if (!App.HasWindow) return;
        pending.UnionWith(pressed);
        // Released and pressed again since the last tick: counts as up in this tick, so that the new press is noticed, and as
        // down in the next.
        pressed.IntersectWith(held);
        pending.ExceptWith(pressed);
        // Alt+Enter toggles full screen and must not activate a widget.
        bool alt = IsHeld(KeyboardKey.LeftAlt) || IsHeld(KeyboardKey.RightAlt);
        if (alt && pending.Remove((int)KeyboardKey.Enter) || pending.Contains((int)KeyboardKey.F11))
            App.IsFullScreen = !App.IsFullScreen;
        // Keys still held were handled in an earlier tick; keys already released count as down in this tick only.
        held.RemoveWhere(code => !IsDown(code) || pressed.Contains(code));
        foreach (int code in pending)
            if (!held.Contains(code) && justPressed.Add(code)) Newest ??= codes.FirstOrDefault(entry => entry.Value == code).Key;
        held.UnionWith(pending);
        if (pending.Count > 0) WasPadUsedLast = pending.Any(code => code >= firstPad);
        pending.Clear();
        pending.UnionWith(pressed);
        pressed.Clear();
        (wheel, pendingWheel) = (pendingWheel, 0);
        (TypedText, pendingText) = (pendingText, "");
    }

    static bool IsDown(int code) => code >= firstPad ? Raylib.IsGamepadButtonDown(0, (GamepadButton)(code - firstPad))
        : code >= firstMouse ? Raylib.IsMouseButtonDown((MouseButton)(code - firstMouse)) : Raylib.IsKeyDown((KeyboardKey)code);

    internal static float Value(string name)
    {
        if (codes.TryGetValue(name, out int code)) return held.Contains(code) && !(Focus.IsTyping && IsPrintable(code)) ? 1 : 0;
        if (name.Equals("mouse:wheel", StringComparison.OrdinalIgnoreCase)) return wheel;
        if (FindAxis(name) is not { } axis || !HasPad) return 0;
        float value = Raylib.GetGamepadAxisMovement(0, axis);
        // Dead zone, as sticks rest slightly off centre. Raylib's y axis points down, ours up.
        value = MathF.Abs(value) < 0.15f ? 0 : (value - MathF.CopySign(0.15f, value)) / 0.85f;
        return axis is GamepadAxis.LeftY or GamepadAxis.RightY ? -value : value;
    }

    /// <summary>Codes from space to the last printable key.</summary>
    static bool IsPrintable(int code) => code is >= 32 and <= 96;

    internal static string? FindHeld()
    {
        foreach (var (name, code) in codes)
            if (held.Contains(code)) return name;
        return null;
    }
}
