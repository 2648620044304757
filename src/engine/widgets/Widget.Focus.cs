namespace Engine;

// What keys, pad and wheel do with it.
public partial class Widget
{
    Vector2 scroll;

    /// <summary>False: keys and pad reach neither it nor what is below it. The mouse still does.</summary>
    public bool Focusable { get; set; } = true;
    /// <summary>Whether the plate lies under it while it has the focus; else it shows that itself.</summary>
    public bool Plated { get; set; } = true;
    /// <summary>The focus has come to it.</summary>
    public Action? Entered { get; set; }
    /// <summary>Left (-1) or right (1) was pressed on it; the focus stays.</summary>
    public Action<int>? Turned { get; set; }

    /// <summary>There is only one at a time. Set before the panel shows, it comes as soon as it can be reached.</summary>
    public bool Focused
    {
        get => Focus.Now == this;
        set
        {
            if (value) Focus.Want(this);
            else if (Focused) Focus.Want(null);
        }
    }

    internal virtual bool Turn(int way)
    {
        if (Turned == null) return false;
        Touch.Call(this, () => Turned?.Invoke(way), "turned");
        return true;
    }

    /// <summary>How far what is in it has moved up and left, no further than it reaches beyond the edges.</summary>
    public Vector2 Scroll
    {
        get => scroll;
        set
        {
            // In quarters of a pixel: rows come back to where they were, however often they have moved.
            Vector2 to = Vector2.Round(Vector2.Clamp(value, default, Vector2.Max(default, Reach() - size)) * 4) / 4,
                step = to - scroll;
            if (step == default) return;
            scroll = to;
            foreach (Widget child in Inner()) child.At -= step;
        }
    }

    /// <summary>There is more in it than it can show.</summary>
    internal bool Scrolls
    {
        get
        {
            if (!Clips) return false;
            Vector2 reach = Reach();
            return reach.X > size.X + 0.5f || reach.Y > size.Y + 0.5f;
        }
    }

    /// <summary>Beside it stands which part of all rows shows.</summary>
    void DrawRail(in Brush brush)
    {
        const float gap = 5, wide = 3, least = 24;
        float all = Reach().Y, high = MathF.Max(least, size.Y * size.Y / all);
        if (all <= size.Y + 0.5f) return;
        float top = (size.Y - high) * scroll.Y / (all - size.Y);
        Rounded(Node.Inside, brush, new(size.X + gap, top, wide, high), wide / 2, Tint(brush, new(1, 1, 1, 0.3f), false));
    }

    IEnumerable<Widget> Inner() => Node.Children.Select(child => child.Find<Widget>()).OfType<Widget>();

    Vector2 Reach()
    {
        Vector2 furthest = default;
        foreach (Widget child in Inner())
            if (child.Visible && child.Node.Active)
                furthest = Vector2.Max(furthest, child.At + scroll - child.pivot * child.size + (child is Text text
                    ? Vector2.Max(child.size, new(0, text.Extent.Y)) : child.size));
        return furthest;
    }
}
