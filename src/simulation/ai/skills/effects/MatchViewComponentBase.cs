namespace Simulation;

/// <summary>Base of everything that skills put on a player: buffs, effects and chains. Times only count live play.</summary>
public abstract class MatchViewComponentBase(MatchPlayer player, MatchSimulation match) : Undoable
{
    [Scratch] protected readonly MatchPlayer player = player;
    [Scratch] protected readonly MatchSimulation match = match;

    protected ulong GetMatchClock() => match.GetMatchClock();
    protected MatchPeriod GetPeriod() => match.GetPeriod();

    /// <summary>Sets when a buff that starts now will end.</summary>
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

/// <summary>Effects on a player, or between him and others. Some of them influence play, so the match decides when they start and
/// end. The view only shows what it is told.</summary>
public abstract class PlayerEffectManagerBase(MatchPlayer player, MatchSimulation match) : MatchViewComponentBase(player, match)
{
    /// <summary>Effects of a chain to an opponent, a chain to a teammate, a hit, and exhaustion caused by a hit.</summary>
    public const string kChain1Effect = "Fx_chain1", kChain3Effect = "Fx_chain3", kStrike3Effect = "Fx_body_strike3",
        kShieldThroughEffect = "Fx_body_shield_through";
    /// <summary>Effects that confirm a user's command.</summary>
    public const string kBuff5BlueEffect = "Fx_body_buff5_blue", kBuff5YellowEffect = "Fx_body_buff5_yellow",
        kBuff5RedEffect = "Fx_body_buff5_red", kBuff5GreenEffect = "Fx_body_buff5_green";

    /// <summary>Tables contain "0" where there is no effect.</summary>
    public static bool IsNoEffect(string? name) => string.IsNullOrEmpty(name) || name == "0";

    /// <summary>Starts a record now. `durationMs` 0: until it is stopped.</summary>
    protected void Begin(TimedRecord record, int durationMs)
    {
        record.startTime = GetMatchClock();
        record.duration = durationMs;
        record.endTime = record.startTime + (ulong)durationMs;
    }

    /// <summary>Called when play stops. Removes everything that is visible.</summary>
    public abstract void ClearEffects();
}
