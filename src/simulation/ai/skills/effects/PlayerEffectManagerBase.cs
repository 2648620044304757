namespace Simulation;

/// <summary>Base for effects on a player, or between him and others. Some of them influence play, so the match decides when they
/// start and end. The view only shows what it is told.</summary>
public abstract class PlayerEffectManagerBase(MatchPlayer player, MatchSimulation match) : MatchViewComponentBase(player, match)
{
    /// <summary>Names of effects: a chain to an opponent, a chain to a teammate, a hit, and exhaustion caused by a hit.</summary>
    public const string kChain1Effect = "Fx_chain1", kChain3Effect = "Fx_chain3", kStrike3Effect = "Fx_body_strike3",
        kShieldThroughEffect = "Fx_body_shield_through";
    /// <summary>Names of the effects that confirm a user's command.</summary>
    public const string kBuff5BlueEffect = "Fx_body_buff5_blue", kBuff5YellowEffect = "Fx_body_buff5_yellow",
        kBuff5RedEffect = "Fx_body_buff5_red", kBuff5GreenEffect = "Fx_body_buff5_green";

    /// <summary>Whether a name from the tables stands for no effect: it is then empty or "0".</summary>
    public static bool IsNoEffect(string? name) => string.IsNullOrEmpty(name) || name == "0";

    /// <summary>Makes a record begin now and last for `durationMs`. 0: until it is stopped.</summary>
    protected void Begin(TimedRecord record, int durationMs)
    {
        record.startTime = GetMatchClock();
        record.duration = durationMs;
        record.endTime = record.startTime + (ulong)durationMs;
    }

    /// <summary>Removes everything visible. Called when play stops.</summary>
    public abstract void ClearEffects();
}
