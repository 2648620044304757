namespace Simulation;

/// <summary>A chain from one player to another.</summary>
public sealed class PlayerChain : TimedRecord
{
    public string effectName = "";
    public MatchPlayer? toPlayer;
    /// <summary>It has fired, or has lost what it was for: it goes in the next step.</summary>
    public bool ended;

    public override void Reset()
    {
        effectName = "";
        toPlayer = null;
        ended = false;
        base.Reset();
    }
}

/// <summary>Chains that a player's skills tie to others. They decide when skills fire, so the match keeps them; the view
/// stretches what the signals name.</summary>
public abstract class PlayerEffectBase(MatchPlayer player, MatchSimulation match, ulong lineTriggerDelay)
    : PlayerEffectManagerBase(player, match)
{
    /// <summary>A chain fires when it is older.</summary>
    [Scratch] readonly ulong lineTriggerDelay = lineTriggerDelay;
    readonly RecordList<PlayerChain> chains = new();

    protected abstract string NoTarget { get; }

    /// <summary>Whom the chain meets, if it fires now.</summary>
    protected abstract MatchPlayer? TryGetLineTarget(PlayerChain chain);

    /// <summary>Whether it has a purpose any more.</summary>
    protected abstract void OnLineStep(PlayerChain chain);

    public void AddChain(string effectName, int durationMs, MatchPlayer? target)
    {
        if (IsNoEffect(effectName)) return;
        if (target == null)
        {
            MatchDebugLog.Log(NoTarget);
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
        match.View.Show(new MatchSignal(MatchSignalKind.PlayerChain, player.GetTeamIndex(),
        player.GetPlayerIndex(), chain.toPlayer!.GetPlayerIndex(), A: appears ? 1 : 0, Text: chain.effectName));

    public override void ClearEffects()
    {
        for (int i = 0; i < chains.Count; i++) Show(chains[i], false);
        chains.Clear();
    }
}

/// <summary>To a team-mate: an opponent who dribbles into it sets it off. It breaks when the own side gets the ball.</summary>
public sealed class PlayerShowEffect(MatchPlayer player, MatchSimulation match) : PlayerEffectBase(player, match, 800)
{
    /// <summary>0.8 m</summary>
    static readonly SFix corridorHalfWidth = SFix.kDotEight * 10000;

    protected override string NoTarget => "沒有找到合适的队友"; // no team-mate fits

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

/// <summary>To the opponent on the ball: it sets off when he stays near, and breaks when he loses the ball.</summary>
public sealed class OpponentChainEffect(MatchPlayer player, MatchSimulation match) : PlayerEffectBase(player, match, 1800)
{
    static readonly SFix contactRadius = 8;

    protected override string NoTarget => "没有找到对方持球者"; // no opponent on the ball

    protected override void OnLineStep(PlayerChain chain) => chain.ended = chain.toPlayer != match.GetPossessionPlayer();

    protected override MatchPlayer? TryGetLineTarget(PlayerChain chain) =>
        SkillUtil.IsWithinRadius(player, chain.toPlayer!, contactRadius) ? chain.toPlayer : null;
}
