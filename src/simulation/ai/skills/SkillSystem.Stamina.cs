namespace Simulation;

// Skills that cost or restore stamina. Full stamina is 100 points, and losses are negative.
public abstract partial class SkillSystem
{
    /// <summary>Changes the stamina of `target`. Returns the actual change, which may be 0.</summary>
    SFix ChangeRage(MatchPlayer source, MatchPlayer target, SFix amount, HeadBarTextType kind)
    {
        if (kind == HeadBarTextType.Green && amount > default(SFix) && SkillUtil.IsExhausted(target)) return default;
        if (amount < default(SFix))
        {
            // The energy of a completed tactic routine only costs opponents stamina, not teammates.
            bool isOpponent = target.GetTeam() != team;
            if (isOpponent) amount -= team.KeeperStaminaPenalty.CapacityEffectValue;
            if (IsLongShotOnKeeper(source, target)) amount = default;
            if (isOpponent) team.KeeperStaminaPenalty.ClearCapacityEffect();
        }
        if (amount > default(SFix))
        {
            var data = source.GetPlayerData();
            amount = amount * (SFix.kOne + data.GetGreenStat(PlayerGreenStat.HealMulti))
                + data.GetGreenStat(PlayerGreenStat.HealEXValue) * 100;
        }
        if (amount == default) return default;

        if (kind == HeadBarTextType.Special) target.Stamina.AddFatigueReport(amount);
        else ApplyStamina(target, amount, kind, kind > HeadBarTextType.Self);
        return amount;
    }

    void ApplyStamina(MatchPlayer target, SFix amount, HeadBarTextType kind, bool withText)
    {
        target.Stamina.AddFromSkill(amount, kind);
        if (withText) target.ShowText(kind, "", amount, icon);
    }

    /// <summary>Whether the shot was in the air for so long that it costs the goalkeeper no stamina.</summary>
    bool IsLongShotOnKeeper(MatchPlayer source, MatchPlayer target)
    {
        if (!target.IsGoalkeeper() || target != match.GetPossessionTeamLeadPlayer()) return false;
        SFix distance = (source.GetPositionSVector() - target.GetPositionSVector()).GetLength() - 3;
        return distance / match.GetBall().GetMovement().GetLength() > match.Defines.ShotFatigueValid;
    }

    /// <summary>Changes the stamina of `target` or, if that is `null`, of the players whom the action selects. Notifies all
    /// listeners.</summary>
    bool ApplyRageChange(SkillEffectDefine action, MatchPlayer source, MatchPlayer? target)
    {
        if (action.ActionValues is not [var first, ..]) return false;
        var kind = (HeadBarTextType)first;
        // Listeners may change stamina, too, so each call has lists of its own.
        match.Scratch.skillChain.GetRageLists(out var changed, out var amounts);
        if (target != null)
        {
            SFix value = SkillUtil.GetValueByFunctype(skillId, action, source, target);
            ChangeRage(source, target, value, kind);
            changed.Add(target);
            amounts.Add(value);
        }
        else
        {
            SkillUtil.GetChangeFatigueInfo(skillId, source, changed, action, amounts);
            if (changed.Count == 0) return LogNoTarget(action);
            bool any = false;
            for (int i = 0; i < changed.Count; i++)
            {
                amounts[i] = ChangeRage(source, changed[i], amounts[i], kind);
                any |= amounts[i] != default;
            }
            if (!any) return true;
        }
        match.Events.Raise(MatchEventKind.RageChange,
            new TriggerArguments { Player = source, Targets = changed, Amounts = amounts, Skill = this });
        return true;
    }

    /// <summary>Changes stamina by an amount that depends on the strength of the tactic routine that triggered this
    /// skill.</summary>
    bool TacticChangeRage(SkillEffectDefine action, MatchPlayer owner)
    {
        int[] values = action.ActionValues!;
        var kind = (HeadBarTextType)values[0];
        Select(owner, values, 1);
        foreach (var target in targets)
        {
            SFix amount = SkillUtil.ModelChangeRageValue(skillId, routinePower, owner, action, target);
            if (kind == HeadBarTextType.Green && amount > default(SFix) && SkillUtil.IsExhausted(target)) continue;
            ApplyStamina(target, amount, kind, kind != HeadBarTextType.Self);
        }
        return targets.Count > 0 || LogNoTarget(action);
    }

    /// <summary>Collects stamina losses for the team's next shot. Nobody loses stamina yet.</summary>
    bool CalculateRage(SkillEffectDefine action, MatchPlayer owner)
    {
        targets.Clear();
        targetValues.Clear();
        SkillUtil.GetChangeFatigueInfo(skillId, owner, targets, action, targetValues);
        foreach (SFix amount in targetValues)
            if (amount < default(SFix)) team.KeeperStaminaPenalty.AddStaminaDrain(amount);
        return targets.Count > 0 || LogNoTarget(action);
    }

    /// <summary>Logs that a valid action has found nobody whose stamina it could change.</summary>
    bool LogNoTarget(SkillEffectDefine action)
    {
        MatchDebugLog.Log("技能{0} 行为{1}没有找到修改体力的目标", skillId, (SkillBehaviourKind)action.ID);
        return true;
    }
}
