namespace Engine;

/// <summary>Named controls, read from keys, mouse and gamepad. "controls.txt" defines them: `Pass2  key:S  pad:A`, `Horizontal
/// -key:Left key:Right pad:LeftX`. A source such as "key:S" can be read by its name, too. On-screen controls `Set` the same
/// names; such values apply from the next tick on.</summary>
public static class Input
{
    readonly record struct Source(string Name, float Sign);

    static readonly Dictionary<string, Source[]> controls = [];
    static readonly Dictionary<string, float> setValues = [], pendingValues = [];
    static Dictionary<string, float> current = [], previous = [];
    static readonly List<string> queried = [];
    /// <summary>Names that `Set` pressed in this tick.</summary>
    static readonly HashSet<string> justSet = [];

    public static IReadOnlyList<Pointer> Pointers => PointerEvents.Pointers;
    /// <summary>Raised with the direction of a swipe, y up.</summary>
    public static event Action<Vector2>? Swiped;
    /// <summary>Whether the last press came from a gamepad rather than the keyboard or mouse.</summary>
    public static bool UsesPad => InputDevices.HasPad && InputDevices.WasPadUsedLast;
    /// <summary>Whether the last press was a mouse button: then no key hints are needed.</summary>
    public static bool UsesMouse { get; private set; }

    /// <summary>Returns the value of a control, from -1 to 1; up and right are positive.</summary>
    public static float Axis(string name)
    {
        if (current.TryGetValue(name, out float value)) return value;
        queried.Add(name);
        value = GetValue(name);
        // On the first query of a control, a key that has been held for longer does not count as just pressed.
        if (!previous.ContainsKey(name) && !justSet.Contains(name) && !InputDevices.WasPressed(name)) previous[name] = value;
        return current[name] = value;
    }

    public static bool Held(string name) => MathF.Abs(Axis(name)) > 0.5f;
    /// <summary>Whether the control was pressed since the last tick.</summary>
    public static bool Pressed(string name) => Held(name) && MathF.Abs(previous.GetValueOrDefault(name)) <= 0.5f;

    /// <summary>Whether any key or button is down.</summary>
    public static bool AnyHeld => InputDevices.FindHeld() != null || setValues.Values.Any(value => value != 0);

    /// <summary>Sets a control's value, which holds until it is set again.</summary>
    public static void Set(string name, float value) => pendingValues[name] = value;

    /// <summary>Simulates typing; \b deletes a letter.</summary>
    public static void Type(string text) => pendingText += text;
    static string pendingText = "";
    static bool hasSimulatedText;

    /// <summary>Simulates the mouse at a position, with its button held or not. From then on the real mouse is ignored.</summary>
    public static void Point(Vector2 screen, bool held)
    {
        PointerEvents.IsSimulated = true;
        PointerEvents.Move(PointerEvents.Pointers[0], screen, held);
    }

    /// <summary>Returns the sources of a control, such as "key:S pad:A", for hints and key settings.</summary>
    public static string Sources(string name) => controls.TryGetValue(name, out Source[]? found)
        ? string.Join(' ', found.Select(source => (source.Sign < 0 ? "-" : "") + source.Name)) : "";

    public static IEnumerable<string> Names => controls.Keys;

    /// <summary>Whether there is such a key, mouse button or part of a gamepad.</summary>
    public static bool IsKnownSource(string source) => InputDevices.IsKnown(source);

    /// <summary>Returns the character printed on a key, such as "A" for "key:Q" on a French keyboard. `null`: not a key that
    /// types a visible character.</summary>
    public static string? FindCharacter(string source) => InputDevices.FindCharacter(source);

    /// <summary>The source pressed since the last tick, such as "key:S", for key settings. `null`: none.</summary>
    public static string? Newest { get; private set; }

    public static void Bind(string name, string sources)
    {
        List<Source> list = [];
        foreach (string source in sources.Split([' ', '\t'], StringSplitOptions.RemoveEmptyEntries))
        {
            string input = source.TrimStart('-', '+');
            if (InputDevices.IsKnown(input)) list.Add(new(input, source[0] == '-' ? -1 : 1));
            else Log.Warn($"The control {name} uses \"{input}\", which is not a key, mouse button or part of a gamepad.");
        }
        controls[name] = [.. list];
        if (!queried.Contains(name)) queried.Add(name);
    }

    internal static void Begin()
    {
        UsesMouse = false;
        foreach (string line in (Assets.Exists("controls") ? Assets.Load<string>("controls") ?? "" : "").Split('\n'))
        {
            string text = line.Trim();
            int end = text.IndexOfAny([' ', '\t']);
            if (end > 0 && text[0] != '#') Bind(text[..end], text[end..].Split(" #")[0]);
        }
    }

    /// <summary>Drops the values that were set during the last run.</summary>
    internal static void ClearSetValues()
    {
        pendingValues.Clear();
        setValues.Clear();
    }

    internal static void Tick()
    {
        InputDevices.Tick();
        if (hasSimulatedText || pendingText != "")
            (InputDevices.TypedText, pendingText, hasSimulatedText) = (pendingText, "", pendingText != "");
        Newest = InputDevices.Newest;
        justSet.Clear();
        foreach (var (name, value) in pendingValues)
        {
            bool isPress = value > 0.5f && setValues.GetValueOrDefault(name) <= 0.5f;
            if (isPress && justSet.Add(name) && InputDevices.IsKnown(name)) Newest ??= name;
            setValues[name] = value;
        }
        pendingValues.Clear();
        if (Newest != null) UsesMouse = Newest.StartsWith("mouse:", StringComparison.Ordinal);
        (previous, current) = (current, previous);
        current.Clear();
        foreach (string name in queried) current[name] = GetValue(name);
        PointerEvents.Tick();
        Focus.Tick();
    }

    static float GetValue(string name)
    {
        float set = setValues.GetValueOrDefault(name);
        if (!controls.TryGetValue(name, out Source[]? sources)) return set != 0 ? set : InputDevices.Value(name);
        float low = 0, high = 0;
        foreach (Source source in sources)
        {
            float value = GetValue(source.Name) * source.Sign;
            (low, high) = (MathF.Min(low, value), MathF.Max(high, value));
        }
        // Left and right together cancel each other out.
        return set != 0 ? set : low + high;
    }

    /// <summary>Minimum length of a swipe, in design pixels.</summary>
    public static float SwipeLength { get; set; } = 60;

    internal static void Swipe(Vector2 direction) => Swiped?.Invoke(direction);
}
