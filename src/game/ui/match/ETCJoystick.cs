namespace Game;

public enum JoystickType { Dynamic, Static }

/// <summary>A stick on the screen. A dynamic one comes under the finger and follows it; a static one stays, and the thumb counts
/// from where it went down. What it says is read as an axis in the next tick.</summary>
public sealed class ETCJoystick : Component
{
    const int none = -1;
    /// <summary>The stick is pushed as far as it goes.</summary>
    const float full = 0.9f;

    public JoystickType joystickType { get; set; }
    public Widget? thumb { get; set; }
    /// <summary>Points where the stick is pushed.</summary>
    public Widget? arrow { get; set; }
    /// <summary>The names of its axes.</summary>
    public string horizontal { get; set; } = "Horizontal";
    public string vertical { get; set; } = "Vertical";
    /// <summary>Of its width.</summary>
    public float inputRadius { get; set; } = 0.4f;
    /// <summary>How far a dynamic thumb goes, in radii of the stick.</summary>
    public float dragRadius { get; set; } = 1.8f;

    public Action? onTouchStart { get; set; }
    public Action? onTouchUp { get; set; }
    /// <summary>Right and up positive, 1 is full.</summary>
    public Action<Vector2>? onMove { get; set; }

    Widget own = null!;
    Vector2 orgPosition, touchPos, thumbRest;
    int pointerId = none;
    float stickValue;
    bool published;

    /// <summary>From its centre, y up, in design pixels.</summary>
    public Vector2 thumbPosition { get; private set; }
    public float stickState => Math.Clamp(stickValue, 0, 1);
    public bool IsHeld => pointerId != none;

    protected override void OnCreate()
    {
        own = Node.Need<Widget>();
        (orgPosition, thumbRest) = (own.At, thumb?.At ?? default);
        Node.Touched += OnTouched;
    }

    protected override void OnDisable() => Release();

    public float GetRadius() => own.Size.X * (joystickType == JoystickType.Static ? inputRadius + 0.02f : inputRadius);

    public void SetInputRadius(float value) => inputRadius = value;
    public void SetDragRadius(float value) => dragRadius = value;

    public void SetJoystickType(JoystickType type)
    {
        joystickType = type;
        if (type == JoystickType.Static) own.At = orgPosition;
    }

    /// <summary>What the player has chosen.</summary>
    public void UpdateSetting()
    {
        GameSettings settings = GameSettings.Instance;
        SetJoystickType((JoystickType)Math.Clamp(settings.JoystickType, 0, 1));
        SetInputRadius(GameSettings.JoyStickInputRadius[settings.JoystickRadiusType]);
        SetDragRadius(GameSettings.JoyStickDragRadius[settings.JoystickRadiusType]);
    }

    void OnTouched(Pointer pointer)
    {
        if (pointer.Step == PointerStep.Down && pointerId == none)
        {
            (pointerId, touchPos) = (pointer.Id, pointer.Screen);
            if (joystickType == JoystickType.Dynamic) own.At = InParent(pointer.Screen);
            onTouchStart?.Invoke();
        }
        else if (pointer.Id != pointerId) return;
        else if (pointer.Step == PointerStep.Drag) Drag(pointer.Screen);
        else if (pointer.Step == PointerStep.Up) Release();
    }

    Vector2 InParent(Vector2 screen) => Node.Parent?.Find<Widget>()?.ToLocal(screen) ?? screen / Canvas.PixelScale;

    void Drag(Vector2 screen)
    {
        float radius = GetRadius();
        Vector2 way;
        if (joystickType == JoystickType.Static)
        {
            way = (screen - touchPos) / Canvas.PixelScale;
            way.Y = -way.Y;
            way = new(MathF.Floor(way.X), MathF.Floor(way.Y));
            if (way.Length() > radius) way *= radius / way.Length();
        }
        else
        {
            Vector2 finger = InParent(screen), from = finger - own.At;
            float distance = from.Length(), reach = radius * dragRadius, leash = 0.7f * radius + reach;
            // The stick is pulled after a finger that runs away.
            if (distance > leash) own.At = finger - from * (leash / distance);
            // Exactly on its centre a finger points nowhere.
            way = distance < 0.5f ? default : new Vector2(from.X, -from.Y) * (reach / distance);
            way = new(MathF.Floor(way.X), MathF.Floor(way.Y));
        }
        thumbPosition = way;
        stickValue = radius > 0 ? way.Length() / radius : 0;
        ShowThumb(radius);
    }

    void ShowThumb(float radius)
    {
        if (thumb != null)
        {
            Vector2 at = thumbPosition.Length() > radius ? thumbPosition * (radius / thumbPosition.Length()) : thumbPosition;
            thumb.At = thumbRest + new Vector2(at.X, -at.Y);
        }
        if (arrow == null) return;
        arrow.Visible = stickState >= full;
        arrow.Node.Angles = new(0, 0, MathF.Atan2(thumbPosition.Y, thumbPosition.X) * 180 / MathF.PI);
    }

    void Release()
    {
        if (pointerId == none) return;
        (pointerId, thumbPosition, stickValue) = (none, default, 0);
        if (joystickType == JoystickType.Dynamic) own.At = orgPosition;
        ShowThumb(1);
        Publish(default);
        onTouchUp?.Invoke();
    }

    protected override void OnLateUpdate()
    {
        if (pointerId == none) return;
        float radius = GetRadius();
        Vector2 axis = radius > 0 ? thumbPosition / radius : default;
        // A thumb that went further says no more, and points where it did.
        if (axis.Length() > 1) axis = Vector2.Normalize(axis);
        Publish(axis);
        if (axis != default) onMove?.Invoke(axis);
    }

    /// <summary>A stick that rests leaves the axes to keys and pad.</summary>
    void Publish(Vector2 axis)
    {
        if (axis == default && !published) return;
        published = axis != default;
        Input.Set(horizontal, axis.X);
        Input.Set(vertical, axis.Y);
    }
}

/// <summary>A button for fingers: its control is held as long as the finger, wherever it slides.</summary>
public sealed class TouchButton : Component
{
    static readonly Color ink = new(0.043f, 0.067f, 0.11f, 1);

    public string control { get; set; } = "";
    public bool IsHeld { get; private set; }

    protected override void OnCreate() => Node.Touched += pointer =>
    {
        if (pointer.Step == PointerStep.Down) Hold(true);
        else if (pointer.Step == PointerStep.Up) Hold(false);
    };

    protected override void OnDisable()
    {
        if (IsHeld) Hold(false);
    }

    void Hold(bool held)
    {
        IsHeld = held;
        Input.Set(control, held ? 1 : 0);
        // It may go while a finger is on it.
        if (Node.Find<Widget>("plate") is not { } plate) return;
        plate.Visible = held;
        Node.Need<Text>("title").Color = held ? ink : Color.One;
    }
}

/// <summary>Hands touches of a part on to the button above it.</summary>
public sealed class ETCBtnExtend : Component
{
    TouchButton? button;

    protected override void OnCreate()
    {
        for (Node? at = Node; at != null && button == null; at = at.Parent) button = at.Find<TouchButton>();
        // A touched part tells its parents by itself; what lies elsewhere is sent on.
        if (button != null && button.Node != Node && !IsBelow(button.Node))
            Node.Touched += pointer => button.Node.Touched?.Invoke(pointer);
    }

    bool IsBelow(Node top)
    {
        for (Node? at = Node; at != null; at = at.Parent)
            if (at == top) return true;
        return false;
    }
}
