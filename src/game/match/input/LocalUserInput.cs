using Simulation;

namespace Game;

/// <summary>The user's input from all devices, fetched by the match every 30 ms of match time.</summary>
public sealed class LocalUserInput : IUserInput
{
    readonly LocalController[] devices = [new KeyboardInputController(), new DeviceInputController(), new TouchInputController()];
    readonly FrameInput current = new();
    /// <summary>Buttons pressed since the last fetch, so that short presses are neither lost nor prolonged.</summary>
    int pressed;
    bool isFetched;
    readonly FrameInput otherSituation = new();
    /// <summary>Bit masks. `held`: all buttons for which the held keys stand, with or without the ball. `pressedAs`: those for
    /// which they stood when they were pressed.</summary>
    int held, pressedAs;
    /// <summary>Buttons that `IsAnythingPressed` ignores until they are released.</summary>
    int ignoredButtons;
    int pendingModeSwitch = -1;
    /// <summary>The device whose buttons were pressed last.</summary>
    ControllerKind kind = ControllerKind.Keyboard;
    readonly SkillKey skillKey = new();
    /// <summary>Whether the keys for through and high passes are pressed together, which plays a chip pass, and whether one of
    /// them has been released since.</summary>
    bool isChip, isChipReleased;
    MatchSimulation? match;
    CameraFollow? camera;

    public int AvailableInputs => 1;
    public int Buttons => current.buttons;
    public bool IsSteering => (current.joystickX, current.joystickY) != (0, 0);
    public SwipeDirection Swipe { get; private set; }
    public bool IsConfirming => Input.Pressed("key:Enter") | Input.Pressed("key:Space") | Input.Pressed("pad:A") | IsClicking;
    public bool IsClicking => Input.Pressed("mouse:Left");
    public InputContext Context { get; private set; }

    internal void Attach(MatchSimulation match, CameraFollow camera)
    {
        (this.match, this.camera) = (match, camera);
        // Matches begin under the user's control.
        ModeSwitched(true);
        Input.Swiped += OnSwipe;
    }

    internal void Detach() => Input.Swiped -= OnSwipe;

    /// <summary>Hands control of the team to the user or to the computer.</summary>
    public void ModeSwitched(bool manual) => pendingModeSwitch = manual ? 1 : 0;

    void OnSwipe(Vector2 motion) => Swipe = Math.Abs(motion.X) > Math.Abs(motion.Y)
        ? motion.X > 0 ? SwipeDirection.Right : SwipeDirection.Left
        : motion.Y > 0 ? SwipeDirection.Up : SwipeDirection.Down;

    void ClearSwipeDirection() => Swipe = SwipeDirection.None;

    /// <summary>Reads all devices, whose buttons mean something else with the ball than without it. Call once per tick.</summary>
    internal void Read()
    {
        bool attacks = match!.GetLocalTeam().HasBallToPlay;
        current.Reset();
        otherSituation.Reset();
        foreach (LocalController device in devices)
        {
            int before = current.buttons;
            device.Sample(current, attacks ? ControlMode.Attack : ControlMode.Defence);
            if (current.buttons != before) kind = device.Kind;
            device.Sample(otherSituation, attacks ? ControlMode.Defence : ControlMode.Attack);
        }
        ApplyPressedMeaning(attacks);
        CombineToChip();
        ignoredButtons &= current.buttons;
        pressed = isFetched ? current.buttons : pressed | current.buttons;
        isFetched = false;
        if (Input.Pressed("AutoPlay")) ModeSwitched(!match.GetLocalInputController().IsManualControl());
        // The camera view tells the match that a user who aims a free kick is not idle.
        Context = new(camera?.CameraMoveType ?? ECameraMove.none, camera?.PosSide ?? 0, PausesIdleTimer: match.IsPlayStopped(),
            IsLessonRunning: TutorialTimeline.Instance.Alive() != null,
            // Online, the other machine does not know this machine's settings.
            AutoMode: !match.Options.IsOnline && GameSettings.Instance.AutoMode, Kind: kind);
    }

    /// <summary>Ignores the keys that are held now until they are pressed again, like the button that ended a pause.</summary>
    internal void IgnoreHeldKeys()
    {
        (held, pressedAs) = (LocalController.SharedButtons, 0);
        skillKey.IgnoreHeldKey();
    }

    /// <summary>Discards everything pressed so far, and ignores the keys that are still held until they are pressed
    /// again.</summary>
    internal void DiscardPresses()
    {
        ClearPresses();
        IgnoreHeldKeys();
    }

    /// <summary>Discards presses made while a tutorial page was open. Only a new press closes it.</summary>
    internal void ClearPresses()
    {
        (pressed, ignoredButtons) = (0, current.buttons);
        ClearSwipeDirection();
    }

    /// <summary>Whether a button is held that was pressed after the last `ClearPresses`.</summary>
    internal bool IsAnythingPressed => (current.buttons & ~ignoredButtons) != 0;

    /// <summary>Gives held keys the meaning that they had when they were pressed. A user who wins the ball by pressing the ball
    /// carrier does not pass it away with the same key, and goes on pressing if the ball is lost at once. Kicks are cancelled
    /// when the ball is lost.</summary>
    void ApplyPressedMeaning(bool attacks)
    {
        int holds = (current.buttons | otherSituation.buttons) & LocalController.SharedButtons;
        pressedAs = pressedAs & holds | current.buttons & ~held;
        if (!attacks) pressedAs &= ~LocalController.KickButtons;
        held = holds;
        current.buttons &= pressedAs | ~LocalController.SharedButtons;
    }

    /// <summary>Replaces the buttons for through and high passes by the one for chip passes while both are pressed. The ball is
    /// chipped when one of them is released.</summary>
    void CombineToChip()
    {
        const int through = 1 << (int)ButtonFunction.e_ButtonFunction_LongPass,
            high = 1 << (int)ButtonFunction.e_ButtonFunction_HighPass;
        int both = current.buttons & (through | high);
        if (both == 0) isChip = isChipReleased = false;
        isChip |= both == (through | high);
        if (!isChip) return;
        isChipReleased |= both != (through | high);
        current.buttons &= ~(through | high);
        if (!isChipReleased) current.Press(ButtonFunction.e_ButtonFunction_ChipPass);
    }

    public void Take(FrameInput side0, FrameInput side1)
    {
        FrameInput record = match?.GetUserSide() == 1 ? side1 : side0;
        record.buttons = pressed;
        (record.joystickX, record.joystickY) = (current.joystickX, current.joystickY);
        record.swipe = Swipe;
        record.modeSwitch = pendingModeSwitch;
        if (match != null) skillKey.Apply(record, match);
        pressed = current.buttons;
        isFetched = true;
        ClearSwipeDirection();
        // Before kick-off the match ignores the switch, so send it again.
        if (match?.IsInputEnabled() == true) pendingModeSwitch = -1;
    }
}
