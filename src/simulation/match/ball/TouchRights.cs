namespace Simulation;

/// <summary>Who may touch the ball. Nobody takes it out of another player's hands. For a while, skills can keep opponents away
/// from it, or make them pay for a touch with stamina.</summary>
[PartOfOwner]
sealed class TouchRights
{
    /// <summary>A skill attached to the ball. It hits the first opponent who tries to touch it.</summary>
    readonly record struct CarriedSkill(MatchPlayer Owner, int SkillID, SkillEffectDefine Action);

    [Scratch] readonly IBallMatch match;
    readonly List<CarriedSkill> carriedSkills = new(4);
    ulong lastTouchTime;

    /// <summary>Touch level (see `PiercingSkills`) that a player needs to touch the ball; 0: no restriction.</summary>
    public short TouchLevel { get; private set; }
    ulong TouchLevelEndtime { get; set; }
    /// <summary>The player whose skill has set the touch level, and the index of his team.</summary>
    MatchPlayer? SetTouchLevelPlayer { get; set; }
    int SetTouchLevelTeamId { get; set; } = -1;

    /// <summary>Until `ThroughKeepTime` only this player's team and goalkeepers may touch the ball.</summary>
    MatchPlayer? ThroughKeepPlayer { get; set; }
    ulong ThroughKeepTime { get; set; }

    /// <summary>Stamina that the first opponent who touches the ball loses.</summary>
    public SFix ModelPower { get; private set; }
    MatchPlayer? ModelSourcePlayer { get; set; }
    ulong ModelPowerEndTime { get; set; }
    short ModelEffectType { get; set; }

    /// <summary>Time in ms for which opponents cannot touch the ball after a skill has sent it through one of them.</summary>
    const ulong throughMs = 500;

    public TouchRights(IBallMatch match) => this.match = match;

    /// <summary>Lifts all restrictions before a restart, and removes the skills attached to the ball.</summary>
    public void Reset()
    {
        SetBallTouchState(0, null, 0);
        ThroughKeepPlayer = null;
        ThroughKeepTime = 0;
        EndSkills();
    }

    /// <summary>Removes the skills attached to the ball, because it was touched.</summary>
    public void OnTouch()
    {
        lastTouchTime = match.GetMatchTimeMs();
        EndSkills();
    }

    void EndSkills()
    {
        ResetModelPower();
        ClearAddSkill();
    }

    /// <summary>Lifts restrictions whose time is over. Call once per step.</summary>
    public void Expire()
    {
        ulong now = match.GetMatchTimeMs();
        if (TouchLevel > 0 && TouchLevelEndtime < now) SetBallTouchState(0, null, 0);
        if (ThroughKeepTime != 0 && ThroughKeepTime < now)
        {
            ThroughKeepPlayer = null;
            ThroughKeepTime = 0;
        }
        if (ModelPower > SFix.kZero && ModelPowerEndTime < now) ResetModelPower();
    }

    /// <summary>Whether the player may touch the ball now. Uses up the skills attached to the ball.</summary>
    public bool CanTouchBall(int teamIndex, MatchPlayer player, bool withSkills)
    {
        if (match.GetHolder() is { } holder && holder != player) return false;
        bool isKeeper = player.IsGoalkeeper();
        if (!isKeeper && player.GetTeam().GetOpponent().IsKickProtected()) return false;
        // Skills must not keep the taker of a restart from the ball, nor anybody for more than 3 s after the last touch.
        const ulong maxBlockedMs = 3000;
        if (match.IsPlayStopped() || match.GetMatchTimeMs() > lastTouchTime + maxBlockedMs) return true;
        if (match.GetMatchTimeMs() < ThroughKeepTime && ThroughKeepPlayer != null && !isKeeper
            && player.GetTeamIndex() != ThroughKeepPlayer.GetTeamIndex())
            return false;

        if (TouchLevel >= 1)
        {
            short level = player.Piercing.ResolveTouchLevel(TouchLevel, SetTouchLevelPlayer);
            if (player != SetTouchLevelPlayer && (teamIndex == SetTouchLevelTeamId || isKeeper)) level++;
            if (level < TouchLevel) return false;
        }

        bool allowed = ApplyAddedSkills(player, isKeeper);
        return withSkills ? allowed && CheckModelPower(player, isKeeper) : allowed;
    }

    bool ApplyAddedSkills(MatchPlayer player, bool isKeeper)
    {
        if (carriedSkills.Count == 0) return true;
        MatchPlayer? source = null;
        SFix staminaThreshold = GameDefines.FatigueWeakValue;
        if (!isKeeper)
        {
            foreach (CarriedSkill skill in carriedSkills)
            {
                if (skill.Owner.GetTeamIndex() == player.GetTeamIndex()) continue;
                source = skill.Owner;
                SFix change = SkillUtil.GetValueByFunctype(skill.SkillID, skill.Action, source, player);
                staminaThreshold = SFix.Max(staminaThreshold, SFix.FromInt(skill.Action.ActionValues![1]) / 100);
                player.Stamina.AddFromSkill(change, HeadBarTextType.Yellow);
                player.ShowText(HeadBarTextType.Yellow, "", change);
                player.Skills.SkillHub?.EffectManager.AddEffect(PlayerEffectManager.kStrike3Effect, 1500,
                    EffectLook.Default with { side = source.GetTeamIndex() });
            }
        }
        ClearAddSkill();
        if (source == null
            || player.Stamina.GetFatigueFactorInv() > player.Stamina.GetFatigueFactorInvMax() * staminaThreshold)
            return true;

        player.Skills.SkillHub?.EffectManager.AddEffect(PlayerEffectManager.kShieldThroughEffect, 2000,
            EffectLook.Default with { side = source.GetTeamIndex() });
        SetSpecialTouchLevel(source, throughMs);
        return false;
    }

    bool CheckModelPower(MatchPlayer player, bool isKeeper)
    {
        if (ModelPower == SFix.kZero || isKeeper || ModelSourcePlayer is not { } source
            || source.GetTeamIndex() == player.GetTeamIndex())
            return true;

        bool weakened = match.OnStaminaDamage(source, -SFix.Abs(ModelPower), player);
        source.Piercing.ClearPiercePower();
        if (weakened)
        {
            SetSpecialTouchLevel(source, throughMs);
            if (ModelEffectType == 2) source.Piercing.SetPierceGuard((int)throughMs);
        }
        ResetModelPower();
        return !weakened;
    }

    public void SetBallTouchState(short level, MatchPlayer? player, ulong durationMs)
    {
        TouchLevel = level;
        SetTouchLevelPlayer = player;
        TouchLevelEndtime = match.GetMatchTimeMs() + durationMs;
        SetTouchLevelTeamId = player?.GetTeamIndex() ?? -1;
    }

    public void SetSpecialTouchLevel(MatchPlayer player, ulong durationMs)
    {
        ThroughKeepPlayer = player;
        ThroughKeepTime = match.GetMatchTimeMs() + durationMs;
    }

    public void AddModelPower(MatchPlayer player, SFix power, int effectType, ulong durationMs)
    {
        ModelPower = power;
        ModelSourcePlayer = player;
        ModelPowerEndTime = match.GetMatchTimeMs() + durationMs;
        ModelEffectType = (short)effectType;
    }

    void ResetModelPower()
    {
        ModelPower = SFix.kZero;
        ModelSourcePlayer = null;
        ModelPowerEndTime = 0;
        ModelEffectType = 0;
    }

    public void TryResetModelPower(MatchPlayer player)
    {
        if (player == ModelSourcePlayer) ResetModelPower();
    }

    public void AddSkill(int skillId, MatchPlayer owner, SkillEffectDefine action) =>
        carriedSkills.Add(new CarriedSkill(owner, skillId, action));

    /// <summary>Detaches all skills from the ball.</summary>
    void ClearAddSkill() => carriedSkills.Clear();
}
