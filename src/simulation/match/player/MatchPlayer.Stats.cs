namespace Simulation;

// The player's current abilities: his stats, adjusted for the difficulty, his stamina and, for goalkeepers, a bonus.
public sealed partial class MatchPlayer
{
    public const int kSpecialStatCount = 7;
    readonly SFix[] specialStats = new SFix[kSpecialStatCount];
    bool hasSpecialStats;

    static bool IsPhysicalAttribute(PlayerProperty stat) => stat
        is PlayerProperty.PhyShotPower or PlayerProperty.Phystrength or PlayerProperty.PhyAggres or PlayerProperty.PhyJump
        or PlayerProperty.PhyReaction or PlayerProperty.PhyAcceleration or PlayerProperty.PhyVelocity or PlayerProperty.PhyAgility
        or PlayerProperty.PhyBalance or PlayerProperty.PhyInvaliding;

    public override SFix GetStat(PlayerProperty stat, SFix fatigueOffset = default, bool raw = false)
    {
        SFix value = playerData.GetStat(stat);
        if (hasSpecialStats && !raw && stat is >= PlayerProperty.SpecialShotAngle and <= PlayerProperty.SpecialPassHeight)
            return GetSpecialStat(stat - PlayerProperty.SpecialShotAngle + 1);
        if (raw || stat > PlayerProperty.KeeperCatch) return value;

        SFix level = match.Difficulty.GetAiLevel();
        bool isUser = team.IsUserTeam();
        SFix factor = isUser ? SFix.kOne : GetLevelFactor(stat, level);

        var bands = match.Defines.FatigueBias;
        SFix stamina = playerData.FatigueFactorInv + fatigueOffset, fullStamina = playerData.FatigueFactorInvMax;
        if (fullStamina != SFix.kOne) stamina /= fullStamina;
        if (!match.Options.HasRule(MatchRuleFlags.Tired)) stamina = SFix.kOne;
        if (stamina > bands.light.threshold)
        {
            if (IsGoalkeeper())
                factor *= isUser
                    ? new SFix(14, 10)
                    : SFix.Clamp(SFix.kDotEight + SFix.kHalf * level, SFix.kOne, new SFix(14, 10));
        }
        else
        {
            var band = stamina > bands.medium.threshold ? bands.light
                : stamina > bands.severe.threshold ? bands.medium : bands.severe;
            factor *= IsPhysicalAttribute(stat) ? band.physicalFactor : band.skillFactor;
        }
        return value * factor;
    }

    static SFix GetLevelFactor(PlayerProperty stat, SFix level)
    {
        if (level < SFix.kHalf && stat is not (PlayerProperty.PhyVelocity or PlayerProperty.TechBallControl))
            return SFix.kDotThree + SFix.kDotSeven * level;
        if (stat == PlayerProperty.PhyVelocity && level > SFix.kOne)
            return SFix.kDotNine + SFix.kDotOne * level;
        return SFix.kDotSix + SFix.kDotFour * level;
    }

    /// <summary>Returns the value of the player property with this ID in the table `PropertyList`.</summary>
    internal SFix GetPropertyStat(int id, bool original)
    {
        var row = match.Tables.GetPropertyListByID(id);
        if (row == null)
        {
            MatchDebugLog.LogError("PropertyList 不包含 ID " + id); // no row with this id
            return default;
        }
        return id < GameDefines.KGreenPropStartID
            ? playerData.GetStat((PlayerProperty)row.PropertyNum, original)
            : playerData.GetGreenStat((PlayerGreenStat)row.PropertyNum, original);
    }

    public override SFix GetSpeedFactor()
    {
        SFix factor = base.GetSpeedFactor();
        if (Reach.CanPlayBall && AnimationLibrary.GetSpeedBand(GetVelocity().Magnitude()) >= Gait.Sprint)
            factor *= SFix.Clamp(SFix.kDotSeven + SFix.kDotTwo * GetStat(PlayerProperty.TechDribble), default, new SFix(96, 100));
        return factor;
    }

    internal SFix GetAgilityFactor() => IsGoalkeeper() ? SFix.kOne
        : SFix.kDotEight + SFix.kDotTwo * SFixMath.InverseLerp(GetStat(PlayerProperty.PhyAgility), SFix.kDotEight, SFix.kDotNine);

    internal SFix GetInverseAgilityFactor() => SFix.kOne / GetAgilityFactor();

    /// <summary>Returns the AI level for this player, reduced by his fatigue.</summary>
    internal SFix GetFatigueScaledAiLevel()
    {
        SFix level = match.Difficulty.GetAiLevel();
        if (team.IsUserTeam() && !team.HasHumanControl && team.GetControlledPlayer() == this) return level;
        if (!match.Options.HasRule(MatchRuleFlags.Tired)) return level;
        return level * (SFix.kDotFour + SFix.kDotSix * playerData.FatigueFactorInv / playerData.FatigueFactorInvMax);
    }

    /// <summary>Returns a stat that skills can change: 1 angle and 2 height of shots, 3 power of touches, 4 curve, 5 stamina
    /// cost, 6 height of passes.</summary>
    internal SFix GetSpecialStat(int index) => specialStats[index];

    /// <summary>Replaces one of the stats of `GetSpecialStat` until the skill ends.</summary>
    internal void SetSpecialStat(int index, SFix value)
    {
        specialStats[index] = value;
        hasSpecialStats = true;
    }

    /// <summary>Restores the player's own values of all stats that skills have replaced.</summary>
    internal void CacheSpecialStats()
    {
        hasSpecialStats = false;
        for (int i = 1; i < specialStats.Length; i++)
            specialStats[i] = playerData.GetStat(PlayerProperty.SpecialShotAngle + i - 1);
    }
}
