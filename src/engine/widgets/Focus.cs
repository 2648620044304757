using System.Drawing;

namespace Engine;

/// <summary>The one widget that Enter clicks. Arrow keys and pad move it, the mouse brings it along, and a plate lies under it.
/// Keys reach exactly what a click can reach: nothing that is hidden, off or covered.</summary>
public static class Focus
{
    const float glide = 0.1f, press = 0.08f, firstRepeat = 0.4f, nextRepeat = 0.09f;
    const int remembered = 16;

    /// <summary>The plate, while it is pressed, what is written on it, and the mark of a chosen row while the focus is
    /// elsewhere.</summary>
    public static Color Plate { get; set; } = new(0.957f, 0.965f, 0.976f, 1);
    public static Color PressedPlate { get; set; } = new(0.875f, 0.898f, 0.933f, 1);
    public static Color Ink { get; set; } = new(0.043f, 0.067f, 0.11f, 1);
    public static Color Mark { get; set; } = new(0.957f, 0.965f, 0.976f, 1);

    static readonly List<Widget> earlier = [];
    static Widget? now, wanted, from, kept;
    static Vector2 held;
    static double next, since, pressedAt = -1;

    public static Widget? Now => now.Alive();

    /// <summary>Somebody writes: letters are no commands then.</summary>
    internal static bool IsTyping => Now is Text { Editable: true };

    /// <summary>As soon as it can be reached: a panel may ask before it shows.</summary>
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
            // A key that is held while there is nothing to choose, as in a match, is not meant for what comes after it.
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

    /// <summary>At once, then again and again while it is held.</summary>
    static Vector2 Way()
    {
        Vector2 way = new(Side("key:Right", "pad:Right", "pad:LeftX") - Side("key:Left", "pad:Left", "pad:LeftX", -1),
            Side("key:Down", "pad:Down", "pad:LeftY", -1) - Side("key:Up", "pad:Up", "pad:LeftY"));
        if (way.Y != 0) way.X = 0;
        if (way == held && (way == default || App.Now < next)) return default;
        next = App.Now + (way == held ? nextRepeat : firstRepeat);
        return held = way;

        // All are asked: only what is asked for is known in the next tick.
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
            // How far it begins beyond this one, and how far it lies beside the way.
            float along = way.X > 0 ? there.Left - here.Right : way.X < 0
                ? here.Left - there.Right : way.Y > 0 ? there.Top - here.Bottom : here.Top - there.Bottom;
            float beside = way.X != 0 ? Gap(here.Top, here.Bottom, there.Top, there.Bottom) : Gap(here.Left, here.Right,
                there.Left, there.Right);
            float back = -along - (way.X != 0 ? here.Width + there.Width : here.Height + there.Height);
            if (back >= -2 && beside <= 0 && back >= furthest && one.Visible && one.Node.Parent == at.Node.Parent)
                (furthest, last) = (back, one);
            // Between two that are as near, the one whose middle lies on the way.
            float off = way.X != 0 ? Middle(there.Top, there.Bottom) - Middle(here.Top, here.Bottom)
                : Middle(there.Left, there.Right) - Middle(here.Left, here.Right);
            float score = MathF.Max(along, 0) + 5 * beside + 0.1f * MathF.Abs(off);
            if (along < -0.3f * (way.X != 0 ? there.Width : there.Height) || score >= least || !Reaches(one, area)) continue;
            (least, best) = (score, one);
        }
        // Behind the last one comes the first.
        best ??= last != null && Reaches(last, area) ? last : null;
        if (best != null) Set(best);
        else if (way.Y != 0) Touch.Scroll(area ?? Widget.All.Find(one => one.Scrolls && Reaches(one, null)), way * 60);
    }

    static float Middle(float a, float b) => (a + b) / 2;

    static float Gap(float a, float b, float c, float d) => MathF.Max(0, MathF.Max(c - b, a - d));

    /// <summary>He has clicked a row to look at it: on his way to what can be done with it the mouse passes over the others,
    /// which want a click or a key from now on.</summary>
    public static void Hold(Widget? row) => kept = row;

    /// <summary>The mouse has moved onto something, or presses it. False: it has to press.</summary>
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

    /// <summary>Whoever had it before what is gone now; else the first that one reads.</summary>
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

    /// <summary>A click would reach it. What is scrolled out of its area counts for those inside the area.</summary>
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

    /// <summary>Drawn before this node, so under its words and those of the row that the plate comes from.</summary>
    internal static Node? Under
    {
        get
        {
            if (now is not { Plated: true, IsAlive: true }) return null;
            return Glides && from!.Node.Index < now.Node.Index ? from.Node : now.Node;
        }
    }

    /// <summary>From row to row, never sideways.</summary>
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
