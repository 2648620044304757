namespace Engine;

public enum PointerStep { Enter, Down, Drag, Up, Leave }

/// <summary>A finger or the mouse.</summary>
public sealed class Pointer
{
    internal Vector2 Start;
    internal double PressTime;
    internal Node? Pressed;
    /// <summary>The scroll area that the pointer drags.</summary>
    internal Widget? Dragged;

    /// <summary>0: the mouse; otherwise a finger.</summary>
    public int Id { get; internal init; }
    /// <summary>Whether this pointer is a finger. Touch screens that act as a mouse are recognised by a resting pointer that is
    /// suddenly pressed elsewhere.</summary>
    public bool IsFinger { get; internal set; }
    internal int RestingTicks;
    /// <summary>Distance moved since the last tick, and whether the widget under the pointer has yet to get the focus.</summary>
    internal float Distance;
    internal bool IsFocusPending;
    /// <summary>Position in pixels of the window, from its top left corner.</summary>
    public Vector2 Screen { get; internal set; }
    public PointerStep Step { get; internal set; }
    public Node? Hovered { get; internal set; }
    /// <summary>The node that gets all events until `Up`. A handler can change it.</summary>
    public Node? Target { get; set; }
    public bool Held { get; internal set; }
}

/// <summary>Sends pointer events to the widget under the pointer: the front one first, then its parents.</summary>
static class PointerEvents
{
    const float dragThreshold = 8, wheelStep = 90;
    /// <summary>Seconds after which the cursor of a resting mouse is hidden.</summary>
    const int hideAfter = 3;
    /// <summary>Speed of the mouse, in pixels per second, above which it does not move the focus.</summary>
    const float maxFocusSpeed = 350;

    static readonly Pointer mouse = new();
    static readonly List<Pointer> pointers = [mouse];
    /// <summary>Whether code moves the mouse, and the real one is ignored.</summary>
    internal static bool IsSimulated { get; set; }
    static Widget? scrolling;
    static Vector2 scrollTo;

    internal static IReadOnlyList<Pointer> Pointers => pointers;

    internal static void Tick()
    {
        foreach (Canvas canvas in Canvas.InOrder) canvas.FitToWindow();
        if (App.HasWindow)
        {
            UpdateFingers(InputDevices.GetFingers());
            // While fingers touch the screen, the mouse only repeats the first of them.
            if (pointers.Count == 1 && !IsSimulated) Move(mouse, InputDevices.Pointer, InputDevices.Value("mouse:Left") > 0);
            Window.IsCursorVisible = !IsIdle(mouse);
            Window.HasHandCursor = FindClickable(mouse.Hovered.Alive()) != null;
        }
        if (Input.Axis("mouse:wheel") is not 0 and var turned)
            Scroll(FindScrollArea(Find(mouse.Screen)), new(0, -turned * wheelStep));
        if (scrolling is not { IsAlive: true }) return;
        Vector2 remaining = scrollTo - scrolling.Scroll, before = scrolling.Scroll;
        scrolling.Scroll += remaining.Length() < 1 ? remaining : remaining * MathF.Min(1, 18 * App.Delta);
        if (scrolling.Scroll == before) scrolling = null;
    }

    /// <summary>Whether the mouse has rested for `hideAfter` seconds, as with users who play with the keys. It is then hidden,
    /// and points at nothing.</summary>
    static bool IsIdle(Pointer pointer) => pointer.Id == 0 && !pointer.Held && pointer.RestingTicks >= hideAfter * App.Rate;

    /// <summary>Scrolls smoothly, so that the eye can follow.</summary>
    internal static void Scroll(Widget? area, Vector2 distance)
    {
        if (area == null) return;
        if (scrolling != area) (scrolling, scrollTo) = (area, area.Scroll);
        scrollTo += distance;
    }

    /// <summary>Scrolls until the whole widget is visible.</summary>
    internal static void ScrollIntoView(Widget area, Widget inside)
    {
        Vector2 scale = new(Canvas.PixelScale);
        Vector2 from = (inside.ToScreen(default) - area.ToScreen(default)) / scale, to = from + inside.Size;
        float above = from.Y, below = to.Y - area.Size.Y;
        if (scrolling == area) (above, below) = (above - (scrollTo - area.Scroll).Y, below - (scrollTo - area.Scroll).Y);
        if (above < 0) Scroll(area, new(0, above));
        else if (below > 0) Scroll(area, new(0, below));
    }

    /// <summary>Returns the nearest scroll area, here or above.</summary>
    internal static Widget? FindScrollArea(Node? node) => node?.FindUpwards<Widget>(static widget => widget.CanScroll);

    /// <summary>Updates the pointers of all fingers. Each finger has its own until it is lifted.</summary>
    internal static void UpdateFingers(IReadOnlyList<(int Id, Vector2 At)> fingers)
    {
        for (int i = pointers.Count - 1; i > 0; i--)
        {
            Pointer pointer = pointers[i];
            if (fingers.Any(finger => finger.Id + 1 == pointer.Id)) continue;
            Move(pointer, pointer.Screen, false);
            pointers.RemoveAt(i);
        }
        foreach (var (id, at) in fingers)
        {
            Pointer? known = pointers.Find(pointer => pointer.Id == id + 1);
            if (known == null) pointers.Add(known = new() { Id = id + 1, IsFinger = true });
            Move(known, at, true);
        }
    }

    /// <summary>Detects whether the pointer is a finger on a touch screen: only a mouse has to move to where it clicks.</summary>
    static void DetectFinger(Pointer pointer, Vector2 screen, bool held)
    {
        const float jump = 50;
        const int minRest = 4;
        float distance = Vector2.Distance(pointer.Screen, screen);
        if (held && !pointer.Held) pointer.IsFinger = distance > jump && pointer.RestingTicks >= minRest;
        pointer.RestingTicks = distance > 0 ? 0 : pointer.RestingTicks + 1;
    }

    internal static void Move(Pointer pointer, Vector2 screen, bool held)
    {
        if (pointer.Id == 0) DetectFinger(pointer, screen, held);
        bool moved = pointer.Screen != screen;
        Vector2 last = pointer.Screen;
        pointer.Screen = screen;
        Node? under = !held && IsIdle(pointer) ? null : Find(screen);
        if (under != pointer.Hovered && pointer.Target == null)
        {
            if (pointer.Hovered.Alive() is { } left) Raise(left, pointer, PointerStep.Leave);
            pointer.Hovered = under;
            if (under != null) Raise(under, pointer, PointerStep.Enter);
            // A widget that appears under a resting mouse does not take the focus from the one chosen with the keys.
            pointer.IsFocusPending = moved;
        }
        pointer.Hovered = under;
        UpdateFocus(pointer, Vector2.Distance(last, screen), held);
        if (held && !pointer.Held) Press(pointer, under);
        else if (held && moved) Drag(pointer, last);
        else if (!held && pointer.Held) Release(pointer, under);
    }

    static void Press(Pointer pointer, Node? under)
    {
        pointer.Held = true;
        pointer.Start = pointer.Screen;
        pointer.PressTime = App.Now;
        pointer.Pressed = under;
        pointer.Target = null;
        if (under != null) Raise(under, pointer, PointerStep.Down);
        pointer.Dragged = pointer.Target == null ? FindScrollArea(under) : null;
        pointer.Target ??= under;
    }

    static void Drag(Pointer pointer, Vector2 last)
    {
        if (pointer.Dragged.Alive() is { } area
            && (pointer.Pressed == null || Vector2.Distance(pointer.Screen, pointer.Start) > dragThreshold * Canvas.PixelScale))
        {
            // Dragging a list does not click the row where the drag began.
            pointer.Pressed = null;
            scrolling = null;
            area.Scroll -= (pointer.Screen - last) / Canvas.PixelScale;
        }
        if (pointer.Target.Alive() is { } target) Raise(target, pointer, PointerStep.Drag);
    }

    static void Release(Pointer pointer, Node? under)
    {
        pointer.Held = false;
        Node? target = pointer.Target.Alive(), pressed = pointer.Pressed.Alive();
        if (target != null) Raise(target, pointer, PointerStep.Up);
        pointer.Target = pointer.Pressed = null;
        // A click into a text field only moves the caret: it takes a key to confirm the text.
        if (pressed?.Find<Widget>() is Text { Editable: true } text && under == pressed) text.MoveCaret(pointer.Screen);
        else if (pressed != null && FindClickable(pressed) is { } widget && FindClickable(under) == widget) Click(widget);
        Vector2 swipe = (pointer.Screen - pointer.Start) / Canvas.PixelScale;
        if (swipe.Length() > Input.SwipeLength && App.Now - pointer.PressTime < 0.4)
            Input.Swipe(Vector2.Normalize(new(swipe.X, -swipe.Y)));
    }

    /// <summary>Moves the focus to what is under the pointer. On its way from a row to the buttons for it, the mouse passes over
    /// other rows: they only get the focus if it slows down.</summary>
    static void UpdateFocus(Pointer pointer, float distance, bool held)
    {
        float speed = MathF.Max(distance, pointer.Distance) / App.Delta / Canvas.PixelScale;
        pointer.Distance = distance;
        if (!pointer.IsFocusPending || pointer.Id == 0 && !held && speed >= maxFocusSpeed) return;
        pointer.IsFocusPending = !Focus.OnPointer(pointer.Hovered, held);
    }

    /// <summary>Returns the nearest widget, here or above, that handles clicks.</summary>
    static Widget? FindClickable(Node? node) =>
        node?.FindUpwards<Widget>(static widget => widget is { Clicked: not null, Touchable: true });

    /// <summary>Clicks a widget. An exception in its handler is logged and does not end the game.</summary>
    internal static void Click(Widget widget) => Invoke(widget, widget.Click, "clicked");

    internal static void Invoke(Widget widget, Action? call, string eventName)
    {
        string path = widget.Node.Path;
        try { call?.Invoke(); }
        catch (Exception fault) { Log.Error($"{path}, {eventName}", fault); }
    }

    static void Raise(Node node, Pointer pointer, PointerStep step)
    {
        pointer.Step = step;
        for (Node? at = node; at != null; at = at.Parent)
            try { at.Touched?.Invoke(pointer); }
            catch (Exception fault) { Log.Error($"{at.Path}, touched", fault); }
    }

    internal static Node? Find(Vector2 screen)
    {
        Canvas[] all = Canvas.InOrder;
        for (int i = all.Length - 1; i >= 0; i--)
            if (Find(all[i].Node, screen) is { } found) return found;
        return null;
    }

    static Node? Find(Node node, Vector2 screen)
    {
        if (!node.ActiveInTree) return null;
        Widget? widget = node.Find<Widget>();
        if (widget is { Visible: false } or { Touchable: false } or { Enabled: false }) return null;
        if (widget is { Clips: true } && !widget.Contains(widget.ToLocal(screen))) return null;
        for (int i = node.Children.Count - 1; i >= 0; i--)
            if (Find(node.Children[i], screen) is { } found) return found;
        if (widget == null || !(widget.BlocksPointer || widget.Clicked != null || node.Touched != null)) return null;
        return widget.Contains(widget.ToLocal(screen)) ? node : null;
    }
}
