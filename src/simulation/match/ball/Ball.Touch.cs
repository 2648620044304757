namespace Simulation;

// Who may touch the ball, and what a touch does. Skills can make it hard for the other side for a while.
public sealed partial class Ball
{
    /// <summary>A skill that rides on the ball and hits the first opponent who goes for it.</summary>
    readonly record struct CarriedSkill(MatchPlayer Owner, int SkillID, SkillEffectDefine Action);

    readonly List<CarriedSkill> carriedSkills = new(4);
    ulong touchedTime;

    /// <summary>What a toucher has to reach; 0: nothing.</summary>
    public short TouchLevel { get; private set; }
    public ulong TouchLevelEndtime { get; private set; }
    public MatchPlayer? SetTouchLevelPlayer { get; private set; }
    public int SetTouchLevelTeamId { get; private set; } = -1;

    /// <summary>Until then only his side and goalkeepers may touch the ball.</summary>
    public MatchPlayer? ThroughKeepPlayer { get; private set; }
    public ulong ThroughKeepTime { get; private set; }

    /// <summary>Tires the first opponent who touches the ball.</summary>
    public SFix ModelPower { get; private set; }
    public MatchPlayer? ModelSourcePlayer { get; private set; }
    public ulong ModelPowerEndTime { get; private set; }
    public short ModelEffectType { get; private set; }

    /// <summary>Plays the current step again from its start with a new velocity.</summary>
    public void Touch(FixVector3 velocity, PlayerActionType kind, MatchPlayer? player)
    {
        lastTouchKind = kind;
        touchedTime = match.GetMatchTimeMs();
        match.OnBallTouched(player);

        SetMomentum(velocity);
        ResetModelPower();
        ClearAddSkill();
    }

    /// <summary>A new velocity that nobody gave the ball: no touch is counted.</summary>
    public void SetMomentum(FixVector3 velocity)
    {
        position = predictedPoints[0];
        this.velocity = velocity;
        CalculatePrediction(true);
    }

    /// <summary>It sets off as far beside its way as its spin bends it back before the goal line.</summary>
    public void AllowForBend()
    {
        foreach (FixVector3 point in predictedPoints)
        {
            if (Math.Abs(point.x) < defines.pitchHalfWL) continue;
            SetMomentum(velocity.RotateXY(velocity.AngleTo(point - position)));
            return;
        }
    }

    /// <summary>Whoever tries something out kicks it from where it is, two steps ahead of the match, and both sides see at once
    /// who gets to it.</summary>
    public void DebugTouch(FixVector3 velocity)
    {
        SetMomentum(velocity);
        CalculatePrediction(true);
        match.UpdateReachTime();
    }

    /// <summary>Whether he may touch the ball now. Carried skills are used up by asking.</summary>
    public bool CanTouchBall(int teamIndex, MatchPlayer player, bool withSkills)
    {
        bool isKeeper = player.IsGoalkeeper();
        if (!isKeeper && player.GetTeam().GetOpponent().GuardsKick()) return false;
        // What a skill has put on the ball ends by a clock that waits for the taker's kick. Nor does any keep all from it for
        // long.
        const ulong longest = 3000;
        if (match.IsPlayStopped() || match.GetMatchTimeMs() > touchedTime + longest) return true;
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
        SFix weak = GameDefines.FatigueWeakValue;
        if (!isKeeper)
        {
            foreach (CarriedSkill skill in carriedSkills)
            {
                if (skill.Owner.GetTeamIndex() == player.GetTeamIndex()) continue;
                source = skill.Owner;
                SFix change = SkillUtil.GetValueByFunctype(skill.SkillID, skill.Action, source, player);
                weak = SFix.Max(weak, SFix.FromInt(skill.Action.ActionValues![1]) / 100);
                player.Stamina.AddFromSkill(change, HeadBarTextType.Yellow);
                player.ShowText(HeadBarTextType.Yellow, "", change);
                player.Skills.SkillHub?.EffectManager.AddEffect(PlayerEffectManager.kStrike3Effect, 1500,
                    EffectLook.Usual with { side = source.GetTeamIndex() });
            }
        }
        ClearAddSkill();
        if (source == null || player.Stamina.GetFatigueFactorInv() > player.Stamina.GetFatigueFactorInvMax() * weak) return true;

        player.Skills.SkillHub?.EffectManager.AddEffect(PlayerEffectManager.kShieldThroughEffect, 2000,
            EffectLook.Usual with { side = source.GetTeamIndex() });
        SetSpecialTouchLevel(source, 500);
        return false;
    }

    bool CheckModelPower(MatchPlayer player, bool isKeeper)
    {
        if (ModelPower == SFix.kZero || isKeeper || ModelSourcePlayer is not { } source
            || source.GetTeamIndex() == player.GetTeamIndex())
            return true;

        bool weakened = match.OnBallWeakens(source, -SFix.Abs(ModelPower), player);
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
