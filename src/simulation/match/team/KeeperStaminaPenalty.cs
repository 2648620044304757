namespace Simulation;

/// <summary>Stamina penalty for the opposing goalkeeper, built up by a team's skills and moves: at the team's next shot he counts
/// as more tired. "Capacity" is another word for stamina.</summary>
public sealed class KeeperStaminaPenalty
{
    /// <summary>As a fraction of full stamina, negative.</summary>
    SFix staminaDrain;
    bool staminaDrainExpiring;
    /// <summary>Stamina that the team's last move takes from him, in hundredths.</summary>
    SFix capacityEffectAmount;
    /// <summary>True until the goalkeeper touches the ball.</summary>
    bool capacityEffectArmed;
    MatchPlayer? capacityEffectKeeper;
    /// <summary>The player who finished the move. His touches do not end its effect, since the shot is his.</summary>
    MatchPlayer? capacityEffectFinisher;

    /// <summary>Strength of that move; 0: none.</summary>
    public SFix CapacityEffectValue { get; private set; }

    public SFix GetStaminaChange() =>
        capacityEffectAmount > default(SFix) ? staminaDrain - capacityEffectAmount / 100 : staminaDrain;

    /// <summary>In hundredths of full stamina, negative.</summary>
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

    /// <summary>Called at each deliberate touch. The drain lasts beyond the first one and ends with the second.</summary>
    public void ExpireStaminaDrain()
    {
        if (staminaDrain == default) return;
        if (staminaDrainExpiring) staminaDrain = default;
        staminaDrainExpiring = !staminaDrainExpiring;
    }

    /// <summary>The goalkeeper's touch uses up the effect of the move. Any other touch ends it, also an accidental one, except by
    /// the player who finished the move.</summary>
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
