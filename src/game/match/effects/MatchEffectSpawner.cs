/*
 * Lends out effect nodes from one object pool per effect name. PreloadEffects fills the pools with
 * a fixed list and with the effects that the tables and both teams refer to, while SpawnEffect
 * creates a missing pool on demand. A spawned node is reset, coloured and attached to its parent,
 * and goes back through ReleaseEffect under the name it was spawned with, so callers have to keep
 * that name. FinishEffectObject and RestartEffect switch a live effect between its continuous part
 * and its ending.
 */
using Simulation;

namespace Game;

/// <summary>Provides effects by name, from pools that are filled while a match loads.</summary>
public static class MatchEffectSpawner
{
    public const string kMotionTrail = "MotionTrailEffect", kSkillUI = "SkillUI/", kTargetRingEffect = "Target_Ring",
        kTacticsBlueEffect = "Fx_Tactics_Blue";
    const string folder = "Effect/";
    /// <summary>Pool size of effects that only tables refer to.</summary>
    const int defaultCount = 2;

    /// <summary>
    /// These pools are requested before those from the tables. As EnsureEffectPool ignores the
    /// count once a pool exists, the sizes here take precedence over defaultCount, even if a skill
    /// names the same effect.
    /// </summary>
    static readonly (string Name, int Count)[] preloaded =
    [
        (PlayerEffectManager.kChain3Effect, 4), (PlayerEffectManager.kChain1Effect, 2),
        (PlayerEffectManager.kShieldThroughEffect, 2), (PlayerEffectManager.kStrike3Effect, 2),
        (PlayerEffectManager.kBuff5BlueEffect, 1), (PlayerEffectManager.kBuff5RedEffect, 1),
        (PlayerEffectManager.kBuff5YellowEffect, 1), (PlayerEffectManager.kBuff5GreenEffect, 1),
        (kTargetRingEffect, 2), (kTacticsBlueEffect, 5), (kMotionTrail, 2),
        ("Fx_body_fast3", 6), ("Fx_body_buff2", 6), ("Fx_body_buff1_Yellow", 2), ("Fx_ball_trail", 1),
    ];

    static ObjectPoolManager Pools => AppFacade.Instance.AddManager<ObjectPoolManager>("ObjectPoolManager");

    public static void PreloadEffects(MatchSimulation match)
    {
        foreach (var (name, count) in preloaded) EnsureEffectPool(name, count);
        foreach (var row in match.Tables.TeamTacticRoutine) EnsureEffectPool(row.EffectPrefab, defaultCount);
        // Sets, so that an id found in both teams is looked up once.
        HashSet<int> techs = [], skills = [];
        for (int side = 0; side < 2; side++)
        {
            MatchTeam team = match.GetTeam(side)!;
            team.CollectTechIds(techs);
            team.CollectPlayerKeys(skills);
            EnsureEffectPool(team.GetTeamData().GetClubTitleEffect(), 2);
            EnsureEffectPool(team.GetTeamData().Wings, defaultCount);
        }
        // Skip skills and techniques that the tables no longer contain.
        foreach (int id in skills)
            if (match.Tables.GetPlayerSkillListByID(id) is { } skill) Preload(match, skill.Effect, skill.BuffID, skill.ShowUI);
        foreach (int id in techs)
            if (match.Tables.GetPlayerTechListByID(id) is { } tech) Preload(match, tech.Effect, tech.BuffID, tech.ShowUI);
    }

    static void Preload(MatchSimulation match, List<string> effects, List<int> buffs, string atHisFeet)
    {
        // Tested before the prefix is added, because "0" would otherwise become the ordinary name
        // "SkillUI/0".
        if (!PlayerEffectManager.IsNoEffect(atHisFeet)) EnsureEffectPool(kSkillUI + atHisFeet, 1);
        foreach (string effect in effects) EnsureEffectPool(effect, defaultCount);
        // Buff 0 is skipped. A buff missing from the tables passes a null name on, so IsNoEffect
        // has to accept null.
        foreach (int buff in buffs)
            if (buff != 0) EnsureEffectPool(match.Tables.GetPlayerBuffByID(buff)?.EffectPrefab, defaultCount);
    }

    /// <summary>
    /// Returns whether a pool for the name exists afterwards. `count` matters only when the pool is
    /// created here. A failed lookup is not remembered, so each further request searches and logs
    /// again.
    /// </summary>
    static bool EnsureEffectPool(string? name, int count)
    {
        if (PlayerEffectManager.IsNoEffect(name)) return false;
        if (Pools.GetPool(name!) != null) return true;
        bool exists = SceneBattleResManager.inst is { } resources
            ? resources.GetEffectObj(folder + name, name!) != null : Assets.Has<Layout>(folder + name);
        if (!exists)
        {
            MatchDebugLog.Log("找不到特效资源{0}", name!); // the effect does not exist
            return false;
        }
        Pools.CreatePool(name!, count, folder + name);
        return true;
    }

    /// <summary>Takes an effect from its pool, and attaches it to `parent` in a team's colour. Returns `null` for "0" and unknown
    /// names.</summary>
    public static Node? SpawnEffect(string name, Node? parent, Color colour)
    {
        if (PlayerEffectManager.IsNoEffect(name)) return null;
        if (parent == null)
        {
            MatchDebugLog.Log("target 为空"); // no parent node
            return null;
        }
        if (GetEffect(name) is not { } made)
        {
            MatchDebugLog.Log("创建特效{0}失败", name); // cannot create the effect
            return null;
        }
        made.Name = name;
        // A reused node still has the state of its last use, so marks are shown again and
        // recoloured, except those with a colour of their own.
        foreach (Mark mark in made.All<Mark>())
        {
            mark.Hidden = false;
            if (!mark.Own) mark.Color = colour;
        }
        // FinishEffectObject may have left the ending switched on.
        if (made.Find<Node>("Finish") is { } finish) finish.Active = false;
        // Attached first, so that the neutral pose set next is relative to the new parent.
        made.Move(parent);
        (made.Position, made.Rotation, made.Scale) = (default, Quaternion.Identity, Vector3.One);
        return made;
    }

    static Node? GetEffect(string name) => EnsureEffectPool(name, 1) ? Pools.Get(name) : null;

    /// <summary>
    /// Does nothing for a destroyed node or when the name has no pool, for example after
    /// ClearPools; a live node then stays where it is.
    /// </summary>
    public static void ReleaseEffect(string name, Node? effect)
    {
        if (!PlayerEffectManager.IsNoEffect(name) && effect is { IsAlive: true } && Pools.GetPool(name) != null)
            Pools.Release(name, effect);
    }

    public static void ClearPools() => Pools.Clear();

    /// <summary>Scales an effect. Mode 1 multiplies the size by `value`; mode 2 sets the horizontal scale to `value` /
    /// 10.</summary>
    public static void ApplyScale(Node effect, int mode, int value) => effect.Scale = mode switch
    {
        1 => effect.Scale * value,
        2 => effect.Scale with { X = value / 10f, Z = value / 10f },
        _ => effect.Scale,
    };

    /// <summary>Fades out the continuous part of the effect and starts its ending.</summary>
    public static void FinishEffectObject(Node? effect)
    {
        if (effect is not { IsAlive: true }) return;
        // Comes before the check for "Loop", so that an effect without a continuous part still
        // plays its ending.
        if (effect.Find<Node>("Finish") is { } finish) finish.Active = true;
        effect.Find<MotionTrialEx>()?.StopTrail(TrailMode.Shell);
        if (effect.Find<Node>("Loop") is not { } loop) return;
        foreach (Particles particles in loop.All<Particles>()) particles.Stop();
        // Marks fade over their own `Out` time and the node itself stays active, so the caller
        // still has to release it.
        foreach (Mark mark in loop.All<Mark>()) mark.Stop();
    }

    public static void RestartEffect(Node? effect)
    {
        if (effect is not { IsAlive: true }) return;
        // Switched off before the node is reactivated, so that the ending does not start along
        // with the effect.
        if (effect.Find<Node>("Finish") is { } finish) finish.Active = false;
        // Switching off and on runs OnEnable again, which resets the age of each enabled mark and
        // cancels an earlier Stop.
        effect.Active = false;
        effect.Active = true;
    }

    /// <summary>Returns the colour of a team's lines and lights: that of its shirt, lightened if necessary to be visible on
    /// grass.</summary>
    public static Color GetColour(MatchTeam team)
    {
        const float minBrightness = 0.62f;
        FloatColor shirt = team.GetTeamData().ShirtColor;
        // The weights add up to 1, so mixing in this share of white raises a dark shirt to exactly
        // minBrightness. Pure blue has 0.11, needs 0.51 / 0.89 = 0.57 white and becomes about
        // (0.57, 0.57, 1). The divisor is at least 0.38, because brighter shirts take the other
        // branch.
        float own = 0.3f * shirt.r + 0.59f * shirt.g + 0.11f * shirt.b,
            white = own < minBrightness ? (minBrightness - own) / (1 - own) : 0;
        return Vector4.Lerp(new(shirt.r, shirt.g, shirt.b, 1), Color.One, white);
    }
}
