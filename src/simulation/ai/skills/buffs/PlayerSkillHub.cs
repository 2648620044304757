namespace Simulation;

/// <summary>Everything that skills have put on a player: buffs, effects, chains to other players (see `PlayerEffectBase`), and
/// protection. Times only count live play.</summary>
public sealed class PlayerSkillHub : MatchViewComponentBase
{
    readonly PlayerShowEffect teammateChains;
    readonly OpponentChainEffect opponentChains;

    /// <summary>Time until which harmful buffs and opponents' chains do not affect the player.</summary>
    ulong protectedUntil;

    /// <summary>Whether the visual effects that belong to the player's position in the formation have been added.</summary>
    bool formationFxApplied;

    public PlayerSkillHub(MatchPlayer player, MatchSimulation match) : base(player, match)
    {
        EffectManager = new PlayerEffectManager(player, match);
        Buffs = new BuffManager(player, match);
        teammateChains = new PlayerShowEffect(player, match);
        opponentChains = new OpponentChainEffect(player, match);
    }

    public BuffManager Buffs { get; }
    public PlayerEffectManager EffectManager { get; }

    /// <summary>Returns the offset by which an active technique moves the player in the formation. 1 is half a pitch.</summary>
    public SVector3 GetFormationOffset()
    {
        if (player.Skills.FindActiveBuffForCommand(TechniqueActionKind.Move) is not { } record) return default;
        return record.technique switch
        {
            TechniqueKind.positionforward => new(record.strength, 0, 0),
            TechniqueKind.holdposition => new(-record.strength, 0, 0),
            _ => default,
        };
    }

    /// <summary>Gives the player a buff, and shows its effect, even if the buff's group is full. `tag`: the skill's name.
    /// `value`: the skill's strength, for buffs that depend on it.</summary>
    public void AddBuff(int buffId, MatchPlayer source, int skillId, string tag, SFix value)
    {
        var row = match.Tables.GetPlayerBuffByID(buffId);
        if (row == null)
        {
            MatchDebugLog.Log("PlayerBuff 表不包含id{0}", buffId); // no row with this id
            return;
        }
        if (row.BuffTpye == BuffManager.kDebuff && GetMatchClock() < protectedUntil) return;
        Buffs.AddBuff(buffId, source, skillId, tag, value);
        EffectManager.AddBuffEffect(buffId, source);
    }

    public void RemoveBuff(int buffId)
    {
        Buffs.RemoveBuff(buffId);
        EffectManager.StopBuffEffect(buffId);
    }

    public void CleanseAndProtect(int durationMs)
    {
        Buffs.CleanseBuffs();
        protectedUntil = GetMatchClock() + (ulong)durationMs;
    }

    /// <summary>Adds a chain from the player to a teammate.</summary>
    public void ShowPlayerEffect(string effect, int durationMs, MatchPlayer? target) =>
        teammateChains.AddChain(effect, durationMs, target);

    /// <summary>Adds a chain from the player to an opponent.</summary>
    public void ShowPitchEffect(string effect, int durationMs, MatchPlayer? target)
    {
        if (GetMatchClock() >= protectedUntil) opponentChains.AddChain(effect, durationMs, target);
    }

    /// <summary>Updates buffs, effects and chains. Runs every third step, and only while the ball is in play.</summary>
    public void Step()
    {
        Buffs.Step();
        AddFormationEffects();
        EffectManager.StepEffects();
        teammateChains.Step();
        opponentChains.Step();
    }

    void AddFormationEffects()
    {
        if (formationFxApplied) return;
        formationFxApplied = true;
        foreach (string effect in player.FormationFxNames) EffectManager.AddEffect(effect, 0);
    }

    /// <summary>Removes everything visible, but keeps the buffs. Called when the ball goes out of play.</summary>
    public void ClearEffects()
    {
        formationFxApplied = false;
        EffectManager.ClearEffects();
        teammateChains.ClearEffects();
        opponentChains.ClearEffects();
    }

    public void Reset()
    {
        Buffs.RemoveAllBuffs();
        protectedUntil = 0;
    }

    public void Release() => ClearEffects();
}
