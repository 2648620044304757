using System.Drawing;

namespace Engine;

/// <summary>Keyboard focus: the widget that Enter clicks. Arrow keys and gamepad move the focus, the mouse takes it along, and a
/// highlight is drawn behind the widget. It can only reach what a click can reach: nothing that is hidden, disabled or
/// covered.</summary>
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

    /// <summary>Whether the user is typing text: then letters are no commands.</summary>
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
        if (current is Text { Editable: true } text) text.Type(direction);
        if (direction != default) Move(direction);
        if (IsActivated() && current != null)
        {
            pressedTime = App.Now;
            Touch.Click(current);
        }
    }

    static bool IsActivated() => Input.Pressed("key:Enter") | Input.Pressed("key:KpEnter") | Input.Pressed("pad:A")
        | (Input.Pressed("key:Space") && !IsTyping);

    /// <summary>Returns a direction when it is pressed, then repeatedly while it is held.</summary>
    static Vector2 GetDirection()
    {
        Vector2 way = new(Side("key:Right", "pad:Right", "pad:LeftX") - Side("key:Left", "pad:Left", "pad:LeftX", -1),
            Side("key:Down", "pad:Down", "pad:LeftY", -1) - Side("key:Up", "pad:Up", "pad:LeftY"));
        if (way.Y != 0) way.X = 0;
        if (way == heldDirection && (way == default || App.Now < nextRepeatTime)) return default;
        nextRepeatTime = App.Now + (way == heldDirection ? nextRepeat : firstRepeat);
        return heldDirection = way;

        // Reads all of them, as only controls that were read are tracked for the next tick.
        static int Side(string key, string pad, string stick, int sign = 1) =>
            Input.Held(key) | Input.Held(pad) | Input.Axis(stick) * sign > 0.5f ? 1 : 0;
    }

    static void Move(Vector2 direction)
    {
        Widget at = current!;
        if (direction.X != 0 && at.HandleSideKey((int)direction.X)) return;
        requested = null;
        RectangleF here = GetBounds(at);
        Widget? best = null, last = null, area = FindScrollArea(at);
        float bestScore = float.MaxValue, furthestBack = 0;
        foreach (Widget one in All())
        {
            if (one == at) continue;
            RectangleF there = GetBounds(one);
            // `along`: the gap between both widgets in this direction; `beside`: the gap across it.
            float along = direction.X > 0 ? there.Left - here.Right : direction.X < 0
                ? here.Left - there.Right : direction.Y > 0 ? there.Top - here.Bottom : here.Top - there.Bottom;
            float beside = direction.X != 0 ? Gap(here.Top, here.Bottom, there.Top, there.Bottom) : Gap(here.Left, here.Right,
                there.Left, there.Right);
            float back = -along - (direction.X != 0 ? here.Width + there.Width : here.Height + there.Height);
            if (back >= -2 && beside <= 0 && back >= furthestBack && one.Visible && one.Node.Parent == at.Node.Parent)
                (furthestBack, last) = (back, one);
            // Of two widgets at the same distance, the one whose centre is closer to this direction wins.
            float off = direction.X != 0 ? Middle(there.Top, there.Bottom) - Middle(here.Top, here.Bottom)
                : Middle(there.Left, there.Right) - Middle(here.Left, here.Right);
            float score = MathF.Max(along, 0) + 5 * beside + 0.1f * MathF.Abs(off);
            if (along < -0.3f * (direction.X != 0 ? there.Width : there.Height) || score >= bestScore || !CanReach(one, area)) continue;
            (bestScore, best) = (score, one);
        }
        // After the last widget comes the first.
        best ??= last != null && CanReach(last, area) ? last : null;
        if (best != null) MoveTo(best);
        else if (direction.Y != 0) Touch.Scroll(area ?? Widget.All.Find(one => one.CanScroll && CanReach(one, null)), direction * 60);
    }

    static float Middle(float a, float b) => (a + b) / 2;

    static float Gap(float a, float b, float c, float d) => MathF.Max(0, MathF.Max(c - b, a - d));

    /// <summary>Keeps the focus on a row that the user has clicked to look at it. On the way to its buttons the mouse passes over
    /// other rows, which need a click or a key from now on.</summary>
    public static void Hold(Widget? row) => heldRow = row;

    /// <summary>Moves the focus to what the mouse has moved onto or presses. Returns false if only a press would do
    /// that.</summary>
    internal static bool OnPointer(Node? under, bool presses)
    {
        for (; under != null; under = under.Parent)
            if (under.Find<Widget>() is { } widget && CanFocus(widget))
            {
                if (!presses && current != null && heldRow == current && widget.Node.Parent == current.Node.Parent) return false;
                requested = null;
                MoveTo(widget);
                return true;
            }
        return true;
    }

    static void MoveTo(Widget? to)
    {
        if (to == requested) requested = null;
        if (to == current) return;
        history.RemoveAll(one => !one.IsAlive || one == current || one == to);
        if (current is { IsAlive: true }) history.Add(current);
        if (history.Count > maxHistory) history.RemoveAt(0);
        (previous, current, focusTime) = (current.Alive(), to, App.Now);
        if (to == null) return;
        for (Node? at = to.Node; at?.Parent != null; at = at.Parent)
            if (at.Parent.Find<ListView>() is { } list) list.OnRowFocused(at.Find<Widget>());
        if (FindScrollArea(to) is { } area) Touch.Show(area, to);
        Touch.Invoke(to, to.Entered, "entered");
    }

    /// <summary>Returns the widget that had the focus last and can still be reached, else the first one in reading
    /// order.</summary>
    static Widget? FindFallback()
    {
        history.RemoveAll(static one => !one.IsAlive);
        for (int i = history.Count - 1; i >= 0; i--)
            if (CanReach(history[i], null)) return history[i];
        Widget? first = null;
        foreach (Widget one in All())
            if ((first == null || Before(GetBounds(one), GetBounds(first))) && CanReach(one, null)) first = one;
        return first;

        static bool Before(RectangleF a, RectangleF b) => MathF.Abs(a.Top - b.Top) > 8 ? a.Top < b.Top : a.Left < b.Left;
    }

    static IEnumerable<Widget> All() => Widget.All.Where(CanFocus);

    static bool CanFocus(Widget one)
    {
        if (one.Clicked == null && one.Turned == null && one is not (Slider { Touchable: true } or Text { Editable: true }))
            return false;
        for (Node? at = one.Node; at != null; at = at.Parent)
            if (at.Find<Widget>() is { Focusable: false }) return false;
        return true;
    }

    /// <summary>Whether a click would reach it. Widgets in the same scroll area count even if they are scrolled out of
    /// view.</summary>
    static bool CanReach(Widget one, Widget? inside)
    {
        if (!one.IsAlive || !one.Running || !one.CanScroll && !CanFocus(one)) return false;
        RectangleF place = GetBounds(one);
        Vector2 middle = new(place.X + place.Width / 2, place.Y + place.Height / 2);
        Node within = one.Node;
        if (FindScrollArea(one) is { } area && area == inside)
        {
            RectangleF window = GetBounds(area);
            middle = Vector2.Clamp(middle, new(window.Left + 2, window.Top + 2), new(window.Right - 2, window.Bottom - 2));
            within = area.Node;
        }
        return Touch.Find(middle)?.IsSameOrBelow(within) == true;
    }

    static Widget? FindScrollArea(Widget one)
    {
        for (Node? at = one.Node.Parent; at != null; at = at.Parent)
            if (at.Find<Widget>() is { CanScroll: true } area) return area;
        return null;
    }

    static RectangleF GetBounds(Widget one)
    {
        Vector2 a = one.ToScreen(default), b = one.ToScreen(one.Size), low = Vector2.Min(a, b), size = Vector2.Abs(b - a);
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
        App.Now - focusTime < slideTime && previous is { Plated: true, IsAlive: true } && previous.Node.Parent == current!.Node.Parent
        && MathF.Abs(previous.At.X - current.At.X) < 1;

    internal static void Draw(in DrawState brush)
    {
        Widget at = current!;
        RectangleF place = new(0, 0, at.Size.X, at.Size.Y);
        if (IsSliding)
        {
            float left = 1 - Tween.At(Ease.OutCubic, (float)((App.Now - focusTime) / slideTime));
            place.Offset(0, (previous!.At.Y - at.At.Y) * left);
            place.Height += (previous.Size.Y - at.Size.Y) * left;
        }
        at.DrawRounded(at.Node.ChildTransform, brush, place, 6, at.GetColor(brush, App.Now - pressedTime < pressTime ? PressedHighlight : Highlight, false));
    }
}
