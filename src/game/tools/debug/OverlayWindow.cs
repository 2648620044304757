namespace Game;

/// <summary>A small window with lines of text above everything else. It can be dragged.</summary>
public abstract class OverlayWindow : Component
{
    readonly Text[] lines = new Text[8];
    Widget window = null!;
    Vector2 dragOffset;

    protected override void OnCreate()
    {
        Node.Add<Canvas>().Sorting = 3000;
        window = Assets.Make("ui://DebugUI/Overlay", Node)!.Require<Widget>();
        for (int i = 0; i < lines.Length; i++) lines[i] = window.Node.Require<Text>($"line{i}");
        window.Node.Touched = Drag;
    }

    protected Vector2 At { set => window.At = value; }

    protected void Write(int line, string text) => lines[line].Value = text;

    void Drag(Pointer pointer)
    {
        Vector2 at = pointer.Screen / Canvas.PixelScale;
        if (pointer.Step == PointerStep.Down) (dragOffset, pointer.Target) = (at - window.At, window.Node);
        else if (pointer.Step == PointerStep.Drag) window.At = at - dragOffset;
    }
}
