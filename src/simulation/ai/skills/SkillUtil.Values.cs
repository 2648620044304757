namespace Simulation;

// Values of skills: how much they change, and for how long. Stamina is counted in hundredths of full stamina, and losses are
// negative. "Green" stats are a player's strength in duels, "white" ones his abilities.
public static partial class SkillUtil
{
    static SFix GetGreenStat(MatchPlayer player, PlayerGreenStat stat) => player.GetPlayerData().GetGreenStat(stat);

    public static bool IsExhausted(MatchPlayer player) =>
        player.Stamina.GetFatigueFactorInv() <= player.Stamina.GetFatigueFactorInvMax() * GameDefines.FatigueWeakValue;

    /// <summary>Adjusts a change of stamina to the stats of both players. Every change by a skill, a routine or a ball passes
    /// through here.</summary>
    public static SFix ApplyGreenStats(SFix value, MatchPlayer source, MatchPlayer? target)
    {
        SFix one = SFix.kOne;
        if (value > default(SFix))
            return value * (one + GetGreenStat(source, PlayerGreenStat.HealMulti))
                * (one + GetGreenStat(source, PlayerGreenStat.HealMulti_combat))
                + GetGreenStat(source, PlayerGreenStat.HealEXValue);

        var defines = source.GetMatch().Defines;
        SFix share = one + GetGreenStat(source, PlayerGreenStat.CapacityAtk);
        SFix combat = one + GetGreenStat(source, PlayerGreenStat.CapacityAtk_combat);
        SFix extra = default;
        if (target != null)
        {
            share -= GetGreenStat(target, PlayerGreenStat.CapacityDef);
            combat -= GetGreenStat(target, PlayerGreenStat.CapacityDef_combat);
            extra = GetGreenStat(target, PlayerGreenStat.DefEXValue);
        }
        share = SFix.Clamp(share, defines.DamagePercentMin, defines.DamagePercentMax);
        return value * share * combat + GetGreenStat(source, PlayerGreenStat.AtkEXValue) + extra;
    }

    /// <summary>Returns the sum of an action's formulas, each given as [kind, number, percent]. Has no side effects.</summary>
    public static SFix GetValueByFunctype(int skillId, SkillEffectDefine action, MatchPlayer source, MatchPlayer? target)
    {
        if (action.ActionValues is not { Length: > 0 } || action.Values[0]?.Length != 3)
        {
            MatchDebugLog.Log("skillID {0} GetValueByFunctype 参数错误", skillId); // wrong parameters
            return default;
        }
        SFix total = default;
        foreach (int[]? row in action.Values)
        {
            if (row is not [var kind, var number, var percent]) continue;
            if (kind is < 1 or > 3) MatchDebugLog.LogError($"skillID = {skillId}公式参数错误  = {kind}"); // wrong kind of formula
            // This formula needs a target player.
            else if (target == null) MatchDebugLog.LogError($"Skill{skillId}使用伤害公式{kind}，但是没有找到目标球员");
            else total += EvaluateFormula(kind, number, source, target) * new SFix(percent, 100);
        }
        return ApplyGreenStats(total, source, target);
    }

    static SFix EvaluateFormula(int kind, int number, MatchPlayer source, MatchPlayer target)
    {
        if (kind == 1)
        {
            // At least three tenths of the attribute count, however strong the opponent is.
            SFix own = source.GetPropertyStat(number, false);
            SFix defence = GetGreenStat(target, target.IsGoalkeeper() ? PlayerGreenStat.Catch : PlayerGreenStat.Body);
            return SFix.Max(own - defence * source.GetMatch().Defines.PersonalDefenseFactor, own * SFix.kDotThree);
        }
        SFix ratio = kind == 2
            ? new SFix(source.GetTeamData().TeamPower, 100) / new SFix(target.GetTeamData().TeamPower, 100)
            : new SFix(source.GetPlayerData().Power, 100) / new SFix(target.GetPlayerData().Power, 100);
        SFix share =
            SFix.Clamp((ratio - SFix.kDotNine) * new SFix(number, 100), default, SFix.FromInt(3) * new SFix(number, 1000));
        return target.Stamina.GetFatigueFactorInvMaxEx() * share;
    }

    /// <summary>Selects the targets of an action ([.., side, kind, parameters ..]), and calculates how much the stamina of each
    /// of them changes.</summary>
    public static void GetChangeFatigueInfo(int skillId, MatchPlayer owner, List<MatchPlayer> targets, SkillEffectDefine action,
        List<SFix> values)
    {
        if (action.ActionValues is [_, var side, var kind, ..] numbers)
            SelectTargets(owner, targets, side, kind, numbers.AsSpan(3));
        if (targets.Count == 0) MatchDebugLog.Log("SkillUtil GetChangeFatigueInfo 没有找到目标球员"); // no target player
        foreach (var target in targets) values.Add(GetValueByFunctype(skillId, action, owner, target));
    }

    /// <summary>Returns the change of stamina that a tactic routine of this strength causes.</summary>
    public static SFix ModelChangeRageValue(int skillId, SFix routinePower, MatchPlayer owner, SkillEffectDefine action,
        MatchPlayer? target)
    {
        SFix total = default;
        foreach (int[]? row in action.Values)
        {
            if (row == null) break;
            if (row is not [var kind, var number, var factor])
            {
                MatchDebugLog.Log("ModelChangeRageValue SkillID {0} 参数错误", skillId); // wrong parameters
                continue;
            }
            if (kind == 0) total += number + (owner.GetPlayerData().Level - 1) * factor / 100;
            else if (kind == 1) total += routinePower * factor / 10000;
            else if (kind == 2) MatchDebugLog.LogError("ModelChangeRageValue 公式2 不存在"); // there is no formula 2
        }
        return ApplyGreenStats(total, owner, target);
    }

    /// <summary>Returns the energy that an action of this player adds to a tactic routine. `factors`: triples of kind, number and
    /// factor.</summary>
    public static SFix GetStrategyEnergy(MatchPlayer player, IReadOnlyList<int> factors)
    {
        SFix energy = default;
        for (int i = 0; i + 2 < factors.Count; i += 3)
        {
            int number = factors[i + 1], factor = factors[i + 2];
            if (factors[i] == 0) energy += number + (player.GetPlayerData().Level - 1) * factor / 100;
            else if (factors[i] == 1) energy += player.GetPropertyStat(number, false) * factor / 100;
            else MatchDebugLog.LogError($"GetStrategyEnergy param Error paramA = {factors[i]}");
        }
        return energy;
    }

    /// <summary>Calculates a duration in ms. `parameters`: [ms, attribute, weight]. An attribute of 0.7 leaves the time
    /// unchanged, better ones make it longer.</summary>
    public static int GetKeepTime(MatchPlayer player, IReadOnlyList<int> parameters)
    {
        if (parameters.Count != 3)
        {
            MatchDebugLog.Log("SkillUtile GetKeepTime condition Param Error!");
            return 0;
        }
        int time = parameters[0], weight = parameters[2];
        if (time == 0 || parameters[1] == 0 || weight == 0) return time;
        int points = (int)(player.GetPropertyStat(parameters[1], false) * 100 - SFix.FromInt(70));
        return (int)(SFix.FromInt(time) * (SFix.kOne + SFix.Atan(new SFix(points, 30)) * weight / 100));
    }

    /// <summary>Takes stamina from `target`, who was hit by the ball or run over by an opponent (see `PiercingSkills`). Returns
    /// true if that exhausts him. `power`: the change, a negative number.</summary>
    public static bool ApplyFatigueHit(MatchSimulation match, MatchPlayer source, SFix power, MatchPlayer target)
    {
        const int showMs = 2000, slowMs = 150;
        target.Stamina.AddFromSkill(ApplyGreenStats(power, source, target), HeadBarTextType.YellowStrong);
        if (!IsExhausted(target)) return false;
        target.Skills.SkillHub?.EffectManager.AddEffect(PlayerEffectManager.kShieldThroughEffect, showMs,
            EffectLook.Default with { side = source.GetTeamIndex() });
        match.Pace.StartSlowMotion(match.GetMatchTimeMs() + slowMs, new SFix(20, 100), true);
        return true;
    }

    static readonly SFix kMaxSpecialStat = 20;

    /// <summary>Calculates the new value of a special stat that an action changes. `kind`: number of the stat, counted from
    /// 1.</summary>
    public static bool GetSpecialPropertyInfo(int skillId, MatchPlayer owner, SkillEffectDefine action, out int kind,
        out SFix value)
    {
        const int beforeFirst = (int)PlayerProperty.SpecialShotAngle - 1;
        kind = action.ActionValues?[0] ?? 0;
        value = default;
        if (kind < 1 || kind >= (int)PlayerProperty.Num - beforeFirst)
        {
            MatchDebugLog.Log("修改特殊属性的actionValue不正确"); // wrong value for a special property
            return false;
        }
        // Limits what skill files can ask for. Otherwise, for example, the spin of a ball could overflow.
        value = owner.GetStat((PlayerProperty)(beforeFirst + kind)) + GetValueByFunctype(skillId, action, owner, owner) / 100;
        value = SFix.Clamp(value, -kMaxSpecialStat, kMaxSpecialStat);
        return true;
    }

    /// <summary>Returns when a cooldown ends after an action has changed it. `mode` 1: `amount` is in ms, otherwise in percent of
    /// the whole cooldown.</summary>
    public static ulong ChangeCooldownEnd(ulong end, ulong cooldown, int mode, int amount)
    {
        ulong change = (ulong)Math.Abs((long)amount);
        if (mode != 1) change = cooldown * change / 100;
        return amount >= 0 ? end + change : end - Math.Min(change, end);
    }

    /// <summary>Converts the number of a special move in the skill files to a `SpecialMoveCommand`.</summary>
    public static int GetAnimModifyFlag(int id)
    {
        if (id > 20) MatchDebugLog.Log("缺少新增动画指令id{0}", id); // unknown animation command
        return 1 << ((id - 1) & 31);
    }

    // Buffs

    /// <summary>Returns how many turns of possession are left. Only for records with a turn limit.</summary>
    public static int GetTurnsLeft(TimedRecord record, int side, MatchSimulation match)
    {
        int own = match.GetStatistics().GetAttackRounds(side) - record.turnStart[0];
        int other = match.GetStatistics().GetAttackRounds(1 - side) - record.turnStart[1];
        return record.turnLimit[0] switch
        {
            1 => record.turnLimit[1] - own - other,
            2 => record.turnLimit[1] - own,
            3 => record.turnLimit[1] - other,
            _ => 0,
        };
    }

    /// <summary>Whether a record's time, period or turns are over.</summary>
    public static bool HasEnded(TimedRecord record, int side, MatchSimulation match) =>
        record.duration != 0 && match.GetMatchClock() >= record.endTime
        || record.periodLimit != MatchPeriod.PreMatch && record.periodLimit != match.GetPeriod()
        || record.turnLimit[0] >= 1 && GetTurnsLeft(record, side, match) < 1;
}
