using System.Drawing;

namespace Engine;

/// <summary>Keyboard focus: the widget that Enter clicks. Arrow keys and gamepad move the focus, the mouse takes it along, and a
/// highlight is drawn behind the widget. It can only reach what a click can reach: nothing that is hidden, disabled or
/// covered.</summary>
public static class Focus
{
    const float glide = 0.1f, press = 0.08f, firstRepeat = 0.4f, nextRepeat = 0.09f;
    const int remembered = 16;

    /// <summary>Colours of the highlight, of the highlight while it is pressed, of the text on it, and of the mark beside a
    /// selected row while the focus is elsewhere.</summary>
    public static Color Plate { get; set; } = new(0.957f, 0.965f, 0.976f, 1);
    public static Color PressedPlate { get; set; } = new(0.875f, 0.898f, 0.933f, 1);
    public static Color Ink { get; set; } = new(0.043f, 0.067f, 0.11f, 1);
    public static Color Mark { get; set; } = new(0.957f, 0.965f, 0.976f, 1);

    static readonly List<Widget> earlier = [];
    static Widget? now, wanted, from, kept;
    static Vector2 held;
    static double next, since, pressedAt = -1;

    public static Widget? Now => now.Alive();

    /// <summary>Whether the user is typing text: then letters are no commands.</summary>
    internal static bool IsTyping => Now is Text { Editable: true };

    /// <summary>Gives the focus to a widget as soon as it can be reached: a panel may request it before it is visible.</summary>
    internal static void Want(Widget? widget)
    {
        wanted = widget;
        if (widget == null) now = null;
        else if (widget.Node != null && Reaches(widget, Area(widget))) Set(widget);
    }

    internal static void Tick()
    {
        if (wanted != null && Reaches(wanted, Area(wanted))) Set(wanted);
        else if (now == null || !Reaches(now, Area(now))) Set(Fallback());
        Vector2 way = Way();
        if (now == null)
        {
            // A key held while there was nothing to choose, as in a match, must not affect what appears next.
            next = double.MaxValue;
            return;
        }
        if (now is Text { Editable: true } text) text.Type(way);
        if (way != default) Move(way);
        if (Chosen() && now != null)
        {
            pressedAt = App.Now;
            Touch.Click(now);
        }
    }

    static bool Chosen() => Input.Pressed("key:Enter") | Input.Pressed("key:KpEnter") | Input.Pressed("pad:A")
        | (Input.Pressed("key:Space") && !IsTyping);

    /// <summary>Returns a direction when it is pressed, then repeatedly while it is held.</summary>
    static Vector2 Way()
    {
        Vector2 way = new(Side("key:Right", "pad:Right", "pad:LeftX") - Side("key:Left", "pad:Left", "pad:LeftX", -1),
            Side("key:Down", "pad:Down", "pad:LeftY", -1) - Side("key:Up", "pad:Up", "pad:LeftY"));
        if (way.Y != 0) way.X = 0;
        if (way == held && (way == default || App.Now < next)) return default;
        next = App.Now + (way == held ? nextRepeat : firstRepeat);
        return held = way;

        // Reads all of them, as only controls that were read are tracked for the next tick.
        static int Side(string key, string pad, string stick, int sign = 1) =>
            Input.Held(key) | Input.Held(pad) | Input.Axis(stick) * sign > 0.5f ? 1 : 0;
    }

    static void Move(Vector2 way)
    {
        Widget at = now!;
        if (way.X != 0 && at.Turn((int)way.X)) return;
        wanted = null;
        RectangleF here = Place(at);
        Widget? best = null, last = null, area = Area(at);
        float least = float.MaxValue, furthest = 0;
        foreach (Widget one in All())
        {
            if (one == at) continue;
            RectangleF there = Place(one);
            // `along`: the gap between both widgets in this direction; `beside`: the gap across it.
            float along = way.X > 0 ? there.Left - here.Right : way.X < 0
                ? here.Left - there.Right : way.Y > 0 ? there.Top - here.Bottom : here.Top - there.Bottom;
            float beside = way.X != 0 ? Gap(here.Top, here.Bottom, there.Top, there.Bottom) : Gap(here.Left, here.Right,
                there.Left, there.Right);
            float back = -along - (way.X != 0 ? here.Width + there.Width : here.Height + there.Height);
            if (back >= -2 && beside <= 0 && back >= furthest && one.Visible && one.Node.Parent == at.Node.Parent)
                (furthest, last) = (back, one);
            // Of two widgets at the same distance, the one whose centre is closer to this direction wins.
            float off = way.X != 0 ? Middle(there.Top, there.Bottom) - Middle(here.Top, here.Bottom)
                : Middle(there.Left, there.Right) - Middle(here.Left, here.Right);
            float score = MathF.Max(along, 0) + 5 * beside + 0.1f * MathF.Abs(off);
            if (along < -0.3f * (way.X != 0 ? there.Width : there.Height) || score >= least || !Reaches(one, area)) continue;
            (least, best) = (score, one);
        }
        // After the last widget comes the first.
        best ??= last != null && Reaches(last, area) ? last : null;
        if (best != null) Set(best);
        else if (way.Y != 0) Touch.Scroll(area ?? Widget.All.Find(one => one.Scrolls && Reaches(one, null)), way * 60);
    }

    static float Middle(float a, float b) => (a + b) / 2;

    static float Gap(float a, float b, float c, float d) => MathF.Max(0, MathF.Max(c - b, a - d));

    /// <summary>Keeps the focus on a row that the user has clicked to look at it. On the way to its buttons the mouse passes over
    /// other rows, which need a click or a key from now on.</summary>
    public static void Hold(Widget? row) => kept = row;

    /// <summary>Moves the focus to what the mouse has moved onto or presses. Returns false if only a press would do
    /// that.</summary>
    internal static bool Point(Node? under, bool presses)
    {
        for (; under != null; under = under.Parent)
            if (under.Find<Widget>() is { } widget && Takes(widget))
            {
                if (!presses && now != null && kept == now && widget.Node.Parent == now.Node.Parent) return false;
                wanted = null;
                Set(widget);
                return true;
            }
        return true;
    }

    static void Set(Widget? to)
    {
        if (to == wanted) wanted = null;
        if (to == now) return;
        earlier.RemoveAll(one => !one.IsAlive || one == now || one == to);
        if (now is { IsAlive: true }) earlier.Add(now);
        if (earlier.Count > remembered) earlier.RemoveAt(0);
        (from, now, since) = (now.Alive(), to, App.Now);
        if (to == null) return;
        for (Node? at = to.Node; at?.Parent != null; at = at.Parent)
            if (at.Parent.Find<ListView>() is { } list) list.Reach(at.Find<Widget>());
        if (Area(to) is { } area) Touch.Show(area, to);
        Touch.Call(to, to.Entered, "entered");
    }

    /// <summary>Returns the widget that had the focus last and can still be reached, else the first one in reading
    /// order.</summary>
    static Widget? Fallback()
    {
        earlier.RemoveAll(static one => !one.IsAlive);
        for (int i = earlier.Count - 1; i >= 0; i--)
            if (Reaches(earlier[i], null)) return earlier[i];
        Widget? first = null;
        foreach (Widget one in All())
            if ((first == null || Before(Place(one), Place(first))) && Reaches(one, null)) first = one;
        return first;

        static bool Before(RectangleF a, RectangleF b) => MathF.Abs(a.Top - b.Top) > 8 ? a.Top < b.Top : a.Left < b.Left;
    }

    static IEnumerable<Widget> All() => Widget.All.Where(Takes);

    static bool Takes(Widget one)
    {
        if (one.Clicked == null && one.Turned == null && one is not (Slider { Touchable: true } or Text { Editable: true }))
            return false;
        for (Node? at = one.Node; at != null; at = at.Parent)
            if (at.Find<Widget>() is { Focusable: false }) return false;
        return true;
    }

    /// <summary>Whether a click would reach it. Widgets in the same scroll area count even if they are scrolled out of
    /// view.</summary>
    static bool Reaches(Widget one, Widget? inside)
    {
        if (!one.IsAlive || !one.Running || !one.Scrolls && !Takes(one)) return false;
        RectangleF place = Place(one);
        Vector2 middle = new(place.X + place.Width / 2, place.Y + place.Height / 2);
        Node within = one.Node;
        if (Area(one) is { } area && area == inside)
        {
            RectangleF window = Place(area);
            middle = Vector2.Clamp(middle, new(window.Left + 2, window.Top + 2), new(window.Right - 2, window.Bottom - 2));
            within = area.Node;
        }
        return Touch.Find(middle)?.IsBelow(within) == true;
    }

    static Widget? Area(Widget one)
    {
        for (Node? at = one.Node.Parent; at != null; at = at.Parent)
            if (at.Find<Widget>() is { Scrolls: true } area) return area;
        return null;
    }

    static RectangleF Place(Widget one)
    {
        Vector2 a = one.ToScreen(default), b = one.ToScreen(one.Size), low = Vector2.Min(a, b), size = Vector2.Abs(b - a);
        return new(low.X, low.Y, size.X, size.Y);
    }

    /// <summary>The node before which the highlight is drawn. While it slides from one row to another, it is behind the text of
    /// both.</summary>
    internal static Node? Under
    {
        get
        {
            if (now is not { Plated: true, IsAlive: true }) return null;
            return Glides && from!.Node.Index < now.Node.Index ? from.Node : now.Node;
        }
    }

    /// <summary>Whether the highlight slides: only from row to row, never sideways.</summary>
    static bool Glides =>
        App.Now - since < glide && from is { Plated: true, IsAlive: true } && from.Node.Parent == now!.Node.Parent
        && MathF.Abs(from.At.X - now.At.X) < 1;

    internal static void Draw(in Brush brush)
    {
        Widget at = now!;
        RectangleF place = new(0, 0, at.Size.X, at.Size.Y);
        if (Glides)
        {
            float left = 1 - Tween.At(Ease.OutCubic, (float)((App.Now - since) / glide));
            place.Offset(0, (from!.At.Y - at.At.Y) * left);
            place.Height += (from.Size.Y - at.Size.Y) * left;
        }
        at.Rounded(at.Node.Inside, brush, place, 6, at.Tint(brush, App.Now - pressedAt < press ? PressedPlate : Plate, false));
    }
}
