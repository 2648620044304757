namespace Simulation;

// Actions of a skill's events. An action with wrong parameters is skipped, the others run.
public abstract partial class SkillSystem
{
    /// <summary>Runs one action of an event. `target`: the player whom the event concerns, if any.</summary>
    void ExecuteBehaviour(SkillDefine e, SkillEffectDefine action, MatchPlayer? target, in TriggerArguments arguments)
    {
        ulong now = match.GetMatchClock();
        int[] values = action.ActionValues ?? [];
        switch ((SkillBehaviourKind)action.ID)
        {
            case SkillBehaviourKind.None or SkillBehaviourKind.EndStrategy or SkillBehaviourKind.UseStrategyLevel
                or SkillBehaviourKind.ShowStrategyUI:
                return;
            case SkillBehaviourKind.EnableSkillButton:
                buttonEnabledUntil = now + kShownMs;
                return;
            case SkillBehaviourKind.ShowUseTips:
                useTipsUntil = now + kShownMs;
                return;
            case SkillBehaviourKind.ChangeColddown:
                if (CheckLength(values, 2, "Skill {0} ChangeColddown param Error!"))
                    cooldownEnd = SkillUtil.ChangeCooldownEnd(cooldownEnd, (ulong)cooldownMs, values[0], values[1]);
                return;
            case SkillBehaviourKind.EventFrameCount:
                if (CheckLength(values, 1, "{0} EventFrameCount param Error!")) eventFrameCount = values[0];
                return;
            case SkillBehaviourKind.LockInput:
                foreach (int button in values)
                    if (button is >= 0 and < kInputButtons) inputLocks[button] = now + (ulong)activeTimeMs;
                return;
            case SkillBehaviourKind.UnlockInput:
                foreach (int button in values)
                    if (button is >= 0 and < kInputButtons) inputLocks[button] = 0;
                return;
            case SkillBehaviourKind.ShowStrategyName:
                var message = match.Pools.hudTags.Acquire();
                message.kind = StrategyEventKind.StrategyActive;
                message.teamIndex = team.GetIndex();
                message.skillName = displayName;
                message.stateIndex = 2;
                match.Signals.Send(new(MatchSignalKind.Notification, team.GetIndex(), Text: "StrategyEvent", Record: message));
                return;
            case SkillBehaviourKind.TacticBuff:
                AddChainBuffs(action, values);
                return;
            case SkillBehaviourKind.TripOpp:
                if (!TripOpponent(arguments.Player, values)) LogFailure(action);
                return;
            case SkillBehaviourKind.TriggerProbabilityChange or SkillBehaviourKind.CancelChangeBodyCollider
                or SkillBehaviourKind.CancelChangeBallCollider:
                MatchDebugLog.Log("No {0} Action", (SkillBehaviourKind)action.ID);
                return;
            case SkillBehaviourKind.UnlockSkill:
                MatchDebugLog.Log("缺少 UnlockSkill 逻辑"); // not supported
                return;
        }
        if (player == null || !ExecuteFor(player, e, action, values, target, arguments)) LogFailure(action);
    }

    /// <summary>Time for which a button or hint stays visible after each event.</summary>
    const ulong kShownMs = 70;

    /// <summary>Logs that the parameters are wrong, or that there is nobody to act on.</summary>
    void LogFailure(SkillEffectDefine action) => MatchDebugLog.Log((SkillBehaviourKind)action.ID switch
    {
        SkillBehaviourKind.LockSkill or SkillBehaviourKind.ForcePressBtn or SkillBehaviourKind.PressureTime
            or SkillBehaviourKind.CancelForcePressBtn => "skill {0} {1} Param Error",
        SkillBehaviourKind.SpecialProperty => "ChangeSpecialProperty GetSpecialPropertyInfo Fail!",
        SkillBehaviourKind.SpecialPropertyFake => "ChangeModifierStat GetSpecialPropertyInfo Fail!",
        SkillBehaviourKind.PlayerEffect or SkillBehaviourKind.DeletePlayerEffect => "Skill {0} AddEffect param error",
        SkillBehaviourKind.GiveTargetRole => "{0} GiveTargetRole action param error! ",
        SkillBehaviourKind.ChanegeRageAtk or SkillBehaviourKind.ChanegeRageDef => "{0}  Action {1} Param Error!",
        SkillBehaviourKind.ChanegeRage or SkillBehaviourKind.TacticChangeRage or SkillBehaviourKind.CalculateRage =>
            "技能{0} 行为{1}参数错误", // wrong parameters
        _ => "{0} {1} param Error!",
    }, skillId, (SkillBehaviourKind)action.ID);

    /// <summary>Runs an action that needs the skill's owner. Returns false if its parameters are wrong or no target was
    /// found.</summary>
    bool ExecuteFor(MatchPlayer owner, SkillDefine e, SkillEffectDefine action, int[] values, MatchPlayer? target,
        in TriggerArguments arguments) =>
        ShowTextOrEffect(owner, e, action, values, target)
        ?? ChangeOwner(owner, e, action, values)
        ?? ChangeTouches(owner, action, values, target)
        ?? ChangeRolesAndBuffs(owner, action, values, target, arguments)
        ?? ChangeStamina(owner, action, values, target)
        ?? false;

    // Each of these methods returns null if it does not handle the action.

    /// <summary>Shows texts and effects.</summary>
    bool? ShowTextOrEffect(MatchPlayer owner, SkillDefine e, SkillEffectDefine action, int[] values, MatchPlayer? target)
    {
        string text = action.ActionValueText;
        switch ((SkillBehaviourKind)action.ID)
        {
            case SkillBehaviourKind.ShowSkillName:
                ShowName(owner, HeadBarTextType.SkillText);
                return true;
            case SkillBehaviourKind.ShowTechName:
                if (values is [1]) ShowName(owner, HeadBarTextType.SkillText);
                else if (values is [2]) ShowName(owner, HeadBarTextType.TechText);
                else if (values is [3]) ShowName(owner, HeadBarTextType.MiniText);
                return values.Length == 1;
            case SkillBehaviourKind.ShowPerfectUI:
                owner.ShowText(HeadBarTextType.Perfect, text);
                return true;
            case SkillBehaviourKind.ShowSpecialUI:
                bool hasParameters = text.Contains('|');
                if (hasParameters && values.Length < 3) return false;
                ShowTip(owner, e, text, true, hasParameters ? values[1] : activeTimeMs, hasParameters ? values[2] : 10);
                return true;
            case SkillBehaviourKind.CancelShowSpecialUI:
                ShowTip(owner, e, text, false, 0, 0);
                return true;

            case SkillBehaviourKind.BallEffect:
                match.Signals.Send(
                    new MatchSignal(MatchSignalKind.BallEffect, team.GetIndex(), owner.GetPlayerIndex(),
                        A: activeTimeMs, Text: text));
                return true;
            case SkillBehaviourKind.PlayerEffect or SkillBehaviourKind.DeletePlayerEffect:
                return AddOrRemoveEffect(owner, action, target);
            case SkillBehaviourKind.WingEffect:
                if (values.Length > 0 && owner.GetTeamData().Wings is { Length: > 0 } wings)
                    owner.Skills.SkillHub?.EffectManager.AddStillEffect(wings, values[0]);
                return values.Length > 0;
            case SkillBehaviourKind.LinkTarget:
                if (foundTeammateIndex != 0)
                    owner.Skills.SkillHub?.ShowPlayerEffect(PlayerEffectManager.kChain3Effect, activeTimeMs,
                        team.GetPlayerByIndex(foundTeammateIndex));
                else
                    owner.Skills.SkillHub?.ShowPitchEffect(PlayerEffectManager.kChain1Effect, activeTimeMs,
                        team.GetOpponent().GetFirstToBall());
                return true;
        }
        return null;
    }

    /// <summary>Changes abilities of the owner.</summary>
    bool? ChangeOwner(MatchPlayer owner, SkillDefine e, SkillEffectDefine action, int[] values)
    {
        switch ((SkillBehaviourKind)action.ID)
        {
            case SkillBehaviourKind.ChoosedAnimation:
                if (action.OnEventDoCount != 0 && action.OnEventDoCount != StateOf(e).DoCount) return true;
                if (!IsTimedEffect(action)) return false;
                owner.Skills.SetTimedSkillEffect(action, (ulong)activeTimeMs);
                return true;
            case SkillBehaviourKind.CancelChoosedAnimation:
                owner.Skills.SetTimedSkillEffect(null, 0);
                return true;
            case SkillBehaviourKind.PressureTime:
                if (values.Length != 1) return false;
                owner.Skills.SetKickCharge(values[0], (ulong)activeTimeMs);
                return true;
            case SkillBehaviourKind.ForcePressBtn or SkillBehaviourKind.CancelForcePressBtn:
                if (values.Length != 2) return false;
                int holdMs = action.ID == (int)SkillBehaviourKind.ForcePressBtn ? values[1] : 0;
                owner.ForcePressButton((InputButton)values[0], holdMs);
                return true;
            case SkillBehaviourKind.SpecialProperty:
                if (!SkillUtil.GetSpecialPropertyInfo(skillId, owner, action, out int property, out SFix changed)) return false;
                owner.GetPlayerData().SetSpecialStat((int)PlayerProperty.SpecialShotAngle - 1 + property, changed);
                return true;
            case SkillBehaviourKind.SpecialPropertyFake:
                if (!SkillUtil.GetSpecialPropertyInfo(skillId, owner, action, out int modifier, out SFix value)
                    || modifier >= MatchPlayer.kSpecialStatCount) return false;
                owner.SetSpecialStat(modifier, value);
                return true;
            case SkillBehaviourKind.SuperArmor:
                if (values.Length == 0) return false;
                owner.ExtraHitForce = SFix.FromInt(-values[0]) / 2;
                return true;
        }
        return null;
    }

    /// <summary>Changes how players stop the ball and each other.</summary>
    bool? ChangeTouches(MatchPlayer owner, SkillEffectDefine action, int[] values, MatchPlayer? target)
    {
        switch ((SkillBehaviourKind)action.ID)
        {
            case SkillBehaviourKind.ChangeBodyCollider:
                if (values.Length < 2) return false;
                owner.Piercing.SetTouchLevel(values[0], values[1]);
                return true;
            case SkillBehaviourKind.PlayerChangeBodyCollider:
                if (values.Length < 2) return false;
                targets.Clear();
                if (target != null) targets.Add(target);
                if (action.Values[1] is [var side, var kind, ..] chosen)
                    SkillUtil.SelectTargets(owner, targets, side, kind, chosen.AsSpan(2));
                foreach (var other in targets) other.Piercing.SetTouchLevel(values[0], values[1]);
                return true;
            case SkillBehaviourKind.ChangeBallCollider:
                if (values.Length < 2) return false;
                match.GetBall().SetBallTouchState((short)values[0], owner, (ulong)values[1]);
                return true;
            case SkillBehaviourKind.AddRageParamByBall:
                if (values.Length < 2) return false;
                match.GetBall().AddSkill(skillId, owner, action);
                return true;
            case SkillBehaviourKind.VoluationRoutine:
                if (values.Length == 0) return false;
                match.GetBall().AddModelPower(owner, routinePower, values[0], (ulong)activeTimeMs);
                if (values[0] == 2) owner.Piercing.SetPiercePower(routinePower, (ulong)activeTimeMs);
                return true;
        }
        return null;
    }

    /// <summary>Changes roles, locks and buffs.</summary>
    bool? ChangeRolesAndBuffs(MatchPlayer owner, SkillEffectDefine action, int[] values, MatchPlayer? target,
        in TriggerArguments arguments)
    {
        switch ((SkillBehaviourKind)action.ID)
        {
            case SkillBehaviourKind.FindTeammate:
                if (values.Length == 0) return false;
                foundTeammateIndex = SkillUtil.FindTeammate(owner, values[0])?.GetPlayerIndex() ?? 0;
                return true;
            case SkillBehaviourKind.ActivateTechnique:
                return values.Length > 3 && ActivateTechnique(owner, action, values);
            case SkillBehaviourKind.GiveTargetRole:
                return values.Length > 2 && GiveTargetRole(owner, values);
            case SkillBehaviourKind.LockSkill:
                if (values.Length < 2 || action.Values[0] is not [var lockMs]) return false;
                Select(owner, values, 0);
                foreach (var other in targets) other.Skills.StartSkillCooldown((ulong)lockMs);
                return true;

            case SkillBehaviourKind.ImmuneDebuff:
                if (values.Length < 3) return false;
                Select(owner, values, 1);
                foreach (var other in targets) other.Skills.SkillHub?.CleanseAndProtect(values[0]);
                return true;
            case SkillBehaviourKind.DispelBuff:
                foreach (int buff in values)
                {
                    SelectForBuff(owner, buff, null);
                    foreach (var other in targets) other.Skills.SkillHub?.RemoveBuff(buff);
                }
                return true;
            case SkillBehaviourKind.Buff: return AddBuff(owner, values, target, default);
            case SkillBehaviourKind.RoutineBuff: return AddRoutineBuff(owner, values, target);
            case SkillBehaviourKind.ModifyRoutinePower:
                return ModifyRoutinePower(owner, action, values, arguments);
        }
        return null;
    }

    bool AddBuff(MatchPlayer owner, int[] buffs, MatchPlayer? target, SFix power)
    {
        foreach (int buff in buffs)
        {
            SelectForBuff(owner, buff, target);
            foreach (var other in targets) other.Skills.SkillHub?.AddBuff(buff, owner, skillId, displayName, power);
        }
        return true;
    }

    /// <summary>Adds buffs as strong as the tactic routine that triggered this skill.</summary>
    bool AddRoutineBuff(MatchPlayer owner, int[] buffs, MatchPlayer? target) => AddBuff(owner, buffs, target, routinePower);

    /// <summary>Makes an opponent with whom the owner has just collided stumble more easily.</summary>
    static bool TripOpponent(MatchPlayer? opponent, int[] values)
    {
        if (opponent == null || values.Length == 0) return false;
        opponent.ExtraHitForce = SFix.FromInt(values[0]) / 2;
        return true;
    }

    bool? ChangeStamina(MatchPlayer owner, SkillEffectDefine action, int[] values, MatchPlayer? target)
    {
        switch ((SkillBehaviourKind)action.ID)
        {
            case SkillBehaviourKind.ChanegeRage:
                return ApplyRageChange(action, owner, target);
            case SkillBehaviourKind.ChanegeRageAtk:
                return values.Length == 3 && target != null && ApplyRageChange(action, target, owner);
            case SkillBehaviourKind.ChanegeRageDef:
                return values.Length == 3 && ApplyRageChange(action, owner, target);
            case SkillBehaviourKind.TacticChangeRage:
                return values.Length > 2 && TacticChangeRage(action, owner);
            case SkillBehaviourKind.CalculateRage:
                return values.Length > 2 && CalculateRage(action, owner);
        }
        return null;
    }

    /// <summary>Fills `targets` with the players that `values` selects: from index `first` on, `values` contains side, kind and
    /// parameters.</summary>
    void Select(MatchPlayer owner, int[] values, int first)
    {
        targets.Clear();
        SkillUtil.SelectTargets(owner, targets, values[first], values[first + 1], values.AsSpan(first + 2));
    }

    void SelectForBuff(MatchPlayer owner, int buff, MatchPlayer? target)
    {
        targets.Clear();
        if (target != null) targets.Add(target);
        else SkillUtil.GetEffectedPlayers(owner, targets, buff, skillId);
    }

    void ShowName(MatchPlayer owner, HeadBarTextType type) =>
        owner.ShowText(type, displayName, skillName: type == HeadBarTextType.SkillText ? icon : "");

    /// <summary>Shows or hides a hint at the player. `text`: the name of the hint, possibly followed by |duration|size.</summary>
    void ShowTip(MatchPlayer owner, SkillDefine e, string text, bool appears, int duration, int size)
    {
        int end = text.IndexOf('|');
        string name = end < 0 ? text : text[..end];
        if (name.Length == 0) return;
        match.Signals.Send(
            new MatchSignal(MatchSignalKind.SkillTip, team.GetIndex(), owner.GetPlayerIndex(), A: appears ? 1 : 0, B: duration,
            C: size, Text: name, Record: e));
    }

    bool AddOrRemoveEffect(MatchPlayer owner, SkillEffectDefine action, MatchPlayer? target)
    {
        if (action.Values[0] is not { Length: 3 } settings || action.Values[1] is not { Length: > 1 } chosen) return false;
        targets.Clear();
        if (target != null) targets.Add(target);
        else SkillUtil.SelectTargets(owner, targets, chosen[0], chosen[1], chosen.AsSpan(2));
        foreach (var other in targets)
        {
            if (action.ID == (int)SkillBehaviourKind.PlayerEffect)
                other.Skills.SkillHub?.EffectManager.AddSkillEffect(action.ActionValueText, settings, action.Values[2],
                    owner, action.Color);
            else
                other.Skills.SkillHub?.EffectManager.StopEffect(action.ActionValueText);
        }
        if (targets.Count == 0) MatchDebugLog.Log("Skill {0} AddEffect 没有找到目标球员", skillId); // no target found
        return true;
    }

    /// <summary>Whether the action's lists define a special move: each must be [1, charge] or [kind, aim, number].</summary>
    static bool IsTimedEffect(SkillEffectDefine action)
    {
        if (action.ActionValues == null) return false;
        foreach (int[]? row in action.Values)
            if (row is not (null or [1, _, ..] or [_, _, _, ..])) return false;
        return true;
    }

    /// <summary>Activates a technique on some players. `values`: [kind of action, technique, priority, ms]. The action's first
    /// list selects the players ([side, kind, parameters ..]), the second one gives the strength in percent.</summary>
    bool ActivateTechnique(MatchPlayer owner, SkillEffectDefine action, int[] values)
    {
        ulong now = match.GetMatchClock();
        targets.Clear();
        if (action.Values[0] is [var side, var kind, ..] chosen)
            SkillUtil.SelectTargets(owner, targets, side, kind, chosen.AsSpan(2));
        else targets.Add(owner);
        foreach (var other in targets)
            other.Skills.AddBuffState(new()
            {
                actionKind = (TechniqueActionKind)values[0], technique = (TechniqueKind)values[1], priority = values[2],
                source = sourceKind, enabled = 1, available = 1, startTime = now, endTime = now + (ulong)values[3],
                strength = new SFix(action.Values[1] is [var percent, ..] ? percent : 100, 100),
            });
        return true;
    }

    /// <summary>Gives players a task for a while. `values`: [task, side, kind, parameters ..]. Task 1 is a forward run, 2 is to
    /// mark the opponent who is first to the ball.</summary>
    bool GiveTargetRole(MatchPlayer owner, int[] values)
    {
        const int runner = 1, marker = 2;
        Select(owner, values, 1);
        foreach (var other in targets)
        {
            if (values[0] == runner)
            {
                team.GetPositioning().SetSpecialRolePlayer(other);
                MatchDebugLog.Log("赋予角色{0}前插者", other.GetLastName()); // sends him on a forward run
            }
            else if (values[0] != marker) MatchDebugLog.Log("GiveTargetRole 缺少赋予其他角色逻辑"); // unsupported role
            else other.SetAssignedPlayerId(team.GetOpponent().GetFirstToBallIndex());
        }
        if (targets.Count == 0) MatchDebugLog.Log("GiveTargetRole 没有找到目标球员"); // no target found
        return true;
    }

    /// <summary>Adds buffs to the chain of key steps that leads to a tactic routine. Buffs 1 to 3 are for the own team, the
    /// others for the opponents.</summary>
    void AddChainBuffs(SkillEffectDefine action, int[] buffs)
    {
        const int lastOwnBuff = 3;
        int[] durations = action.Values[0] ?? [];
        if (buffs.Length != durations.Length)
        {
            MatchDebugLog.LogError($"技能TacticBuff 参数 错误  ID = {skillId}"); // wrong parameters
            return;
        }
        for (int i = 0; i < buffs.Length; i++)
        {
            if (match.Tables.GetTeamTacticRoutineBuffByID(buffs[i]) == null) continue;
            var side = buffs[i] > lastOwnBuff ? team.GetOpponent() : team;
            side.TacticRoutines.AddTacticBuff(buffs[i], durations[i]);
        }
    }

    /// <summary>Changes the energy of a tactic routine that is starting. `values`: [0: own routine, 1: the opponents' routine, 2:
    /// only the owner's part in his team's routine].</summary>
    bool ModifyRoutinePower(MatchPlayer owner, SkillEffectDefine action, int[] values, in TriggerArguments arguments)
    {
        if (arguments.Routine is not { } routine || values.Length == 0 || action.Values[0] is not [var percent, ..]) return false;
        SFix change = new SFix(percent, 100);
        bool own = routine.TeamIndex == team.GetIndex();
        if (values[0] == 0 && own || values[0] == 1 && !own)
        {
            for (int i = 0; i < routine.Modifiers.Length; i++) routine.Modifiers[i] += change;
        }
        else if (values[0] == 2 && own)
        {
            int index = routine.DatabaseIDs.IndexOf(owner.GetPlayerData().DatabaseID);
            if (index >= 0 && index < routine.Modifiers.Length) routine.Modifiers[index] = change;
        }
        return true;
    }
}
