namespace Simulation;

/// <summary>How strong the computer's players are: 1 is how two computers play each other. In some matches it follows the
/// score.</summary>
public sealed class Difficulty
{
    /// <summary>The level at which most persons play.</summary>
    static readonly SFix usualForPersons = SFix.kOneAndHalf;
    /// <summary>Eyes and hands of a person's opponents, in ms: at level 1, by how much each hundredth above it makes them
    /// quicker, and what no human being falls short of: from the usual level on even that goes, until at 2 nothing is
    /// left.</summary>
    const int reaction = 290, quickerPerHundredth = 5, quickestReaction = 270;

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
        if (options.IsChampionShip && !options.IsOnlineSync)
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

    /// <summary>At the highest level nobody waits for a person's eyes and hands.</summary>
    public bool IsForExperts => HumanReaction == 0;

    /// <summary>So many ms after something has happened a person's opponents answer it, and no sooner.</summary>
    public int HumanReaction => aiLevel <= usualForPersons
        ? Math.Max(quickestReaction, reaction - (int)((aiLevel - SFix.kOne) * 100) * quickerPerHundredth)
        : (int)(quickestReaction * SFix.Max(SFix.kOne - (aiLevel - usualForPersons) * 2, SFix.kZero));

    /// <summary>How cool a person's opponents stay before the goal: 0 where two computers play each other, 1 from the usual level
    /// on.</summary>
    public SFix Coolness => SFixMath.InverseLerp(aiLevel, SFix.kOne, usualForPersons);

    int GetConstant(string name) => GameDefines.GetConstant(match.Tables, name);

    /// <summary>Up to 4 it is the level itself.</summary>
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

    /// <summary>From 5 on it is taken as percent.</summary>
    public void ApplyAiLevel(SFix level) => aiLevel = baseAiLevel = FromPercent(level);

    static SFix FromPercent(SFix level) => level >= SFix.FromInt(5) ? new SFix((int)level, 100) : level;

    /// <summary>Whoever has lost a story's match tries again against weaker players.</summary>
    public void EaseAfterDefeat()
    {
        SFix down = new SFix(GetConstant("rp_defeat_down_value"), 100),
            limit = new SFix(GetConstant("rp_defeat_lower_limit"), 100);
        aiLevel = SFix.Max(aiLevel - down, limit);
        // Or the next step would bring the old level back.
        baseAiLevel = SFix.Max(baseAiLevel - down, limit);
    }

    /// <summary>Easier for whoever trails, harder for whoever leads.</summary>
    public void UpdateDynamicDifficulty()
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
