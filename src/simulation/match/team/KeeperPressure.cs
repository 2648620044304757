namespace Simulation;

/// What the skills and moves of a side have saved up against the opposing keeper: at its next shot he counts as more tired.
/// Capacity is another word for stamina.
public sealed class KeeperPressure
{
    /// In full staminas, below 0.
    SFix staminaDrain;
    bool staminaDrainExpiring;
    /// In hundredths: what a move that the side has just played takes off him.
    SFix capacityEffectAmount;
    /// Until the keeper touches the ball.
    bool capacityEffectArmed;
    MatchPlayer? keeper;

    /// Strength of that move; 0: none.
    public SFix CapacityEffectValue { get; private set; }

    public SFix GetStaminaChange() =>
        capacityEffectAmount > default(SFix) ? staminaDrain - capacityEffectAmount / 100 : staminaDrain;

    /// In hundredths of full stamina, below 0.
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
        keeper = opponents.FindGoalkeeper() ?? opponents.GetPlayerAt(0);
        CapacityEffectValue = strength;
        capacityEffectAmount = SkillUtil.ApplyGreenStats(strength, finisher, keeper);
        capacityEffectArmed = true;
    }

    /// What is saved up outlives the first deliberate touch after it and ends with the second.
    public void ExpireStaminaDrain()
    {
        if (staminaDrain == default) return;
        if (staminaDrainExpiring) staminaDrain = default;
        staminaDrainExpiring = !staminaDrainExpiring;
    }

    /// The keeper's own touch uses the move up, anybody else's ends it, and so does a ball off somebody's body.
    public void OnBallTouched(MatchPlayer? player)
    {
        if (capacityEffectArmed)
        {
            if (player == keeper) capacityEffectArmed = false;
            else ClearCapacityEffect();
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
        keeper = null;
    }

    public void Clear()
    {
        staminaDrain = default;
        staminaDrainExpiring = false;
        ClearCapacityEffect();
    }
}
