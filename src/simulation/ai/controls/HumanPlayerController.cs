using static Simulation.ButtonFunction;

namespace Simulation;

/// <summary>Turns a user's buttons and stick into commands for a player. When the user switches to another player, the controller
/// moves to that player. Directions: unit length = 10000. Speeds: 10000 = 1 m/s. Times: ms.</summary>
public sealed partial class HumanPlayerController : PlayerController
{
    /// <summary>When a button has been held for this time, the kick has full power and is released automatically.</summary>
    const int kHoldLimitMs = 800;
    const int kMaxChargeMs = 1000;
    public const int kCornerHighPassMinChargeMs = 100;

    [Scratch] readonly InputController inputController;

    UserCommandMode userCommandMode;
    ButtonFunction userCommandButton = e_ButtonFunction_ShortPass;
    /// <summary>Match time at which `userCommandButton` was pressed.</summary>
    ulong commandTime;
    /// <summary>Time since `userCommandButton` was released or the kick was issued.</summary>
    int userCommandReleaseMs;
    int chargeMs;
    /// <summary>The first swipe since the button was pressed.</summary>
    SwipeDirection userSwipeDirection;
    /// <summary>Receiver found for the first kick command after a button press. Later commands of the same press keep
    /// him.</summary>
    MatchPlayer? passReceiver;
    bool commandIssued;
    bool firstIssuePending = true;
    bool highPassAllowed;
    FixVector3 lastInputDirection = FixVector3.NegUnitY;
    /// <summary>Whether the stick is centred. The player then keeps facing the same way.</summary>
    [Scratch] bool stickIdle;
    /// <summary>Last direction of the stick since a kick button was pressed. Users may centre the stick before the foot meets the
    /// ball.</summary>
    FixVector3 kickAim;
    ShownRoute shownRoute;

    public HumanPlayerController(MatchSimulation match, InputController inputController) : base(match)
    {
        this.inputController = inputController;
        Reset();
    }

    public InputController GetInputController() => inputController;
    /// <summary>How long the kick button has been held, in ms. From 800 on, the kick has full power.</summary>
    public int ChargeMs => chargeMs;

    UserButtons Buttons => new(inputController, Me);
    bool IsDown(ButtonFunction button) => inputController.GetButton(button);
    bool IsPressed(ButtonFunction button) => inputController.IsNewlyPressed(button);
    /// <summary>The special kick that a skill turns the user's current command into. Moves without a kick, like step-overs, do
    /// not count.</summary>
    SpecialMoveCommand SpecialKick =>
        Me.Skills.GetTimedMoveCommand().ForKick(userCommandButton == e_ButtonFunction_Shot);
    bool IsStoppedFor(SetPieceType kind) => match.IsPlayStopped() && match.GetSetPieceType() == kind;
    bool TakesThrowIn => IsTaker && IsStoppedFor(SetPieceType.ThrowIn);

    public override void SetOwner(MatchPlayerBase player)
    {
        takeOverTime = match.GetMatchTimeMs();
        base.SetOwner(player);
    }

    public override void Reset()
    {
        base.Reset();
        shownRoute.Hide(ownTeam);
        userCommandMode = UserCommandMode.None;
        userCommandButton = e_ButtonFunction_ShortPass;
        userCommandReleaseMs = chargeMs = 0;
        userSwipeDirection = SwipeDirection.None;
        takeOverTime = 0;
        takeOverFadeMs = GameDefines.kExternalControllerDelayTime;
        lastInputDirection = FixVector3.NegUnitY;
        passReceiver = null;
        commandIssued = false;
        kickAim = default;
    }

    public override void CancelUserCommand()
    {
        userCommandMode = UserCommandMode.None;
        chargeMs = userCommandReleaseMs = 0;
        crossIntent = -1;
        if (owner != null) owner.AimLineLength = 0;
        userSwipeDirection = SwipeDirection.None;
        passReceiver = null;
        kickAim = default;
        firstIssuePending = true;
        shownRoute.Hide(ownTeam);
    }

    /// <summary>Makes sure that a button press which has activated a skill does not also cause a pass, shot or tackle. Does
    /// nothing if the skill changes that kick.</summary>
    public void ConsumePress(ButtonFunction button)
    {
        if (Me.Skills.GetTimedMoveCommand().ForKick(button == e_ButtonFunction_Shot) != SpecialMoveCommand.None) return;
        inputController.SetPreviousButton(button, true);
        if (userCommandMode == UserCommandMode.Ball && userCommandButton == button) CancelUserCommand();
    }

    public override bool IsKickDue => IsAboutToKick && !IsDown(userCommandButton);

    public override bool IsAboutToKick => userCommandMode == UserCommandMode.Ball;

    /// <summary>Whether the user has requested a slide that has not begun yet.</summary>
    bool IsAboutToSlide =>
        userCommandMode == UserCommandMode.Defence && userCommandButton == e_ButtonFunction_Sliding && !ownSideInControl;

    public override SFix GetMoveSpeed()
    {
        ReadStick(out _, out long speed);
        return speed.ToMetres();
    }

    // Stick

    /// <summary>Reads where the user wants to run, and how fast.</summary>
    void ReadStick(out FixVector3 direction, out long speed)
    {
        var heading = Me.GetFacing();
        stickIdle = !TryReadAim(out direction);
        speed = stickIdle ? 0 : GetDesiredSpeed();
        if (!stickIdle) StopAtBoards(ref direction, ref speed);

        // Right after a user has taken over the player, half of his previous movement carries on.
        SFix fade = GetTakeOverFade();
        if (fade > default(SFix))
        {
            fade = SFix.Pow(fade, SFix.kDotSeven);
            var motion = heading.WithLength(Me.GetMoveStateSpeedL()) * fade * SFix.kHalf
                + direction.WithLength(speed) * (SFix.kOne - fade * SFix.kHalf);
            direction = motion.NormalizedOr(direction);
            speed = motion.Magnitude();
        }
    }

    /// <summary>Stops a player at the advertising boards; he can only run along them. Between the lines and the boards there is
    /// room for a run-up or a slide.</summary>
    void StopAtBoards(ref FixVector3 direction, ref long speed)
    {
        const long behindGoal = 55000, besideLine = 25000;
        var position = Me.GetPosition();
        bool leavesX = position.x * direction.x > 0 && Math.Abs(position.x) > match.Defines.pitchHalfWL + behindGoal;
        bool leavesY = position.y * direction.y > 0 && Math.Abs(position.y) > match.Defines.pitchHalfHL + besideLine;
        if (!leavesX && !leavesY) return;
        direction = new FixVector3(leavesX ? 0 : direction.x, leavesY ? 0 : direction.y, 0);
        if (direction.Magnitude() < 5000) speed = 0;
        direction = direction.NormalizedOr(Me.GetFacing());
    }

    /// <summary>Reads the current direction of the stick, with which kicks are aimed. Returns false if the stick is
    /// centred.</summary>
    bool TryReadAim(out FixVector3 direction)
    {
        var heading = Me.GetFacing();
        bool isFree = match.IsPlayStopped() || Me.Skills.IsInputReady(InputButton.Direction);
        direction = isFree ? inputController.GetJoystick() : heading;
        // A player who takes a throw-in cannot turn his back on the pitch.
        if (TakesThrowIn && direction.y * Me.GetPosition().y > 0) direction = direction.WithY(0);
        if (!match.IsPlayStopped())
            direction = GameplayTuning.QuantizeDirection(direction, GameplayTuning.GetQuantizedDirectionBias());
        bool isSteered = direction.Magnitude() >= GameDefines.kAnalogStickDeadzoneL;
        direction = isSteered ? direction.NormalizedOr(heading) : heading;
        return isSteered;
    }

    long GetDesiredSpeed()
    {
        if (IsDown(e_ButtonFunction_Sprint) && Me.Skills.IsInputReady(InputButton.DribbleSprint)
            || IsDown(e_ButtonFunction_Pressure) || IsAboutToSlide)
            return GameDefines.kSprintVelocityL;
        if (IsDown(e_ButtonFunction_Dribble)) return GameDefines.kDribbleVelocityL;
        // A short press of this button sends a teammate forward. Only a long one stops the player.
        const int held = 300;
        return inputController.GetHoldTime(e_ButtonFunction_Switch) > held && match.GetPossessionPlayer() == owner
            ? 0 : GameDefines.kWalkVelocityL;
    }

    // Buttons

    public override void ProcessInput()
    {
        base.ProcessInput();
        ReadStick(out lastInputDirection, out _);
        inputDirection = lastInputDirection;
        UpdateBallSituation();

        if (userCommandMode == UserCommandMode.Defence && (IsDown(e_ButtonFunction_ShortPass) || Buttons.IsKickPressed()))
            CancelUserCommand();
        // A user who is pressing the opponent can slide without releasing the first button.
        if (userCommandMode == UserCommandMode.Defence && userCommandButton != e_ButtonFunction_Sliding
            && IsPressed(e_ButtonFunction_Sliding))
            StartDefence(e_ButtonFunction_Sliding);
        if (IsKickReplaced()) CancelUserCommand();
        if (userCommandMode == UserCommandMode.None && (!match.IsPlayStopped() || IsTaker)) ChooseCommand();
        if (userCommandMode == UserCommandMode.Ball)
        {
            // On a keyboard, two pass keys pressed together mean a chip. One always goes down first and starts another pass,
            // which then becomes the chip.
            if (userCommandButton is e_ButtonFunction_LongPass or e_ButtonFunction_HighPass && !commandIssued
                && IsPressed(e_ButtonFunction_ChipPass))
                userCommandButton = e_ButtonFunction_ChipPass;
            TrackCharge();
            if (TryReadAim(out var aim)) kickAim = aim;
        }
        if (canPlayBall) Buttons.SendTeammateForward();
        if (IsInputLogged && userCommandMode != UserCommandMode.Ball && IsPressed(e_ButtonFunction_ShortPass))
            MatchDebugLog.LogError("press pass but not offense actionMode = " + (int)userCommandMode);
    }

    /// <summary>Set to true to log why a pass was not played. Under `./play --watch` this takes effect at once.</summary>
    static bool IsInputLogged => false;

    /// <summary>Whether the user requests another kick before the player has begun the previous one.</summary>
    bool IsKickReplaced()
    {
        if (userCommandMode != UserCommandMode.Ball || userCommandReleaseMs == 0 || match.IsPlayStopped()) return false;
        return Buttons.IsKickPressed()
            && !(Me.GetPlayback().startClock >= commandTime && Me.IsPlannedTouchAhead()
                && Me.GetCurrentActionType().IsKick());
    }

    void ChooseCommand()
    {
        if (IsPressed(e_ButtonFunction_Skill)) ChooseSkillCommand();
        else if (!Buttons.AreForKicking(reachAdvantage, preferKicks: true)) ChooseDefence();
        else ChooseKick();
    }

    void ChooseSkillCommand()
    {
        var button = Me.Skills.GetSkillComboId();
        // A throw-in cannot be shot. The command would never end, and so would the throw-in.
        if (TakesThrowIn && button == e_ButtonFunction_Shot) return;
        if (UserButtons.GetCommandMode(button) is var mode and not UserCommandMode.None) BeginCommand(mode, button);
    }

    void BeginCommand(UserCommandMode mode, ButtonFunction button)
    {
        userCommandMode = mode;
        userCommandButton = button;
        commandTime = match.GetMatchTimeMs();
    }

    /// <summary>Starts the defensive command whose button was just pressed. If several were, the last one checked
    /// counts.</summary>
    void ChooseDefence()
    {
        if (match.IsPlayStopped()) return;
        if (IsPressed(e_ButtonFunction_Pressure)) StartDefence(e_ButtonFunction_Pressure);
        if (Buttons.IsRequested(e_ButtonFunction_Sliding)) StartDefence(e_ButtonFunction_Sliding);
        if (IsPressed(e_ButtonFunction_TeamPressure)) StartDefence(e_ButtonFunction_TeamPressure);
    }

    void StartDefence(ButtonFunction button) => BeginCommand(UserCommandMode.Defence, button);

    /// <summary>Starts the kick whose button was just pressed. If several were, the last one checked counts.</summary>
    void ChooseKick()
    {
        // Restarts ignore locks set by skills: these run out by the clock of live play, which only starts with the taker's kick.
        bool isRestart = match.IsPlayStopped();
        bool shortPassAllowed = highPassAllowed = isRestart || Me.Skills.IsInputReady(InputButton.Pass);
        bool longPassAllowed = shortPassAllowed && (canPlayBall || match.GetMatchTimeMs() >= Me.ThroughBallBlockedUntil);
        bool shotAllowed = (isRestart || Me.Skills.IsInputReady(InputButton.Shot)) && !TakesThrowIn;

        var buttons = Buttons;
        if (shortPassAllowed && buttons.IsRequested(e_ButtonFunction_ShortPass)) StartKick(e_ButtonFunction_ShortPass);
        if (longPassAllowed && buttons.IsRequested(e_ButtonFunction_LongPass)) StartKick(e_ButtonFunction_LongPass);
        if (shortPassAllowed && IsPressed(e_ButtonFunction_HighPass)) StartKick(e_ButtonFunction_HighPass);
        if (longPassAllowed && IsPressed(e_ButtonFunction_ChipPass)) StartKick(e_ButtonFunction_ChipPass);
        if (shotAllowed && buttons.IsRequested(e_ButtonFunction_Shot)) StartKick(e_ButtonFunction_Shot);
    }

    void StartKick(ButtonFunction button)
    {
        BeginCommand(UserCommandMode.Ball, button);
        commandIssued = false;
        kickAim = default;
        if (button != e_ButtonFunction_Shot) passReceiver = null;
        if (button != e_ButtonFunction_HighPass) userSwipeDirection = SwipeDirection.None;
    }

    void TrackCharge()
    {
        if (!IsDown(userCommandButton) || commandIssued)
        {
            Me.AimLineLength = 0;
            userCommandReleaseMs += GameDefines.kLogicFrameTime;
            return;
        }
        // Corners charge at half speed.
        int step = IsStoppedFor(SetPieceType.Corner) ? GameDefines.kLogicFrameTime / 2 : GameDefines.kLogicFrameTime;
        chargeMs = SFixMath.ClampInt(chargeMs + step, GameDefines.kLogicFrameTime, kMaxChargeMs);
        userCommandReleaseMs = 0;
        if (userSwipeDirection == SwipeDirection.None) userSwipeDirection = inputController.GetSwipeDirection();
        // High balls from the wing are crosses. Corners go where the user aims.
        if (IsStoppedFor(SetPieceType.Corner)) return;
        if (IsDown(e_ButtonFunction_HighPass) || userSwipeDirection == SwipeDirection.Up && IsDown(e_ButtonFunction_ShortPass))
            crossIntent = match.Areas.GetPlayerAreaValue(Me, (int)PitchAreaGroup.CrossPass) ? 1 : 0;
        if (crossIntent == 1) Me.AimAt(CrossTarget);
    }

    FixVector3 CrossTarget => DribbleEvaluator.GetCrossTarget(Me, Me.GetPosition(), GetKickCharge(GetChargeFraction()));
}
