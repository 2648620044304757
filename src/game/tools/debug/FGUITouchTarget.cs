namespace Game;

/// <summary>Inspects the widget under the pointer: shows its type, its node and the parent nodes, and draws a frame around
/// it.</summary>
public sealed class FGUITouchTarget : OverlayWindow
{
    const int levels = 6;
    static readonly Color frame = new(1, 0.92f, 0.02f, 1);

    GuiLineDrawer drawer = null!;

    protected override void OnCreate()
    {
        base.OnCreate();
        // Below the window of `MemoryProfile`.
        At = new(0, 190);
        drawer = new Node("frame", Node).Add<GuiLineDrawer>();
    }

    protected override void OnUpdate()
    {
        Node? under = Input.Pointers.Count > 0 ? Input.Pointers[0].Hovered : null;
        Show(under);
        if (under?.Find<Widget>() is not { } widget) return;
        Vector2 from = Corner(widget, default), to = Corner(widget, widget.Size);
        drawer.DrawAxisLine(from, new(to.X, from.Y), frame);
        drawer.DrawAxisLine(new(from.X, to.Y), to, frame);
        drawer.DrawAxisLine(from, new(from.X, to.Y), frame);
        drawer.DrawAxisLine(new(to.X, from.Y), to, frame);
    }

    static Vector2 Corner(Widget widget, Vector2 at) => widget.ToScreen(at) / Canvas.PixelScale;

    internal void Show(Node? under)
    {
        Write(0, under?.Find<Widget>()?.GetType().Name ?? "");
        for (int level = 1; level < levels; level++, under = under?.Parent) Write(level, under?.Name ?? "");
    }
}
