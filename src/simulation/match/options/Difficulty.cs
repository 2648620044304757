namespace Simulation;

/// <summary>Strength of the AI players. Level 1 is used when two AI teams play each other. In some matches the level follows the
/// score.</summary>
public sealed class Difficulty
{
    /// <summary>The level at which most users play.</summary>
    static readonly SFix usualUserLevel = SFix.kOneAndHalf;
    /// <summary>Reaction time of a user's opponents in ms. From `baseReaction` at level 1 it falls by `reactionPerHundredth` per
    /// 0.01 levels to `minReaction`, the human limit. Above `usualUserLevel` it falls further, to 0 at level 2.</summary>
    const int baseReaction = 290, reactionPerHundredth = 5, minReaction = 270;

    [Scratch] readonly MatchSimulation match;
    SFix baseAiLevel;
    readonly bool easeEnabled;
    readonly bool hardenEnabled;
    [Scratch] readonly SFix[] easeFactors = new SFix[5];
    [Scratch] readonly SFix[] hardenFactors = new SFix[4];

    public Difficulty(MatchSimulation match)
    {
        this.match = match;
        var options = match.Options;
        if (options.MatchBG is { } story)
        {
            easeEnabled = story.BecomeEasy;
            hardenEnabled = story.BecomeHard;
        }
        if (options.IsChampionShip && !options.IsOnline)
        {
            easeEnabled = GetConstant("PVP_X1") == 1;
            hardenEnabled = GetConstant("PVP_X2") == 1;
        }
        if (easeEnabled || hardenEnabled)
        {
            for (int i = 0; i < easeFactors.Length; i++) easeFactors[i] = new SFix(GetConstant($"BecomeEasy{i + 1}"), 100);
            for (int i = 0; i < hardenFactors.Length; i++) hardenFactors[i] = new SFix(GetConstant($"BecomeHard{i + 1}"), 100);
        }
        SetAIDifficulty(options.AILevel);
    }

    public SFix GetAiLevel() => aiLevel;
    SFix aiLevel;

    /// <summary>Whether opponents react without delay, as at the highest level.</summary>
    internal bool HasNoReactionTime => ReactionTime == 0;

    /// <summary>Time in ms until a user's opponents react to an event.</summary>
    internal int ReactionTime => aiLevel <= usualUserLevel
        ? Math.Max(minReaction, baseReaction - (int)((aiLevel - SFix.kOne) * 100) * reactionPerHundredth)
        : (int)(minReaction * SFix.Max(SFix.kOne - (aiLevel - usualUserLevel) * 2, SFix.kZero));

    /// <summary>How accurately a user's opponents shoot: from 0 at level 1, where two AI teams play each other, to 1 from the
    /// usual level on.</summary>
    internal SFix ShotAccuracy => SFixMath.InverseLerp(aiLevel, SFix.kOne, usualUserLevel);

    int GetConstant(string name) => GameDefines.GetConstant(match.Tables, name);

    /// <summary>Sets the AI level in percent. Below 5, `percent` is the level itself, except in practice matches.</summary>
    void SetAIDifficulty(int percent)
    {
        if (match.Options.IsPractice)
        {
            aiLevel = percent < 1 ? SFix.kDotEight : new SFix(percent, 100);
            return;
        }
        if (match.Options.IsChallenge && match.Options.MatchBG is { } story) percent = story.Difficult;
        ApplyAiLevel(SFix.FromInt(percent));
    }

    /// <summary>Sets the AI level. `level`: from 5 on a percentage, otherwise the level itself.</summary>
    public void ApplyAiLevel(SFix level) => aiLevel = baseAiLevel = FromPercent(level);

    static SFix FromPercent(SFix level) => level >= SFix.FromInt(5) ? new SFix((int)level, 100) : level;

    /// <summary>Lowers the level after a defeat in a story match, so that the user tries again against weaker players.</summary>
    internal void EaseAfterDefeat()
    {
        SFix down = new SFix(GetConstant("rp_defeat_down_value"), 100),
            limit = new SFix(GetConstant("rp_defeat_lower_limit"), 100);
        aiLevel = SFix.Max(aiLevel - down, limit);
        // Otherwise the next step would restore the old level.
        baseAiLevel = SFix.Max(baseAiLevel - down, limit);
    }

    /// <summary>Makes the match easier while the user's team is behind, and harder while it leads.</summary>
    internal void UpdateDynamicDifficulty()
    {
        int user = match.GetUserSide();
        if (!easeEnabled && !hardenEnabled || user < 0) return;
        if (match.Options.RecorderEnable && match.GetPeriod() <= MatchPeriod.FirstHalf) return;
        if (baseAiLevel == default) baseAiLevel = aiLevel;
        SFix lead = SFix.FromInt(match.GetTeamStat(user) - match.GetTeamStat(1 - user));
        SFix level = baseAiLevel;
        if (easeEnabled && lead < easeFactors[0] && lead < easeFactors[4] && level > easeFactors[3])
        {
            int notches = (int)(easeFactors[2] * match.Defines.GetShowTimemin(match.GetPeriodStartTime()));
            level = SFix.Max(baseAiLevel - easeFactors[1] * notches, easeFactors[3]);
        }
        if (hardenEnabled && lead >= hardenFactors[3] && level < hardenFactors[2])
            level = SFix.Min(baseAiLevel + hardenFactors[0] * (lead - hardenFactors[1]), hardenFactors[2]);
        aiLevel = FromPercent(level);
    }
}
