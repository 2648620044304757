using System.Drawing;

namespace Engine;

/// <summary>A rectangle on the screen or in the 3D scene. Its children are drawn on top of it, one after another. Below a
/// `Canvas`, widgets are measured in design pixels (see there). Elsewhere, 100 pixels are one metre of the scene.</summary>
public partial class Widget : Component
{
    internal static readonly List<Widget> All = [];

    Vector2 size, pivot;
    List<Pages>? pages;
    string title = "", icon = "";
    bool? isInsideWidget;

    /// <summary>Position of the widget's pivot, relative to the top left corner of its parent, y down.</summary>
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
            if (size != value) Resize(value, pivot);
        }
    }

    /// <summary>The point of the widget that is placed at `At`, and that it rotates and scales around. 0,0: top left; 1,1: bottom
    /// right.</summary>
    public Vector2 Pivot
    {
        get => pivot;
        set
        {
            if (pivot != value) Resize(size, value);
        }
    }

    /// <summary>The fraction of its parent's growth by which the widget moves: 1,0 keeps it at the right edge of a wider
    /// screen.</summary>
    public Vector2 Anchor { get; set; }
    /// <summary>The fraction of its parent's growth by which the widget grows.</summary>
    public Vector2 Stretch { get; set; }
    public float Alpha { get; set; } = 1;
    /// <summary>Whether the alpha of the parents is ignored.</summary>
    public bool OwnAlpha { get; set; }
    public Color Color { get; set; } = Color.One;
    public bool Visible { get; set; } = true;
    public bool Touchable { get; set; } = true;
    public bool Gray { get; set; }
    public bool Selected { get; set; }
    /// <summary>Whether everything that extends beyond the widget's edges is hidden.</summary>
    public bool Clips { get; set; }
    public string ClickSound { get; set; } = "";
    /// <summary>Sound of widgets that have no `ClickSound` of their own.</summary>
    public static string DefaultClickSound { get; set; } = "";
    public Action? Clicked { get; set; }
    public Action? Changed { get; set; }
    /// <summary>Called when something is dragged and dropped on it.</summary>
    public Action<object?>? Dropped { get; set; }
    public object? Data { get; set; }
    /// <summary>Whether a point, relative to its top left corner, belongs to the widget. `null`: the whole rectangle
    /// does.</summary>
    public Func<Vector2, bool>? Hit { get; set; }

    /// <summary>The text of the child "title".</summary>
    public string Title
    {
        get => title;
        set
        {
            title = value;
            UpdateChildren();
        }
    }

    /// <summary>The image of the child "icon".</summary>
    public string Icon
    {
        get => icon;
        set
        {
            icon = value;
            UpdateChildren();
        }
    }

    internal Widget? Parent => Node.Parent?.Find<Widget>();

    /// <summary>Whether the widget is inside another one, and drawn with it.</summary>
    internal bool IsInsideWidget => isInsideWidget ??= Node.Parent?.FindUpwards<Widget>() != null;

    public void Click()
    {
        if ((ClickSound != "" ? ClickSound : DefaultClickSound) is not "" and var sound)
            Mixer.PlayOnce(Assets.Load<Sound>(sound));
        // A handler may clear all handlers: the remaining ones still run.
        Clicked?.Invoke();
    }

    public Pages Pages(string name)
    {
        if (FindPages(name) is { } found) return found;
        Log.WarnOnce($"{Node.Path} has no pages \"{name}\".");
        Pages made = new(name, []);
        AddPages(made);
        return made;
    }

    internal Pages? FindPages(string name) => pages?.Find(group => group.Title == name);
    internal void AddPages(Pages made) => (pages ??= []).Add(made);

    /// <summary>Converts pixels of the window to pixels from the widget's top left corner, y down.</summary>
    public Vector2 ToLocal(Vector2 screen)
    {
        Vector2 corner = CanvasOrigin;
        Vector3 point = new(screen.X / Canvas.PixelScale - corner.X, corner.Y - screen.Y / Canvas.PixelScale, 0);
        Vector3 local = Vector3.Transform(point, Maths.Invert(Node.ChildTransform));
        return new(local.X + pivot.X * size.X, pivot.Y * size.Y - local.Y);
    }

    /// <summary>Converts pixels from the widget's top left corner to pixels of the window.</summary>
    public Vector2 ToScreen(Vector2 local)
    {
        Vector2 corner = CanvasOrigin;
        Vector3 point =
            Vector3.Transform(new Vector3(local.X - pivot.X * size.X, pivot.Y * size.Y - local.Y, 0), Node.ChildTransform);
        return new Vector2(point.X + corner.X, corner.Y - point.Y) * Canvas.PixelScale;
    }

    /// <summary>Offset from the top left corner of the widget's canvas to the canvas's pivot, which is the origin of all
    /// positions on it.</summary>
    Vector2 CanvasOrigin => Node.FindUpwards<Canvas>() is { } canvas ? canvas.Pivot * canvas.Size : default;

    /// <summary>Returns the position of a point in the scene, for widgets that are part of it.</summary>
    public Vector3 ToWorld(Vector2 local) => ToPosition(local.X, local.Y);

    internal bool Contains(Vector2 local) =>
        Hit?.Invoke(local) ?? (local.X >= 0 && local.Y >= 0 && local.X < size.X && local.Y < size.Y);

    /// <summary>Whether the widget takes pointer events without having a handler for them.</summary>
    internal virtual bool BlocksPointer => CanScroll;

    protected override void OnCreate()
    {
        OnParentChanged();
        if (title != "" || icon != "") UpdateChildren();
    }

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);

    /// <summary>Releases its delegates, so that a reference to the widget does not keep their targets in memory.</summary>
    internal override void ReleaseDelegates()
    {
        Clicked = Changed = Entered = null;
        Turned = null;
        Dropped = null;
        Hit = null;
        Data = null;
        foreach (Pages group in pages ?? []) group.Changed = null;
    }

    /// <summary>Restores the initial state.</summary>
    internal virtual void Reset()
    {
        ReleaseDelegates();
        Size = default;
        Pivot = Anchor = Stretch = default;
        Color = Color.One;
        Alpha = 1;
        Visible = Touchable = Focusable = Plated = true;
        OwnAlpha = Gray = Selected = Clips = false;
        Title = Icon = ClickSound = "";
        Node.Position = default;
        Node.Rotation = Quaternion.Identity;
        Node.Scale = Vector3.One;
        Node.Active = true;
        Node.Layer = 0;
        Node.Tag = "";
        Node.Motions = null;
        Node.Touched = null;
    }

    internal override void OnParentChanged()
    {
        isInsideWidget = null;
        if (this is not Canvas) Node.ChildScale = IsInsideWidget ? 1 : 0.01f;
    }

    void UpdateChildren()
    {
        if (title != "" && Node.Find<Text>("title") is { } text) text.Value = title;
        if (icon != "" && Node.Find<Image>("icon") is { } image) image.Source = icon;
    }

    void Resize(Vector2 newSize, Vector2 newPivot)
    {
        Vector2 growth = newSize - size;
        // Children keep their position relative to the top left corner, and then follow the growth.
        List<(Widget Child, Vector2 At)>? children = null;
        foreach (Node node in Node?.Children ?? [])
            if (node.Find<Widget>() is { } child) (children ??= []).Add((child, child.At));
        (size, pivot) = (newSize, newPivot);
        if (children == null) return;
        foreach (var (child, at) in children)
        {
            child.At = at;
            child.FollowGrowth(growth);
        }
    }

    /// <summary>Moves and enlarges the widget after its parent has grown, by `Anchor` and `Stretch`.</summary>
    internal void FollowGrowth(Vector2 growth)
    {
        if (Anchor != default) At += growth * Anchor;
        if (Stretch != default) Size += growth * Stretch;
    }

    internal void DrawWithChildren(DrawState state)
    {
        if (!Visible || !Running) return;
        state.Alpha = OwnAlpha ? Alpha : state.Alpha * Alpha;
        state.Gray |= Gray;
        if (state.Alpha <= 0.002f) return;
        if (Focus.Now == this && Plated) (state.TextColor, state.HasBoldTitle) = (Focus.HighlightedText, true);
        else if (Selected) DrawSelected(ref state);
        Draw(state);
        RectangleF? outer = state.Clip;
        if (Clips && state.IsOnScreen)
        {
            Vector2 from = ToScreen(default), to = ToScreen(size);
            RectangleF own = new(from.X, from.Y, to.X - from.X, to.Y - from.Y);
            state.Clip = outer is { } outerArea ? RectangleF.Intersect(outerArea, own) : own;
            QuadBatch.SetClip(state.Clip);
        }
        DrawChildren(Node, state);
        if (!Clips || !state.IsOnScreen) return;
        QuadBatch.SetClip(outer);
        DrawScrollBar(state);
    }

    static void DrawChildren(Node node, in DrawState state)
    {
        Node? highlighted = state.IsOnScreen ? Focus.HighlightBefore : null;
        // In a list, draws only the visible rows, as there may be hundreds of others.
        bool isList = node.Find<ListView>() is { };
        float height = isList ? node.Find<Widget>()!.size.Y : 0;
        foreach (Node child in node.Children)
        {
            if (!child.ActiveInTree) continue;
            if (child == highlighted) Focus.Draw(state);
            if (child.Find<Widget>() is not { } widget) DrawChildren(child, state);
            else if (!isList || widget.Top < height && widget.Top + widget.size.Y > 0) widget.DrawWithChildren(state);
        }
    }

    float Top => At.Y - pivot.Y * size.Y;

    internal virtual void Draw(in DrawState state) { }

    internal uint GetColor(in DrawState state, Color color, bool isTinted = true) =>
        Colors.Pack(isTinted ? color * Color with { W = Color.W * state.Alpha } : color with { W = color.W * state.Alpha });

    /// <summary>Converts a point, relative to the top left corner, y down, to a position in the canvas or the world.</summary>
    internal Vector3 ToPosition(float x, float y) =>
        Vector3.Transform(new Vector3(x - pivot.X * size.X, pivot.Y * size.Y - y, 0), Node.ChildTransform);

    internal void DrawRectangle(Texture? texture, float left, float top, float right, float bottom, Vector2 from,
        Vector2 to, uint color, uint? below = null, float gray = 0) =>
        QuadBatch.DrawQuad(texture, ToPosition(left, top), ToPosition(right, top), ToPosition(right, bottom),
            ToPosition(left, bottom), from, to, color, below ?? color, gray);
}
