using System.Drawing;

namespace Engine;

/// <summary>Keyboard focus: the widget that Enter clicks. Arrow keys, gamepad and mouse move the focus, and a highlight is drawn
/// behind the widget. The focus can only reach what a click can reach: nothing that is hidden, disabled or covered.</summary>
public static class Focus
{
    const float slideTime = 0.1f, pressTime = 0.08f, firstRepeat = 0.4f, nextRepeat = 0.09f;
    const int maxHistory = 16;

    /// <summary>Colours of the highlight, of the highlight while it is pressed, of the text on it, and of the mark beside a
    /// selected row while the focus is elsewhere.</summary>
    public static Color Highlight { get; set; } = new(0.957f, 0.965f, 0.976f, 1);
    public static Color PressedHighlight { get; set; } = new(0.875f, 0.898f, 0.933f, 1);
    public static Color HighlightedText { get; set; } = new(0.043f, 0.067f, 0.11f, 1);
    public static Color Mark { get; set; } = new(0.957f, 0.965f, 0.976f, 1);

    static readonly List<Widget> history = [];
    static Widget? current, requested, previous, heldRow;
    static Vector2 heldDirection;
    static double nextRepeatTime, focusTime, pressedTime = -1;

    public static Widget? Now => current.Alive();

    /// <summary>Whether the user is typing text, so that letter keys are not commands.</summary>
    internal static bool IsTyping => Now is Text { Editable: true };

    /// <summary>Gives the focus to a widget as soon as it can be reached: a panel may request it before it is visible.</summary>
    internal static void Request(Widget? widget)
    {
        requested = widget;
        if (widget == null) current = null;
        else if (widget.Node != null && CanReach(widget, FindScrollArea(widget))) MoveTo(widget);
    }

    internal static void Tick()
    {
        if (requested != null && CanReach(requested, FindScrollArea(requested))) MoveTo(requested);
        else if (current == null || !CanReach(current, FindScrollArea(current))) MoveTo(FindFallback());
        Vector2 direction = GetDirection();
        if (current == null)
        {
            // A key held while there was nothing to choose, as in a match, must not affect what appears next.
            nextRepeatTime = double.MaxValue;
            return;
        }
        if (current is Text { Editable: true } text) text.HandleTyping(direction);
        if (direction != default) Move(direction);
        if (IsActivated() && current != null)
        {
            pressedTime = App.Now;
            PointerEvents.Click(current);
        }
    }

    static bool IsActivated() => Input.Pressed("key:Enter") | Input.Pressed("key:KpEnter") | Input.Pressed("pad:A")
        | (Input.Pressed("key:Space") && !IsTyping);

    /// <summary>Returns a direction when it is pressed, then repeatedly while it is held.</summary>
    static Vector2 GetDirection()
    {
        Vector2 direction = new(GetSign("key:Right", "pad:Right", "pad:LeftX") - GetSign("key:Left", "pad:Left", "pad:LeftX", -1),
            GetSign("key:Down", "pad:Down", "pad:LeftY", -1) - GetSign("key:Up", "pad:Up", "pad:LeftY"));
        if (direction.Y != 0) direction.X = 0;
        if (direction == heldDirection && (direction == default || App.Now < nextRepeatTime)) return default;
        nextRepeatTime = App.Now + (direction == heldDirection ? nextRepeat : firstRepeat);
        return heldDirection = direction;

        // Reads all of them, as only controls that were read are tracked for the next tick.
        static int GetSign(string key, string pad, string stick, int sign = 1) =>
            Input.Held(key) | Input.Held(pad) | Input.Axis(stick) * sign > 0.5f ? 1 : 0;
    }

    static void Move(Vector2 direction)
    {
        Widget from = current!;
        if (direction.X != 0 && from.HandleSideKey((int)direction.X)) return;
        requested = null;
        Extent here = GetExtent(from, direction);
        Widget? best = null, last = null, area = FindScrollArea(from);
        float bestScore = float.MaxValue, furthestBack = 0;
        foreach (Widget widget in GetFocusable())
        {
            if (widget == from) continue;
            Extent there = GetExtent(widget, direction);
            // Gaps between the two widgets: in this direction, in the opposite direction, and across.
            float along = there.Near - here.Far, behind = here.Near - there.Far,
                beside = MathF.Max(0, MathF.Max(there.CrossStart - here.CrossEnd, here.CrossStart - there.CrossEnd));
            if (behind >= -2 && beside <= 0 && behind >= furthestBack && widget.Visible && widget.Node.Parent == from.Node.Parent)
            {
                furthestBack = behind;
                last = widget;
            }
            // Of two widgets at the same distance, the one whose centre is closer to this direction wins.
            float offset = (there.CrossStart + there.CrossEnd - here.CrossStart - here.CrossEnd) / 2;
            float score = MathF.Max(along, 0) + 5 * beside + 0.1f * MathF.Abs(offset);
            if (along < -0.3f * (there.Far - there.Near) || score >= bestScore || !CanReach(widget, area)) continue;
            bestScore = score;
            best = widget;
        }
        // After the last widget comes the first.
        best ??= last != null && CanReach(last, area) ? last : null;
        if (best != null) MoveTo(best);
        else if (direction.Y != 0)
            PointerEvents.Scroll(area ?? Widget.All.Find(widget => widget.CanScroll && CanReach(widget, null)), direction * 60);
    }

    /// <summary>Where a widget begins and ends in the direction of a key press, and across it.</summary>
    readonly record struct Extent(float Near, float Far, float CrossStart, float CrossEnd);

    static Extent GetExtent(Widget widget, Vector2 direction)
    {
        RectangleF bounds = GetBounds(widget);
        if (direction.X > 0) return new(bounds.Left, bounds.Right, bounds.Top, bounds.Bottom);
        if (direction.X < 0) return new(-bounds.Right, -bounds.Left, bounds.Top, bounds.Bottom);
        if (direction.Y > 0) return new(bounds.Top, bounds.Bottom, bounds.Left, bounds.Right);
        return new(-bounds.Bottom, -bounds.Top, bounds.Left, bounds.Right);
    }

    /// <summary>Keeps the focus on a row that the user has clicked. On the way to the buttons for that row, the mouse passes over
    /// other rows, which only get the focus by a click or a key until this one has lost it.</summary>
    public static void Hold(Widget? row) => heldRow = row;

    /// <summary>Moves the focus to the widget under the pointer. Returns false if only a press can do that, because `Hold` keeps
    /// the focus on another row.</summary>
    internal static bool OnPointer(Node? node, bool isPress)
    {
        if (node?.FindUpwards<Widget>(CanFocus) is not { } widget) return true;
        if (!isPress && current != null && heldRow == current && widget.Node.Parent == current.Node.Parent) return false;
        requested = null;
        MoveTo(widget);
        return true;
    }

    static void MoveTo(Widget? to)
    {
        if (to == requested) requested = null;
        if (to == current) return;
        history.RemoveAll(widget => !widget.IsAlive || widget == current || widget == to);
        if (current is { IsAlive: true }) history.Add(current);
        if (history.Count > maxHistory) history.RemoveAt(0);
        previous = current.Alive();
        current = to;
        focusTime = App.Now;
        if (to == null) return;
        for (Node? at = to.Node; at?.Parent != null; at = at.Parent)
            if (at.Parent.Find<ListView>() is { } list) list.OnRowFocused(at.Find<Widget>());
        if (FindScrollArea(to) is { } area) PointerEvents.ScrollIntoView(area, to);
        PointerEvents.Invoke(to, to.Entered, "entered");
    }

    /// <summary>Returns the widget that had the focus last and can still be reached, else the first one in reading
    /// order.</summary>
    static Widget? FindFallback()
    {
        history.RemoveAll(static widget => !widget.IsAlive);
        for (int i = history.Count - 1; i >= 0; i--)
            if (CanReach(history[i], null)) return history[i];
        Widget? first = null;
        foreach (Widget widget in GetFocusable())
            if ((first == null || IsBefore(GetBounds(widget), GetBounds(first))) && CanReach(widget, null)) first = widget;
        return first;

        static bool IsBefore(RectangleF a, RectangleF b) => MathF.Abs(a.Top - b.Top) > 8 ? a.Top < b.Top : a.Left < b.Left;
    }

    static IEnumerable<Widget> GetFocusable() => Widget.All.Where(CanFocus);

    static bool CanFocus(Widget widget) =>
        (widget.Clicked != null || widget.Turned != null || widget is Slider { Touchable: true } or Text { Editable: true })
        && widget.Node.FindUpwards<Widget>(static widget => !widget.Focusable) == null;

    /// <summary>Whether a click on the middle of the widget would reach it. Widgets in the scroll area `inside` count even if
    /// they are scrolled out of view.</summary>
    static bool CanReach(Widget widget, Widget? inside)
    {
        if (!widget.IsAlive || !widget.Running || !widget.CanScroll && !CanFocus(widget)) return false;
        RectangleF bounds = GetBounds(widget);
        Vector2 middle = new(bounds.X + bounds.Width / 2, bounds.Y + bounds.Height / 2);
        Node within = widget.Node;
        if (FindScrollArea(widget) is { } area && area == inside)
        {
            RectangleF visibleArea = GetBounds(area);
            middle = Vector2.Clamp(middle, new(visibleArea.Left + 2, visibleArea.Top + 2),
                new(visibleArea.Right - 2, visibleArea.Bottom - 2));
            within = area.Node;
        }
        return PointerEvents.Find(middle)?.IsSameOrBelow(within) == true;
    }

    static Widget? FindScrollArea(Widget widget) => PointerEvents.FindScrollArea(widget.Node.Parent);

    static RectangleF GetBounds(Widget widget)
    {
        Vector2 a = widget.ToScreen(default), b = widget.ToScreen(widget.Size), low = Vector2.Min(a, b),
            size = Vector2.Abs(b - a);
        return new(low.X, low.Y, size.X, size.Y);
    }

    /// <summary>The node before which the highlight is drawn. While it slides from one row to another, it is behind the text of
    /// both.</summary>
    internal static Node? HighlightBefore
    {
        get
        {
            if (current is not { Plated: true, IsAlive: true }) return null;
            return IsSliding && previous!.Node.Index < current.Node.Index ? previous.Node : current.Node;
        }
    }

    /// <summary>Whether the highlight slides: only from row to row, never sideways.</summary>
    static bool IsSliding =>
        App.Now - focusTime < slideTime && previous is { Plated: true, IsAlive: true }
        && previous.Node.Parent == current!.Node.Parent && MathF.Abs(previous.At.X - current.At.X) < 1;

    internal static void Draw(in DrawState state)
    {
        Widget widget = current!;
        RectangleF bounds = new(0, 0, widget.Size.X, widget.Size.Y);
        if (IsSliding)
        {
            float remaining = 1 - Tween.Evaluate(Ease.OutCubic, (float)((App.Now - focusTime) / slideTime));
            bounds.Offset(0, (previous!.At.Y - widget.At.Y) * remaining);
            bounds.Height += (previous.Size.Y - widget.Size.Y) * remaining;
        }
        Color color = App.Now - pressedTime < pressTime ? PressedHighlight : Highlight;
        widget.DrawRounded(state, bounds, 6, widget.GetColor(state, color, false));
    }
}
