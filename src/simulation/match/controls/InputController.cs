namespace Simulation;

/// What whoever reads a stick and buttons knows of the screen at that moment.
public readonly record struct InputContext(
    ECameraMove CameraMoveType = ECameraMove.none,
    /// Below 1: the camera looks at the goal on the side of negative x.
    int CameraSide = 0,
    /// A page of a lesson covers the pitch: time for reading does not count as idle.
    bool IsPageOpen = false,
    /// A recording steers.
    bool IsRecorderOn = false,
    /// He wants the computer to play for him while he touches nothing.
    bool HelpsIdle = false);

/// The pad that a side is played with, whatever is behind it: buttons, stick, swipes, and whether the person plays or lets
/// the computer. Times in ms; a sample stands for 30, whatever the rate of pictures.
public class InputController : Undoable
{
    public const int kButtons = (int)ButtonFunction.e_ButtonFunction_Size;
    const int kSampleMs = 30;
    const ButtonFunction kFirstAction = ButtonFunction.e_ButtonFunction_LongPass;

    [Scratch] protected MatchSimulation? match;

    protected readonly bool[] buttons = new bool[kButtons];
    /// A reader that uses a press up sets it here, so that nobody else sees it as new.
    readonly bool[] prevButtons = new bool[kButtons];
    readonly int[] holdTime = new int[kButtons];
    readonly bool[] doubleTap = new bool[kButtons];
    readonly ulong[] lastHeldTime = new ulong[kButtons];
    ulong inputClock;

    /// Where the stick points on the pitch: one long, or zero.
    protected FixVector3 joystick;
    /// The same as the device gave it, up being away from whoever holds it.
    [Scratch] FixVector3 stick;
    protected bool hasRawDirection;
    SwipeDirection swipeDirection;

    // Where a free kick or corner is aimed, and the direction that "up" stands for there.
    [Scratch] FixVector3 aim;
    [Scratch] bool aimLocked;
    [Scratch] long aimAngle;

    bool manualControl = true;
    bool manualRequested;
    /// He has said himself that the computer is to play.
    bool leavesPlay;
    int autoCountdown = GameDefines.kAttackToAutoTime;

    public InputController(ControllerKind kind = ControllerKind.Gamepad, string name = "gamepad")
    {
        Kind = kind;
        Name = name;
    }

    public ControllerKind Kind { get; }
    public string Name { get; }
    public bool IsMoving { get; private set; }
    /// The wish to let the computer play when nobody touches anything.
    [Scratch] public bool AutoMode { get; set; }
    /// What the match last did about `IsManualControl`.
    public bool AppliedManualControl { get; set; } = true;

    public bool GetButton(ButtonFunction button) => buttons[(int)button];
    public void SetButton(ButtonFunction button, bool value) => buttons[(int)button] = value;
    public bool GetPreviousButton(ButtonFunction button) => prevButtons[(int)button];
    public void SetPreviousButton(ButtonFunction button, bool value) => prevButtons[(int)button] = value;
    public bool IsNewlyPressed(ButtonFunction button) => buttons[(int)button] && !prevButtons[(int)button];
    public int GetHoldTime(ButtonFunction button) => holdTime[(int)button];
    /// Pressed again shortly after it was let go; true in the first sample of the new press.
    public bool GetDoubleTap(ButtonFunction button) => doubleTap[(int)button];
    public FixVector3 GetJoystick() => joystick;
    public SwipeDirection GetSwipeDirection() => swipeDirection;
    public void SetSwipeDirection(SwipeDirection value) => swipeDirection = value;
    /// The person plays; otherwise the computer does and takes his buttons as wishes.
    public bool IsManualControl() => manualControl;
    public void RequestManualMode(bool value)
    {
        manualRequested = value;
        // Whatever time he spent idle before does not count.
        if (value) autoCountdown = GameDefines.kAttackToAutoTime;
    }

    public void SetMatch(MatchSimulation match) => this.match = match;

    /// When a restart begins.
    public void SetAimReference(FixVector3 direction, bool locked)
    {
        aim = direction;
        aimLocked = locked;
        aimAngle = direction.AngleToRaw(FixVector3.UnitY);
    }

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
        leavesPlay = record.modeSwitch == 0;
        if (record.modeSwitch != 0 || match?.IsPlayStopped() != true) return;
        // Whoever is to take a restart may leave it to the computer.
        var referee = match.GetReferee();
        if (referee.GetRestartState().taker?.GetHumanController()?.GetInputController() == this)
            referee.AllowChangeControl = true;
    }

    /// A device gives what its stick says; the next sample turns it into a direction on the pitch.
    public virtual void SetJoystick(long x, long y) => stick = new FixVector3(x, y, 0);

    // One sample

    /// After the new buttons and the stick have been set.
    public virtual void Sample(in InputContext context)
    {
        AutoMode = context.HelpsIdle;
        HoldForcedButtons();
        ForgetOldSwipe();
        UpdateAutoMode(context);
        UpdateButtonTimers();
        UpdateJoystick(context);
    }

    /// A skill may hold sprint or pressure down, the referee may make a slow taker play.
    void HoldForcedButtons()
    {
        if (match == null) return;
        var team = match.GetLocalTeam();
        var player = team.GetControlledPlayer();
        ulong now = match.GetMatchTimeMs();
        bool attack = team.ControlMode is not (ControlMode.Defence or ControlMode.OpponentKickOff);
        if (now < (attack ? player.AttackSprintEnd : player.DefenceSprintEnd))
            SetButton(ButtonFunction.e_ButtonFunction_Sprint, true);
        if (!attack && now < player.TeamPressureEnd) SetButton(ButtonFunction.e_ButtonFunction_TeamPressure, true);
        var forced = match.GetReferee().GetAutoKickButton();
        if (forced != ButtonFunction.e_ButtonFunction_Size) SetButton(forced, true);
    }

    /// A swipe belongs to the press that it was made in.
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
            leavesPlay = false;
            return;
        }

        if (manualControl && !match.IsBallInPlay())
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

    /// Whoever wants no help while he does nothing may still leave play to the computer; who has lost his line does.
    bool IsAutoModeAllowed => AutoMode || leavesPlay;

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

    void UpdateJoystick(in InputContext context)
    {
        joystick = stick;
        hasRawDirection = stick != default;
        if (match != null) ApplyCameraOrientation(context, match);
        IsMoving = joystick != default;
        joystick = joystick.NormalizedOr(default);
    }

    // What "up" means depends on where the camera stands.
    void ApplyCameraOrientation(in InputContext context, MatchSimulation match)
    {
        if (IsPlaceKickCharging(match)) aimLocked = true;
        bool rests = stick == default;
        var team = match.GetLocalTeam();
        var ball = match.GetBall().PredictL(0);
        long side = team.GetAttackDirection();
        switch (context.CameraMoveType)
        {
            case ECameraMove.Penaltyview:
                joystick = context.CameraSide < 1 ? new FixVector3(-stick.y, stick.x, 0) : new FixVector3(stick.y, -stick.x, 0);
                break;
            case ECameraMove.Cornerview:
                if (!aimLocked && !rests) aim = KeepOnPitch(stick.NormalizedOr(default).RotateXYRaw(aimAngle));
                joystick = aim;
                break;
            case ECameraMove.FreeKickview:
                if (!aimLocked && !rests) aim = TurnTowards(team.AttackedGoal - ball);
                joystick = aim;
                break;
            case ECameraMove.follow:
                joystick = side > 0 ? new FixVector3(stick.y, -stick.x, 0) : new FixVector3(-stick.y, stick.x, 0);
                break;
        }
    }

    /// Once a free kick or corner is being charged, its direction stands.
    static bool IsPlaceKickCharging(MatchSimulation match)
    {
        if (!match.IsPlayStopped() || match.GetControlSide() != match.GetLocalTeam().GetIndex()) return false;
        if (match.GetSetPieceType() is not (SetPieceType.Corner or SetPieceType.FreeKick)) return false;
        var player = match.GetLocalTeam().GetActiveSlotPlayer();
        bool kicked = player != null && player.HasPlannedTouch() && !player.IsPlannedTouchAhead();
        return !kicked && player?.GetHumanController()?.ChargeMs > 0;
    }

    FixVector3 TurnTowards(FixVector3 direction)
    {
        // A little less than a quarter turn: straight up comes out slightly left of the goal.
        SFix up = new SFix(15, 10);
        SFix heading = direction.NormalizedOr(default).AngleTo(FixVector3.UnitX);
        return stick.NormalizedOr(default).RotateXY(heading - up);
    }

    /// A corner is aimed within the quarter that lies on the pitch.
    FixVector3 KeepOnPitch(FixVector3 direction)
    {
        var reference = FixVector3.UnitY.RotateXYRaw(aimAngle);
        int sideX = SFixMath.SignLong(reference.x), sideY = SFixMath.SignLong(reference.y);
        if (SFixMath.SignLong(direction.x) == sideX && SFixMath.SignLong(direction.y) == sideY) return direction;
        bool alongGoalLine = stick.x < 0 == (sideX == sideY);
        return alongGoalLine ? new FixVector3(0, sideY * 10000, 0) : new FixVector3(sideX * 10000, 0, 0);
    }

    protected void SetDirection(FixVector3 direction)
    {
        joystick = direction;
        hasRawDirection = IsMoving = direction != default;
    }
}

/// A side whose input comes over the network, from a recording or from a test: directions arrive as they are on the pitch.
public sealed class RemoteInputController : InputController
{
    /// `helps`: the computer takes over when this side's person does nothing, on both machines at the same step. Who wants no
    /// help steers from the start.
    public RemoteInputController(bool helps = true) : base(ControllerKind.Remote, "remote")
    {
        AutoMode = helps;
        RequestManualMode(!helps);
    }

    public override void SetJoystick(long x, long y) => SetDirection(new FixVector3(x, y, 0));

    /// Pages and recordings on this machine must not count here: the other machine does not have them.
    public override void Sample(in InputContext context)
    {
        UpdateAutoMode(default);
        UpdateButtonTimers();
    }
}
