using Simulation;

namespace Game;

/// <summary>A device in the hands of the person who plays. Sticks are given as they are held: up is away from him.</summary>
public abstract class LocalController
{
    public abstract ControllerKind Kind { get; }

    /// <summary>Adds what is held now. The mode says which buttons the situation asks for.</summary>
    public abstract void Sample(FrameInput record, ControlMode mode);

    public static bool Attacks(ControlMode mode) =>
        mode is ControlMode.AttackFromOwnHalf or ControlMode.Attack or ControlMode.OwnRestart;

    /// <summary>Those that `Counts` chooses from: 4 to 8 with the ball, 9 to 12 without it.</summary>
    public const int SharedButtons = Kicks | 0b1_1110_0000_0000;
    public const int Kicks = 0b1_1111_0000;

    /// <summary>A key that passes with the ball may press without it: only one of the two counts.</summary>
    protected static bool Counts(ButtonFunction button, ControlMode mode) => button switch
    {
        >= ButtonFunction.e_ButtonFunction_LongPass and <= ButtonFunction.e_ButtonFunction_Shot => Attacks(mode),
        ButtonFunction.e_ButtonFunction_Dribble => Attacks(mode),
        >= ButtonFunction.e_ButtonFunction_KeeperRush and <= ButtonFunction.e_ButtonFunction_TeamPressure => !Attacks(mode),
        _ => true,
    };

    protected static void Press(FrameInput record, ButtonFunction button, bool held)
    {
        if (held) record.Press(button);
    }

    /// <summary>The first device whose stick is moved has it.</summary>
    protected static void SetStick(FrameInput record, float x, float y)
    {
        if (record.joystickX != 0 || record.joystickY != 0) return;
        (record.joystickX, record.joystickY) = ((int)(x * 10000), (int)(y * 10000));
    }
}

/// <summary>What the person wants, for the match to fetch every 30 ms of its time. All devices count at once.</summary>
public sealed class PlayerInput : IHands
{
    readonly LocalController[] devices = [new KeyboardInputController(), new DeviceInputController(), new TouchInputController()];
    readonly FrameInput now = new();
    /// <summary>Pressed since the match fetched last: a short press must not get lost, nor last longer than it did.</summary>
    int pressed;
    bool fetched;
    readonly FrameInput otherwise = new();
    /// <summary>Buttons whose keys are held, whatever they mean now, and those that were meant when the keys went down.</summary>
    int held, meant;
    int pendingModeSwitch = -1;
    /// <summary>The device whose buttons were pressed last.</summary>
    ControllerKind kind = ControllerKind.Keyboard;
    readonly SkillKey skillKey = new();
    /// <summary>Through and high pass are one kick until both keys are up.</summary>
    bool chips, chipOver;
    MatchSimulation? match;

    public int Ready => 1;
    public int Buttons => now.buttons;
    public bool IsSteering => (now.joystickX, now.joystickY) != (0, 0);
    public SwipeDirection Swipe { get; private set; }
    public bool IsConfirming => Input.Pressed("key:Enter") | Input.Pressed("key:Space") | Input.Pressed("pad:A") | IsClicking;
    public bool IsClicking => Input.Pressed("mouse:Left");
    public InputContext Context { get; private set; }

    /// <summary>A recording or a lesson steers in place of the devices.</summary>
    public IMatchInput? Instead { get; set; }

    internal void Attach(MatchSimulation match)
    {
        this.match = match;
        // Who starts a match wants to play it.
        ModeSwitched(true);
        Input.Swiped += OnSwipe;
    }

    internal void Detach() => Input.Swiped -= OnSwipe;

    /// <summary>Hands the side to the person or to the computer.</summary>
    public void ModeSwitched(bool manual) => pendingModeSwitch = manual ? 1 : 0;

    void OnSwipe(Vector2 way) => Swipe = Math.Abs(way.X) > Math.Abs(way.Y)
        ? way.X > 0 ? SwipeDirection.Right : SwipeDirection.Left
        : way.Y > 0 ? SwipeDirection.Up : SwipeDirection.Down;

    void ClearSwipeDirection() => Swipe = SwipeDirection.None;

    /// <summary>Once in each tick.</summary>
    internal void Read()
    {
        bool attacks = match!.GetLocalTeam().HasBallToPlay;
        now.Reset();
        otherwise.Reset();
        foreach (LocalController device in devices)
        {
            int before = now.buttons;
            device.Sample(now, attacks ? ControlMode.Attack : ControlMode.Defence);
            if (now.buttons != before) kind = device.Kind;
            device.Sample(otherwise, attacks ? ControlMode.Defence : ControlMode.Attack);
        }
        KeepMeanings(attacks);
        JoinToChip();
        pressed = fetched ? now.buttons : pressed | now.buttons;
        fetched = false;
        if (Input.Pressed("AutoPlay")) ModeSwitched(!match.GetLocalInputController().IsManualControl());
        CameraFollow? camera = CameraFollow.Instance;
        // Nobody is idle who looks where to send a free kick.
        Context = new(camera?.CameraMoveType ?? ECameraMove.none, camera?.PosSide ?? 0, IsPageOpen: match.IsPlayStopped(),
            IsRecorderOn: TutorialTimeline.Instance.Alive() != null,
            // The other machine knows nothing of this one's settings.
            HelpsIdle: !match.Options.IsOnline && GameSettings.Instance.AutoMode, Kind: kind);
    }

    /// <summary>What is held now must not begin anything, like the button that ended the pause.</summary>
    internal void ForgetKeys()
    {
        (held, meant) = (LocalController.SharedButtons, 0);
        skillKey.Forget();
    }

    /// <summary>What is pressed while a page is read does nothing; the key that closes it counts.</summary>
    internal void ForgetPresses()
    {
        (pressed, whileReading) = (0, now.buttons);
        ClearSwipeDirection();
    }

    internal bool IsAnythingPressed
    {
        get
        {
            whileReading &= now.buttons;
            return (now.buttons & ~whileReading) != 0;
        }
    }

    int whileReading;

    /// <summary>A key means what it meant when it went down. Who wins the ball while he presses does not pass it away with the
    /// same key, and presses on if he loses it at once; a kick is forgotten with the ball.</summary>
    void KeepMeanings(bool attacks)
    {
        int holds = (now.buttons | otherwise.buttons) & LocalController.SharedButtons;
        meant = meant & holds | now.buttons & ~held;
        if (!attacks) meant &= ~LocalController.Kicks;
        held = holds;
        now.buttons &= meant | ~LocalController.SharedButtons;
    }

    /// <summary>Whoever presses both means the ball over the top; the first key that comes up plays it.</summary>
    void JoinToChip()
    {
        const int through = 1 << (int)ButtonFunction.e_ButtonFunction_LongPass,
            high = 1 << (int)ButtonFunction.e_ButtonFunction_HighPass;
        int both = now.buttons & (through | high);
        if (both == 0) chips = chipOver = false;
        chips |= both == (through | high);
        if (!chips) return;
        chipOver |= both != (through | high);
        now.buttons &= ~(through | high);
        if (!chipOver) now.Press(ButtonFunction.e_ButtonFunction_ChipPass);
    }

    public void Take(FrameInput side0, FrameInput side1)
    {
        if (Instead != null)
        {
            Instead.Take(side0, side1);
            return;
        }
        FrameInput record = match?.GetUserSide() == 1 ? side1 : side0;
        record.buttons = pressed;
        (record.joystickX, record.joystickY) = (now.joystickX, now.joystickY);
        record.swipe = Swipe;
        record.modeSwitch = pendingModeSwitch;
        if (match != null) skillKey.Apply(record, match);
        pressed = now.buttons;
        fetched = true;
        ClearSwipeDirection();
        // Before the kick-off nobody reads it.
        if (match?.IsInputEnabled() == true) pendingModeSwitch = -1;
    }
}
