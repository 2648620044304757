/*
 * Keeps the timed buffs that raise a side's step bonus, and lets the manager's state be taken back
 * to an earlier moment. AddTacticBuff grows or prolongs a buff; ExpireTacticBuffs later removes
 * the ended ones and sums the rest into buffStepBonus. TakeSnapshot copies the state into a ring,
 * from which RestoreSnapshot reads and DiscardSnapshot drops. Snapshot calls are passed on to the
 * strategy skills too, so that their snapshots stay in step with these.
 */
namespace Simulation;

/// A buff that lets a side build longer chains. It grows with every time it is given again, up to its limit.
public record struct TacticRoutineStepEntry(int buffId)
{
    public int stackCount;
    public int stepBonus;
    public ulong endTime;
}

public sealed class TacticRoutineSnapshot
{
    public readonly List<KeyStepInfo> chain = new(8);
    public KeyStepInfo? pendingStep;
    public bool evaluateRequested;
    public int stepCountdown;
    public bool dribbleCounted;
    public MatchPlayer? watchedPlayer;
    public FixVector3 dribbleStart;
    public readonly List<TacticRoutineStepEntry> tacticBuffs = new(4);
    public int buffStepBonus;
    public int availableLevel;
    public bool viewChanged;
    public bool isShown;
}

public sealed partial class TeamTacticRoutineManager
{
    /// In the order in which they were first given.
    readonly List<TacticRoutineStepEntry> tacticBuffs = new(4);
    /// <summary>
    /// Recomputed by ExpireTacticBuffs, so a buff just given counts only from the next run of that
    /// method.
    /// </summary>
    int buffStepBonus;

    [Scratch] readonly SnapshotRing<TacticRoutineSnapshot> snapshots = new();

    /// Giving a buff at its limit only makes it last longer.
    public void AddTacticBuff(int buffId, int durationMs)
    {
        buffId = (short)buffId;
        var row = match.Tables.GetTeamTacticRoutineBuffByID(buffId);
        if (row == null)
        {
            MatchDebugLog.LogError("TeamTacticRoutineBuff 不包含 ID = " + buffId);
            return;
        }
        int place = 0;
        while (place < tacticBuffs.Count && tacticBuffs[place].buffId != buffId) place++;
        if (place == tacticBuffs.Count) tacticBuffs.Add(new(buffId));
        var buff = tacticBuffs[place];
        // With AddMax 2 and a step of 1, three calls leave stackCount 2 and stepBonus 2, but the
        // end time comes from the third.
        if (buff.stackCount < row.AddMax)
        {
            buff.stackCount++;
            buff.stepBonus += row.TeamTacticRoutineStep;
        }
        buff.endTime = match.GetMatchClock() + (ulong)durationMs;
        // The entry is a struct, so `buff` is a copy and its changes would be lost without this
        // write.
        tacticBuffs[place] = buff;
    }

    void ExpireTacticBuffs()
    {
        buffStepBonus = 0;
        // Runs backwards because RemoveAt shifts the later entries down. A buff whose endTime
        // equals the clock has already ended.
        for (int i = tacticBuffs.Count - 1; i >= 0; i--)
        {
            if (tacticBuffs[i].endTime > match.GetMatchClock()) buffStepBonus += tacticBuffs[i].stepBonus;
            else tacticBuffs.RemoveAt(i);
        }
    }

    public void TakeSnapshot()
    {
        var r = snapshots.Push();
        // The live list is edited in place, so it is copied; its steps are immutable and can be
        // shared.
        chain.CopyInto(r.chain);
        r.pendingStep = pendingStep;
        r.evaluateRequested = evaluateRequested;
        r.stepCountdown = stepCountdown;
        r.dribbleCounted = dribbleCounted;
        r.watchedPlayer = watchedPlayer;
        r.dribbleStart = dribbleStart;
        tacticBuffs.CopyInto(r.tacticBuffs);
        r.buffStepBonus = buffStepBonus;
        r.availableLevel = availableLevel;
        r.viewChanged = viewChanged;
        r.isShown = isShown;
        foreach (var (_, skill) in strategySkills) skill.TakeSnapshot();
    }

    public void RestoreSnapshot(bool oldest)
    {
        // The snapshot stays in the ring until DiscardSnapshot drops it. A field that must survive
        // a restore has to be in TacticRoutineSnapshot, TakeSnapshot and here.
        var r = snapshots.Peek(oldest);
        r.chain.CopyInto(chain);
        pendingStep = r.pendingStep;
        evaluateRequested = r.evaluateRequested;
        stepCountdown = r.stepCountdown;
        dribbleCounted = r.dribbleCounted;
        watchedPlayer = r.watchedPlayer;
        dribbleStart = r.dribbleStart;
        r.tacticBuffs.CopyInto(tacticBuffs);
        buffStepBonus = r.buffStepBonus;
        availableLevel = r.availableLevel;
        viewChanged = r.viewChanged;
        isShown = r.isShown;
        foreach (var (_, skill) in strategySkills) skill.RestoreSnapshot(oldest);
    }

    public void DiscardSnapshot(bool oldest)
    {
        snapshots.Drop(oldest);
        foreach (var (_, skill) in strategySkills) skill.DiscardSnapshot(oldest);
    }

    public void ClearSnapshots()
    {
        snapshots.Clear();
        foreach (var (_, skill) in strategySkills) skill.ClearSnapshots();
    }
}
