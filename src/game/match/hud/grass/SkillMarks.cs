using Simulation;

namespace Game;

/// <summary>Effects at the controlled player's feet while a skill lasts.</summary>
sealed class SkillMarks(MatchSimulation match, MatchScene scene)
{
    /// <summary>Fade-out time in ms.</summary>
    const ulong fadeOutTime = 500;

    readonly PooledList<PooledEffectInstance> pool = new();
    readonly List<PooledEffectInstance> active = [], fading = [];

    static string SkillUI(string name) => name.Contains("SkillUI") ? name : MatchEffectSpawner.kSkillUI + name;

    /// <summary>Adds the effect of a skill, if it exists. `scale`: in tenths; `duration`: in ms of match time.</summary>
    public void AddSkillUITips(string name, int scale, ulong duration)
    {
        string effect = SkillUI(name);
        MatchPlayer controlled = match.GetUserPlayer();
        Color colour = scene.GetColour(match.GetUserSide());
        if (scene.Find(controlled)?.GetHumanoidInfo() is not { } rig
            || PlayerEffects.CreateEffectObject(effect, rig.GetTalentRoot(), rig, colour) is not { } mark) return;
        mark.Scale = new(scale / 10f, 1, scale / 10f);
        // The effect's model points along x.
        mark.Angles = new(0, PlayerHubMgr.GetYaw(controlled.GetFacing()) - 90, 0);
        PooledEffectInstance entry = pool.Acquire();
        (entry.effectName, entry.scaleTenths, entry.effectTransform) = (effect, scale, mark);
        entry.startClock = match.GetMatchClock();
        entry.endClock = entry.startClock + duration;
        active.Add(entry);
    }

    public void RemoveSkillUITips(string name)
    {
        string effect = SkillUI(name);
        if (active.FindLast(entry => entry.effectName == effect) is { } last) last.endClock = match.GetMatchClock();
    }

    /// <summary>Ends the effects whose time is over. They also end if the clock is set back.</summary>
    public void UpdateSkillTips()
    {
        ulong now = match.GetMatchClock();
        for (int i = active.Count - 1; i >= 0; i--)
        {
            PooledEffectInstance entry = active[i];
            if (entry.endClock > now && entry.startClock <= now) continue;
            MatchEffectSpawner.FinishEffectObject(entry.effectTransform);
            active.RemoveAt(i);
            fading.Add(entry);
        }
        for (int i = fading.Count - 1; i >= 0; i--)
        {
            PooledEffectInstance entry = fading[i];
            if (now < entry.endClock + fadeOutTime && entry.startClock <= now) continue;
            entry.Reset();
            fading.RemoveAt(i);
        }
    }

    /// <summary>Removes all effects at once, without fading.</summary>
    public void ClearActiveSkillTips()
    {
        foreach (PooledEffectInstance entry in active) entry.Reset();
        foreach (PooledEffectInstance entry in fading) entry.Reset();
        active.Clear();
        fading.Clear();
    }
}
