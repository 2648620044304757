namespace Simulation;

/// <summary>What the skills and moves of a side have saved up against the opposing keeper: at its next shot he counts as more
/// tired. Capacity is another word for stamina.</summary>
public sealed class KeeperPressure
{
    /// <summary>In full staminas, below 0.</summary>
    SFix staminaDrain;
    bool staminaDrainExpiring;
    /// <summary>In hundredths: what a move that the side has just played takes off him.</summary>
    SFix capacityEffectAmount;
    /// <summary>Until the keeper touches the ball.</summary>
    bool capacityEffectArmed;
    MatchPlayer? capacityEffectKeeper;
    /// <summary>Who has finished the move: the shot that it was played for is still his.</summary>
    MatchPlayer? capacityEffectFinisher;

    /// <summary>Strength of that move; 0: none.</summary>
    public SFix CapacityEffectValue { get; private set; }

    public SFix GetStaminaChange() =>
        capacityEffectAmount > default(SFix) ? staminaDrain - capacityEffectAmount / 100 : staminaDrain;

    /// <summary>In hundredths of full stamina, below 0.</summary>
    public void AddStaminaDrain(SFix points) => staminaDrain += (SFix)(long)points / 100;

    public void ApplyCapacityEffect(SFix strength, MatchPlayer? finisher)
    {
        if (strength <= default(SFix))
        {
            ClearCapacityEffect();
            return;
        }
        if (finisher == null) return;
        var opponents = finisher.GetTeam().GetOpponent();
        capacityEffectKeeper = opponents.FindGoalkeeper() ?? opponents.GetPlayerAt(0);
        CapacityEffectValue = strength;
        capacityEffectAmount = SkillUtil.ApplyGreenStats(strength, finisher, capacityEffectKeeper);
        capacityEffectArmed = true;
        capacityEffectFinisher = finisher;
    }

    /// <summary>What is saved up outlives the first deliberate touch after it and ends with the second.</summary>
    public void ExpireStaminaDrain()
    {
        if (staminaDrain == default) return;
        if (staminaDrainExpiring) staminaDrain = default;
        staminaDrainExpiring = !staminaDrainExpiring;
    }

    /// <summary>The keeper's own touch uses the move up. Whoever else touches the ball ends it but for the one who has finished
    /// it, and so does a ball off somebody's body.</summary>
    public void OnBallTouched(MatchPlayer? player)
    {
        if (capacityEffectArmed)
        {
            if (player == capacityEffectKeeper) capacityEffectArmed = false;
            else if (player != capacityEffectFinisher) ClearCapacityEffect();
        }
        else if (CapacityEffectValue > default(SFix) && player?.IsGoalkeeper() != true)
        {
            ClearCapacityEffect();
        }
    }

    public void ClearCapacityEffect()
    {
        CapacityEffectValue = capacityEffectAmount = default;
        capacityEffectArmed = false;
        capacityEffectKeeper = capacityEffectFinisher = null;
    }

    public void Clear()
    {
        staminaDrain = default;
        staminaDrainExpiring = false;
        ClearCapacityEffect();
    }
}
