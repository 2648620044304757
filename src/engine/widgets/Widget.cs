using System.Drawing;

namespace Engine;

/// <summary>A rectangle, drawn in the order of the tree. Below a Canvas it counts design pixels from the top left corner of its
/// parent; elsewhere it hangs in the world, 100 pixels a metre.</summary>
public partial class Widget : Component
{
    internal static readonly List<Widget> All = [];

    Vector2 size, pivot;
    List<Pages>? pages;
    string title = "", icon = "";
    bool? below;

    /// <summary>Where its pivot stands, from the parent's top left corner, y down.</summary>
    public Vector2 At
    {
        get
        {
            Vector2 corner = Parent is { } parent ? parent.pivot * parent.size : default;
            return new(corner.X + Node.Position.X, corner.Y - Node.Position.Y);
        }
        set
        {
            Vector2 corner = Parent is { } parent ? parent.pivot * parent.size : default;
            Node.Position = new(value.X - corner.X, corner.Y - value.Y, Node.Position.Z);
        }
    }

    public Vector2 Size
    {
        get => size;
        set
        {
            if (size != value) Place(value, pivot);
        }
    }

    /// <summary>The point of it that stands at At, that it turns and grows around: 0,0 top left, 1,1 bottom right.</summary>
    public Vector2 Pivot
    {
        get => pivot;
        set
        {
            if (pivot != value) Place(size, value);
        }
    }

    /// <summary>How much of what its parent gains it moves by: 1,0 keeps to the right edge of a wider screen.</summary>
    public Vector2 Anchor { get; set; }
    /// <summary>How much of what its parent gains it grows by.</summary>
    public Vector2 Stretch { get; set; }
    public float Alpha { get; set; } = 1;
    /// <summary>Keeps its alpha whatever its parents have.</summary>
    public bool OwnAlpha { get; set; }
    public Color Color { get; set; } = Color.One;
    public bool Visible { get; set; } = true;
    public bool Touchable { get; set; } = true;
    public bool Gray { get; set; }
    public bool Selected { get; set; }
    /// <summary>Hides what reaches beyond its edges.</summary>
    public bool Clips { get; set; }
    public string ClickSound { get; set; } = "";
    /// <summary>For all that have none of their own.</summary>
    public static string UsualClickSound { get; set; } = "";
    public Action? Clicked { get; set; }
    public Action? Changed { get; set; }
    /// <summary>Something that was dragged has been let go over it.</summary>
    public Action<object?>? Dropped { get; set; }
    public object? Data { get; set; }
    /// <summary>Whether a point, from its top left corner, belongs to it; its rectangle when there is none.</summary>
    public Func<Vector2, bool>? Hit { get; set; }

    /// <summary>The text of the child "title".</summary>
    public string Title
    {
        get => title;
        set
        {
            title = value;
            ShowParts();
        }
    }

    /// <summary>The picture of the child "icon".</summary>
    public string Icon
    {
        get => icon;
        set
        {
            icon = value;
            ShowParts();
        }
    }

    internal Widget? Parent => Node.Parent?.Find<Widget>();

    /// <summary>Inside another widget, so drawn with it.</summary>
    internal bool Below
    {
        get
        {
            if (below is { } known) return known;
            bool found = false;
            for (Node? at = Node.Parent; at != null && !found; at = at.Parent) found = at.Find<Widget>() != null;
            below = found;
            return found;
        }
    }

    public void Click()
    {
        if ((ClickSound != "" ? ClickSound : UsualClickSound) is not "" and var sound) Mixer.PlayOnce(Assets.Load<Sound>(sound));
        // A handler may clear all handlers; those behind it still run.
        Clicked?.Invoke();
    }

    public Pages Pages(string name)
    {
        if (HasPages(name) is { } found) return found;
        Log.Missing($"{Node.Path} has no pages \"{name}\".");
        Pages made = new(name, []);
        AddPages(made);
        return made;
    }

    internal Pages? HasPages(string name) => pages?.Find(one => one.Title == name);
    internal void AddPages(Pages made) => (pages ??= []).Add(made);

    /// <summary>From pixels of the window to pixels from the own top left corner, y down.</summary>
    public Vector2 ToLocal(Vector2 screen)
    {
        Vector2 corner = CanvasCorner;
        Vector3 point = new(screen.X / Canvas.PixelScale - corner.X, corner.Y - screen.Y / Canvas.PixelScale, 0);
        Vector3 local = Vector3.Transform(point, Maths.Invert(Node.Inside));
        return new(local.X + pivot.X * size.X, pivot.Y * size.Y - local.Y);
    }

    /// <summary>From pixels of the own top left corner to pixels of the window.</summary>
    public Vector2 ToScreen(Vector2 local)
    {
        Vector2 corner = CanvasCorner;
        Vector3 point = Vector3.Transform(new Vector3(local.X - pivot.X * size.X, pivot.Y * size.Y - local.Y, 0), Node.Inside);
        return new Vector2(point.X + corner.X, corner.Y - point.Y) * Canvas.PixelScale;
    }

    /// <summary>From its canvas's top left corner to the pivot, from which everything on it is counted.</summary>
    Vector2 CanvasCorner
    {
        get
        {
            for (Node? at = Node; at != null; at = at.Parent)
                if (at.Find<Canvas>() is { } canvas) return canvas.Pivot * canvas.Size;
            return default;
        }
    }

    /// <summary>Where a point of it stands in the scene, for widgets that hang there.</summary>
    public Vector3 ToWorld(Vector2 local) => Spot(Node.Inside, local.X, local.Y);

    internal bool Contains(Vector2 local) =>
        Hit?.Invoke(local) ?? (local.X >= 0 && local.Y >= 0 && local.X < size.X && local.Y < size.Y);

    /// <summary>Takes touches by itself; others only when somebody listens to them.</summary>
    internal virtual bool Solid => Scrolls;

    protected override void OnCreate()
    {
        Hang();
        if (title != "" || icon != "") ShowParts();
    }

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);

    /// <summary>Whoever still holds it holds nobody that it would have called.</summary>
    internal override void Forget()
    {
        Clicked = Changed = Entered = null;
        Turned = null;
        Dropped = null;
        Hit = null;
        Data = null;
        foreach (Pages one in pages ?? []) one.Changed = null;
    }

    /// <summary>As if it had just been made.</summary>
    internal virtual void Reset()
    {
        Forget();
        (Size, Pivot, Anchor, Stretch, Color, Alpha) = (default, default, default, default, Color.One, 1);
        (Visible, Touchable, Focusable, Plated) = (true, true, true, true);
        (OwnAlpha, Gray, Selected, Clips) = (false, false, false, false);
        (Title, Icon, ClickSound) = ("", "", "");
        (Node.Position, Node.Rotation, Node.Scale) = (default, Quaternion.Identity, Vector3.One);
        (Node.Active, Node.Layer, Node.Tag, Node.Motions, Node.Touched) = (true, 0, "", null, null);
    }

    internal override void Hang()
    {
        below = null;
        if (this is not Canvas) Node.Inner = Below ? 1 : 0.01f;
    }

    void ShowParts()
    {
        if (title != "" && Node.Find<Text>("title") is { } text) text.Value = title;
        if (icon != "" && Node.Find<Image>("icon") is { } image) image.Source = icon;
    }

    void Place(Vector2 newSize, Vector2 newPivot)
    {
        Vector2 gain = newSize - size;
        // Children stay where they are, but for what they take of the gain.
        List<(Widget Child, Vector2 At)>? children = null;
        foreach (Node node in Node?.Children ?? [])
            if (node.Find<Widget>() is { } child) (children ??= []).Add((child, child.At));
        (size, pivot) = (newSize, newPivot);
        if (children == null) return;
        foreach (var (child, at) in children)
        {
            child.At = at;
            child.Gain(gain);
        }
    }

    /// <summary>Its parent has grown.</summary>
    internal void Gain(Vector2 gain)
    {
        if (Anchor != default) At += gain * Anchor;
        if (Stretch != default) Size += gain * Stretch;
    }

    internal void DrawTree(Brush brush)
    {
        if (!Visible || !Running) return;
        brush.Alpha = OwnAlpha ? Alpha : brush.Alpha * Alpha;
        brush.Gray |= Gray;
        if (brush.Alpha <= 0.002f) return;
        if (Focus.Now == this && Plated) (brush.Ink, brush.Strong) = (Focus.Ink, true);
        else if (Selected) DrawSelected(ref brush);
        Draw(brush);
        RectangleF? outer = brush.Clip;
        if (Clips && brush.Flat)
        {
            Vector2 from = ToScreen(default), to = ToScreen(size);
            RectangleF own = new(from.X, from.Y, to.X - from.X, to.Y - from.Y);
            brush.Clip = outer is { } all ? RectangleF.Intersect(all, own) : own;
            Painter.Clip(brush.Clip);
        }
        DrawBelow(Node, brush);
        if (!Clips || !brush.Flat) return;
        Painter.Clip(outer);
        DrawRail(brush);
    }

    static void DrawBelow(Node node, in Brush brush)
    {
        Node? plated = brush.Flat ? Focus.Under : null;
        // Hundreds of rows may wait above and below.
        bool hides = node.Find<ListView>() is { };
        float high = hides ? node.Find<Widget>()!.size.Y : 0;
        foreach (Node child in node.Children)
        {
            if (!child.ActiveInTree) continue;
            if (child == plated) Focus.Draw(brush);
            if (child.Find<Widget>() is not { } widget) DrawBelow(child, brush);
            else if (!hides || widget.Top < high && widget.Top + widget.size.Y > 0) widget.DrawTree(brush);
        }
    }

    float Top => At.Y - pivot.Y * size.Y;

    internal virtual void Draw(in Brush brush) { }

    internal uint Tint(in Brush brush, Color color, bool own = true) =>
        Colors.Pack(own ? color * Color with { W = Color.W * brush.Alpha } : color with { W = color.W * brush.Alpha });

    /// <summary>A point from the top left corner, y down, in the canvas or the world.</summary>
    internal Vector3 Spot(in Matrix4x4 at, float x, float y) =>
        Vector3.Transform(new Vector3(x - pivot.X * size.X, pivot.Y * size.Y - y, 0), at);

    internal void Rectangle(in Matrix4x4 at, Texture? texture, float left, float top, float right, float bottom, Vector2 from,
        Vector2 to, uint color, uint? below = null, float gray = 0) =>
        Painter.Quad(texture, Spot(at, left, top), Spot(at, right, top), Spot(at, right, bottom), Spot(at, left, bottom), from,
            to, color, below ?? color, gray);
}

/// <summary>The screen: 1280 x 720 design pixels or more.</summary>
public class Canvas : Widget
{
    internal static readonly Vector2 Least = new(1280, 720);

    static Canvas[]? inOrder;
    int sorting;

    /// <summary>Higher ones are drawn over lower ones.</summary>
    public int Sorting
    {
        get => sorting;
        set => (sorting, inOrder) = (value, null);
    }

    public Canvas() => Size = Least;

    /// <summary>Pixels of the window for one of the design.</summary>
    public static float PixelScale => MathF.Min(App.Width / Least.X, App.Height / Least.Y) * Zoom;

    /// <summary>Above 1: everything is larger, and less far apart.</summary>
    public static float Zoom { get; set; } = 1;

    internal static Canvas[] InOrder =>
        inOrder ??= [.. All.OfType<Canvas>().OrderBy(one => one.Sorting).ThenBy(one => one.Age)];

    internal void Fit() => Size = new Vector2(App.Width, App.Height) / PixelScale;

    protected override void OnCreate()
    {
        Node.StandsAlone = true;
        base.OnCreate();
        Fit();
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        inOrder = null;
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        inOrder = null;
    }
}
