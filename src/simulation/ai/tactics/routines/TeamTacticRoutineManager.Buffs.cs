namespace Simulation;

/// <summary>A buff for a team's chain of key steps, the actions that lead to a tactic routine. Each time the buff is given again,
/// its effects add up, until it has reached its limit.</summary>
public record struct TacticRoutineStepEntry(int buffId)
{
    public int stackCount;
    /// <summary>Number of key steps added to the maximum length of the chain.</summary>
    public int stepBonus;
    /// <summary>Number of key steps by which the chain may be shorter and still allow a routine.</summary>
    public int stepForceCount;
    /// <summary>Number of key steps that stay in the chain after a routine was completed.</summary>
    public int stepConsumeCount;
    public ulong endTime;
    /// <summary>Duration of the buff as last given, in ms.</summary>
    public ulong duration;
}

public sealed partial class TeamTacticRoutineManager
{
    /// <summary>Active buffs, in the order in which they were first given.</summary>
    readonly List<TacticRoutineStepEntry> tacticBuffs = new(4);
    int buffStepBonus, buffStepReduction, buffStepsKept;

    /// <summary>Adds a buff, or strengthens one that is already active. If it has reached its limit, only its duration is
    /// extended.</summary>
    public void AddTacticBuff(int buffId, int durationMs)
    {
        buffId = (short)buffId;
        var row = match.Tables.GetTeamTacticRoutineBuffByID(buffId);
        if (row == null)
        {
            MatchDebugLog.LogError("TeamTacticRoutineBuff 不包含 ID = " + buffId); // no row with this id
            return;
        }
        int index = 0;
        while (index < tacticBuffs.Count && tacticBuffs[index].buffId != buffId) index++;
        if (index == tacticBuffs.Count) tacticBuffs.Add(new(buffId));
        var buff = tacticBuffs[index];
        if (buff.stackCount < row.AddMax)
        {
            buff.stackCount++;
            buff.stepBonus += row.TeamTacticRoutineStep;
            buff.stepForceCount += row.StepForceCount;
            buff.stepConsumeCount += row.StepConsumeCount;
        }
        buff.duration = (ulong)durationMs;
        buff.endTime = match.GetMatchClock() + buff.duration;
        tacticBuffs[index] = buff;
    }

    void ExpireTacticBuffs()
    {
        buffStepBonus = buffStepReduction = buffStepsKept = 0;
        for (int i = tacticBuffs.Count - 1; i >= 0; i--)
        {
            if (tacticBuffs[i].endTime <= match.GetMatchClock())
            {
                tacticBuffs.RemoveAt(i);
                continue;
            }
            buffStepBonus += tacticBuffs[i].stepBonus;
            buffStepReduction += tacticBuffs[i].stepForceCount;
            buffStepsKept += tacticBuffs[i].stepConsumeCount;
        }
    }

    protected override void AddParts(List<ISnapshots> parts)
    {
        foreach (var (_, skill) in strategySkills) parts.Add(skill);
    }
}
