namespace Game;

public enum JoystickType { Dynamic, Static }

/// <summary>How a joystick's radius is given: as a fraction of the widget's width or height, or in design pixels.</summary>
public enum RadiusBase { Width, Height, UserDefined }

/// <summary>The area where a dynamic joystick can appear under a finger.</summary>
public enum JoystickArea
{
    UserDefined, FullScreen, Left, Right, Top, Bottom, TopLeft, TopRight, BottomLeft, BottomRight,
}

/// <summary>An on-screen joystick. A dynamic one appears under the finger and follows it. A static one stays in place and
/// measures from where the finger came down. Its value can be read as input axes in the next tick.</summary>
public sealed class ETCJoystick : Component
{
    const int none = -1;
    /// <summary>Deflection from which on the stick counts as fully pushed.</summary>
    const float fullDeflection = 0.9f;

    Widget widget = null!;
    Widget? pressSprite, autoTag;
    Vector2 restPosition, touchPos, thumbRest, lastAxis;
    int pointerId = none;
    float stickValue;
    bool published;

    // Settings

    public JoystickType joystickType { get; set; } = JoystickType.Static;
    public JoystickArea joystickArea { get; set; } = JoystickArea.FullScreen;
    /// <summary>The area for `JoystickArea.UserDefined`.</summary>
    public Widget? userArea { get; set; }
    public Widget? thumb { get; set; }
    /// <summary>Points in the stick's direction when it is fully pushed.</summary>
    public Widget? thumbArrow { get; set; }
    public JoystickAxis axisX { get; } = new("Horizontal");
    public JoystickAxis axisY { get; } = new("Vertical");
    public RadiusBase radiusBase { get; set; }
    /// <summary>The radius in design pixels, for `RadiusBase.UserDefined`.</summary>
    public float radiusBaseValue { get; set; }
    /// <summary>The radius for the other kinds of `radiusBase`, as a fraction of the widget's width or height.</summary>
    public float inputRadius { get; set; } = 0.4f;
    /// <summary>How far the thumb of a dynamic joystick can move, in radii.</summary>
    public float dragRadius { get; set; } = 1.8f;
    /// <summary>Whether the thumb stays where it is released.</summary>
    public bool IsNoReturnThumb { get; set; }
    /// <summary>Whether a static joystick measures from its centre, so that a touch beside the centre already pushes
    /// it.</summary>
    public bool IsNoOffsetThumb { get; set; }
    /// <summary>Whether the stick turns and moves `axisX.movedNode`.</summary>
    public bool isTurnAndMove { get; set; }
    /// <summary>Metres per second at full deflection, and degrees added to the direction.</summary>
    public float tmSpeed { get; set; } = 10;
    public float tmAdditionnalRotation { get; set; }
    /// <summary>Response curve: how the speed grows with the deflection.</summary>
    public Ease tmMoveCurve { get; private set; }
    /// <summary>The last velocity, in metres per second.</summary>
    public Vector3 tmLastMove { get; private set; }
    /// <summary>Whether keys and gamepad move the thumb while no finger does.</summary>
    public bool enableKeySimulation { get; set; }
    /// <summary>A camera that is made to follow the moving node, unless it already follows another.</summary>
    public SmoothFollowCamera? cameraFollow { get; set; }

    // Events

    public Action? onMoveStart { get; set; }
    /// <summary>Receives both axes, from -1 to 1. Right and up are positive.</summary>
    public Action<Vector2>? onMove { get; set; }
    /// <summary>Receives the `axisSpeedValue` of both axes.</summary>
    public Action<Vector2>? onMoveSpeed { get; set; }
    public Action? onMoveEnd { get; set; }
    public Action? onTouchStart { get; set; }
    public Action? onTouchUp { get; set; }
    /// <summary>Called once when the stick is pushed beyond the threshold.</summary>
    public Action? OnDownUp { get; set; }
    public Action? OnDownDown { get; set; }
    public Action? OnDownLeft { get; set; }
    public Action? OnDownRight { get; set; }
    /// <summary>Called in every tick after `OnDownUp` and the like, until the stick is centred.</summary>
    public Action? OnPressUp { get; set; }
    public Action? OnPressDown { get; set; }
    public Action? OnPressLeft { get; set; }
    public Action? OnPressRight { get; set; }

    /// <summary>Position of the thumb relative to the joystick's centre, in design pixels, y up.</summary>
    public Vector2 thumbPosition { get; private set; }
    public float stickState => Math.Clamp(stickValue, 0, 1);
    public float GetStickState() => stickState;
    public bool isOnTouch => pointerId != none;
    /// <summary>Whether the user plays. False while the computer does.</summary>
    public bool normalState { get; private set; } = true;

    protected override void OnCreate()
    {
        widget = Node.Require<Widget>();
        (pressSprite, autoTag) = (Node.Find<Widget>("pressBg"), Node.Find<Widget>("Auto"));
        (restPosition, thumbRest) = (widget.At, thumb?.At ?? default);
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

    /// <summary>Returns the distance in design pixels at which the stick is fully pushed.</summary>
    public float GetRadius()
    {
        float radiusFraction = joystickType == JoystickType.Static ? inputRadius + 0.02f : inputRadius;
        return radiusBase switch
        {
            RadiusBase.Width => widget.Size.X * radiusFraction,
            RadiusBase.Height => widget.Size.Y * radiusFraction,
            RadiusBase.UserDefined => radiusBaseValue,
            _ => 0,
        };
    }

    public void SetInputRadius(float value) => inputRadius = value;
    public void SetDragRadius(float value) => dragRadius = value;

    public void SetJoystickType(JoystickType type)
    {
        joystickType = type;
        if (type == JoystickType.Static && isOnTouch) widget.At = restPosition;
    }

    /// <summary>Applies the user's settings.</summary>
    public void UpdateSetting()
    {
        GameSettings settings = GameSettings.Instance;
        SetJoystickType((JoystickType)Math.Clamp(settings.JoystickType, 0, 1));
        SetInputRadius(GameSettings.JoyStickInputRadius[settings.JoystickRadiusType]);
        SetDragRadius(GameSettings.JoyStickDragRadius[settings.JoystickRadiusType]);
    }

    // Appearance

    public void SetJoyStickImageToNormal()
    {
        if (pressSprite != null) pressSprite.Visible = false;
        if (thumbArrow != null) thumbArrow.Visible = false;
    }

    public void ChangeJoyToNormal() => ShowState(true);

    /// <summary>Shows that the computer plays. The user takes over by pushing the stick.</summary>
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
        if (pointer.Step == PointerStep.Down) CapturePointer(pointer);
        else if (pointer.Id != pointerId) return;
        else if (pointer.Step == PointerStep.Drag) Drag(pointer.Screen);
        else if (pointer.Step == PointerStep.Up) ReleaseStick();
    }

    /// <summary>Follows this finger from now on, even if it came down earlier.</summary>
    public void CapturePointer(Pointer pointer)
    {
        if (pointerId != none || joystickType == JoystickType.Dynamic && !IsScreenPointInArea(pointer.Screen)) return;
        // Store the resting position again, because the window may have been resized since the last touch.
        (restPosition, pointerId, touchPos) = (widget.At, pointer.Id, pointer.Screen);
        pointer.Target = Node;
        if (joystickType == JoystickType.Dynamic) widget.At = ToParentPosition(pointer.Screen);
        else if (IsNoOffsetThumb) touchPos = widget.ToScreen(widget.Size / 2);
        if (pressSprite != null) pressSprite.Visible = true;
        ShowState(normalState);
        onTouchStart?.Invoke();
        if (IsNoOffsetThumb) Drag(pointer.Screen);
    }

    /// <summary>Whether a point of the window is in the area where a dynamic joystick can appear.</summary>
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

    Vector2 ToParentPosition(Vector2 screen) => Node.Parent?.Find<Widget>()?.ToLocal(screen) ?? screen / Canvas.PixelScale;

    void Drag(Vector2 screen)
    {
        float radius = GetRadius();
        Vector2 offset;
        if (joystickType == JoystickType.Static)
        {
            offset = (screen - touchPos) / Canvas.PixelScale;
            offset = SnapToPixels(new(offset.X, -offset.Y));
            if (offset.Length() > radius) offset *= radius / offset.Length();
        }
        else
        {
            Vector2 finger = ToParentPosition(screen), from = finger - widget.At;
            float distance = from.Length(), reach = radius * dragRadius, maxDistance = 0.7f * radius + reach;
            // A finger that moves too far away pulls the joystick along.
            if (distance > maxDistance) widget.At = finger - from * (maxDistance / distance);
            // A finger exactly on the centre has no direction.
            offset = distance < 0.5f ? default : SnapToPixels(new Vector2(from.X, -from.Y) * (reach / distance));
        }
        thumbPosition = offset;
        stickValue = radius > 0 ? offset.Length() / radius : 0;
        ShowThumb(radius);
    }

    /// <summary>Rounds down to whole pixels, and ignores disabled axes.</summary>
    Vector2 SnapToPixels(Vector2 offset) =>
        new(axisX.isEnabled ? MathF.Floor(offset.X) : 0, axisY.isEnabled ? MathF.Floor(offset.Y) : 0);

    void ShowThumb(float radius)
    {
        if (thumb != null)
        {
            Vector2 at = thumbPosition.Length() > radius ? thumbPosition * (radius / thumbPosition.Length()) : thumbPosition;
            thumb.At = thumbRest + new Vector2(at.X, -at.Y);
        }
        if (thumbArrow == null) return;
        // The arrow follows the thumb, which would otherwise hide it.
        if (thumb != null) thumbArrow.At = thumb.At + thumb.Size / 2;
        thumbArrow.Visible = stickState >= fullDeflection;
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
        if (joystickType == JoystickType.Dynamic) widget.At = restPosition;
        SetJoyStickImageToNormal();
        ShowState(normalState);
        if (!IsNoReturnThumb && !axisX.hasInertia && !axisY.hasInertia)
        {
            bool moved = lastAxis != default;
            axisX.Reset();
            axisY.Reset();
            lastAxis = default;
            Publish();
            if (moved) onMoveEnd?.Invoke();
        }
        onTouchUp?.Invoke();
    }

    // Every tick

    protected override void OnLateUpdate()
    {
        ResolveCameraLookAt();
        if (enableKeySimulation && !isOnTouch) SimulateKeys();
        if (isOnTouch || lastAxis != default || thumbPosition != default) UpdateStick();
    }

    void UpdateStick()
    {
        float radius = GetRadius();
        Vector2 axis = radius > 0 ? thumbPosition / radius : default, before = lastAxis;
        // A thumb beyond the radius keeps its direction, but counts as at the radius.
        if (axis.Length() > 1) axis = Vector2.Normalize(axis);
        axisX.Update(axis.X);
        axisY.Update(axis.Y);
        Vector2 now = lastAxis = new(axisX.axisValue, axisY.axisValue);
        Publish();
        if (now != default)
        {
            if (before == default) onMoveStart?.Invoke();
            if (isTurnAndMove) TurnAndMove(now);
            onMove?.Invoke(now);
            onMoveSpeed?.Invoke(new(axisX.axisSpeedValue, axisY.axisSpeedValue));
        }
        else if (before != default) onMoveEnd?.Invoke();
        RaiseAxisEvents(axisX, before.X, (AxisState.DownRight, OnDownRight), (AxisState.PressRight, OnPressRight),
            (AxisState.DownLeft, OnDownLeft), (AxisState.PressLeft, OnPressLeft));
        RaiseAxisEvents(axisY, before.Y, (AxisState.DownUp, OnDownUp), (AxisState.PressUp, OnPressUp),
            (AxisState.DownDown, OnDownDown), (AxisState.PressDown, OnPressDown));
    }

    static void RaiseAxisEvents(JoystickAxis axis, float before, (AxisState, Action?) down, (AxisState, Action?) press,
        (AxisState, Action?) downBack, (AxisState, Action?) pressBack)
    {
        (axis.axisState, Action? call) = axis.GetPushPhase(before) switch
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
        Vector2 keys = new(Input.Axis(axisX.keyAxis), Input.Axis(axisY.keyAxis));
        float radius = GetRadius();
        thumbPosition = keys / Math.Max(1, keys.Length()) * radius;
        stickValue = Math.Min(1, keys.Length());
        ShowThumb(radius);
    }

    void ResolveCameraLookAt()
    {
        if (cameraFollow.Alive() is { } camera && camera.target.Alive() == null) camera.target = axisX.movedNode;
    }

    void TurnAndMove(Vector2 direction)
    {
        if (axisX.movedNode.Alive() is not { } mover) return;
        float heading = MathF.Atan2(direction.X, direction.Y);
        mover.Angles = new(0, heading * 180 / MathF.PI + tmAdditionnalRotation, 0);
        Vector3 ahead = Vector3.Transform(Vector3.UnitZ, Maths.FromAngles(mover.Angles));
        tmLastMove = ahead * (Tween.Evaluate(tmMoveCurve, Math.Min(1, direction.Length())) * tmSpeed);
        mover.Position += tmLastMove * App.Delta;
    }

    /// <summary>Writes the value to the input axes. A resting stick leaves them to keys and gamepad.</summary>
    void Publish()
    {
        Vector2 axis = new(axisX.axisValue, axisY.axisValue);
        // A value that was read from the keys must not be written back.
        if (axis == default && !published || enableKeySimulation && axisX.name == axisX.keyAxis) return;
        published = axis != default;
        Input.Set(axisX.name, axis.X);
        Input.Set(axisY.name, axis.Y);
    }
}
