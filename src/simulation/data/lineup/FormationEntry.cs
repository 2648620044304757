namespace Simulation;

/// <summary>One slot of a formation: where it stands and what it gives to the player who fills it.</summary>
public sealed class FormationEntry
{
    public PlayerRole role;
    public SVector3 databasePosition;

    /// <summary>x from -1, the own goal, to 1; y from -0.75, the right wing, to 0.75.</summary>
    public SVector3 position;
    public int roleId;
    public PlayerRoleDefine roleDefine;
    public int skillID;

    /// <summary>Ids of `PropertyList` rows with their values, index for index.</summary>
    public List<int>? addPropID;
    public List<int>? addPropValue;
    public List<string>? addFxName;
    public List<int>? addTechIDs;

    public FormationEntry()
    {
    }

    public FormationEntry(FormationEntry source) => Clone(source);

    /// <summary>Takes over the source's values. The list of effects stays the source's own.</summary>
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

/// <summary>The tactic settings that come with a line-up.</summary>
public sealed class TeamExtraData
{
    public readonly TacticParamTable TacticParams = new();
}
