namespace Simulation;

/// <summary>Stamina of a player. It starts at `GetFatigueFactorInvMax`; 1 is the full stamina of an ordinary player.</summary>
public sealed class Stamina
{
    static readonly SFix minStamina = SFix.kDot01;
    static readonly SFix staminaReference = new(12, 10);

    [Scratch] readonly MatchPlayer player;
    [Scratch] readonly MatchSimulation match;
    [Scratch] readonly PlayerData data;
    ulong fatigueReportTime;
    SFix fatigueReportSum;
    SFix timedFactor = SFix.kOne;
    ulong timedFactorEnd;

    public Stamina(MatchPlayer player)
    {
        this.player = player;
        match = player.GetMatch();
        data = player.GetPlayerData();
    }

    /// <summary>The player's current stamina.</summary>
    public SFix GetFatigueFactorInv() => data.FatigueFactorInv;
    /// <summary>The player's full stamina.</summary>
    internal SFix GetFatigueFactorInvMax() => data.FatigueFactorInvMax;
    public SFix Fraction => GetFatigueFactorInv() / GetFatigueFactorInvMax();
    /// <summary>The player's stamina in hundredths, as in the tables and on the panels.</summary>
    public SFix GetStaminaPercent() => GetFatigueFactorInv() * 100;
    public SFix GetFatigueFactorInvMaxEx() => data.FatigueFactorInvMaxEx;
    internal SFix GetFatigueFactorInvOneFourthMaxEx() => data.FatigueFactorInvOneFourthMaxEx;

    /// <summary>Changes the stamina, and returns by how much it has really changed.</summary>
    public SFix AddFatigueFactorInv(SFix change)
    {
        if (!match.Options.HasRule(MatchRuleFlags.Stamina)) return SFix.kZero;
        SFix old = GetFatigueFactorInv();
        data.FatigueFactorInv = SFix.Clamp(old + change, minStamina, GetFatigueFactorInvMax());
        return GetFatigueFactorInv() - old;
    }

    /// <summary>Applies a skill's change of stamina, in hundredths of full stamina. Skills change stamina only through this
    /// method.</summary>
    internal void AddFromSkill(SFix value, HeadBarTextType type)
    {
        long factor = player.IsGoalkeeper() ? 1
            : (long)(value < default(SFix) ? match.Defines.FatigueSkillDamBias : match.Defines.FatigueSkillRecBias);
        int points = (int)(value * factor);
        SFix applied = AddFatigueFactorInv((SFix)points / 100);
        match.Signals.Send(new MatchSignal(MatchSignalKind.StaminaChange, player.GetTeamIndex(), player.GetPlayerIndex(),
            A: (long)SFix.Round(applied * 100), B: (int)type));
    }

    /// <summary>Collects changes of stamina, in hundredths, for 30 ms. `ApplyFatigueReport` then applies and displays their
    /// sum.</summary>
    internal void AddFatigueReport(SFix points)
    {
        const uint window = 30;
        if (fatigueReportTime < match.GetMatchTimeMs())
        {
            fatigueReportSum = default;
            fatigueReportTime = match.GetMatchTimeMs() + window;
        }
        fatigueReportSum += points;
    }

    internal void ApplyFatigueReport()
    {
        if (fatigueReportTime == 0 || fatigueReportTime != match.GetMatchTimeMs()) return;
        int before = BarLength();
        AddFatigueFactorInv((SFix)(long)fatigueReportSum / 100);
        var shown = match.Pools.hudTags.Acquire();
        (shown.kind, shown.teamIndex, shown.headIcon) = (StrategyEventKind.ResumeFatigue, player.GetTeamIndex(), data.HeadIcon);
        (shown.barFrom, shown.barTo, shown.stateIndex) = (before, BarLength(), 2);
        shown.skillName = "";
        match.Signals.Send(new(MatchSignalKind.Notification, player.GetTeamIndex(), player.GetPlayerIndex(),
            Text: "StrategyEvent", Record: shown));

        int BarLength() => (int)(GetFatigueFactorInv() * 100 / GetFatigueFactorInvMax());
    }

    internal void ClearFatigueReport()
    {
        fatigueReportTime = 0;
        fatigueReportSum = default;
    }

    /// <summary>Multiplies the player's recovery by `value` for a while.</summary>
    internal void SetTimedFactor(SFix value, ulong ms)
    {
        timedFactor = value;
        timedFactorEnd = match.GetMatchTimeMs() + ms;
    }

    // Costs

    SFix GetStaminaCostFactor() =>
        SFix.Clamp(staminaReference - data.GetStat(PlayerProperty.PhyStamina), default, SFix.kOne) + SFix.kHalf;

    /// <summary>Applies the stamina cost and the recovery of one step. `distance`: covered in this step, 10000 = 1 m.</summary>
    internal void PayForRunning(long distance)
    {
        if (!match.IsClockRunning()) return;
        var defines = match.Defines;
        SFix max = GetFatigueFactorInvMax();
        if (player.IsGoalkeeper())
        {
            // Goalkeepers do not tire from running. On small pitches they even recover: they have much more to do, and would be
            // exhausted by half-time.
            if (match.Options.IsSmallPitch) AddFatigueFactorInv(max * defines.FatigueRecovery / 10000 * SFix.kDotSeven);
            return;
        }
        SFix bias = defines.FatigueTimeBias;
        if (player.GetMoveState() == Gait.Sprint) bias *= defines.FatigueSprintBias;
        if (player.Reach.CanPlayBall) bias *= defines.FatigueHasPossessionBias;
        SFix cost = (defines.FatigueFV.movement * distance + defines.FatigueFP.movement * distance * max) / bias;
        cost = cost * GetStaminaCostFactor() / 10000;

        SFix recoveryFactor = match.GetMatchTimeMs() < timedFactorEnd ? timedFactor : SFix.kOne;
        SFix recovery = max * defines.FatigueRecovery * recoveryFactor / 10000;
        // Tired players recover faster, unless they are exhausted.
        if (Fraction < SFix.kDotThree && Fraction > defines.FatigueBias.severe.threshold) recovery *= new SFix(16, 10);
        Pay(cost, recovery);
    }

    /// <summary>Applies the stamina cost of a pass, shot, save or slide.</summary>
    internal void PayForAction(PlayerActionType action)
    {
        SFix max = GetFatigueFactorInvMax();
        var (constant, scaled) = (match.Defines.FatigueFV, match.Defines.FatigueFP);
        SFix cost = action switch
        {
            PlayerActionType.ShortPass or PlayerActionType.ThroughPass => constant.passing + scaled.passing * max,
            PlayerActionType.HighPass or PlayerActionType.CrossPass => (constant.passing + scaled.passing * max) * 2,
            PlayerActionType.Shot => constant.shooting + scaled.shooting * max,
            PlayerActionType.Deflect => constant.keeping + scaled.keeping * max,
            PlayerActionType.Sliding => constant.sliding + scaled.sliding * max,
            _ => default,
        };
        Pay(cost / match.Defines.FatigueTimeBias * GetStaminaCostFactor(), default);
    }

    /// <summary>Applies a cost and a recovery. The special stats of some skills change the cost.</summary>
    void Pay(SFix cost, SFix recovery) =>
        AddFatigueFactorInv(recovery
            - (cost * data.GetStat(PlayerProperty.SpecialRageExpend) + data.GetStat(PlayerProperty.SpecialRageChange)));
}
