namespace Simulation;

/// <summary>What whoever reads a stick and buttons knows of the screen at that moment.</summary>
public readonly record struct InputContext(
    ECameraMove CameraMoveType = ECameraMove.none,
    /// <summary>Below 1: the camera looks at the goal on the side of negative x.</summary>
    int CameraSide = 0,
    /// <summary>A page of a lesson covers the pitch: time for reading does not count as idle.</summary>
    bool IsPageOpen = false,
    /// <summary>A recording steers.</summary>
    bool IsRecorderOn = false,
    /// <summary>He wants the computer to play for him while he touches nothing.</summary>
    bool HelpsIdle = false,
    /// <summary>The device whose buttons he uses.</summary>
    ControllerKind Kind = ControllerKind.Gamepad);

/// <summary>The pad that a side is played with, whatever is behind it: buttons, stick, swipes, and whether the person plays or
/// lets the computer. Times in ms; a sample stands for 30, whatever the rate of pictures.</summary>
public partial class InputController : Undoable
{
    public const int kButtons = (int)ButtonFunction.e_ButtonFunction_Size;
    const int kSampleMs = 30;
    const ButtonFunction kFirstAction = ButtonFunction.e_ButtonFunction_LongPass;

    [Scratch] protected MatchSimulation? match;

    protected readonly bool[] buttons = new bool[kButtons];
    /// <summary>A reader that uses a press up sets it here, so that nobody else sees it as new.</summary>
    readonly bool[] prevButtons = new bool[kButtons];
    readonly int[] holdTime = new int[kButtons];
    readonly bool[] doubleTap = new bool[kButtons];
    readonly ulong[] lastHeldTime = new ulong[kButtons];
    ulong inputClock;

    /// <summary>Where the stick points on the pitch: one long, or zero.</summary>
    protected FixVector3 joystick;
    /// <summary>The same as the device gave it, up being away from whoever holds it.</summary>
    [Scratch] FixVector3 stick;
    protected bool hasRawDirection;
    SwipeDirection swipeDirection;

    bool manualControl = true;
    bool manualRequested;
    /// <summary>Nobody is there.</summary>
    bool isOffline;
    int autoCountdown = GameDefines.kAttackToAutoTime;

    public InputController(ControllerKind kind = ControllerKind.Gamepad, string name = "gamepad")
    {
        Kind = kind;
        Name = name;
    }

    /// <summary>Of the device that was used last.</summary>
    public ControllerKind Kind { get; private set; }
    public string Name { get; }
    public bool IsMoving { get; private set; }
    /// <summary>The wish to let the computer play when nobody touches anything.</summary>
    [Scratch] public bool AutoMode { get; set; }
    /// <summary>What the match last did about `IsManualControl`.</summary>
    public bool AppliedManualControl { get; set; } = true;

    public bool GetButton(ButtonFunction button) => buttons[(int)button];
    public void SetButton(ButtonFunction button, bool value) => buttons[(int)button] = value;
    public bool GetPreviousButton(ButtonFunction button) => prevButtons[(int)button];
    public void SetPreviousButton(ButtonFunction button, bool value) => prevButtons[(int)button] = value;
    public bool IsNewlyPressed(ButtonFunction button) => buttons[(int)button] && !prevButtons[(int)button];
    public int GetHoldTime(ButtonFunction button) => holdTime[(int)button];
    /// <summary>Pressed again shortly after it was let go; true in the first sample of the new press.</summary>
    public bool GetDoubleTap(ButtonFunction button) => doubleTap[(int)button];
    public FixVector3 GetJoystick() => joystick;
    /// <summary>With arrows alone nobody finds a corner of the goal: there the shot is always helped.</summary>
    public bool IsManualAim() => Kind != ControllerKind.Keyboard;
    public SwipeDirection GetSwipeDirection() => swipeDirection;
    public void SetSwipeDirection(SwipeDirection value) => swipeDirection = value;
    /// <summary>The person plays; otherwise the computer does and takes his buttons as wishes.</summary>
    public bool IsManualControl() => manualControl;
    public void RequestManualMode(bool value)
    {
        manualRequested = value;
        // Whatever time he spent idle before does not count.
        if (value) autoCountdown = GameDefines.kAttackToAutoTime;
    }

    public void SetMatch(MatchSimulation match) => this.match = match;

    // To and from the record that travels

    public void GetInput(FrameInput record, bool quantize)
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
        // Whoever is to take a restart may leave it to the computer.
        var referee = match.GetReferee();
        if (referee.GetRestartState().taker?.GetHumanController()?.GetInputController() == this)
            referee.AllowChangeControl = true;
    }

    /// <summary>A device gives what its stick says; the next sample turns it into a direction on the pitch.</summary>
    public virtual void SetJoystick(long x, long y) => stick = new FixVector3(x, y, 0);

    // One sample

    /// <summary>After the new buttons and the stick have been set.</summary>
    public virtual void Sample(in InputContext context)
    {
        (AutoMode, Kind) = (context.HelpsIdle, context.Kind);
        BaseSample();
        UpdateAutoMode(context);
        UpdateButtonTimers();
        UpdateJoystick(context);
    }

    /// <summary>What comes on top of what the device says.</summary>
    void BaseSample()
    {
        HoldForcedButtons();
        ForgetOldSwipe();
    }

    /// <summary>A skill may hold sprint or pressure down, the referee may make a slow taker play.</summary>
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

    /// <summary>A swipe belongs to the press that it was made in.</summary>
    void ForgetOldSwipe()
    {
        for (var button = kFirstAction; button <= ButtonFunction.e_ButtonFunction_Tech2; button++)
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
        if (wantsToPlay || context.IsRecorderOn)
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
            if (!context.IsPageOpen) autoCountdown--;
            if (autoCountdown > 0) return;
        }
        if (IsAutoModeAllowed) manualControl = manualRequested = false;
    }

    bool IsAutoModeAllowed => AutoMode || isOffline;

    /// <summary>He has left play to the computer, or his line is gone and the server says so: it plays for him until he steers
    /// again, also if he wants no help.</summary>
    public void SetOffline(bool offline) => isOffline = offline;

    bool IsAnyActionHeld()
    {
        for (int i = (int)kFirstAction; i < kButtons; i++)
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
