namespace Simulation;

// Recognises the key steps of an attack: passes, dribbles and shots that count towards a tactic routine.
public sealed partial class TeamTacticRoutineManager
{
    /// <summary>Records a touch or kick of the ball, which may be a key step. `kind` is a `PlayerActionType`.</summary>
    public void TryStartBehaviour(MatchPlayer player, int kind, MatchPlayer? target)
    {
        var action = (PlayerActionType)kind;
        SFix energy = default;
        if (action is >= PlayerActionType.ShortPass and <= PlayerActionType.CrossPass
            && match.Tables.GetPlayerBehaviourByID(kind) is { } behaviour)
            energy = SkillUtil.GetStrategyEnergy(player, behaviour.TacticEnergyFactor);
        if (RecordBehaviour(player, action, energy, target)) evaluateRequested = true;
    }

    /// <summary>Records a player's personal skill as his key step.</summary>
    public void ApplyComboBehaviour(MatchPlayer player, int comboSkillId, SkillComboTrigger trigger, SFix energy)
    {
        SetKeyStep(player, trigger.actionType, trigger.playKind, energy, comboSkillId, null);
        evaluateRequested = true;
    }

    bool RecordBehaviour(MatchPlayer player, PlayerActionType action, SFix energy, MatchPlayer? target)
    {
        if (player != match.GetPossessionPlayer() || player != team.GetBallHolder()) return false;
        bool result = false;
        if (player == possibleDribbler)
        {
            result = dribbleCounted
                ? chain.Count > 0 && chain[^1].stepKind == SkillPlayKind.Dribble : CheckDribble(player, energy);
        }
        else
        {
            possibleDribbler = null;
            dribbleCounted = false;
            dribbleStart = default;
            CommitKeyStep();
            ForgetStepOf(player.GetPlayerData().DatabaseID);
            viewChanged = true;
            if (action is PlayerActionType.BallControl or PlayerActionType.Trap)
            {
                possibleDribbler = player;
                dribbleStart = player.GetPosition();
                return false;
            }
        }
        return action switch
        {
            >= PlayerActionType.ShortPass and <= PlayerActionType.Header =>
                SetKeyStep(player, action, SkillPlayKind.Pass, energy, 0, target),
            PlayerActionType.Shot or PlayerActionType.ChipShot => SetKeyStep(player, action, SkillPlayKind.Shot, energy, 0, null),
            _ => result,
        };
    }

    void ForgetStepOf(int playerId)
    {
        for (int i = 0; i < chain.Count; i++)
        {
            if (chain[i].playerId != playerId) continue;
            chain.RemoveAt(i);
            return;
        }
    }

    /// <summary>Stores an action as the player's key step (see `KeyStepInfo`) in `pendingStep`, and returns true. If his key step
    /// is already there, only updates its position, energy and skill, and returns false.</summary>
    bool SetKeyStep(MatchPlayer player, PlayerActionType action, SkillPlayKind kind, SFix energy, int skillId,
        MatchPlayer? target)
    {
        var data = player.GetPlayerData();
        if (pendingStep?.playerId == data.DatabaseID)
        {
            pendingStep = pendingStep with
            {
                energy = energy > pendingStep.energy ? energy : pendingStep.energy,
                position = player.GetPosition(),
                areaIndex = player.PitchAreaId,
                skillId = pendingStep.skillId == 0 ? skillId : pendingStep.skillId,
            };
            return false;
        }
        pendingStep = new()
        {
            playerName = data.LastName,
            headIcon = data.HeadIcon,
            playerId = data.DatabaseID,
            position = player.GetPosition(),
            areaIndex = player.PitchAreaId,
            targetPlayerId = target?.GetPlayerData().DatabaseID ?? 0,
            targetAreaIndex = target?.PitchAreaId ?? 0,
            targetRoleId = target?.GetFormationEntry().roleId ?? 0,
            stepTime = match.GetMatchClock(),
            actionType = action,
            stepKind = kind,
            energy = energy,
            skillId = skillId,
        };
        viewChanged = true;
        return true;
    }

    /// <summary>Adds the key step of the previous player to the chain, when the next one has the ball. Only key steps in the
    /// opponents' half count.</summary>
    void CommitKeyStep()
    {
        if (pendingStep == null) return;
        TrimChain(GetChainCapacity() - 1);
        bool counts = pendingStep.position.x * team.GetDefendedSide() < 0
            && (chain.Count == 0 || chain[^1].playerId != pendingStep.playerId);
        if (counts) chain.Add(pendingStep);
        pendingStep = null;
        viewChanged = true;
    }

    int GetChainCapacity() => Math.Clamp(baseChainLength + buffStepBonus, 0, maxChainLength);

    void TrimChain(int length)
    {
        int surplus = chain.Count - Math.Max(length, 0);
        if (surplus <= 0) return;
        chain.RemoveRange(0, surplus);
        viewChanged = true;
    }

    /// <summary>Records a dribble as a key step if the player carries the ball forward at a sprint or past an opponent. Returns
    /// true if he had no key step yet.</summary>
    bool CheckDribble(MatchPlayer player, SFix energy)
    {
        const long minDistance = 10000;
        const int opponents = 3, radius = 3, cone = 68;
        long distance = (player.GetPosition().x - dribbleStart.x) * team.GetAttackDirection();
        if (distance < minDistance) return false;
        if (player.GetMoveState() != Gait.Sprint)
        {
            nearbyOpponents.Clear();
            SkillUtil.GetPlayersInFront(player, nearbyOpponents, opponents, radius, cone);
            if (nearbyOpponents.Count == 0) return false;
        }
        dribbleCounted = true;
        return SetKeyStep(player, PlayerActionType.BallControl, SkillPlayKind.Dribble, energy, 0, null);
    }
}
