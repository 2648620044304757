namespace Simulation;

/// <summary>Stamina penalty for the opposing goalkeeper, built up by a team's skills and moves: at the team's next shot he counts
/// as more tired. "Capacity" is another word for stamina.</summary>
sealed class KeeperStaminaPenalty
{
    /// <summary>Stamina penalty caused by skills, as a fraction of full stamina; negative.</summary>
    SFix staminaDrain;
    bool staminaDrainExpiring;
    /// <summary>Stamina penalty caused by the team's last move, in hundredths of full stamina.</summary>
    SFix capacityEffectAmount;
    /// <summary>Whether the goalkeeper has not touched the ball since the team's last move.</summary>
    bool capacityEffectArmed;
    MatchPlayer? capacityEffectKeeper;
    /// <summary>The player who finished the team's last move. His touches do not end the effect of the move, since he is the one
    /// who shoots.</summary>
    MatchPlayer? capacityEffectFinisher;

    /// <summary>Strength of the team's last move; 0: none.</summary>
    internal SFix CapacityEffectValue { get; private set; }

    internal SFix GetStaminaChange() =>
        capacityEffectAmount > default(SFix) ? staminaDrain - capacityEffectAmount / 100 : staminaDrain;

    /// <summary>Adds a stamina penalty caused by a skill, in hundredths of full stamina; negative.</summary>
    internal void AddStaminaDrain(SFix points) => staminaDrain += (SFix)(long)points / 100;

    internal void ApplyCapacityEffect(SFix strength, MatchPlayer? finisher)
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

    /// <summary>Call at each deliberate touch of the ball: the second one ends the stamina penalty caused by skills.</summary>
    internal void ExpireStaminaDrain()
    {
        if (staminaDrain == default) return;
        if (staminaDrainExpiring) staminaDrain = default;
        staminaDrainExpiring = !staminaDrainExpiring;
    }

    /// <summary>Ends the effect of the team's last move at the next touch of the ball, even an accidental one. Touches by the
    /// goalkeeper do not count; until he has touched the ball, neither do those by the player who finished the move.</summary>
    internal void OnBallTouched(MatchPlayer? player)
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

    internal void ClearCapacityEffect()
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
