namespace Simulation;

/// How strong the computer's players are: 1 is normal.
public sealed partial class MatchSimulation
{
    public SFix GetPracticeAILevel() => aiLevel;

    /// In percent; up to 4 as it is.
    public void SetAIDifficulty(int level)
    {
        if (Options.IsPractice)
        {
            aiLevel = level < 1 ? SFix.kDotEight : new SFix(level, 100);
            return;
        }
        if (Options.IsChallenge && Options.MatchBG is { } story) level = story.Difficult;
        ApplyAiLevel(SFix.FromInt(level), true);
    }

    public void ApplyAiLevel(SFix level, bool alsoBase)
    {
        aiLevel = level >= SFix.FromInt(5) ? new SFix((int)level, 100) : level;
        if (alsoBase) baseAiLevel = aiLevel;
    }

    /// Easier for whoever trails, harder for whoever leads.
    void UpdateDynamicDifficulty()
    {
        if (GetUserSide() < 0) return;
        if (Options.RecorderEnable && period <= MatchPeriod.FirstHalf) return;
        if (baseAiLevel == default) baseAiLevel = aiLevel;
        SFix lead = SFix.FromInt(statistics.GetGoalCount(GetUserSide()) - statistics.GetGoalCount(1 - GetUserSide()));
        SFix level = baseAiLevel;
        if (easeEnabled && lead < easeFactors[0] && lead < easeFactors[4] && level > easeFactors[3])
        {
            int notches = (int)(easeFactors[2] * Defines.GetShowTimemin(matchClock));
            level = SFix.Max(baseAiLevel - easeFactors[1] * notches, easeFactors[3]);
        }
        if (hardenEnabled && lead >= hardenFactors[3] && level < hardenFactors[2])
            level = SFix.Min(baseAiLevel + hardenFactors[0] * (lead - hardenFactors[1]), hardenFactors[2]);
        ApplyAiLevel(level, false);
    }
}
