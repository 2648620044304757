namespace Engine;

// Input from keys, gamepad and mouse wheel.
public partial class Widget
{
    Vector2 scroll;

    /// <summary>Whether the widget and everything below it can be reached with keys or gamepad. The mouse reaches them in any
    /// case.</summary>
    public bool Focusable { get; set; } = true;
    /// <summary>Whether a highlight is drawn behind the widget while it has the focus. Otherwise it shows the focus
    /// itself.</summary>
    public bool Plated { get; set; } = true;
    /// <summary>Called when the widget gets the focus.</summary>
    public Action? Entered { get; set; }
    /// <summary>Called when left (-1) or right (1) is pressed while the widget has the focus, which then stays there.</summary>
    public Action<int>? Turned { get; set; }

    /// <summary>Whether the widget has the focus. If this is set before its panel is visible, the widget gets the focus as soon
    /// as possible.</summary>
    public bool Focused
    {
        get => Focus.Now == this;
        set
        {
            if (value) Focus.Request(this);
            else if (Focused) Focus.Request(null);
        }
    }

    internal virtual bool HandleSideKey(int direction)
    {
        if (Turned == null) return false;
        PointerEvents.Invoke(this, () => Turned?.Invoke(direction), "turned");
        return true;
    }

    /// <summary>How far the content is scrolled up and left. It stops at the end of the content.</summary>
    public Vector2 Scroll
    {
        get => scroll;
        set
        {
            // Rounds to quarters of a pixel: then rows return to exactly where they were, however often they are scrolled.
            Vector2 to = Vector2.Round(Vector2.Clamp(value, default, Vector2.Max(default, GetContentSize() - size)) * 4) / 4,
                step = to - scroll;
            if (step == default) return;
            scroll = to;
            foreach (Widget child in GetChildWidgets()) child.At -= step;
        }
    }

    /// <summary>Whether the content is larger than the widget.</summary>
    internal bool CanScroll
    {
        get
        {
            if (!Clips) return false;
            Vector2 content = GetContentSize();
            return content.X > size.X + 0.5f || content.Y > size.Y + 0.5f;
        }
    }

    /// <summary>Draws a scroll bar beside the widget.</summary>
    void DrawScrollBar(in DrawState state)
    {
        const float gap = 5, barWidth = 3, minHeight = 24;
        float contentHeight = GetContentSize().Y, barHeight = MathF.Max(minHeight, size.Y * size.Y / contentHeight);
        if (contentHeight <= size.Y + 0.5f) return;
        float top = (size.Y - barHeight) * scroll.Y / (contentHeight - size.Y);
        DrawRounded(state, new(size.X + gap, top, barWidth, barHeight), barWidth / 2,
            GetColor(state, new(1, 1, 1, 0.3f), false));
    }

    IEnumerable<Widget> GetChildWidgets() => Node.Children.Select(child => child.Find<Widget>()).OfType<Widget>();

    Vector2 GetContentSize()
    {
        Vector2 furthest = default;
        foreach (Widget child in GetChildWidgets())
            if (child.Visible && child.Node.Active)
                furthest = Vector2.Max(furthest, child.At + scroll - child.pivot * child.size + (child is Text text
                    ? Vector2.Max(child.size, new(0, text.Extent.Y)) : child.size));
        return furthest;
    }
}
