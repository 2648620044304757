/*
 * Decides whether the current attack completes a routine, and pays out the reward. UpdateRoutines
 * asks CheckRoutine about one routine after another and passes the first match to ActivateRoutine.
 * The chain holds the earlier players' steps, which supply the energy, while pendingStep belongs
 * to the finisher, who receives the sum. ActivateRoutine relies on CheckRoutine having found a
 * pendingStep, and clears it at the end.
 */
namespace Simulation;

// Conditions and rewards of a complete routine.
public sealed partial class TeamTacticRoutineManager
{
    bool CheckRoutine(TacticRoutineEntry routine)
    {
        if (pendingStep == null) return false;
        var player = team.GetControlledPlayer();
        // A dribble routine also needs at least one opponent within dribbleTriggerRange of the
        // controlled player.
        if (routine.define.Type == kDribbleRoutine)
        {
            nearbyOpponents.Clear();
            DribbleEvaluator.CollectTeamPlayersInRange(nearbyOpponents, team.GetOpponent(), player.GetPosition(),
                dribbleTriggerRange);
            if (nearbyOpponents.Count == 0) return false;
        }
        // The position in this list selects what is compared, and 0 means no condition, so a row
        // of zeros passes here.
        var conditions = routine.define.Step;
        for (int i = 0; i < conditions.Count; i++)
            if (conditions[i] != 0 && !CheckCondition(routine, i, conditions[i], pendingStep, player)) return false;
        return true;
    }

    /// <summary>
    /// Positions 8 and 11 test the player in control now; the other comparisons test the recorded
    /// step.
    /// </summary>
    bool CheckCondition(TacticRoutineEntry routine, int index, int value, KeyStepInfo step, MatchPlayer player)
    {
        int side = team.GetDefendedSide();
        switch (index)
        {
            case 0: return value == (int)step.stepKind;
            // A step without an action type satisfies any required value.
            case 1: return step.actionType == PlayerActionType.None || value == (int)step.actionType;
            case 4: return match.Areas.IsAreaInGroup(step.areaIndex, side, value);
            case 5: return value == step.skillId;
            case 8: return value == (int)player.GetFormationEntry().roleDefine;
            case 10: return match.Areas.IsAreaInGroup(step.targetAreaIndex, side, value);
            case 11: return value == player.GetFormationEntry().roleId;
            case 12: return value == step.targetRoleId;
            // A value in these positions is logged as an error but does not block the routine.
            case 2 or 3 or 9:
                // The message says: "Tactic parameter ... of routine ... is wrong".
                MatchDebugLog.LogError($"战术参数{(index == 9 ? index : index + 1)}错误{routine.id}");
                return true;
            default: return true;
        }
    }

    /// <summary>Rewards the team for a complete routine. All participants contribute their energy. The finisher gets the
    /// total.</summary>
    void ActivateRoutine(TacticRoutineEntry routine)
    {
        const int effectTime = 1500;
        var row = routine.define;
        var modifier = routineEnergyModifiers.GetValueOrDefault(routine.id, EnergyModifier.None);
        var activation = new RoutineActivation
        {
            TeamIndex = team.GetIndex(),
            GroupCode = routine.condition,
            Modifiers = new SFix[chain.Count],
            PlayKind = chain.Count > 0 ? chain[^1].stepKind : SkillPlayKind.None,
        };
        foreach (var step in chain) activation.DatabaseIDs.Add(step.playerId);
        // Raised before the energies are summed, because the loop below reads
        // activation.Modifiers, where handlers can leave a bonus for each chain step.
        match.Events.Raise(MatchEventKind.RoutineActivated, new TriggerArguments { Routine = activation });

        var info = new TacticRoutineInfo
        {
            teamId = team.GetIndex(),
            name = row.name,
            routineType = (short)row.Type,
            activationTime = match.GetMatchClock(),
        };
        // Type counts from 1, so type 1 reads element 0; a type outside the array gives factor 1.
        SFix strength = row.Type > 0 && row.Type <= strategyFactors.Length ? strategyFactors[row.Type - 1] : SFix.kOne;
        for (int i = 0; i < chain.Count; i++)
        {
            // An energy of 10 after the modifier, with a bonus of 0.2 and strength 1.5, gives 10 *
            // 1.2 * 1.5 = 18.
            SFix energy = modifier.Apply(chain[i].energy) * (SFix.kOne + activation.Modifiers[i]) * strength;
            info.power += energy;
            // EnergyFactor is a percentage that scales only the listed share: at 50, an energy of
            // 18 is listed as 9 but adds 18 to the power.
            AddParticipant(chain[i], energy * new SFix(row.EnergyFactor, 100));
        }
        // Added last and with no energy, so the finisher does not raise the power. The result is
        // null if the team has no player with that id.
        var finisher = AddParticipant(pendingStep!, SFix.kZero);
        match.Signals.Send(new MatchSignal(MatchSignalKind.RoutineActivated, team.GetIndex(), Record: info));

        team.KeeperStaminaPenalty.ApplyCapacityEffect(info.power, finisher);
        if (finisher != null)
            foreach (var (id, skill) in strategySkills)
                if (id == routine.id) skill.Activate(finisher, info.power);
        // Needs two values: the delay in ms and a percentage, so 200 and 40 mean 200 ms from now
        // at 0.4.
        if (row.SlowMotion.Count > 1)
            match.Pace.StartSlowMotion(match.GetMatchTimeMs() + (ulong)row.SlowMotion[0], new SFix(row.SlowMotion[1], 100), true);
        TrimChain(groupStepsKept + buffStepsKept);
        // Without this the same step could complete another routine; CheckRoutine fails while it
        // is null.
        pendingStep = null;

        MatchPlayer? AddParticipant(KeyStepInfo step, SFix energy)
        {
            // The lists run in parallel, so each call must add one entry to each of them, even if
            // the player is not found.
            info.names.Add(step.playerName);
            info.playerIds.Add(step.playerId);
            info.portraits.Add(step.headIcon);
            info.energies.Add(energy);
            info.skills.Add(step.skillId);
            var player = team.GetPlayerByDatabaseId(step.playerId);
            player?.Skills.SkillHub?.EffectManager.AddEffect(row.EffectPrefab, effectTime);
            return player;
        }
    }
}
