namespace Simulation;

/// <summary>A buff that lets a side build longer chains. It grows with every time it is given again, up to its limit.</summary>
public record struct TacticRoutineStepEntry(int buffId)
{
    public int stackCount;
    public int stepBonus;
    public ulong endTime;
}

public sealed partial class TeamTacticRoutineManager
{
    /// <summary>In the order in which they were first given.</summary>
    readonly List<TacticRoutineStepEntry> tacticBuffs = new(4);
    int buffStepBonus;

    /// <summary>Giving a buff at its limit only makes it last longer.</summary>
    public void AddTacticBuff(int buffId, int durationMs)
    {
        buffId = (short)buffId;
        var row = match.Tables.GetTeamTacticRoutineBuffByID(buffId);
        if (row == null)
        {
            MatchDebugLog.LogError("TeamTacticRoutineBuff 不包含 ID = " + buffId); // no row with this id
            return;
        }
        int place = 0;
        while (place < tacticBuffs.Count && tacticBuffs[place].buffId != buffId) place++;
        if (place == tacticBuffs.Count) tacticBuffs.Add(new(buffId));
        var buff = tacticBuffs[place];
        if (buff.stackCount < row.AddMax)
        {
            buff.stackCount++;
            buff.stepBonus += row.TeamTacticRoutineStep;
        }
        buff.endTime = match.GetMatchClock() + (ulong)durationMs;
        tacticBuffs[place] = buff;
    }

    void ExpireTacticBuffs()
    {
        buffStepBonus = 0;
        for (int i = tacticBuffs.Count - 1; i >= 0; i--)
        {
            if (tacticBuffs[i].endTime > match.GetMatchClock()) buffStepBonus += tacticBuffs[i].stepBonus;
            else tacticBuffs.RemoveAt(i);
        }
    }

    protected override void AddParts(List<ISnapshots> parts)
    {
        foreach (var (_, skill) in strategySkills) parts.Add(skill);
    }
}
