namespace Simulation;

/// <summary>Decides who prevails when two bodies collide. It depends on their abilities, on which team has the ball, and on the
/// stamina that they have left.</summary>
sealed class CollisionStrength
{
    // From the table of constants
    readonly SFix attackFactor, defenceFactor, footworkWeight, bodyWeight, teamPowerFactor;
    /// <summary>Strength that remains to an exhausted player, as a fraction.</summary>
    readonly SFix exhaustedFactor;
    /// <summary>Ability of an ordinary player in percent. Others are stronger or weaker by the difference.</summary>
    readonly SFix ordinaryAbility;

    public CollisionStrength(Config.Table tables)
    {
        attackFactor = Read(1);
        defenceFactor = Read(2);
        footworkWeight = Read(3);
        bodyWeight = Read(4);
        teamPowerFactor = Read(5);
        exhaustedFactor = Read(6);
        ordinaryAbility = Read(7);

        SFix Read(int number) => SFix.Parse(tables.GetCByVariable($"CollisionResultFactor{number}")?.Value);
    }

    /// <summary>Returns how likely `a` is to prevail over `b`, from 0 to 1.</summary>
    public SFix GetCollisionWinChance(MatchPlayer a, MatchPlayer b)
    {
        SFix strengthA = GetCollisionStrength(a, b), strengthB = GetCollisionStrength(b, a);
        SFix chanceA = strengthA * (GetRemainingStamina(a, strengthB) + exhaustedFactor);
        SFix chanceB = strengthB * (GetRemainingStamina(b, strengthA) + exhaustedFactor);
        return SFix.Clamp(chanceA / (chanceA + chanceB), default, SFix.kOne);
    }

    /// <summary>Returns the fraction of his stamina that the player would have left after a loss.</summary>
    static SFix GetRemainingStamina(MatchPlayer player, SFix loss) =>
        SFix.Max(default, player.Stamina.GetFatigueFactorInv() - loss) / player.Stamina.GetFatigueFactorInvMax();

    SFix GetCollisionStrength(MatchPlayer player, MatchPlayer other) =>
        player.GetTeam().GetSmoothedControlRatio() >= player.GetTeam().GetOpponent().GetSmoothedControlRatio()
            ? GetAttackStrength(player)
            : GetDefenceStrength(player, other);

    // In headers the body counts, otherwise footwork

    SFix GetAttackStrength(MatchPlayer player)
    {
        var data = player.GetPlayerData();
        SFix strength = player.IsPlayingHeaderClip()
            ? data.GetGreenStat(PlayerGreenStat.Shot) + data.GetGreenStat(PlayerGreenStat.Body)
            : data.GetGreenStat(PlayerGreenStat.Dribble) * 2;
        var skill = player.Reach.CanPlayBall ? PlayerProperty.TechBallControl : PlayerProperty.PhyBalance;
        return AddAbilities(player, strength * attackFactor, skill);
    }

    SFix GetDefenceStrength(MatchPlayer player, MatchPlayer other)
    {
        var data = player.GetPlayerData();
        SFix strength = other.IsPlayingHeaderClip()
            ? data.GetGreenStat(PlayerGreenStat.Defence) + data.GetGreenStat(PlayerGreenStat.Body)
            : data.GetGreenStat(PlayerGreenStat.Defence) * 2;
        var skill = other.Reach.CanPlayBall ? PlayerProperty.TechStandingTackle : PlayerProperty.PhyBalance;
        return AddAbilities(player, strength * defenceFactor, skill);
    }

    SFix AddAbilities(MatchPlayer player, SFix strength, PlayerProperty skill) =>
        strength * (SFix.kOne + GetCollisionAttribute(player, skill) * footworkWeight
            + GetCollisionAttribute(player, PlayerProperty.Phystrength) * bodyWeight)
        + teamPowerFactor * player.GetTeamData().TeamPower / 100000;

    /// <summary>Returns the difference between a player's ability and that of an ordinary player.</summary>
    SFix GetCollisionAttribute(MatchPlayer player, PlayerProperty stat) =>
        player.GetStat(stat, default, true) - ordinaryAbility / 100;
}
