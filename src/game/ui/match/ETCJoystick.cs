namespace Game;

public enum JoystickType { Dynamic, Static }

/// <summary>What the radius of a stick is a part of.</summary>
public enum RadiusBase { Width, Height, UserDefined }

/// <summary>Where a dynamic stick may come under a finger.</summary>
public enum JoystickArea
{
    UserDefined, FullScreen, Left, Right, Top, Bottom, TopLeft, TopRight, BottomLeft, BottomRight,
}

/// <summary>A stick on the screen. A dynamic one comes under the finger and follows it; a static one stays, and the thumb counts
/// from where it went down. What it says is read as an axis in the next tick.</summary>
public sealed class ETCJoystick : Component
{
    const int none = -1;
    /// <summary>The stick is pushed as far as it goes.</summary>
    const float full = 0.9f;

    Widget own = null!;
    Widget? pressSprite, autoTag;
    Vector2 orgPosition, touchPos, thumbRest, oldTmpAxis;
    int pointerId = none;
    float stickValue;
    bool published;

    // What it is

    public JoystickType joystickType { get; set; } = JoystickType.Static;
    public JoystickArea joystickArea { get; set; } = JoystickArea.FullScreen;
    /// <summary>For an area of one's own.</summary>
    public Widget? userArea { get; set; }
    public Widget? thumb { get; set; }
    /// <summary>Points where the stick is pushed.</summary>
    public Widget? thumbArrow { get; set; }
    public ETCAxis axisX { get; } = new("Horizontal");
    public ETCAxis axisY { get; } = new("Vertical");
    public RadiusBase radiusBase { get; set; }
    /// <summary>In design pixels.</summary>
    public float radiusBaseValue { get; set; }
    public float inputRadius { get; set; } = 0.4f;
    /// <summary>How far a dynamic thumb goes, in radii of the stick.</summary>
    public float dragRadius { get; set; } = 1.8f;
    /// <summary>The thumb stays where it is let go.</summary>
    public bool IsNoReturnThumb { get; set; }
    /// <summary>A touch beside the middle already pushes it.</summary>
    public bool IsNoOffsetThumb { get; set; }
    /// <summary>Whoever is bound to the horizontal axis is turned and walked by it, in place of what the axes do.</summary>
    public bool isTurnAndMove { get; set; }
    /// <summary>Metres a second at full stick, and degrees that are added to the way.</summary>
    public float tmSpeed { get; set; } = 10;
    public float tmAdditionnalRotation { get; set; }
    /// <summary>How his pace grows with the way of the stick.</summary>
    public Ease tmMoveCurve { get; private set; }
    /// <summary>In metres a second.</summary>
    public Vector3 tmLastMove { get; private set; }
    /// <summary>Keys and pad move the thumb while no finger does.</summary>
    public bool enableKeySimulation { get; set; }
    /// <summary>Comes after whoever walks.</summary>
    public SmoothFollowCamera? cameraFollow { get; set; }

    // What it tells

    public Action? onMoveStart { get; set; }
    /// <summary>Right and up positive, 1 is full.</summary>
    public Action<Vector2>? onMove { get; set; }
    public Action<Vector2>? onMoveSpeed { get; set; }
    public Action? onMoveEnd { get; set; }
    public Action? onTouchStart { get; set; }
    public Action? onTouchUp { get; set; }
    /// <summary>Once, when it is pushed over the threshold.</summary>
    public Action? OnDownUp { get; set; }
    public Action? OnDownDown { get; set; }
    public Action? OnDownLeft { get; set; }
    public Action? OnDownRight { get; set; }
    /// <summary>As long as it stays there.</summary>
    public Action? OnPressUp { get; set; }
    public Action? OnPressDown { get; set; }
    public Action? OnPressLeft { get; set; }
    public Action? OnPressRight { get; set; }

    /// <summary>From its centre, y up, in design pixels.</summary>
    public Vector2 thumbPosition { get; private set; }
    public float stickState => Math.Clamp(stickValue, 0, 1);
    public float GetStickState() => stickState;
    public bool isOnTouch => pointerId != none;
    /// <summary>False while the computer plays.</summary>
    public bool normalState { get; private set; } = true;

    protected override void OnCreate()
    {
        own = Node.Need<Widget>();
        (pressSprite, autoTag) = (Node.Find<Widget>("pressBg"), Node.Find<Widget>("Auto"));
        (orgPosition, thumbRest) = (own.At, thumb?.At ?? default);
        InitCurve();
        Node.Touched += OnTouched;
    }

    public void InitCurve()
    {
        axisX.InitCurve();
        axisY.InitCurve();
        InitTurnMoveCurve();
    }

    public void InitTurnMoveCurve() => tmMoveCurve = Ease.InOutSine;

    protected override void OnDisable() => ReleaseStick();

    public float GetRadius()
    {
        float part = joystickType == JoystickType.Static ? inputRadius + 0.02f : inputRadius;
        return radiusBase switch
        {
            RadiusBase.Width => own.Size.X * part,
            RadiusBase.Height => own.Size.Y * part,
            RadiusBase.UserDefined => radiusBaseValue,
            _ => 0,
        };
    }

    public void SetInputRadius(float value) => inputRadius = value;
    public void SetDragRadius(float value) => dragRadius = value;

    public void SetJoystickType(JoystickType type)
    {
        joystickType = type;
        if (type == JoystickType.Static && isOnTouch) own.At = orgPosition;
    }

    /// <summary>What the player has chosen.</summary>
    public void UpdateSetting()
    {
        GameSettings settings = GameSettings.Instance;
        SetJoystickType((JoystickType)Math.Clamp(settings.JoystickType, 0, 1));
        SetInputRadius(GameSettings.JoyStickInputRadius[settings.JoystickRadiusType]);
        SetDragRadius(GameSettings.JoyStickDragRadius[settings.JoystickRadiusType]);
    }

    // Looks

    public void SetJoyStickImageToNormal()
    {
        if (pressSprite != null) pressSprite.Visible = false;
        if (thumbArrow != null) thumbArrow.Visible = false;
    }

    public void ChangeJoyToNormal() => ShowState(true);

    /// <summary>It says that the computer plays; to push it takes over.</summary>
    public void ChangeJoyToAuto() => ShowState(false);

    void ShowState(bool normal)
    {
        normalState = normal;
        if (autoTag != null) autoTag.Visible = !normal && !isOnTouch;
        if (thumb != null) thumb.Visible = normal || isOnTouch;
    }

    // Fingers

    void OnTouched(Pointer pointer)
    {
        if (pointer.Step == PointerStep.Down) Take(pointer);
        else if (pointer.Id != pointerId) return;
        else if (pointer.Step == PointerStep.Drag) Drag(pointer.Screen);
        else if (pointer.Step == PointerStep.Up) ReleaseStick();
    }

    /// <summary>From here on it follows this finger, also one that has come down before.</summary>
    public void Take(Pointer pointer)
    {
        if (pointerId != none || joystickType == JoystickType.Dynamic && !IsScreenPointInArea(pointer.Screen)) return;
        // Where it lies when nobody holds it: the window may have another size than the last time.
        (orgPosition, pointerId, touchPos) = (own.At, pointer.Id, pointer.Screen);
        pointer.Target = Node;
        if (joystickType == JoystickType.Dynamic) own.At = InParent(pointer.Screen);
        else if (IsNoOffsetThumb) touchPos = own.ToScreen(own.Size / 2);
        if (pressSprite != null) pressSprite.Visible = true;
        ShowState(normalState);
        onTouchStart?.Invoke();
        if (IsNoOffsetThumb) Drag(pointer.Screen);
    }

    /// <summary>Of the window, or of an area of one's own.</summary>
    public bool IsScreenPointInArea(Vector2 screen)
    {
        if (joystickArea == JoystickArea.UserDefined)
            return userArea?.ToLocal(screen) is { X: >= 0, Y: >= 0 } at && at.X <= userArea.Size.X && at.Y <= userArea.Size.Y;
        bool left = screen.X < App.Width / 2f, right = screen.X > App.Width / 2f, top = screen.Y < App.Height / 2f,
            bottom = screen.Y > App.Height / 2f;
        return joystickArea switch
        {
            JoystickArea.FullScreen => true,
            JoystickArea.Left => left,
            JoystickArea.Right => right,
            JoystickArea.Top => top,
            JoystickArea.Bottom => bottom,
            JoystickArea.TopLeft => top && left,
            JoystickArea.TopRight => top && right,
            JoystickArea.BottomLeft => bottom && left,
            JoystickArea.BottomRight => bottom && right,
            _ => false,
        };
    }

    Vector2 InParent(Vector2 screen) => Node.Parent?.Find<Widget>()?.ToLocal(screen) ?? screen / Canvas.PixelScale;

    void Drag(Vector2 screen)
    {
        float radius = GetRadius();
        Vector2 way;
        if (joystickType == JoystickType.Static)
        {
            way = (screen - touchPos) / Canvas.PixelScale;
            way = Whole(new(way.X, -way.Y));
            if (way.Length() > radius) way *= radius / way.Length();
        }
        else
        {
            Vector2 finger = InParent(screen), from = finger - own.At;
            float distance = from.Length(), reach = radius * dragRadius, leash = 0.7f * radius + reach;
            // The stick is pulled after a finger that runs away.
            if (distance > leash) own.At = finger - from * (leash / distance);
            // Exactly on its centre a finger points nowhere.
            way = distance < 0.5f ? default : Whole(new Vector2(from.X, -from.Y) * (reach / distance));
        }
        thumbPosition = way;
        stickValue = radius > 0 ? way.Length() / radius : 0;
        ShowThumb(radius);
    }

    /// <summary>In whole pixels, and only where it can be pushed.</summary>
    Vector2 Whole(Vector2 way) => new(axisX.enable ? MathF.Floor(way.X) : 0, axisY.enable ? MathF.Floor(way.Y) : 0);

    void ShowThumb(float radius)
    {
        if (thumb != null)
        {
            Vector2 at = thumbPosition.Length() > radius ? thumbPosition * (radius / thumbPosition.Length()) : thumbPosition;
            thumb.At = thumbRest + new Vector2(at.X, -at.Y);
        }
        if (thumbArrow == null) return;
        // Around the thumb, however far that goes: below it nobody would see it.
        if (thumb != null) thumbArrow.At = thumb.At + thumb.Size / 2;
        thumbArrow.Visible = stickState >= full;
        thumbArrow.Node.Angles = new(0, 0, MathF.Atan2(thumbPosition.Y, thumbPosition.X) * 180 / MathF.PI);
    }

    void ReleaseStick()
    {
        if (pointerId == none) return;
        pointerId = none;
        if (!IsNoReturnThumb)
        {
            (thumbPosition, stickValue) = (default, 0);
            ShowThumb(1);
            axisX.axisState = axisY.axisState = AxisState.None;
        }
        if (joystickType == JoystickType.Dynamic) own.At = orgPosition;
        SetJoyStickImageToNormal();
        ShowState(normalState);
        if (!IsNoReturnThumb && !axisX.isEnertia && !axisY.isEnertia)
        {
            bool moved = oldTmpAxis != default;
            axisX.Reset();
            axisY.Reset();
            oldTmpAxis = default;
            Publish();
            if (moved) onMoveEnd?.Invoke();
        }
        onTouchUp?.Invoke();
    }

    // Each tick

    protected override void OnLateUpdate()
    {
        ResolveCameraLookAt();
        if (enableKeySimulation && !isOnTouch) SimulateKeys();
        if (isOnTouch || oldTmpAxis != default || thumbPosition != default) UpdateStick();
    }

    void UpdateStick()
    {
        float radius = GetRadius();
        Vector2 tmpAxis = radius > 0 ? thumbPosition / radius : default, before = oldTmpAxis;
        // A thumb that went further says no more, and points where it did.
        if (tmpAxis.Length() > 1) tmpAxis = Vector2.Normalize(tmpAxis);
        axisX.Update(tmpAxis.X);
        axisY.Update(tmpAxis.Y);
        Vector2 now = oldTmpAxis = new(axisX.axisValue, axisY.axisValue);
        Publish();
        if (now != default)
        {
            if (before == default) onMoveStart?.Invoke();
            if (isTurnAndMove) TurnAndMove(now);
            else
            {
                axisX.Act();
                axisY.Act();
            }
            onMove?.Invoke(now);
            onMoveSpeed?.Invoke(new(axisX.axisSpeedValue, axisY.axisSpeedValue));
        }
        else if (before != default) onMoveEnd?.Invoke();
        TellWay(axisX, before.X, (AxisState.DownRight, OnDownRight), (AxisState.PressRight, OnPressRight),
            (AxisState.DownLeft, OnDownLeft), (AxisState.PressLeft, OnPressLeft));
        TellWay(axisY, before.Y, (AxisState.DownUp, OnDownUp), (AxisState.PressUp, OnPressUp),
            (AxisState.DownDown, OnDownDown), (AxisState.PressDown, OnPressDown));
    }

    static void TellWay(ETCAxis axis, float before, (AxisState, Action?) down, (AxisState, Action?) press,
        (AxisState, Action?) downBack, (AxisState, Action?) pressBack)
    {
        (axis.axisState, Action? call) = axis.Push(before) switch
        {
            1 => down,
            2 => press,
            -1 => downBack,
            -2 => pressBack,
            _ => (AxisState.None, null),
        };
        call?.Invoke();
    }

    void SimulateKeys()
    {
        Vector2 keys = new(Input.Axis(axisX.inputAxis), Input.Axis(axisY.inputAxis));
        float radius = GetRadius();
        thumbPosition = keys / Math.Max(1, keys.Length()) * radius;
        stickValue = Math.Min(1, keys.Length());
        ShowThumb(radius);
    }

    void ResolveCameraLookAt()
    {
        if (cameraFollow.Alive() is { } camera && camera.target.Alive() == null) camera.target = axisX.directTransform;
    }

    void TurnAndMove(Vector2 way)
    {
        if (axisX.directTransform.Alive() is not { } who) return;
        float heading = MathF.Atan2(way.X, way.Y);
        who.Angles = new(0, heading * 180 / MathF.PI + tmAdditionnalRotation, 0);
        Vector3 ahead = Vector3.Transform(Vector3.UnitZ, Maths.FromAngles(who.Angles));
        tmLastMove = ahead * (Tween.At(tmMoveCurve, Math.Min(1, way.Length())) * tmSpeed);
        who.Position += tmLastMove * App.Delta;
    }

    /// <summary>A stick that rests leaves the axes to keys and pad.</summary>
    void Publish()
    {
        Vector2 axis = new(axisX.axisValue, axisY.axisValue);
        // What it has read from keys it must not say again.
        if (axis == default && !published || enableKeySimulation && axisX.name == axisX.inputAxis) return;
        published = axis != default;
        Input.Set(axisX.name, axis.X);
        Input.Set(axisY.name, axis.Y);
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

/// <summary>More room for a finger: a part of a button, or something beside it, that is touched in its place.</summary>
public sealed class ETCBtnExtend : Component
{
    protected override void OnCreate()
    {
        // Whoever listens is found by a finger. Below a button the touch climbs to it by itself.
        for (Node? at = Node; at != null; at = at.Parent)
            if (at.Find<TouchButton>() != null || at.Find<ETCJoystick>() != null)
            {
                Node.Touched += _ => { };
                return;
            }
    }
}
