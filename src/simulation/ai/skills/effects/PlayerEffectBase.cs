namespace Simulation;

/// <summary>A chain that visibly links a player to another one.</summary>
public sealed class PlayerChain : TimedRecord
{
    public string effectName = "";
    public MatchPlayer? toPlayer;
    /// <summary>Set when the chain was triggered or has lost its purpose. It is removed in the next step.</summary>
    public bool ended;

    public override void Reset()
    {
        effectName = "";
        toPlayer = null;
        ended = false;
        base.Reset();
    }
}

/// <summary>Manages the chains that skills put between a player and others. Chains can trigger skills, so they are part of the
/// simulation. The view only draws those that match signals tell it to.</summary>
public abstract class PlayerEffectBase(MatchPlayer player, MatchSimulation match, ulong lineTriggerDelay)
    : PlayerEffectManagerBase(player, match)
{
    /// <summary>How long a chain has to exist before it can be triggered, in ms.</summary>
    [Scratch] readonly ulong lineTriggerDelay = lineTriggerDelay;
    readonly RecordList<PlayerChain> chains = new();

    protected abstract string NoTargetMessage { get; }

    /// <summary>Returns the player who triggers the chain now, or null.</summary>
    protected abstract MatchPlayer? TryGetLineTarget(PlayerChain chain);

    /// <summary>Ends the chain if it has lost its purpose.</summary>
    protected abstract void OnLineStep(PlayerChain chain);

    public void AddChain(string effectName, int durationMs, MatchPlayer? target)
    {
        if (IsNoEffect(effectName)) return;
        if (target == null)
        {
            MatchDebugLog.Log(NoTargetMessage);
            return;
        }
        var chain = chains.Add();
        chain.effectName = effectName;
        Begin(chain, durationMs);
        chain.toPlayer = target;
        Show(chain, true);
    }

    public void Step()
    {
        ulong now = GetMatchClock();
        for (int i = 0; i < chains.Count; i++)
        {
            var chain = chains[i];
            if (chain.ended || chain.duration != 0 && now >= chain.endTime)
            {
                Show(chain, false);
                chains.RemoveAt(i--);
                continue;
            }
            OnLineStep(chain);
            TryTriggerLine(chain);
        }
    }

    void TryTriggerLine(PlayerChain chain)
    {
        if (chain.startTime + lineTriggerDelay >= GetMatchClock() || TryGetLineTarget(chain) is not { } other) return;
        chain.ended = true;
        player.OnLineCollision(other);
    }

    void Show(PlayerChain chain, bool appears) =>
        match.Signals.Send(new MatchSignal(MatchSignalKind.PlayerChain, player.GetTeamIndex(),
        player.GetPlayerIndex(), chain.toPlayer!.GetPlayerIndex(), A: appears ? 1 : 0, Text: chain.effectName));

    public override void ClearEffects()
    {
        for (int i = 0; i < chains.Count; i++) Show(chains[i], false);
        chains.Clear();
    }
}

/// <summary>A chain to a teammate. An opponent who dribbles into it triggers it. It ends when the own team gets the
/// ball.</summary>
public sealed class PlayerShowEffect(MatchPlayer player, MatchSimulation match) : PlayerEffectBase(player, match, 800)
{
    /// <summary>Half the width of the area between both players that triggers the chain: 0.8 m.</summary>
    static readonly SFix corridorHalfWidth = SFix.kDotEight * 10000;

    protected override string NoTargetMessage => "沒有找到合适的队友"; // no suitable teammate

    protected override void OnLineStep(PlayerChain chain) => chain.ended = player.GetTeam().IsAttacking();

    protected override MatchPlayer? TryGetLineTarget(PlayerChain chain)
    {
        var holder = match.GetPossessionPlayer();
        if (holder == null || holder != match.GetPossessionTeamLeadPlayer() || holder.GetTeam() == player.GetTeam()) return null;
        return SkillUtil.IsInRectArea(holder.GetPosition(), player.GetPosition(), chain.toPlayer!.GetPosition(),
            corridorHalfWidth)
            ? holder : null;
    }
}

/// <summary>A chain to the opponent on the ball. Triggered if he stays close, ends if he loses the ball.</summary>
public sealed class OpponentChainEffect(MatchPlayer player, MatchSimulation match) : PlayerEffectBase(player, match, 1800)
{
    static readonly SFix contactRadius = 8;

    protected override string NoTargetMessage => "没有找到对方持球者"; // no opponent on the ball

    protected override void OnLineStep(PlayerChain chain) => chain.ended = chain.toPlayer != match.GetPossessionPlayer();

    protected override MatchPlayer? TryGetLineTarget(PlayerChain chain) =>
        SkillUtil.IsWithinRadius(player, chain.toPlayer!, contactRadius) ? chain.toPlayer : null;
}
