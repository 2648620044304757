namespace Simulation;

// Conditions of a skill's events. A condition with wrong parameters is never met.
public abstract partial class SkillSystem
{
    bool CheckConditions(SkillDefine e, MatchPlayer? other, SpecialMoveCommand move, PlayerActionType action,
        in TriggerArguments arguments)
    {
        if (e.Conditions == null) return true;
        foreach (var condition in e.Conditions)
            if (!CheckCondition(condition, e, other, move, action, arguments)) return false;
        return true;
    }

    bool CheckCondition(XmlDefinitionEntry condition, SkillDefine e, MatchPlayer? other, SpecialMoveCommand move,
        PlayerActionType action, in TriggerArguments arguments)
    {
        ulong now = match.GetMatchClock();
        int[] values = condition.values ?? [];
        switch (condition.conditionType)
        {
            case SkillConditionType.None or SkillConditionType.ButtonActive:
                return true;
            case SkillConditionType.HeaderPosition or SkillConditionType.SilentCheck or SkillConditionType.PlayerInBuff
                or SkillConditionType.SpeciaScene:
                MatchDebugLog.Log("TODO {0}", condition.conditionType);
                return true;
            case SkillConditionType.IsReady:
                return IsReady();
            case SkillConditionType.IsActive:
                return IsActive();
            case SkillConditionType.InArea:
                return IsPlayerInArea(other, condition);
            case SkillConditionType.AtkDefState:
                SFix control = team.GetSmoothedControlRatio() * 10000;
                return values is [var half, var ratio]
                    ? half == 1 && ratio <= control || half == 2 && ratio >= control
                    : values is [1 or 2, ..];
            case SkillConditionType.OwnBehavior or SkillConditionType.OtherBehavior:
                return MatchesBehavior(other, action, values);
            case SkillConditionType.BeforeActiveTime:
                return values is [var before, ..] && now - activeStart <= (ulong)before;
            case SkillConditionType.AfterActiveTime:
                return values is [var after, ..] && now - activeStart >= (ulong)after;
            case SkillConditionType.EventDoCount:
                return StateOf(e).DoCount < e.EventDoCount;
            case SkillConditionType.TouchBallRole:
                return CheckTouchBallRole(other, values);
            case SkillConditionType.AnimModifyID:
                return values is [var flag, ..] && (int)move == SkillUtil.GetAnimModifyFlag(flag);
            case SkillConditionType.ActiveStartTiming:
                var (first, last) = (StateOf(e).FirstDoTime, StateOf(e).LastDoTime);
                return values is [var pause, ..] && last - first < (ulong)e.ActiveStartTiming
                    && (last == 0 || now >= last && now - last >= (ulong)pause);
            case SkillConditionType.EventFrameCount:
                return CheckLength(values, 1, "{0} EventFrameCount param error!") && values[0] == eventFrameCount;
            case SkillConditionType.Controler:
                if (!CheckLength(values, 1, "{0} Controler param error!") || GetPlayer() is not { } acting) return false;
                bool controlled = team.IsPlayerControlled(acting.GetPlayerIndex());
                return values[0] switch { 0 => controlled, 1 => !controlled, _ => true };
            // The next two conditions are never met, because strategies are never started.
            case SkillConditionType.StartStrategy:
                return CheckLength(values, 3, "{0} StartStrategy param error!") && false;
            case SkillConditionType.StrategyLevel:
                return CheckLength(values, 4, "{0} StrategyLevel param error!") && false;
            case SkillConditionType.GoalTeam:
                if (!CheckLength(values, 1, "{0} GoalTeam param error!")) return false;
                int scoring = match.GetEventSide();
                return scoring != -1
                    && values[0] switch { 1 => scoring == team.GetIndex(), 2 => scoring != team.GetIndex(), _ => true };
            case SkillConditionType.BallSpeed:
                return match.GetBall().GetMovement().GetLength() >= match.Defines.FatigueDamageMinSpeed;
            case SkillConditionType.MatchTime:
                return values is [var second, ..] && now >= match.Defines.GetTimeOfShownSeconds(second);
            case SkillConditionType.HalfTime:
                return values is [var period, ..] && period == (int)match.GetPeriod();
            case SkillConditionType.CheckRoutineType:
                return values is [var side, var pool, var group, ..] && arguments.Routine is { } activated
                    && (side != 0 || activated.TeamIndex == team.GetIndex())
                    && (side != 1 || activated.TeamIndex != team.GetIndex())
                    && IsRoutine(activated.GroupCode, pool, group);
            case SkillConditionType.CheckRoutineBehavior:
                return values is [var play, ..] && arguments.Routine is { } played && play == (int)played.PlayKind;
            case SkillConditionType.CheckEquipedRoutine:
                return CheckEquippedRoutine(values);
            case SkillConditionType.CheckFatigue when values is [not 0, ..]:
                return arguments.Player != null && CheckFatigue(arguments.Player, values);
        }
        if (player != null) return CheckOwner(player, condition, values, arguments);
        MatchDebugLog.Log("{0} {1} has no player yet", skillId, condition.conditionType);
        return false;
    }

    /// <summary>Checks a condition that refers to the owner of the skill.</summary>
    bool CheckOwner(MatchPlayer owner, XmlDefinitionEntry condition, int[] values, in TriggerArguments arguments)
    {
        switch (condition.conditionType)
        {
            case SkillConditionType.IsRageEnough:
                return CheckLength(values, 2, "{0} IsRageEnough Param Error!") && IsRageEnough();
            case SkillConditionType.InDistance:
                return CheckLength(values, 2, "skill {0} condition inDistance Param Error!")
                    && match.GetPossessionPlayer() is { } near && near != owner
                    && values[0] switch
                    {
                        1 => SkillUtil.IsWithinRadius(owner, near, values[1]),
                        2 => !SkillUtil.IsWithinRadius(owner, near, values[1]),
                        _ => false,
                    };
            case SkillConditionType.IsBallOwner:
                bool has = match.GetPossessionPlayer() == owner;
                return values is [var expected, ..] && (expected == 1 && has || expected == 2 && !has)
                    && owner.GetPositionSVector().GetDistance(match.GetBall().Predict(0)) <= SFix.kTwo;
            case SkillConditionType.PitchArea:
                long depth = owner.GetPosition().x * team.GetDefendedSide();
                return values is [1, ..] && depth < 0 || values is [2, ..] && depth > 0;
            case SkillConditionType.PassTargetIsArea:
                if (team.GetSameGroupPartner(owner) is { } receiver) return IsPlayerInArea(receiver, condition);
                MatchDebugLog.Log("没有找到接球者"); // no receiver found
                return false;
            case SkillConditionType.PlayerInFront or SkillConditionType.GetPlayerInFrontOrBehind
                or SkillConditionType.PlayerInArea or SkillConditionType.PlayerInRectangle:
                return CheckPlayersAround(owner, condition.conditionType, values);
            case SkillConditionType.MoveDirection:
                return CheckLength(values, 4, "{0} CheckMoveDirection Param Error!") && CheckMoveDirection(owner, values);
            case SkillConditionType.IsGoal:
                if (values.Length == 0) return CheckLength(values, 1, "{0} CheckIsGoal Param Error!");
                ulong goal = owner.GetPlayerData().LastGoalTime;
                return values is [0, ..] && goal < activeStart || values is [1, ..] && goal > activeStart;
            case SkillConditionType.TriggerProbability:
                return CheckLength(values, 3, "{0} TriggerProbability Param Error!") && RollProbability(owner, values);
            case SkillConditionType.PlayerPosition:
                return owner.GetPlayerData().AdaptValue != match.Defines.UnadaptRoleDevalue;
            case SkillConditionType.BallDistance:
                if (!CheckLength(values, 2, "{0} StrategyState param error!")) return false;
                long distance = (owner.GetPosition() - match.GetBall().PredictL(0)).FlattenZ().Magnitude(),
                    limit = values[1] * 10000L;
                return values[0] switch { 1 => distance <= limit, 2 => distance >= limit, _ => true };
            case SkillConditionType.IsBuff:
                return values is [var buff, ..] && owner.Skills.SkillHub?.Buffs.HasBuff(buff) == true;
            case SkillConditionType.IsRoutineComboPlayer:
                return values is [var last, ..] && arguments.Routine is { } routine
                    && routine.DatabaseIDs.IndexOf(owner.GetPlayerData().DatabaseID) is var index and >= 0
                    && index < routine.DatabaseIDs.Count - (last == 0 ? 1 : 0);
            case SkillConditionType.IsRoutineFinishPlayer:
                return arguments.Routine is { DatabaseIDs: [.., var finisher] } && finisher == owner.GetPlayerData().DatabaseID;
            case SkillConditionType.SeesPass:
                return values is [var move, ..]
                    && owner.GetAiController()?.FindReceiver((SpecialMoveCommand)SkillUtil.GetAnimModifyFlag(move)) != null;
            case SkillConditionType.CheckFatigue:
                return CheckFatigue(owner, values);
            case SkillConditionType.CheckRageChange:
                return values is [var side, var sign, var mode, var percent, ..]
                    && CheckRageChange(owner, side, sign, mode, percent, arguments);
        }
        return false;
    }

    /// <summary>Checks how many players are in an area around the owner. The last value is the required number.</summary>
    bool CheckPlayersAround(MatchPlayer owner, SkillConditionType condition, int[] values)
    {
        const int rectangle = 12;
        var (count, message) = condition switch
        {
            SkillConditionType.PlayerInFront => (4, "{0} CheckPlayerInFront Error!!!!!!"),
            SkillConditionType.GetPlayerInFrontOrBehind => (5, "{0} CheckPlayerInFront Error!!!!!!"),
            SkillConditionType.PlayerInArea => (3, "{0} CheckPlayerInArea Param Error!"),
            _ => (6, "{0} CheckPlayerInRectangle Param Error!"),
        };
        if (!CheckLength(values, count, message)) return false;
        targets.Clear();
        switch (condition)
        {
            case SkillConditionType.PlayerInFront:
                SkillUtil.GetPlayersInFront(owner, targets, values[2], values[0], values[1]);
                break;
            case SkillConditionType.GetPlayerInFrontOrBehind:
                SkillUtil.GetPlayersInFrontOrBehind(owner, targets, values[3], values[0], values[1], values[2]);
                break;
            case SkillConditionType.PlayerInArea:
                SkillUtil.GetPlayerInArea(owner, targets, values[0], values[1]);
                break;
            case SkillConditionType.PlayerInRectangle:
                SkillUtil.SelectTargets(owner, targets, values[4], rectangle, values.AsSpan(0, 4));
                break;
        }
        return IsTargetCountMet(values[^1]);
    }

    /// <summary>Returns the player on whose behalf the skill acts.</summary>
    protected virtual MatchPlayer? GetPlayer() => player;

    bool CheckLength(int[] values, int count, string message)
    {
        if (values.Length == count) return true;
        MatchDebugLog.Log(message, skillId);
        return false;
    }

    /// <summary>Whether enough targets were found. `required` 0: there must be none.</summary>
    bool IsTargetCountMet(int required) => required == 0 ? targets.Count == 0 : targets.Count >= required;

    // Areas of the pitch

    void BuildAreaFlags(SkillDefine e)
    {
        if (e.Conditions == null) return;
        foreach (var condition in e.Conditions)
        {
            if (condition.conditionType is not (SkillConditionType.InArea or SkillConditionType.PassTargetIsArea)) continue;
            int[] zones = condition.values ?? [];
            int[] mirrored = Array.ConvertAll(zones, zone => match.Areas.areaCount - zone + 1);
            condition.areaMasks =
                [(PitchZoneFlags)MatchXmlDefinitions.BuildZoneMask(zones),
                    (PitchZoneFlags)MatchXmlDefinitions.BuildZoneMask(mirrored)];
        }
    }

    /// <summary>Whether a player is in the areas of a condition. Skill files define them for the team that defends -x; for the
    /// other team they are mirrored.</summary>
    bool IsPlayerInArea(MatchPlayer? other, XmlDefinitionEntry condition)
    {
        if (other == null || condition.values is null or [0, ..]) return false;
        return MatchXmlDefinitions.IsZoneInMask((long)condition.areaMasks![team.GetDefendedSide() == -1 ? 0 : 1],
            other.PitchAreaId);
    }

    // Behaviour

    bool MatchesBehavior(MatchPlayer? other, PlayerActionType action, int[] codes)
    {
        foreach (int code in codes)
        {
            if (code == 0) return true;
            if (code == 16)
            {
                // Pressing is not supported.
                MatchDebugLog.Log("球员 {0} 技能或技巧 {1} 缺少施压逻辑！！", player?.GetLastName(), skillId);
                return false;
            }
            if (other != null && MatchesBehavior(other, action, code)) return true;
        }
        return false;
    }

    bool MatchesBehavior(MatchPlayer other, PlayerActionType action, int code)
    {
        bool hasBall = match.GetPossessionPlayer() == other;
        return code switch
        {
            1 => action == PlayerActionType.ShortPass,
            2 => action == PlayerActionType.HighPass,
            3 => action == PlayerActionType.CrossPass,
            4 => action != PlayerActionType.Shot && HasClipTag(other, ClipTags.Head),
            5 => action == PlayerActionType.ThroughPass,
            7 => action == PlayerActionType.Shot && !HasClipTag(other, ClipTags.Head),
            8 => action == PlayerActionType.Shot && HasClipTag(other, ClipTags.Head),
            11 => action is PlayerActionType.Movement or PlayerActionType.BallControl && hasBall,
            12 => hasBall && HasClipTag(other, ClipTags.Sprint),
            13 => action == PlayerActionType.Movement && !hasBall,
            14 => !hasBall && HasClipTag(other, ClipTags.Sprint),
            15 => HasClipTag(other, ClipTags.Sprint),
            17 => action == PlayerActionType.Sliding,
            19 => action == PlayerActionType.Deflect,
            28 => action == PlayerActionType.SkillActive,
            _ => false,
        };
    }

    static bool HasClipTag(MatchPlayer player, ClipTags word) => player.GetPlayback().anim?.HasTag(word) == true;

    /// <summary>Checks who has touched the ball. `values`: pairs of numbers. The first says whether it must be the owner (1), a
    /// teammate (2) or an opponent (3), the second which of them.</summary>
    bool CheckTouchBallRole(MatchPlayer? other, int[] values)
    {
        if (other == null) return false;
        for (int i = 0; i + 1 < values.Length; i += 2)
        {
            int role = values[i + 1];
            bool own = player != null && other.GetTeam() == player.GetTeam(), opponent = player != null && !own;
            bool matches = values[i] switch
            {
                1 => other == player,
                2 => own && (role == 3 || role is 1 or 11 && other != player),
                3 => opponent
                    && (role == 3 || role == 1 && other == match.GetPossessionPlayer() || role == 9 && other.IsGoalkeeper()),
                _ => false,
            };
            if (matches) return true;
            if (values[i] == 2 && role is 2 or >= 4 and <= 8 or 13)
                MatchDebugLog.Log("缺少触球目标是队友的逻辑"); // unsupported kind of teammate
            else if (values[i] == 3 && role is 2 or >= 4 and <= 8)
                MatchDebugLog.Log("缺少触球目标是对手的逻辑"); // unsupported kind of opponent
        }
        return false;
    }

    /// <summary>Checks where the owner runs and where he is. `values`: [.., 1: he runs towards the long axis of the pitch, 2:
    /// away from it; minimum and maximum angle, in degrees, between this axis and the line from the centre spot to
    /// him].</summary>
    static bool CheckMoveDirection(MatchPlayer owner, int[] values)
    {
        var position = owner.GetPosition();
        long outwards = owner.GetVelocity().y * position.y;
        if (outwards >= 1 && values[1] == 1 || outwards < 0 && values[1] == 2) return false;
        SFix angle = position.AngleTo(position.x >= 1 ? FixVector3.UnitX : FixVector3.NegUnitX);
        SFix degrees = SFix.Abs(angle * 180 / SFix.kPi);
        if (degrees > 180) degrees -= 180;
        return values[2] < degrees && degrees < values[3];
    }

    /// <summary>Decides at random. `values`: [percent, attribute that increases the chance, its weight].</summary>
    bool RollProbability(MatchPlayer owner, int[] values)
    {
        SFix chance = new SFix(values[0], 100);
        if (values[1] != 0)
        {
            int points = (int)(owner.GetPropertyStat(values[1], false) * 100 - 90);
            chance += SFix.Atan(new SFix(points, 50)) * values[2] / 100;
        }
        return match.Random.Random(default, SFix.kOne) <= chance;
    }

    // Routines

    /// <summary>Whether a routine's code consists of this pool and this group. 0 matches any.</summary>
    static bool IsRoutine(int code, int pool, int group) =>
        (pool == 0 || pool == code / 100) && (group == 0 || group == code % 100);

    bool CheckEquippedRoutine(int[] values)
    {
        if (values is not [var pool, var group, var kind, var action, ..]) return false;
        foreach (var entry in team.TacticRoutines.Routines)
            if (IsRoutine(entry.condition, pool, group) && entry.define.Step is [var stepKind, var stepAction, ..]
                && (kind == 0 || kind == stepKind) && (action == 0 || action == stepAction)) return true;
        return false;
    }

    // Stamina

    /// <summary>Whether the owner has the stamina that the skill requires. Tables and skill files call stamina "rage" where it
    /// pays for skills.</summary>
    public bool IsRageEnough()
    {
        if (player == null || SkillUtil.IsExhausted(player) || rageRequire is not [var min, var from, var to, ..]) return false;
        SFix points = player.Stamina.GetStaminaPercent(), max = player.Stamina.GetFatigueFactorInvMax();
        return min <= points && from * max <= points && points <= to * max;
    }

    /// <summary>Compares a player's stamina with a percentage of its maximum. `values`: [.., 0: equal, 1: more, otherwise: less;
    /// percentage].</summary>
    static bool CheckFatigue(MatchPlayer other, int[] values)
    {
        if (values is not [_, var mode, var percent, ..]) return false;
        SFix share = other.Stamina.Fraction, limit = new SFix(percent, 100);
        return mode switch { 0 => share == limit, 1 => share > limit, _ => share < limit };
    }

    /// <summary>Checks the size of a stamina change. `side` 0: changes that the owner has caused to others; 1: changes that
    /// others have caused to him. Skills do not react to their own changes.</summary>
    bool CheckRageChange(MatchPlayer owner, int side, int sign, int mode, int percent, in TriggerArguments arguments)
    {
        targets.Clear();
        if (arguments.Skill == this || arguments.Targets == null || arguments.Amounts == null) return false;
        if (side == 0 && arguments.Player != owner || side == 1 && arguments.Player == owner) return false;
        SFix limit = new SFix(percent, 100);
        for (int i = 0; i < arguments.Targets.Count; i++)
        {
            var target = arguments.Targets[i];
            SFix amount = sign != 0 ? -arguments.Amounts[i] : arguments.Amounts[i];
            if (amount <= default(SFix) || side != 0 && target != owner) continue;
            SFix share = amount / target.Stamina.GetFatigueFactorInvMaxEx();
            bool matches = mode switch { 0 => share == limit, 1 => share > limit, 2 => share < limit, _ => false };
            if (matches) targets.Add(target);
            if (side != 0) break;
        }
        return targets.Count > 0;
    }
}
