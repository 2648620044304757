using static Simulation.ButtonFunction;

namespace Simulation;

// Button presses of a user who lets the AI play. The AI carries them out at the next opportunity.
public sealed partial class AiPlayerController
{
    UserCommandMode userCommandMode;
    /// <summary>Time since `userCommandButton` was released, in ms.</summary>
    int userCommandReleaseMs;
    ButtonFunction userCommandButton;
    /// <summary>The swipe made while `userCommandButton` was held.</summary>
    SwipeDirection userSwipeDirection;
    bool shortPassCommanded;
    bool longPassCommanded;
    bool highPassCommanded;
    bool shotCommanded;
    bool sprintHeld;
    bool pressureHeld;
    bool slidingCommanded;

    UserButtons Buttons => new(InputController!, Me);
    bool IsDown(ButtonFunction button) => InputController!.GetButton(button);
    bool IsPressed(ButtonFunction button) => InputController!.IsNewlyPressed(button);

    public override void ProcessInput()
    {
        base.ProcessInput();
        challengeDelay.Update(Me);
        if (InputController == null)
        {
            // A user who no longer controls this player could not stop these commands, so cancel them.
            CancelUserCommand();
            return;
        }
        // Another kick button replaces the pending kick.
        if (userCommandMode == UserCommandMode.Ball && Buttons.IsKickPressed(except: userCommandButton)) CancelUserCommand();
        if (userCommandMode == UserCommandMode.None && (!match.IsPlayStopped() || IsTaker))
            ReadUserCommand(Buttons.AreForKicking(reachAdvantage, preferKicks: false));
        if (userCommandMode == UserCommandMode.Ball) TrackCommandButton();
    }

    void TrackCommandButton()
    {
        if (!IsDown(userCommandButton))
        {
            userCommandReleaseMs += GameDefines.kLogicFrameTime;
            return;
        }
        userCommandReleaseMs = 0;
        if (userSwipeDirection == SwipeDirection.None) userSwipeDirection = InputController!.GetSwipeDirection();
        if (userSwipeDirection == SwipeDirection.Up && (IsDown(e_ButtonFunction_ShortPass) || IsDown(e_ButtonFunction_HighPass)))
            crossIntent = match.Areas.GetPlayerAreaValue(Me, (int)PitchAreaGroup.CrossPass) ? 1 : 0;
    }

    void ReadUserCommand(bool attacking)
    {
        if (IsPressed(e_ButtonFunction_Skill)) ReadSkillButton();
        else if (attacking) ReadAttack();
        else ReadDefence();
    }

    /// <summary>Reads the skill button, which counts as the button that the skill replaces.</summary>
    void ReadSkillButton()
    {
        var button = Me.Skills.GetSkillComboId();
        BeginCommand(UserButtons.GetCommandMode(button), button);
    }

    void ReadDefence()
    {
        bool stopped = match.IsPlayStopped();
        bool pressure = IsDown(e_ButtonFunction_Pressure);
        if (pressure)
        {
            ClearCommandFlags();
            if (IsPressed(e_ButtonFunction_Pressure)) ShowCommandEffect(PlayerEffectManager.kBuff5YellowEffect);
        }
        pressureHeld = pressure;

        if (!stopped && Buttons.IsRequested(e_ButtonFunction_Sliding))
        {
            BeginCommand(UserCommandMode.Defence, e_ButtonFunction_Sliding);
            slidingCommanded = true;
            ShowCommandEffect(PlayerEffectManager.kBuff5RedEffect);
        }
        // A second player presses as long as the button is held.
        if (stopped || !IsDown(e_ButtonFunction_TeamPressure)) return;
        BeginCommand(UserCommandMode.Defence, e_ButtonFunction_TeamPressure);
        ownTeam.GetPositioning().AssignPresser();
        if (IsPressed(e_ButtonFunction_TeamPressure)) ShowCommandEffect(PlayerEffectManager.kBuff5YellowEffect);
    }

    /// <summary>Starts the kick whose button was just pressed. If several were, the last one checked counts. Without a kick,
    /// checks whether the user wants the player to sprint.</summary>
    void ReadAttack()
    {
        bool mayPass = Me.Skills.IsInputReady(InputButton.Pass), mayShoot = Me.Skills.IsInputReady(InputButton.Shot);
        if (IsTaker && ownTeam.GetPositioning().GetSetPieceKind() == SetPieceType.ThrowIn) mayShoot = false;

        var buttons = Buttons;
        if (mayPass && buttons.IsRequested(e_ButtonFunction_ShortPass))
            BeginKick(e_ButtonFunction_ShortPass, ref shortPassCommanded, PlayerEffectManager.kBuff5BlueEffect);
        if (mayPass && buttons.IsRequested(e_ButtonFunction_LongPass))
            BeginKick(e_ButtonFunction_LongPass, ref longPassCommanded, PlayerEffectManager.kBuff5YellowEffect);
        if (mayPass && IsPressed(e_ButtonFunction_ChipPass))
            BeginKick(e_ButtonFunction_ChipPass, ref highPassCommanded, PlayerEffectManager.kBuff5YellowEffect);
        else if (mayPass && IsPressed(e_ButtonFunction_HighPass))
            BeginKick(e_ButtonFunction_HighPass, ref highPassCommanded, PlayerEffectManager.kBuff5YellowEffect);
        if (mayShoot && buttons.IsRequested(e_ButtonFunction_Shot))
            BeginKick(e_ButtonFunction_Shot, ref shotCommanded, PlayerEffectManager.kBuff5RedEffect);
        if (canPlayBall) buttons.SendTeammateForward();

        // Kicks take precedence over sprinting.
        if (userCommandMode != UserCommandMode.None) return;
        bool sprint = IsDown(e_ButtonFunction_Sprint);
        if (sprint)
        {
            ClearCommandFlags();
            if (IsPressed(e_ButtonFunction_Sprint)) ShowCommandEffect(PlayerEffectManager.kBuff5GreenEffect);
        }
        sprintHeld = sprint;
    }

    void BeginCommand(UserCommandMode mode, ButtonFunction button)
    {
        userCommandMode = mode;
        userCommandButton = button;
    }

    void BeginKick(ButtonFunction button, ref bool flag, string effect)
    {
        BeginCommand(UserCommandMode.Ball, button);
        // A swipe only counts during the button press in which it was made.
        userSwipeDirection = SwipeDirection.None;
        ClearCommandFlags();
        flag = true;
        ShowCommandEffect(effect);
    }

    void ClearCommandFlags() =>
        shortPassCommanded = longPassCommanded = highPassCommanded = shotCommanded = sprintHeld = pressureHeld
            = slidingCommanded = false;

    /// <summary>Highlights the player to confirm the command.</summary>
    void ShowCommandEffect(string effect) =>
        Me.Skills.SkillHub?.EffectManager.AddEffect(effect, 1000);

    public override void CancelUserCommand()
    {
        userCommandMode = UserCommandMode.None;
        userCommandReleaseMs = 0;
        crossIntent = -1;
        userSwipeDirection = SwipeDirection.None;
        ClearCommandFlags();
    }
}
