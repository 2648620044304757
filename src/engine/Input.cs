namespace Engine;

/// <summary>Names for keys, mouse and pad stand in "controls.txt": `Pass2  key:S  pad:A`, `Horizontal  -key:Left key:Right
/// pad:LeftX`. "key:S" is a name, too. On-screen controls Set the same names; what is set is read from the next tick
/// on.</summary>
public static class Input
{
    readonly record struct Source(string Name, float Sign);

    static readonly Dictionary<string, Source[]> controls = [];
    static readonly Dictionary<string, float> published = [], coming = [];
    static Dictionary<string, float> now = [], before = [];
    static readonly List<string> asked = [];
    /// <summary>Set in this tick and not before.</summary>
    static readonly HashSet<string> risen = [];

    public static IReadOnlyList<Pointer> Pointers => Touch.Pointers;
    /// <summary>The direction of a quick stroke, y up.</summary>
    public static event Action<Vector2>? Swiped;
    /// <summary>Buttons of a pad were pressed last, not a key or the mouse.</summary>
    public static bool UsesPad => Devices.HasPad && Devices.PadWasLast;
    /// <summary>The mouse was pressed last: nobody has to tell him of keys.</summary>
    public static bool UsesMouse { get; private set; }

    /// <summary>-1 to 1, up and right positive.</summary>
    public static float Axis(string name)
    {
        if (now.TryGetValue(name, out float value)) return value;
        asked.Add(name);
        value = Value(name);
        // Nobody has asked before: what has been held for longer is no press.
        if (!before.ContainsKey(name) && !risen.Contains(name) && !Devices.WentDown(name)) before[name] = value;
        return now[name] = value;
    }

    public static bool Held(string name) => MathF.Abs(Axis(name)) > 0.5f;
    /// <summary>Since the last tick.</summary>
    public static bool Pressed(string name) => Held(name) && MathF.Abs(before.GetValueOrDefault(name)) <= 0.5f;

    /// <summary>Some key or button is down, whichever.</summary>
    public static bool AnyHeld => Devices.AnyPressed() != null || published.Values.Any(value => value != 0);

    /// <summary>Holds until it is set again.</summary>
    public static void Set(string name, float value) => coming[name] = value;

    /// <summary>As if somebody wrote it; \b removes a letter.</summary>
    public static void Type(string text) => letters += text;
    static string letters = "";
    static bool typed;

    /// <summary>As if the mouse were there, and its button held or not. From then on the real one is left alone.</summary>
    public static void Point(Vector2 screen, bool held)
    {
        Touch.IsLed = true;
        Touch.Move(Touch.Pointers[0], screen, held);
    }

    /// <summary>What a control is reached with, "key:S pad:A": to show it or to let the player choose.</summary>
    public static string Sources(string name) => controls.TryGetValue(name, out Source[]? found)
        ? string.Join(' ', found.Select(one => (one.Sign < 0 ? "-" : "") + one.Name)) : "";

    public static IEnumerable<string> Names => controls.Keys;

    /// <summary>There is such a key, mouse button or part of a pad.</summary>
    public static bool Knows(string source) => Devices.Knows(source);

    /// <summary>What has gone down since the last tick, "key:S", for who chooses his keys. Null: nothing.</summary>
    public static string? Newest { get; private set; }

    public static void Bind(string name, string sources)
    {
        List<Source> list = [];
        foreach (string word in sources.Split([' ', '\t'], StringSplitOptions.RemoveEmptyEntries))
        {
            string plain = word.TrimStart('-', '+');
            if (Devices.Knows(plain)) list.Add(new(plain, word[0] == '-' ? -1 : 1));
            else Log.Warn($"The control {name} names \"{plain}\", which is no key, mouse button or part of a pad.");
        }
        controls[name] = [.. list];
        if (!asked.Contains(name)) asked.Add(name);
    }

    internal static void Begin()
    {
        UsesMouse = false;
        foreach (string line in (Assets.Find("controls") ? Assets.Load<string>("controls") ?? "" : "").Split('\n'))
        {
            string text = line.Trim();
            int end = text.IndexOfAny([' ', '\t']);
            if (end > 0 && text[0] != '#') Bind(text[..end], text[end..].Split(" #")[0]);
        }
    }

    /// <summary>Who set them is gone.</summary>
    internal static void LetGo()
    {
        coming.Clear();
        published.Clear();
    }

    internal static void Tick()
    {
        Devices.Tick();
        if (typed || letters != "") (Devices.Typed, letters, typed) = (letters, "", letters != "");
        Newest = Devices.Newest;
        risen.Clear();
        foreach (var (name, value) in coming)
        {
            bool rises = value > 0.5f && published.GetValueOrDefault(name) <= 0.5f;
            if (rises && risen.Add(name) && Devices.Knows(name)) Newest ??= name;
            published[name] = value;
        }
        coming.Clear();
        if (Newest != null) UsesMouse = Newest.StartsWith("mouse:", StringComparison.Ordinal);
        (before, now) = (now, before);
        now.Clear();
        foreach (string name in asked) now[name] = Value(name);
        Touch.Tick();
        Focus.Tick();
    }

    static float Value(string name)
    {
        float set = published.GetValueOrDefault(name);
        if (!controls.TryGetValue(name, out Source[]? sources)) return set != 0 ? set : Devices.Value(name);
        float low = 0, high = 0;
        foreach (Source one in sources)
        {
            float value = Value(one.Name) * one.Sign;
            (low, high) = (MathF.Min(low, value), MathF.Max(high, value));
        }
        // Left and right together stand still.
        return set != 0 ? set : low + high;
    }

    /// <summary>So far, in design pixels, a pointer moves before it is a stroke.</summary>
    public static float SwipeLength { get; set; } = 60;

    internal static void Swipe(Vector2 direction) => Swiped?.Invoke(direction);
}
