namespace Simulation;

/// <summary>State of the screen and of the settings on which the meaning of stick and buttons depends.</summary>
public readonly record struct InputContext(
    ECameraMove CameraMoveType = ECameraMove.none,
    /// <summary>Goal that the camera faces: below 1 the one at negative x, otherwise the one at positive x.</summary>
    int CameraSide = 0,
    /// <summary>Whether the idle time is paused, for instance because the user is looking where to take a free kick.</summary>
    bool PausesIdleTimer = false,
    /// <summary>Whether a lesson or a recording is running. The AI then never takes over.</summary>
    bool IsLessonRunning = false,
    /// <summary>Whether the AI should take over while the user is idle.</summary>
    bool AutoMode = false,
    /// <summary>The device in use.</summary>
    ControllerKind Kind = ControllerKind.Gamepad);

/// <summary>A team's controller, whatever device or connection is behind it: buttons, stick and swipes, and whether the user or
/// the AI is playing. Times in ms; a sample covers 30 ms, whatever the frame rate.</summary>
public partial class InputController : Undoable
{
    public const int kButtons = (int)ButtonFunction.e_ButtonFunction_Size;
    const int kSampleMs = 30;
    const ButtonFunction kFirstActionButton = ButtonFunction.e_ButtonFunction_LongPass;

    [Scratch] protected MatchSimulation? match;

    protected readonly bool[] buttons = new bool[kButtons];
    /// <summary>Buttons in the previous sample. Code that has handled a press also sets the button here, so that nothing else
    /// reacts to it.</summary>
    readonly bool[] prevButtons = new bool[kButtons];
    readonly int[] holdTime = new int[kButtons];
    readonly bool[] doubleTap = new bool[kButtons];
    readonly ulong[] lastHeldTime = new ulong[kButtons];
    ulong inputClock;

    /// <summary>Direction on the pitch: a unit vector or zero.</summary>
    protected FixVector3 joystick;
    /// <summary>Direction as read from the device; up is away from the user.</summary>
    [Scratch] FixVector3 stick;
    protected bool hasRawDirection;
    SwipeDirection swipeDirection;

    bool manualControl = true;
    bool manualRequested;
    /// <summary>Whether the user is disconnected or has handed over control. The AI then plays even without `AutoMode`.</summary>
    bool isOffline;
    /// <summary>Samples left until the AI takes over from an idle user.</summary>
    int autoCountdown = GameDefines.kAttackToAutoTime;

    public InputController(ControllerKind kind = ControllerKind.Gamepad, string name = "gamepad")
    {
        Kind = kind;
        Name = name;
    }

    /// <summary>Type of the device that was used last.</summary>
    public ControllerKind Kind { get; private set; }
    public string Name { get; }
    public bool IsMoving { get; private set; }
    /// <summary>Whether the AI takes over while the user is idle.</summary>
    [Scratch] public bool AutoMode { get; set; }
    /// <summary>Value of `IsManualControl` that the match has last applied.</summary>
    internal bool AppliedManualControl { get; set; } = true;

    public bool GetButton(ButtonFunction button) => buttons[(int)button];
    internal void SetButton(ButtonFunction button, bool value) => buttons[(int)button] = value;
    internal bool GetPreviousButton(ButtonFunction button) => prevButtons[(int)button];
    internal void SetPreviousButton(ButtonFunction button, bool value) => prevButtons[(int)button] = value;
    public bool IsNewlyPressed(ButtonFunction button) => buttons[(int)button] && !prevButtons[(int)button];
    public int GetHoldTime(ButtonFunction button) => holdTime[(int)button];
    /// <summary>Whether the button was pressed again shortly after its release. True in the first sample of the new
    /// press.</summary>
    public bool GetDoubleTap(ButtonFunction button) => doubleTap[(int)button];
    public FixVector3 GetJoystick() => joystick;
    /// <summary>Whether the user aims shots without assistance. With a keyboard, they are assisted: arrow keys are too coarse to
    /// aim for a corner of the goal.</summary>
    internal bool IsManualAim() => Kind != ControllerKind.Keyboard;
    internal SwipeDirection GetSwipeDirection() => swipeDirection;
    public void SetSwipeDirection(SwipeDirection value) => swipeDirection = value;
    /// <summary>Whether the user is playing. Otherwise the AI plays, and takes the user's buttons as requests.</summary>
    public bool IsManualControl() => manualControl;
    internal void RequestManualMode(bool value)
    {
        manualRequested = value;
        // Restart the idle time.
        if (value) autoCountdown = GameDefines.kAttackToAutoTime;
    }

    internal void SetMatch(MatchSimulation match) => this.match = match;

    // Conversion from and to input records

    internal void GetInput(FrameInput record, bool quantize)
    {
        record.Reset();
        for (int i = 0; i < kButtons; i++)
            if (buttons[i]) record.buttons |= 1 << i;
        var direction = joystick;
        if (quantize && match?.IsPlayStopped() != true)
            direction = GameplayTuning.QuantizeDirection(direction, GameplayTuning.GetQuantizedDirectionBias());
        record.joystickX = (int)direction.x;
        record.joystickY = (int)direction.y;
        record.swipe = swipeDirection;
    }

    public void SetInput(FrameInput record)
    {
        for (int i = 0; i < kButtons; i++)
        {
            prevButtons[i] = buttons[i];
            buttons[i] = (record.buttons & 1 << i) != 0;
        }
        SetJoystick(record.joystickX, record.joystickY);
        swipeDirection = record.swipe;
        if (record.modeSwitch < 0) return;
        RequestManualMode(record.modeSwitch == 1);
        SetOffline(record.modeSwitch == 0);
        if (record.modeSwitch != 0 || match?.IsPlayStopped() != true) return;
        // A user who has to take a restart may leave it to the AI.
        var referee = match.GetReferee();
        if (referee.GetRestartState().taker?.GetHumanController()?.GetInputController() == this)
            referee.AllowChangeControl = true;
    }

    /// <summary>Sets the stick's raw direction. The next sample converts it to a direction on the pitch.</summary>
    public virtual void SetJoystick(long x, long y) => stick = new FixVector3(x, y, 0);

    // Sampling

    /// <summary>Processes the buttons and the stick after `SetInput`.</summary>
    public virtual void Sample(in InputContext context)
    {
        (AutoMode, Kind) = (context.AutoMode, context.Kind);
        BaseSample();
        UpdateAutoMode(context);
        UpdateButtonTimers();
        UpdateJoystick(context);
    }

    /// <summary>Presses the buttons that the match forces, and discards finished swipes.</summary>
    void BaseSample()
    {
        HoldForcedButtons();
        ClearFinishedSwipe();
    }

    /// <summary>Presses buttons for the user: sprint or pressure if a skill holds them down, and a kick if the user delays
    /// play.</summary>
    void HoldForcedButtons()
    {
        if (match == null) return;
        var team = match.GetLocalTeam();
        var player = team.GetControlledPlayer();
        bool attack = team.ControlMode is not (ControlMode.Defence or ControlMode.OpponentKickOff);
        if (player.GetForcePressBtn(ButtonFunction.e_ButtonFunction_Sprint, attack))
            SetButton(ButtonFunction.e_ButtonFunction_Sprint, true);
        if (!attack && player.GetForcePressBtn(ButtonFunction.e_ButtonFunction_TeamPressure, attack))
            SetButton(ButtonFunction.e_ButtonFunction_TeamPressure, true);
        var forced = match.GetReferee().GetAutoKickButton();
        if (forced != ButtonFunction.e_ButtonFunction_Size) SetButton(forced, true);
    }

    /// <summary>Discards a swipe when its button is released or another kick begins.</summary>
    void ClearFinishedSwipe()
    {
        for (var button = kFirstActionButton; button <= ButtonFunction.e_ButtonFunction_Tech2; button++)
        {
            bool released = GetPreviousButton(button) && !GetButton(button) && button <= ButtonFunction.e_ButtonFunction_Sprint;
            if (released || IsNewlyPressed(button) && StartsKick(button)) swipeDirection = SwipeDirection.None;
        }
    }

    static bool StartsKick(ButtonFunction button) => button is ButtonFunction.e_ButtonFunction_ShortPass
        or ButtonFunction.e_ButtonFunction_LongPass or ButtonFunction.e_ButtonFunction_Shot
        or ButtonFunction.e_ButtonFunction_Tech0 or ButtonFunction.e_ButtonFunction_Tech1
        or ButtonFunction.e_ButtonFunction_Tech2;

    protected void UpdateAutoMode(in InputContext context)
    {
        if (match == null) return;
        bool wantsToPlay = manualRequested && hasRawDirection;
        if (manualControl)
        {
            if (!manualRequested) autoCountdown = 0;
            else wantsToPlay |= IsAnyActionHeld();
        }
        else
        {
            wantsToPlay = manualRequested || hasRawDirection;
        }
        if (wantsToPlay || context.IsLessonRunning)
        {
            autoCountdown = GameDefines.kAttackToAutoTime;
            manualControl = manualRequested = true;
            SetOffline(false);
            return;
        }

        if (manualControl && !match.IsHoldFlagSet())
        {
            autoCountdown = GameDefines.kAttackToAutoTime;
            return;
        }
        if (autoCountdown >= 1)
        {
            if (!manualControl) return;
            if (!context.PausesIdleTimer) autoCountdown--;
            if (autoCountdown > 0) return;
        }
        if (IsAutoModeAllowed) manualControl = manualRequested = false;
    }

    bool IsAutoModeAllowed => AutoMode || isOffline;

    /// <summary>Sets whether the user is disconnected or has handed over control. The AI then plays until the user takes over
    /// again, even without `AutoMode`.</summary>
    internal void SetOffline(bool offline) => isOffline = offline;

    bool IsAnyActionHeld()
    {
        for (int i = (int)kFirstActionButton; i < kButtons; i++)
            if (buttons[i]) return true;
        return false;
    }

    protected void UpdateButtonTimers()
    {
        const ulong shortestGap = 41, longestGap = 250;
        for (int i = 0; i < kButtons; i++)
        {
            if (!buttons[i])
            {
                holdTime[i] = 0;
                doubleTap[i] = false;
                continue;
            }
            holdTime[i] = prevButtons[i] ? holdTime[i] + kSampleMs : kSampleMs;
            ulong gap = inputClock - lastHeldTime[i];
            doubleTap[i] = lastHeldTime[i] != 0 && gap is >= shortestGap and <= longestGap;
            lastHeldTime[i] = inputClock;
        }
        inputClock += kSampleMs;
    }

    protected void SetDirection(FixVector3 direction)
    {
        joystick = direction;
        hasRawDirection = IsMoving = direction != default;
    }
}
