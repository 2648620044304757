using System.Globalization;

namespace Simulation;

// The player's stats. White stats (`PlayerProperty`) are stored as they are. Green stats (`PlayerGreenStat`) are stored times
// 100, or times 10000 if they are percentages, and scaled down when they are read.
public partial class PlayerData
{
    /// <summary>Returns the current value of a white stat, with the bonuses from buffs and from his formation slot. `origValue`
    /// has no effect.</summary>
    public SFix GetStat(int stat, bool origValue = false) =>
        whiteAddStats[stat] * BuffFactor + (whiteStats[stat] + whiteAddFormationStats[stat]);

    public SFix GetStat(PlayerProperty stat, bool origValue = false) => GetStat((int)stat, origValue);
    public SFix GetGreenStat(PlayerGreenStat stat, bool origValue = false) => GetGreenStat((int)stat, origValue);

    /// <summary>Returns the current value of a green stat, with the bonuses from buffs and from his formation slot. Leaves out
    /// buffs if `origValue` is true.</summary>
    public SFix GetGreenStat(int stat, bool origValue = false)
    {
        SFix scaled = GetGreenBase(stat);
        if (!origValue) scaled = greenAddStats[stat] * BuffFactor + scaled;
        return scaled + greenAddFormationStats[stat];
    }

    SFix GetGreenBase(int stat) => greenStats[stat] / (IsPercentageStat(stat) ? 10000 : 100);

    SFix BuffFactor => InjuryState == 1 ? SFix.kDotEight : SFix.kOne;

    public SFix GetWhiteAddStat(int stat) => whiteAddStats[stat];
    public SFix GetGreenAddStat(int stat) => greenAddStats[stat];
    public SFix GetFormationAddWhiteStat(int stat) => whiteAddFormationStats[stat];
    public SFix GetFormationAddGreenStat(int stat) => greenAddFormationStats[stat];

    /// <summary>Sets a white stat: the player's own value if `origValue` is true, otherwise the bonus from buffs.</summary>
    public void SetStat(int stat, SFix value, bool origValue = false) =>
        (origValue ? whiteStats : whiteAddStats)[stat] = value;

    public void SetGreenStat(int stat, SFix value, bool origValue = false) =>
        (origValue ? greenStats : greenAddStats)[stat] = value;

    public void SetSpecialStat(int stat, SFix value)
    {
        if (stat > (int)PlayerProperty.PropSize) whiteStats[stat] = value;
        else MatchDebugLog.Log("属性{0}不属于特殊属性", (PlayerProperty)stat); // not a special property
    }

    public static bool IsPercentageStat(int stat) => (PlayerGreenStat)stat is
        >= PlayerGreenStat.PassMulti and <= PlayerGreenStat.CapacityDef or PlayerGreenStat.HealMulti or
        >= PlayerGreenStat.CapacityAtk_combat and <= PlayerGreenStat.HealMulti_combat or
        PlayerGreenStat.GoalKeeperAllMulti or PlayerGreenStat.PlayerAllMulti;

    public void ClearAddStat()
    {
        Array.Clear(whiteAddStats);
        Array.Clear(greenAddStats);
    }

    public void CleanTeamBuff() => Array.Clear(teamBuffStats);

    /// <summary>Applies the skill and the stat bonuses that his formation slot grants.</summary>
    public void ActiveAddFormationValue(FormationEntry entry)
    {
        if (entry.skillID != 0) SkillID = entry.skillID;
        for (int i = 0; i < (entry.addPropID?.Count ?? 0); i++)
        {
            int id = entry.addPropID![i];
            if (tables.GetPropertyListByID(id) is not { } property)
            {
                // No row with this id.
                MatchDebugLog.LogError("PropertyList 表不包含 id = " + id.ToString(CultureInfo.InvariantCulture));
                continue;
            }
            bool white = id < GameDefines.KGreenPropStartID;
            int stat = property.PropertyNum;
            int value = entry.addPropValue![i];
            SFix bonus = property.PropertyType == 1
                ? GetFlatChange(id, stat, value)
                : (white ? whiteStats[stat] : GetGreenBase(stat)) * new SFix(value, 10000);
            (white ? whiteAddFormationStats : greenAddFormationStats)[stat] += bonus;
        }
    }

    /// <summary>Converts an absolute bonus from a table: its value is in hundredths, or in ten-thousandths for three green
    /// stats.</summary>
    public static SFix GetFlatChange(int propertyID, int stat, int value)
    {
        bool fine = propertyID >= GameDefines.KGreenPropStartID
            && (PlayerGreenStat)stat is >= PlayerGreenStat.CapacityAtk_combat and <= PlayerGreenStat.HealMulti_combat;
        return new SFix(value, fine ? 10000 : 100);
    }

    /// <summary>Strengthens the player if he comes from the supported club or, to a lesser degree, from its league.</summary>
    public void ActiveAddSupportClubValue(int supportClubID)
    {
        supportedClub = supportClubID;
        SFix bonus = GetSupportBonus(supportClubID);
        if (bonus == SFix.kZero) return;
        for (int stat = (int)PlayerGreenStat.Pass; stat <= (int)PlayerGreenStat.CapacityMulti; stat++)
            greenAddFormationStats[stat] += GetGreenBase(stat) * bonus / 100;
    }

    SFix GetSupportBonus(int supportClubID)
    {
        if (supportClubID == ClubID) return Percent("RealMatchClubBuff");
        Config.ClubDefine? own = tables.GetClubByID(ClubID), supported = tables.GetClubByID(supportClubID);
        if (own == null || supported == null)
        {
            int missing = own == null ? ClubID : supportClubID;
            MatchDebugLog.LogError("club 表不包含id" + missing.ToString(CultureInfo.InvariantCulture)); // no row with this id
            return SFix.kZero;
        }
        return own.LeagueID == supported.LeagueID ? Percent("RealMatchLeagueBuff") : SFix.kZero;
    }

    SFix Percent(string constant) =>
        new(int.Parse(tables.GetCByVariable(constant)!.Value, CultureInfo.InvariantCulture), 100);
}
