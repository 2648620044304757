namespace Simulation;

/// A skill: its timers and the events that make it act. Players' techniques, their personal skill and the strategy skills
/// of a side are kinds of it.
public abstract partial class SkillSystem : ISnapshots
{
    public int skillId;
    /// What it counts as in a tactic routine.
    public SkillPlayKind playKind;
    public PlayerActionType actionType;

    public virtual void Step() => Missing.Body();
    /// The skill keeps its owner from using that button.
    public bool IsInputLocked(InputButton button) => Missing.Value<bool>();
    public bool IsActive() => Missing.Value<bool>();
    public virtual bool IsReady() => Missing.Value<bool>();
    public bool IsRageEnough() => Missing.Value<bool>();
    public float GetCooldownProgress() => Missing.Value<float>();
    public void SetSlotIndex(int index) => Missing.Body();
    public virtual void OnActive() => Missing.Body();
    public virtual void ResetState() => Missing.Body();
    public virtual void ResetSituation() => Missing.Body();
    public virtual void Release() => Missing.Body();

    public virtual void TakeSnapshot() => Missing.Body();
    public virtual void RestoreSnapshot(bool oldest) => Missing.Body();
    public virtual void DiscardSnapshot(bool oldest) => Missing.Body();
    public virtual void ClearSnapshots() => Missing.Body();
}

/// A technique: a button, held or swiped down, fires it.
public partial class SkillKeyTrigger : SkillSystem
{
    public SkillKeyTrigger(int techniqueId, MatchPlayer owner) => skillId = techniqueId;
}

/// The personal skill: a button, or a swipe up, fires it.
public partial class SkillComboTrigger : SkillSystem
{
    public SkillComboTrigger(int skillId, MatchPlayer owner) => this.skillId = skillId;

    public ButtonFunction GetButtonFunction() => Missing.Value<ButtonFunction>();
}

/// A skill of a whole side; a tactic routine fires it for the player who completed the routine.
public partial class SkillActionSet : SkillSystem
{
    public SkillActionSet(int skillId, MatchTeam team) => this.skillId = skillId;

    /// `value`: energy of the routine.
    public void Activate(MatchPlayer player, SFix value) => Missing.Body();
}
