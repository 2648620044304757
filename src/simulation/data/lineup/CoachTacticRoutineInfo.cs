using System.Diagnostics.CodeAnalysis;

namespace Simulation;

/// <summary>Bonuses that a team gets from a routine its coach has trained. The club menu calculates them.</summary>
public sealed class CoachTacticRoutineInfo
{
    public int[] PlayerIDs;
    public bool isActived;
    public bool IsPerfectActived;
    public int AddPropID;
    public int SkillAddPropID;
    public bool[] SkillActived;
    public SFix[] AddPerkValue;
    public int[] SkillAddPerkPower;
    public SFix[] AddGreenPropValue;
    public int[] SkillAddGreenPropPower;

    public CoachTacticRoutineInfo() => ReInit();

    [MemberNotNull(nameof(PlayerIDs), nameof(SkillActived), nameof(AddPerkValue), nameof(SkillAddPerkPower),
        nameof(AddGreenPropValue), nameof(SkillAddGreenPropPower))]
    public void ReInit()
    {
        PlayerIDs = new int[2];
        isActived = IsPerfectActived = false;
        AddPropID = SkillAddPropID = 0;
        SkillActived = new bool[4];
        AddPerkValue = new SFix[4];
        SkillAddPerkPower = new int[4];
        AddGreenPropValue = new SFix[4];
        SkillAddGreenPropPower = new int[4];
    }

    public int GetAddPerkValue(int index) => GetOrZero(AddPerkValue, index);
    public int GetAddGreenPropValue(int index) => GetOrZero(AddGreenPropValue, index);
    public int GetTotalAddPerkValue() => Total(AddPerkValue);
    public int GetTotalAddGreenPropValue() => Total(AddGreenPropValue);
    public int GetTotalSkillAddPerkValue() => SkillAddPerkPower?.Sum() ?? 0;
    public int GetTotalSkillAddGreenPropValue() => SkillAddGreenPropPower?.Sum() ?? 0;

    public int[] InitPlayerIDsArray(int num) => PlayerIDs = new int[num];

    static int GetOrZero(SFix[]? values, int index) => values != null && (uint)index < values.Length ? (int)values[index] : 0;

    /// <summary>Returns the sum of the values. It is truncated after every addition, so fractions never add up.</summary>
    static int Total(SFix[]? values)
    {
        int total = 0;
        foreach (SFix value in values ?? []) total = (int)(total + value);
        return total;
    }
}
