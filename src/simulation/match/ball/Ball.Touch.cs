namespace Simulation;

// Touches of the ball. For a while, skills can prevent opponents from touching it.
public sealed partial class Ball
{
    /// <summary>A skill attached to the ball. It hits the first opponent who tries to touch it.</summary>
    readonly record struct CarriedSkill(MatchPlayer Owner, int SkillID, SkillEffectDefine Action);

    readonly List<CarriedSkill> carriedSkills = new(4);
    ulong lastTouchTime;

    /// <summary>Touch level (see `TouchStrength`) that a player needs to touch the ball; 0: no restriction.</summary>
    public short TouchLevel { get; private set; }
    public ulong TouchLevelEndtime { get; private set; }
    public MatchPlayer? SetTouchLevelPlayer { get; private set; }
    public int SetTouchLevelTeamId { get; private set; } = -1;

    /// <summary>Until `ThroughKeepTime` only this player's team and goalkeepers may touch the ball.</summary>
    public MatchPlayer? ThroughKeepPlayer { get; private set; }
    public ulong ThroughKeepTime { get; private set; }

    /// <summary>Stamina damage to the first opponent who touches the ball.</summary>
    public SFix ModelPower { get; private set; }
    public MatchPlayer? ModelSourcePlayer { get; private set; }
    public ulong ModelPowerEndTime { get; private set; }
    public short ModelEffectType { get; private set; }

    /// <summary>A touch by `player`, or an accidental one (`null`): repeats the current step from its start with the new
    /// velocity.</summary>
    public void Touch(FixVector3 velocity, PlayerActionType kind, MatchPlayer? player)
    {
        lastTouchKind = kind;
        lastTouchTime = match.GetMatchTimeMs();
        match.OnBallTouched(player);

        SetMomentum(velocity);
        ResetModelPower();
        ClearAddSkill();
    }

    /// <summary>Changes the velocity without counting as a touch.</summary>
    public void SetMomentum(FixVector3 velocity)
    {
        position = predictedPoints[0];
        this.velocity = velocity;
        CalculatePrediction(true);
    }

    /// <summary>Turns the initial direction against the curve that the spin will cause, so that the ball crosses the goal line
    /// where it was aimed.</summary>
    public void CompensateCurve()
    {
        foreach (FixVector3 point in predictedPoints)
        {
            if (Math.Abs(point.x) < defines.pitchHalfWL) continue;
            SetMomentum(velocity.RotateXY(velocity.AngleTo(point - position)));
            return;
        }
    }

    /// <summary>For debug tools: kicks the ball from its current position, advances it by two steps and immediately updates both
    /// teams' reach times.</summary>
    public void DebugTouch(FixVector3 velocity)
    {
        SetMomentum(velocity);
        CalculatePrediction(true);
        match.UpdateReachTime();
    }

    /// <summary>Whether the player may touch the ball now. Uses up the skills attached to it.</summary>
    public bool CanTouchBall(int teamIndex, MatchPlayer player, bool withSkills)
    {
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
            short level = player.Touch.ResolveTouchLevel(TouchLevel, SetTouchLevelPlayer);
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
        SetSpecialTouchLevel(source, 500);
        return false;
    }

    bool CheckModelPower(MatchPlayer player, bool isKeeper)
    {
        if (ModelPower == SFix.kZero || isKeeper || ModelSourcePlayer is not { } source
            || source.GetTeamIndex() == player.GetTeamIndex())
            return true;

        bool weakened = match.OnStaminaDamage(source, -SFix.Abs(ModelPower), player);
        source.Touch.ClearPiercePower();
        if (weakened)
        {
            SetSpecialTouchLevel(source, 500);
            if (ModelEffectType == 2) source.Touch.SetPierceGuard(500);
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

    public void ResetModelPower()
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

    public void ClearAddSkill() => carriedSkills.Clear();
}
