namespace Simulation;

/// <summary>A skill that a user activates by holding a button or swiping.</summary>
public abstract class SkillButtonTrigger(int skillId, MatchPlayer owner, EventFileKind sourceKind)
    : SkillSystem(skillId, owner.GetTeam(), owner, sourceKind)
{
    const int kWhenHeld = 1, kWhenSwiped = 2;

    ButtonFunction buttonFunction = ButtonFunction.e_ButtonFunction_Size;

    /// <summary>Button of the match panel that shows the skill.</summary>
    public ControlButtonSlot ControlButton { get; private set; }

    /// <summary>Returns the button that activates the skill, or `e_ButtonFunction_Size` if there is none.</summary>
    public ButtonFunction GetButtonFunction() => buttonFunction;

    protected abstract SwipeDirection TriggerSwipe { get; }

    /// <summary>Makes the cooldown of AI players' skills longer at the easy levels, and shorter at the hard ones.</summary>
    protected void ScaleCooldown()
    {
        int user = match.GetUserSide();
        if (match.Options.IsOnline || user < 0 || user == team.GetIndex()) return;
        SFix factor = SFix.Clamp(SFix.kTwo - match.Difficulty.GetAiLevel(), SFix.kHalf, SFix.kTwo);
        cooldownMs = (int)(SFix.FromInt(cooldownMs) * factor);
    }

    protected void SetButtonType(int buttonType)
    {
        switch ((InputButton)buttonType)
        {
            case InputButton.DribbleSprint: Set(ButtonFunction.e_ButtonFunction_Sprint, ControlButtonSlot.Sprint_Offense); break;
            case InputButton.Pass: Set(ButtonFunction.e_ButtonFunction_ShortPass, ControlButtonSlot.Pass_Offense); break;
            case InputButton.Shot: Set(ButtonFunction.e_ButtonFunction_Shot, ControlButtonSlot.Shot_Offense); break;
            case InputButton.Through: Set(ButtonFunction.e_ButtonFunction_LongPass, ControlButtonSlot.Through_Offense); break;
            // The skill is shown at this button, but pressing the button does not activate it.
            case InputButton.Sprint: ControlButton = ControlButtonSlot.Sprint_Defense; break;
            case InputButton.Pressure: Set(ButtonFunction.e_ButtonFunction_Pressure, ControlButtonSlot.Pressure_Defense); break;
            case InputButton.Switch: Set(ButtonFunction.e_ButtonFunction_Switch, ControlButtonSlot.Switch_Defense); break;
            case InputButton.Sliding: Set(ButtonFunction.e_ButtonFunction_Sliding, ControlButtonSlot.Sliding_Defense); break;
        }

        void Set(ButtonFunction button, ControlButtonSlot slot)
        {
            buttonFunction = button;
            ControlButton = slot;
        }
    }

    /// <summary>Whether a restart is being taken. Neither users nor the AI can use skills then. Otherwise a player might step
    /// over a ball that lies at the corner flag.</summary>
    bool IsRestartPending => match.GetReferee().GetRestartState().active;

    protected override void OnOwnBehavior(in TriggerArguments arguments)
    {
        // The AI does not start another special move before the current one is over.
        bool isBusy = arguments.Player == player && player?.Skills.GetTimedMoveCommand() is not (null or SpecialMoveCommand.None);
        if (!IsRestartPending && !isBusy) base.OnOwnBehavior(arguments);
    }

    protected override void ConsumePress() => player!.GetHumanController()?.ConsumePress(buttonFunction);

    protected override bool IsButtonTriggered()
    {
        if (buttonFunction == ButtonFunction.e_ButtonFunction_Size || IsRestartPending) return false;
        if (player?.GetHumanController()?.GetInputController() is not { } input || !input.GetButton(buttonFunction)) return false;
        return triggerType == kWhenHeld || triggerType == kWhenSwiped && input.GetSwipeDirection() == TriggerSwipe;
    }
}

/// <summary>A technique. Activated by holding a button or swiping down.</summary>
public sealed class SkillKeyTrigger : SkillButtonTrigger
{
    /// <summary>If several techniques are ready, the one with the highest quality takes precedence.</summary>
    public int quality { get; }

    public SkillKeyTrigger(int techniqueId, MatchPlayer owner) : base(techniqueId, owner, EventFileKind.Technich)
    {
        var row = match.Tables.GetPlayerTechListByID(techniqueId);
        if (row == null)
        {
            MatchDebugLog.Log("PlayerTechList 不包含id {0}", techniqueId); // no row with this id
            return;
        }
        quality = row.Quality;
        if (!Configure(row.Name, row.Icon, row.Color, row.TriggerType, row.Type, row.RageRequire,
            row.TacticEnergyFactor, row.InitCD, row.CD, row.ActiveTime))
            return;
        ScaleCooldown();
        LoadEvents();
        SetButtonType(row.ButtonType);
    }

    protected override SwipeDirection TriggerSwipe => SwipeDirection.Down;
}

/// <summary>A player's personal skill. Activated by holding a button or swiping up. It counts as a step of his team's tactic
/// routines.</summary>
public sealed class SkillComboTrigger : SkillButtonTrigger
{
    /// <summary>1: attacking, 2: defensive.</summary>
    public int SkillType { get; }

    [Scratch] bool isActivating;

    public SkillComboTrigger(int skillId, MatchPlayer owner) : base(skillId, owner, EventFileKind.Skill)
    {
        if (skillId == 0 || match.Tables.GetPlayerSkillListByID(skillId) is not { } row) return;
        if (!Configure(row.Name, row.Icon, row.Color, row.Trigger_type, row.Type, row.RageRequire,
            row.TacticEnergyFactor, row.InitCD, row.CD, row.ActiveTime))
            return;
        ScaleCooldown();
        SkillType = row.SkillType;
        LoadEvents();
        SetButtonType(row.ButtonType);
    }

    protected override SwipeDirection TriggerSwipe => SwipeDirection.Up;

    /// <summary>Activates the skill if it is ready. Even if it is not, the button press counts as an action of the player.
    /// `isActivating` keeps skills that react to his actions from triggering themselves.</summary>
    public override void OnActive()
    {
        if (isActivating) return;
        isActivating = true;
        base.OnActive();
        match.Events.Raise(MatchEventKind.OwnBehavior, player, (int)PlayerActionType.SkillActive);
        isActivating = false;
        team.TacticRoutines.ApplyComboBehaviour(player!, skillId, this, SkillUtil.GetStrategyEnergy(player!, tacticEnergyFactor));
    }
}
