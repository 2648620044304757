namespace Engine;

/// A rectangle, drawn in the order of the tree. Below a Canvas it counts design pixels from the top left corner of its
/// parent; elsewhere it hangs in the world, 100 pixels a metre.
public class Widget : Component
{
    public Vector2 At { get; set; }
    public Vector2 Size { get; set; }
    /// The point of it that stands at At, that it turns and grows around: 0,0 top left, 1,1 bottom right.
    public Vector2 Pivot { get; set; }
    /// How much of what its parent gains it moves by: 1,0 keeps to the right edge of a wider screen.
    public Vector2 Anchor { get; set; }
    /// How much of what its parent gains it grows by.
    public Vector2 Stretch { get; set; }
    public float Alpha { get; set; } = 1;
    public Color Color { get; set; } = Color.One;
    public bool Visible { get; set; } = true;
    public bool Touchable { get; set; } = true;
    public bool Gray { get; set; }
    public bool Selected { get; set; }
    /// Hides what reaches beyond its edges.
    public bool Clips { get; set; }
    public string Title { get; set; } = "";
    public string Icon { get; set; } = "";
    public string ClickSound { get; set; } = "";
    public Action? Clicked { get; set; }
    public Action? Changed { get; set; }
    public object? Data { get; set; }
    public Func<Vector2, bool>? Hit { get; set; }

    public void Click() => Clicked?.Invoke();
    public Pages Pages(string name) => new(name, []);
    /// From pixels of the window to pixels from the own top left corner.
    public Vector2 ToLocal(Vector2 screen) => default;
}

/// The screen: 1280 x 720 design pixels or more.
public class Canvas : Widget
{
    /// Higher ones are drawn over lower ones.
    public int Sorting { get; set; }
}

[Flags]
public enum Align { Left = 0, Center = 1, Right = 2, Middle = 0, Top = 4, Bottom = 8 }

/// Takes <color=red>..</color> and [color=#ccc]..[/color]; two colours, #ccc,#888, shade downwards.
public class Text : Widget
{
    /// Finds the words for "@Key" in layouts.
    public static Func<string, string?>? Words { get; set; }

    public string Value { get; set; } = "";
    public string Font { get; set; } = "";
    public float FontSize { get; set; } = 24;
    public bool Bold { get; set; }
    public Align Align { get; set; }
    public Color Outline { get; set; }
    /// What its words take, in pixels.
    public Vector2 Extent => default;
}

public enum FillWay { Right, Left, Up, Down, Round }

/// A picture, or without one a rectangle of its colour.
public class Image : Widget
{
    public string Source { get; set; } = "";
    public Texture? Texture { get; set; }
    public Material? Material { get; set; }
    /// How much of it shows, from 0 to 1.
    public float Fill { get; set; } = 1;
    public FillWay FillWay { get; set; }
    /// Rounded corners.
    public float Corner { get; set; }
    /// Left, top, right, bottom: edges of the picture that do not stretch, in its pixels.
    public Vector4 Border { get; set; }
    /// Corners of another shape than a rectangle, in pixels from the top left.
    public (Vector2 At, Color Color)[]? Shape { get; set; }
}

/// Its child "bar" fills, its child "grip" moves. A progress bar is one that is not touchable.
public class Slider : Widget
{
    public float Value { get; set; }
    public float Max { get; set; } = 100;
}

/// A switch with named positions; what a layout says for a page holds while it shows.
public sealed class Pages(string name, string[] names)
{
    public string Title { get; } = name;
    public int Index { get; set; }
    public string Name { get => Index < names.Length ? names[Index] : ""; set => Index = Math.Max(0, Array.IndexOf(names, value)); }
    public IReadOnlyList<string> Names => names;
}

public enum PointerStep { Enter, Down, Drag, Up, Leave }

/// A finger or the mouse.
public sealed class Pointer
{
    public int Id { get; internal init; }
    /// In pixels of the window.
    public Vector2 Screen { get; internal set; }
    public PointerStep Step { get; internal set; }
    public Node? Under { get; internal set; }
    /// Gets everything until Up. A handler may set it.
    public Node? Target { get; set; }
}
