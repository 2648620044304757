namespace Simulation;

/// <summary>Base of everything that skills put on a player: buffs, effects and chains. Despite its name, it belongs to the
/// simulation, not to the view. Times only count live play.</summary>
public abstract class MatchViewComponentBase(MatchPlayer player, MatchSimulation match) : Undoable
{
    [Scratch] protected readonly MatchPlayer player = player;
    [Scratch] protected readonly MatchSimulation match = match;

    protected ulong GetMatchClock() => match.GetMatchClock();
    protected MatchPeriod GetPeriod() => match.GetPeriod();

    /// <summary>Sets start and end of a buff that begins now, as its table row says.</summary>
    internal void SetupBuffTiming(TimedRecord record, Config.PlayerBuffDefine row)
    {
        const int untilPeriodEnds = 45;
        record.startTime = GetMatchClock();
        if (row.MatchTime == untilPeriodEnds)
        {
            record.duration = 0;
            record.periodLimit = GetPeriod();
        }
        else
        {
            record.duration = row.MatchTime != 0
                ? (int)match.Defines.GetTimeOfShownSeconds(row.MatchTime)
                : SkillUtil.GetKeepTime(player, row.BuffPropTime);
            record.endTime = record.startTime + (ulong)record.duration;
        }

        record.turnLimit[0] = record.turnLimit[1] = 0;
        if (row.BuffPropTurn.Count == 0 || row.BuffPropTurn[0] == 0) return;
        if (row.BuffPropTurn.Count == 2) row.BuffPropTurn.CopyTo(record.turnLimit);
        else MatchDebugLog.Log("Buff {0} 持续回合参数不正确", row.ID); // wrong number of turns
        int side = player.GetTeamIndex();
        record.turnStart[0] = match.GetStatistics().GetAttackRounds(side);
        record.turnStart[1] = match.GetStatistics().GetAttackRounds(1 - side);
    }
}
