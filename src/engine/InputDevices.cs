using Raylib_cs;

namespace Engine;

/// <summary>Keys, mouse and gamepad in the current tick. Anything pressed since the last tick counts as held in this one, even if
/// it has been released since.</summary>
static class InputDevices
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
    /// <summary>Whether the gamepad controls this game, and not another program that has the focus.</summary>
    static bool IsPadActive => HasPad && Window.IsFocused;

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
        if (IsPadActive)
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
            KeyboardLayout.Update();
            if (IsPrintable(key)) ReadLetter();
            AppendDeletion((KeyboardKey)key);
            if (!IsHeld(KeyboardKey.LeftControl) && !IsHeld(KeyboardKey.RightControl)) continue;
            char letter = KeyboardLayout.GetCharacter((KeyboardKey)key);
            if (letter == 'V') pendingText += Raylib.GetClipboardText_();
            if (letter == 'A') pendingText += '\x1';
        }
        // Reads characters repeated by held keys, or typed with several keys at once.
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

    /// <summary>Whether the key is held, or has been pressed and released since the last tick, as on a slow machine.</summary>
    static bool IsHeld(KeyboardKey key) => Raylib.IsKeyDown(key) || pending.Contains((int)key) || pressed.Contains((int)key);

    /// <summary>Returns the touch points, but none until two fingers touch the screen at once, as a single touch point may be the
    /// mouse.</summary>
    internal static IReadOnlyList<(int Id, Vector2 At)> GetFingers()
    {
        int count = Raylib.GetTouchPointCount();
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
        // A key released and pressed again since the last tick counts as up in this tick, so that the new press is noticed, and
        // as down in the next.
        pressed.IntersectWith(held);
        pending.ExceptWith(pressed);
        // Alt+Enter toggles full screen and must not activate a widget.
        bool alt = IsHeld(KeyboardKey.LeftAlt) || IsHeld(KeyboardKey.RightAlt);
        if (alt && pending.Remove((int)KeyboardKey.Enter) || pending.Contains((int)KeyboardKey.F11))
            App.IsFullScreen = !App.IsFullScreen;
        // Drops keys that are up, and those that were released and pressed again.
        held.RemoveWhere(code => !IsDown(code) || pressed.Contains(code));
        foreach (int code in pending)
            if (!held.Contains(code) && justPressed.Add(code)) Newest ??= codes.FirstOrDefault(entry => entry.Value == code).Key;
        held.UnionWith(pending);
        if (pending.Count > 0) WasPadUsedLast = pending.Any(code => code >= firstPad);
        pending.Clear();
        pending.UnionWith(pressed);
        pressed.Clear();
        wheel = pendingWheel;
        pendingWheel = 0;
        TypedText = pendingText;
        pendingText = "";
    }

    static bool IsDown(int code)
    {
        if (code >= firstPad) return IsPadActive && Raylib.IsGamepadButtonDown(0, (GamepadButton)(code - firstPad));
        if (code >= firstMouse) return Raylib.IsMouseButtonDown((MouseButton)(code - firstMouse));
        return Raylib.IsKeyDown((KeyboardKey)code);
    }

    internal static float Value(string name)
    {
        if (codes.TryGetValue(name, out int code)) return held.Contains(code) && !(Focus.IsTyping && IsPrintable(code)) ? 1 : 0;
        if (name.Equals("mouse:wheel", StringComparison.OrdinalIgnoreCase)) return wheel;
        if (FindAxis(name) is not { } axis || !IsPadActive) return 0;
        float value = Raylib.GetGamepadAxisMovement(0, axis);
        // Dead zone, as sticks rest slightly off centre. Raylib's y axis points down, ours up.
        value = MathF.Abs(value) < 0.15f ? 0 : (value - MathF.CopySign(0.15f, value)) / 0.85f;
        return axis is GamepadAxis.LeftY or GamepadAxis.RightY ? -value : value;
    }

    /// <summary>Whether the key of this code types a character.</summary>
    static bool IsPrintable(int code) => code is >= 32 and <= 96;

    internal static string? FindCharacter(string name) =>
        codes.TryGetValue(name, out int code) && code != ' ' && IsPrintable(code)
            ? KeyboardLayout.GetCharacter((KeyboardKey)code).ToString() : null;

    internal static string? FindHeld()
    {
        foreach (var (name, code) in codes)
            if (held.Contains(code)) return name;
        return null;
    }
}
