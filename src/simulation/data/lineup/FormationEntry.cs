namespace Simulation;

/// <summary>A slot of a formation: its role and position, and the bonuses for the player who fills it.</summary>
public sealed class FormationEntry
{
    public PlayerRole role;
    public SVector3 databasePosition;

    /// <summary>x from -1 (own goal) to 1, y from -0.75 (right wing) to 0.75.</summary>
    public SVector3 position;
    public int roleId;
    public PlayerRoleDefine roleDefine;
    public int skillID;

    /// <summary>IDs of `PropertyList` rows. `addPropValue` has their values at the same indexes.</summary>
    public List<int>? addPropID;
    public List<int>? addPropValue;
    public List<string>? addFxName;
    public List<int>? addTechIDs;

    public FormationEntry()
    {
    }

    public FormationEntry(FormationEntry source) => Clone(source);

    /// <summary>Copies all values from `source`. Only the list `addFxName` is shared with it.</summary>
    public void Clone(FormationEntry source)
    {
        role = source.role;
        roleId = source.roleId;
        roleDefine = source.roleDefine;
        databasePosition = source.databasePosition;
        position = source.position;
        skillID = source.skillID;
        Copy(source.addPropID, ref addPropID);
        Copy(source.addPropValue, ref addPropValue);
        Copy(source.addTechIDs, ref addTechIDs);
        addFxName = source.addFxName;
    }

    public void InitFxName() => addFxName ??= [];

    public void InitProp()
    {
        if (addPropID != null) return;
        addPropID = [];
        addPropValue = [];
    }

    public void InitTechID() => addTechIDs ??= [];

    static void Copy(List<int>? source, ref List<int>? target)
    {
        if (source == null) target = null;
        else GameplayTuning.CopyList(target ??= [], source);
    }
}

/// <summary>A technique that a player has learnt.</summary>
public sealed class TechInfo : IComparable<TechInfo>
{
    public int ID;
    public int TechType;
    public int TrainingType;
    public int UnlockLevel;
    public int Equip;

    public int CompareTo(TechInfo? other) => other == null ? 1 : ID.CompareTo(other.ID);
}

public sealed class TechSlotInfo
{
    public int SlotType;
    public int UnlockLevel;
    public bool Lock;
    public TechInfo? TechInfo;
}

/// <summary>Tactic settings of a line-up.</summary>
public sealed class TeamExtraData
{
    public readonly TacticParamTable TacticParams = new();
}
