namespace Engine;

/// Names for keys, mouse and pad stand in "controls.txt": `Pass2  key:S  pad:A`, `Horizontal  -key:Left key:Right pad:LeftX`.
/// "key:S" is a name, too. On-screen controls Set the same names; what is set is read from the next tick on.
public static class Input
{
    public static IReadOnlyList<Pointer> Pointers { get; } = [];
    /// The direction of a quick stroke, y up.
    public static event Action<Vector2>? Swiped;
    public static bool HasPad => false;

    /// -1 to 1, up and right positive.
    public static float Axis(string name) => 0;
    public static bool Held(string name) => false;
    /// Since the last tick.
    public static bool Pressed(string name) => false;
    public static bool Released(string name) => false;
    /// Holds until it is set again.
    public static void Set(string name, float value) { }

    internal static void Begin() { }
    internal static void Tick() { }
}
