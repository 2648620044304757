namespace Simulation;

/// <summary>Where a skill directs a player's shots.</summary>
public enum ShotAimMode { None, GoalCenter, BestShotAngle }

/// <summary>A footballer's own skills, and what skills currently allow him to do. Times only count live play.</summary>
public sealed class PlayerSkills : Undoable
{
    /// <summary>Number of steps between two updates of `SkillHub`.</summary>
    const int kHubSteps = 3;
    /// <summary>Techniques that every player has.</summary>
    static ReadOnlySpan<int> CommonTechniques => [999, 998, 997];

    [Scratch] readonly MatchPlayer player;
    [Scratch] readonly MatchSimulation match;
    readonly RecordList<TechniqueActivationRecord> buffStates = new();
    readonly List<SkillKeyTrigger> keyTriggers = new();
    int hubTickCountdown = kHubSteps;
    SpecialMoveCommand timedMoveCommand;
    ulong timedEffectEnd;
    int grantedCharge, grantedShotOffset;
    ShotAimMode grantedShotAim;

    public PlayerSkills(MatchPlayer player)
    {
        this.player = player;
        match = player.GetMatch();
    }

    /// <summary>Returns the player's personal skill. `null` until he is on the pitch.</summary>
    public SkillComboTrigger? GetSkillComboTrigger() => comboTrigger;
    SkillComboTrigger? comboTrigger;
    public IReadOnlyList<SkillKeyTrigger> KeyTriggers => keyTriggers;
    /// <summary>Buffs and effects that skills have put on the player.</summary>
    public PlayerSkillHub? SkillHub { get; private set; }
    /// <summary>Returns the time until which none of the player's skills can be activated.</summary>
    public ulong GetSkillCooldownEnd() => skillCooldownEnd;
    ulong skillCooldownEnd;
    /// <summary>How hard a skill makes the player kick: the time in ms for which a user would have to hold the button. 0: no
    /// skill determines it.</summary>
    public int GrantedKickCharge => IsTimedEffectOn ? grantedCharge : 0;
    /// <summary>Power of kicks that a skill has granted to an AI player: the same as if a user held the button for
    /// `GrantedKickCharge`.</summary>
    public SFix GrantedKickPower
    {
        get
        {
            const int full = 800;
            int charge = GrantedKickCharge == 0 ? full / 2 : GrantedKickCharge;
            return SFix.Clamp(SFix.Pow(new SFix(charge, full), SFix.kDotSix), SFix.kDotOne, SFix.kOne);
        }
    }
    /// <summary>Where the player's shots are aimed, if a skill determines it.</summary>
    public ShotAimMode GrantedShotAim => IsTimedEffectOn ? grantedShotAim : ShotAimMode.None;
    /// <summary>Distance between the aim of `GrantedShotAim` and the middle of the goal, in percent of the distance to the
    /// post.</summary>
    public int GrantedShotOffset => grantedShotOffset;

    bool IsTimedEffectOn => match.GetMatchClock() < timedEffectEnd;

    protected override void AddParts(List<ISnapshots> parts)
    {
        if (comboTrigger != null) parts.Add(comboTrigger);
        parts.AddRange(keyTriggers);
        if (SkillHub != null) parts.Add(SkillHub);
    }

    public void SetUpSkills()
    {
        DisposeSkills();
        skillCooldownEnd = 0;
        comboTrigger = new SkillComboTrigger(GetSkillId(), player);
        SkillHub = new PlayerSkillHub(player, match);
        foreach (int id in CommonTechniques) keyTriggers.Add(new SkillKeyTrigger(id, player));
        if (match.Options.SkillRule) AddOwnTechniques();

        comboTrigger.SetSlotIndex(1);
        for (int i = 0; i < keyTriggers.Count; i++) keyTriggers[i].SetSlotIndex(i + 2);
    }

    void AddOwnTechniques()
    {
        foreach (var slot in player.GetPlayerData().TechSlotInfos)
            if (slot is { TechInfo: { } info, Lock: false }) keyTriggers.Add(new SkillKeyTrigger(info.ID, player));
        foreach (int id in player.GetFormationEntry().addTechIDs ?? [])
            if (!keyTriggers.Exists(known => known.skillId == id)) keyTriggers.Add(new SkillKeyTrigger(id, player));
    }

    public void DisposeSkills()
    {
        comboTrigger?.Release();
        comboTrigger = null;
        foreach (var technique in keyTriggers) technique.Release();
        keyTriggers.Clear();
        SkillHub?.Release();
        SkillHub = null;
        ClearBuffStates();
    }

    public void Step()
    {
        comboTrigger?.Step();
        foreach (var technique in keyTriggers) technique.Step();
        if (--hubTickCountdown > 0) return;
        hubTickCountdown = kHubSteps;
        SkillHub?.Step();
    }

    /// <summary>Resets all skills, including cooldowns, before a match starts again from the beginning.</summary>
    public void ResetState()
    {
        skillCooldownEnd = 0;
        comboTrigger?.ResetState();
        SkillHub?.Reset();
        foreach (var technique in keyTriggers) technique.ResetState();
    }

    /// <summary>Ends buffs and active skills before a restart.</summary>
    public void ResetSituation()
    {
        hubTickCountdown = kHubSteps;
        ClearBuffStates();
        comboTrigger?.ResetSituation();
        foreach (var technique in keyTriggers) technique.ResetSituation();
    }

    /// <summary>Returns the id of the player's personal skill, or 0.</summary>
    public int GetSkillId() => match.Options.SkillRule ? player.GetPlayerData().SkillID : 0;

    /// <summary>Adds the ids of the techniques in the player's slots, including locked ones, and of those that his position gives
    /// him.</summary>
    public void GetTechIds(HashSet<int> ids)
    {
        ids.UnionWith(player.GetFormationEntry().addTechIDs ?? []);
        foreach (var slot in player.GetPlayerData().TechSlotInfos)
            if (slot?.TechInfo != null) ids.Add(slot.TechInfo.ID);
    }

    /// <summary>Returns the colour for the rank of the player's personal skill.</summary>
    public FloatColor GetSkillColour() => GetSkillId() != 0 && comboTrigger != null ? comboTrigger.color : ColorConst.Orange;

    /// <summary>Returns the button of the player's personal skill while the skill is active, otherwise
    /// `e_ButtonFunction_Size`.</summary>
    public ButtonFunction GetSkillComboId() => GetSkillId() != 0 && comboTrigger?.IsActive() == true
        ? comboTrigger.GetButtonFunction() : ButtonFunction.e_ButtonFunction_Size;

    /// <summary>Returns the offset by which skills move the player in the formation, or zero.</summary>
    public SVector3 GetSkillHubPoint() => buffStates.Count == 0 ? default : SkillHub?.GetFormationOffset() ?? default;

    /// <summary>Whether no skill locks this button at the moment.</summary>
    public bool IsInputReady(InputButton button)
    {
        if (comboTrigger?.IsInputLocked(button) == true) return false;
        foreach (var technique in keyTriggers)
            if (technique.IsInputLocked(button)) return false;
        return true;
    }

    /// <summary>Blocks the player's skills for `ms`. Does not extend a cooldown that is already running.</summary>
    public void StartSkillCooldown(ulong ms)
    {
        ulong now = match.GetMatchClock();
        if (now >= skillCooldownEnd) skillCooldownEnd = now + ms;
    }

    // Active techniques

    /// <summary>Returns the techniques that are active on the player; they are no buffs, despite the name. Includes expired ones
    /// until the next one is added.</summary>
    public RecordList<TechniqueActivationRecord> GetBuffStates() => buffStates;
    public TechniqueActivationRecord? FindActiveBuff() => FindActiveTechnique(false, null);
    public TechniqueActivationRecord? FindActiveMarkedBuff() => FindActiveTechnique(true, null);
    public TechniqueActivationRecord? FindActiveBuffForCommand(TechniqueActionKind kind) => FindActiveTechnique(false, kind);

    /// <summary>Returns the active technique that takes precedence: the one with the lowest priority value below 100.
    /// `markedOnly`: only considers techniques that the player's team can see.</summary>
    TechniqueActivationRecord? FindActiveTechnique(bool markedOnly, TechniqueActionKind? kind)
    {
        ulong now = match.GetMatchClock();
        TechniqueActivationRecord? best = null;
        int priority = 100;
        for (int i = 0; i < buffStates.Count; i++)
        {
            var record = buffStates[i];
            if (record.startTime > now || now > record.endTime || record.available == 0 || record.priority >= priority) continue;
            if (markedOnly && record.enabled == 0 || kind != null && record.actionKind != kind) continue;
            best = record;
            priority = record.priority;
        }
        return best;
    }

    public void AddBuffState(TechniqueActivationRecord record)
    {
        ulong now = match.GetMatchClock();
        for (int i = buffStates.Count - 1; i >= 0; i--)
            if (buffStates[i].endTime < now) buffStates.RemoveAt(i);
        buffStates.Add().CopyFrom(record);
    }

    public void ClearBuffStates() => buffStates.Clear();

    /// <summary>Uses up all `hurt` techniques. Returns how much more likely they make an injury.</summary>
    public SFix ConsumeHurtBuffs()
    {
        SFix sum = default;
        for (int i = buffStates.Count - 1; i >= 0; i--)
        {
            if (buffStates[i].technique != TechniqueKind.hurt) continue;
            sum += SFix.kDotThree;
            buffStates.RemoveAt(i);
        }
        return sum;
    }

    /// <summary>Grants a special move for `ms`, with the power and aim that `effect` defines. `null` ends the current
    /// move.</summary>
    public void SetTimedSkillEffect(SkillEffectDefine? effect, ulong ms)
    {
        grantedCharge = grantedShotOffset = 0;
        grantedShotAim = ShotAimMode.None;
        timedMoveCommand = SpecialMoveCommand.None;
        if (effect != null)
        {
            timedMoveCommand = (SpecialMoveCommand)SkillUtil.GetAnimModifyFlag(effect.ActionValues![0]);
            foreach (var values in effect.Values)
                if (values is [1, var charge, ..]) grantedCharge = charge;
                else if (values is [_, var aim, var parameter, ..])
                    (grantedShotAim, grantedShotOffset) = ((ShotAimMode)aim, parameter);
        }
        timedEffectEnd = match.GetMatchClock() + ms;
    }

    /// <summary>Sets how hard the player kicks for the next `ms`, without granting a move. `charge`: how long a user would have
    /// to hold the button, in ms.</summary>
    public void SetKickCharge(int charge, ulong ms)
    {
        grantedCharge = charge;
        timedEffectEnd = Math.Max(timedEffectEnd, match.GetMatchClock() + ms);
    }

    /// <summary>Returns the special move that a skill has granted, or `None`. While play is stopped, moves do not expire and are
    /// ignored. Otherwise they would keep the taker from his kick.</summary>
    public SpecialMoveCommand GetTimedMoveCommand() =>
        IsTimedEffectOn && !match.IsPlayStopped() ? timedMoveCommand : SpecialMoveCommand.None;
}
