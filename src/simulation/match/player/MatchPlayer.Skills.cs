namespace Simulation;

// What skills do to him, and his own.
public sealed partial class MatchPlayer
{
    /// Techniques that every player has.
    static ReadOnlySpan<int> CommonTechniques => [999, 998, 997];

    readonly RecordList<TechniqueActivationRecord> buffStates = new(static (to, from) => to.CopyFrom(from));
    readonly List<SkillKeyTrigger> keyTriggers = new();
    SkillComboTrigger? comboTrigger;
    PlayerSkillHub? skillHub;

    ulong skillCooldownEnd;
    int timedEffectValue;
    ShotAimMode timedEffectTarget;
    int timedEffectParam;
    SpecialMoveCommand timedMoveCommand;
    ulong timedEffectEnd;

    /// Until then his side's buttons count as held down.
    public ulong AttackSprintEnd { get; set; }
    public ulong DefenceSprintEnd { get; set; }
    public ulong TeamPressureEnd { get; set; }

    /// Charge in ms that a skill gives his kicks; 0: none.
    public int TimedEffectValue { get => timedEffectValue; set => timedEffectValue = value; }
    public ShotAimMode TimedEffectTarget => timedEffectTarget;
    public int TimedEffectParam => timedEffectParam;

    public SkillComboTrigger? GetSkillComboTrigger() => comboTrigger;
    public PlayerSkillHub? GetSkillHub() => skillHub;
    public IReadOnlyList<SkillKeyTrigger> GetKeyTriggers() => keyTriggers;
    public int GetSkillId() => playerData.SkillID;

    void SetUpSkills()
    {
        DisposeSkills();
        comboTrigger = new SkillComboTrigger(playerData.SkillID, this);
        skillHub = new PlayerSkillHub(this, match);
        foreach (int id in CommonTechniques) keyTriggers.Add(new SkillKeyTrigger(id, this));
        foreach (var slot in playerData.TechSlotInfos)
            if (slot?.TechInfo != null && !slot.Lock) keyTriggers.Add(new SkillKeyTrigger(slot.TechInfo.ID, this));
        if (GetFormationEntry().addTechIDs is { } more)
            foreach (int id in more) keyTriggers.Add(new SkillKeyTrigger(id, this));

        comboTrigger.SetSlotIndex(1);
        for (int i = 0; i < keyTriggers.Count; i++) keyTriggers[i].SetSlotIndex(i + 2);
        CacheSpecialStats();
    }

    void StepSkills()
    {
        comboTrigger?.Step();
        foreach (var trigger in keyTriggers) trigger.Step();
        if (--hubTickCountdown > 0) return;
        hubTickCountdown = kHubSteps;
        skillHub?.Step();
    }

    void ResetSkills()
    {
        comboTrigger?.ResetState();
        skillHub?.Reset();
        foreach (var trigger in keyTriggers) trigger.ResetState();
    }

    void ResetSkillsForSituation()
    {
        buffStates.Clear();
        comboTrigger?.ResetSituation();
        foreach (var trigger in keyTriggers) trigger.ResetSituation();
    }

    void DisposeSkills()
    {
        comboTrigger?.Release();
        comboTrigger = null;
        foreach (var trigger in keyTriggers) trigger.Release();
        keyTriggers.Clear();
        skillHub?.Release();
        skillHub = null;
        ClearBuffStates();
    }

    /// The technique ids of his slots, locked ones too.
    public void CollectTechIds(List<int> ids)
    {
        foreach (var slot in playerData.TechSlotInfos)
            if (slot?.TechInfo != null) ids.Add(slot.TechInfo.ID);
    }

    /// The button of his personal skill while it is ready for one.
    public ButtonFunction GetSkillComboId() => playerData.SkillID != 0 && comboTrigger?.IsActive() == true
        ? comboTrigger.GetButtonFunction() : ButtonFunction.e_ButtonFunction_Size;

    /// Where his skills want him in the formation, as an offset; zero: nowhere else.
    public SVector3 GetSkillHubPoint() => skillHub?.GetTargetPoint() ?? default;

    public override bool IsInputReady(InputButton button)
    {
        if (comboTrigger?.IsInputLocked(button) == true) return false;
        foreach (var trigger in keyTriggers)
            if (trigger.IsInputLocked(button)) return false;
        return true;
    }

    /// A running cool-down is not made longer.
    public void StartSkillCooldown(ulong ms)
    {
        ulong now = match.GetMatchClock();
        if (now >= skillCooldownEnd) skillCooldownEnd = now + ms;
    }

    public ulong GetSkillCooldownEnd() => skillCooldownEnd;

    // Techniques in force

    public override TechniqueActivationRecord? FindActiveBuff() => FindBuff(false, null);
    public override TechniqueActivationRecord? FindActiveMarkedBuff() => FindBuff(true, null);
    public override TechniqueActivationRecord? FindActiveBuffForCommand(TechniqueActionKind kind) => FindBuff(false, kind);

    /// The one that goes first: the smallest priority number below 100.
    TechniqueActivationRecord? FindBuff(bool markedOnly, TechniqueActionKind? kind)
    {
        ulong now = match.GetMatchClock();
        TechniqueActivationRecord? best = null;
        int priority = 100;
        for (int i = 0; i < buffStates.Count; i++)
        {
            var buff = buffStates[i];
            if (buff.startTime > now || now > buff.endTime || buff.available == 0 || buff.priority >= priority) continue;
            if (markedOnly && buff.enabled == 0 || kind != null && buff.actionKind != kind) continue;
            best = buff;
            priority = buff.priority;
        }
        return best;
    }

    public void AddBuffState(TechniqueActivationRecord state) => buffStates.Add().CopyFrom(state);
    public void ClearBuffStates() => buffStates.Clear();

    /// A special move that a skill grants for a while, and how it bends his kicks.
    public void SetTimedSkillEffect(SkillEffectDefine? effect, ulong ms)
    {
        timedEffectValue = timedEffectParam = 0;
        timedEffectTarget = ShotAimMode.None;
        timedMoveCommand = SpecialMoveCommand.None;
        if (effect != null)
        {
            timedMoveCommand = (SpecialMoveCommand)SkillUtil.GetAnimModifyFlag(effect.ActionValues![0]);
            foreach (var values in effect.Values)
            {
                if (values == null || values.Length == 0) continue;
                if (values[0] == 1)
                {
                    timedEffectValue = values[1];
                }
                else
                {
                    timedEffectTarget = (ShotAimMode)values[1];
                    timedEffectParam = values[2];
                }
            }
        }
        timedEffectEnd = match.GetMatchClock() + ms;
    }

    /// While play stands no move ends, so none counts: it would keep the taker from his kick.
    public SpecialMoveCommand GetTimedMoveCommand() =>
        match.GetMatchClock() < timedEffectEnd && !match.IsPlayStopped() ? timedMoveCommand : SpecialMoveCommand.None;
}
