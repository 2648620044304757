namespace Game;

/// <summary>The sprint stick. Holding it sprints; pushing it up, down, right or left plays a through ball, a pass, a cross or a
/// shot. One thumb can thus do both.</summary>
public sealed class SprintJoyMgr : Component
{
    /// <summary>Deflection from which a push counts, and at which it ends when the stick is drawn back.</summary>
    const float pushThreshold = 0.6f, releaseThreshold = 0.4f;

    public static SprintJoyMgr? Instance { get; private set; }

    float stickMagnitude;
    Widget? controller, thumbImage;
    Text? title;

    public bool OnTouch { get; private set; }
    public bool Through { get; private set; }
    public bool Pass { get; private set; }
    public bool LongPass { get; private set; }
    public bool Shot { get; private set; }

    protected override void OnCreate()
    {
        Instance = this;
        (controller, thumbImage, title) = (Node.Find<Widget>("Controller"), Node.Find<Widget>("Thumb"), Node.Find<Text>("title"));
        setControStatus(false);
        FindSprintJoystick();
    }

    void FindSprintJoystick()
    {
        if (Node.Find<ETCJoystick>() is not { } sprintJoystick) return;
        sprintJoystick.onTouchStart = OnTouchStart;
        sprintJoystick.onTouchUp = OnTouchEnd;
        sprintJoystick.onMove = OnMove;
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    public void OnTouchStart()
    {
        OnTouch = true;
        Input.Set("Sprint", 1);
        ShowHeld(true);
    }

    /// <summary>Shows or hides the labels around the stick: the kick for each direction.</summary>
    public void setControStatus(bool shown)
    {
        if (controller != null) controller.Visible = shown;
    }

    void ShowHeld(bool held)
    {
        if (thumbImage != null) thumbImage.Visible = held;
        // White text on white would be illegible.
        if (title != null) title.Color = held ? HudStyle.Ink : Color.One;
        setControStatus(held && CanKick);
    }

    /// <summary>Whether the team has the ball. Without it the directions do nothing.</summary>
    public bool CanKick { get; private set; }

    /// <summary>Adapts the stick when possession changes, which can happen while it is held.</summary>
    public void UpdateSprintBtn(bool canKick)
    {
        CanKick = canKick;
        setControStatus(canKick && OnTouch);
    }

    public void OnMove(Vector2 stickVector)
    {
        float lastStickMagnitude = stickMagnitude;
        stickMagnitude = stickVector.Length();
        if (lastStickMagnitude > stickMagnitude && stickMagnitude <= releaseThreshold) SetKick(false, false, false, false);
        if (stickMagnitude < pushThreshold) return;
        float x = stickVector.X, y = stickVector.Y;
        if (Math.Abs(x) < y) SetKick(true, false, false, false);
        else if (Math.Abs(x) < -y) SetKick(false, true, false, false);
        else if (x > Math.Abs(y)) SetKick(false, false, true, false);
        else if (-x > Math.Abs(y)) SetKick(false, false, false, true);
    }

    void SetKick(bool through, bool pass, bool longPass, bool shot)
    {
        if ((Through, Pass, LongPass, Shot) == (through, pass, longPass, shot)) return;
        (Through, Pass, LongPass, Shot) = (through, pass, longPass, shot);
        Input.Set("Through2", through ? 1 : 0);
        Input.Set("Pass2", pass ? 1 : 0);
        Input.Set("High2", longPass ? 1 : 0);
        Input.Set("Shot2", shot ? 1 : 0);
    }

    public void OnTouchEnd()
    {
        SetKick(false, false, false, false);
        (OnTouch, stickMagnitude) = (false, 0);
        Input.Set("Sprint", 0);
        ShowHeld(false);
    }
}
