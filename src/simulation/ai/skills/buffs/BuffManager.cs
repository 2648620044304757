namespace Simulation;

/// <summary>The active buffs of a player, and how they change his stats. Times only count live play.</summary>
public sealed class BuffManager(MatchPlayer player, MatchSimulation match) : MatchViewComponentBase(player, match)
{
    /// <summary>The type of buffs that weaken a player. Cleansing removes them, protection prevents them.</summary>
    public const int kDebuff = 2;

    /// <summary>Active buffs in the order in which they were added, since percentage changes of a stat build on one
    /// another.</summary>
    readonly RecordList<BuffRecord> buffs = new();

    int IndexOf(int buffId)
    {
        for (int i = 0; i < buffs.Count; i++)
            if (buffs[i].buffId == buffId) return i;
        return -1;
    }

    public bool HasBuff(int buffId) => IndexOf(buffId) >= 0;

    /// <summary>The latest buff that weakens the player, or null.</summary>
    public BuffRecord? LatestDebuff
    {
        get
        {
            for (int i = buffs.Count - 1; i >= 0; i--)
                if (buffs[i].buffType == kDebuff) return buffs[i];
            return null;
        }
    }

    /// <summary>Adds a buff, or one more level of a buff that stacks. `tag`: the skill's name. `value`: the skill's strength, for
    /// buffs that depend on it.</summary>
    public void AddBuff(int buffId, MatchPlayer source, int skillId, string tag, SFix value)
    {
        var row = match.Tables.GetPlayerBuffByID(buffId);
        if (row == null)
        {
            MatchDebugLog.Log("PlayerBuff 表不包含id{0}。 来自技能 ID = {1}", buffId, skillId); // no row with this id
            return;
        }
        int index = IndexOf(buffId);
        if (index >= 0)
        {
            if (row.BuffStack == 0) return;
            SetupBuffTiming(buffs[index], row);
            if (buffs[index].stackCount < buffs[index].maxStack) buffs[index].stackCount++;
        }
        else if (MakeRoom(row))
        {
            CreateAndAddBuff(row, source, skillId, tag, value);
        }
    }

    /// <summary>Returns whether a new buff fits into its group, whose size is limited. A full group may drop its least important
    /// buff.</summary>
    bool MakeRoom(Config.PlayerBuffDefine row)
    {
        int count = 0, weakest = -1;
        for (int i = 0; i < buffs.Count; i++)
        {
            if (buffs[i].groupId != row.BuffGroupID) continue;
            count++;
            if (weakest < 0 || buffs[i].groupPriority < buffs[weakest].groupPriority
                || buffs[i].groupPriority == buffs[weakest].groupPriority && buffs[i].startTime < buffs[weakest].startTime)
                weakest = i;
        }
        if (count == 0) return true;
        if (row.BuffGroupStack == 0) return false;
        if (row.BuffGroupStack == 1 && count > 1)
        {
            // The group may hold only one buff, but has several.
            MatchDebugLog.Log("BuffGroup {0} 的BuffGroupStack 为1, 但是包含多个Buff", row.BuffGroupID);
            return false;
        }
        if (count < row.BuffGroupStack) return true;
        int difference = row.BuffGroupPriority - buffs[weakest].groupPriority;
        // If the group only holds one buff, the new one needs a higher priority.
        if (difference < 0 || difference == 0 && row.BuffGroupStack == 1) return false;
        buffs.RemoveAt(weakest);
        return true;
    }

    void CreateAndAddBuff(Config.PlayerBuffDefine row, MatchPlayer source, int skillId, string tag, SFix value)
    {
        var record = buffs.Add();
        record.buffId = row.ID;
        record.buffType = row.BuffTpye;
        record.maxStack = row.BuffStack;
        record.groupId = row.BuffGroupID;
        record.groupStack = row.BuffGroupStack;
        record.groupPriority = row.BuffGroupPriority;
        record.stackCount = 1;
        record.sourcePlayerId = source.GetPlayerData().DatabaseID;
        record.sourcePlayerName = source.GetLastName();
        record.sourceSkillId = skillId;
        record.sourceTag = tag;
        record.sourceTeamIndex = source.GetTeamIndex();
        if (!AddComputedChange(record, row, source, value) || !AddListedChanges(record, row))
        {
            buffs.RemoveAt(buffs.Count - 1);
            return;
        }
        SetupBuffTiming(record, row);
    }

    /// <summary>Adds a change that depends on a property of a player. `row.PropTransform`: [mode, source property, factor,
    /// changed property].</summary>
    bool AddComputedChange(BuffRecord record, Config.PlayerBuffDefine row, MatchPlayer source, SFix value)
    {
        if (row.PropTransform.Count == 0 || row.PropTransform[0] == 0) return true;
        if (row.PropTransform.Count != 4)
        {
            MatchDebugLog.Log("buff {0} prop_transform Error ", row.ID);
            return true;
        }
        int mode = row.PropTransform[0], from = row.PropTransform[1];
        SFix amount = mode == 3 ? value / 100 : (mode == 1 ? source : player).GetPropertyStat(from, false);
        return AddChange(record, row.PropTransform[3], (int)(amount * row.PropTransform[2]));
    }

    /// <summary>Adds the changes that the row lists. If the first id is negative, the change applies to all white stats
    /// (abilities) of that type.</summary>
    bool AddListedChanges(BuffRecord record, Config.PlayerBuffDefine row)
    {
        if (row.BuffPropID.Count == 0 || row.BuffPropID[0] == 0) return true;
        if (row.BuffPropID[0] < 0)
        {
            int type = -row.BuffPropID[0];
            foreach (var property in match.Tables.PropertyList)
                if (property.StatType != 0 && property.PropertyType == type && property.ID < GameDefines.KGreenPropStartID)
                    AddChange(record, property, row.BuffPropVal.Count > 0 ? row.BuffPropVal[0] : 0);
            return true;
        }
        if (row.BuffPropID.Count != row.BuffPropVal.Count)
        {
            MatchDebugLog.Log("buff 【{0}】 属性id数量跟属性数量不匹配", row.ID); // different numbers of ids and values
            return true;
        }
        for (int i = 0; i < row.BuffPropID.Count; i++)
            if (!AddChange(record, row.BuffPropID[i], row.BuffPropVal[i])) return false;
        return true;
    }

    bool AddChange(BuffRecord record, int propertyId, int value)
    {
        var property = match.Tables.GetPropertyListByID(propertyId);
        if (property == null)
        {
            MatchDebugLog.Log("表 PropertyList 不包含id{0}", propertyId); // no row with this id
            return false;
        }
        AddChange(record, property, value);
        return true;
    }

    static void AddChange(BuffRecord record, Config.PropertyListDefine property, int value)
    {
        record.propertyIds.Add(property.ID);
        record.propertyNums.Add(property.PropertyNum);
        record.propertyValues.Add(value);
        record.propertyTypes.Add(property.PropertyType);
    }

    public void RemoveBuff(int buffId)
    {
        int index = IndexOf(buffId);
        if (index >= 0) buffs.RemoveAt(index);
    }

    /// <summary>Removes the buffs that weaken the player, together with their effects.</summary>
    public void CleanseBuffs()
    {
        for (int i = 0; i < buffs.Count;)
        {
            if (buffs[i].buffType == kDebuff) player.Skills.SkillHub!.RemoveBuff(buffs[i].buffId);
            else i++;
        }
    }

    public void RemoveAllBuffs() => buffs.Clear();

    /// <summary>Removes buffs that are over, and recalculates how the others change the player's stats.</summary>
    public void Step()
    {
        ulong now = GetMatchClock();
        player.GetPlayerData().ClearAddStat();
        for (int i = 0; i < buffs.Count; i++)
        {
            // Buffs that were given while the clock stood still start when it runs again.
            if (buffs[i].startTime >= now) continue;
            if (SkillUtil.HasEnded(buffs[i], player.GetTeamIndex(), match)) buffs.RemoveAt(i--);
            else Apply(buffs[i]);
        }
    }

    void Apply(BuffRecord buff)
    {
        const int flat = 1;
        var data = player.GetPlayerData();
        for (int i = 0; i < buff.propertyIds.Count; i++)
        {
            int id = buff.propertyIds[i], stat = buff.propertyNums[i], value = buff.propertyValues[i];
            bool white = id < GameDefines.KGreenPropStartID;
            SFix amount = buff.propertyTypes[i] == flat
                ? PlayerData.GetFlatChange(id, stat, value)
                : (white ? data.GetStat(stat) : data.GetGreenStat(stat, true)) * new SFix(value, 10000);
            amount *= buff.stackCount;
            if (white) data.SetStat(stat, data.GetWhiteAddStat(stat) + amount);
            else data.SetGreenStat(stat, data.GetGreenAddStat(stat) + amount);
        }
    }
}
