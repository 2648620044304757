namespace Simulation;

// How deep, how wide and how far forward a team plays. All values go from 0 to 1.
public sealed partial class TeamPositioning
{
    static readonly string[] tacticParamNames = Enum.GetNames<TeamTacticParam>();

    // Indexed by `TeamTacticParam`. The settings of the line-up change a base value by up to its weight.
    readonly SFix[] baseTactics = new SFix[(int)TeamTacticParam.Count];
    readonly SFix[] tacticWeights = new SFix[(int)TeamTacticParam.Count];
    readonly SFix[] activeTactics = new SFix[(int)TeamTacticParam.Count];
    /// <summary>Offsets of the tactic values for each role.</summary>
    readonly SFix[][] roleTacticOffsets = new SFix[(int)PlayerRole.Count][];
    /// <summary>How much the team has to push forward. 0.5 is neutral.</summary>
    SFix urgency = SFix.kHalf;

    void LoadTacticValues()
    {
        for (int i = 0; i < baseTactics.Length; i++)
        {
            var row = match.Tables.GetTeamTacticValueByValueName(tacticParamNames[i])
                ?? throw new InvalidDataException($"The table TeamTacticValue has no value {tacticParamNames[i]}.");
            baseTactics[i] = new SFix(row.BaseValue, 10000);
            tacticWeights[i] = new SFix(row.FactorValue, 10000);
        }
    }

    void LoadRoleTacticOffsets()
    {
        for (var role = PlayerRole.None; role < PlayerRole.Count; role++)
        {
            var offsets = roleTacticOffsets[(int)role] = new SFix[(int)TeamTacticParam.Count];
            if (role == PlayerRole.None) continue;
            var values = match.Tables.GetPlayerRoleByID((int)role)?.TacticValue;
            if (values == null || values.Count < offsets.Length)
                throw new InvalidDataException(
                    $"The table PlayerRole needs a row {(int)role} with {offsets.Length} numbers in TacticValue.");
            for (int i = 0; i < offsets.Length; i++) offsets[i] = new SFix(values[i], 10000);
        }
    }

    SFix GetTacticValue(PlayerRole role, TeamTacticParam param) =>
        activeTactics[(int)param] + roleTacticOffsets[(int)role][(int)param];

    /// <summary>Returns how much higher than usual the team's value is, because of its style and, late in a match, the
    /// score.</summary>
    public SFix GetTacticBias(TeamTacticParam param) => activeTactics[(int)param] - baseTactics[(int)param];

    /// <summary>Factor for how long the team waits before it presses. Below 1, it also defends higher up.</summary>
    SFix Patience => SFix.kOne + 3 * GetTacticBias(TeamTacticParam.DefenseOwnHalfFactor);

    /// <summary>Recalculates the team's urgency and tactics. Called every second, and immediately when the team has
    /// scored.</summary>
    public void RefreshTactics()
    {
        UpdateUrgency();
        var settings = team.GetTeamData().GetTactics().TacticParams.GetTextEntries();
        for (int i = 0; i < activeTactics.Length; i++)
        {
            activeTactics[i] = baseTactics[i];
            if (settings.TryGetValue(tacticParamNames[i], out string? setting))
                activeTactics[i] =
                    SFix.Clamp(baseTactics[i] + (SFix.Parse(setting) - SFix.kHalf) * 2 * tacticWeights[i], SFix.kZero, SFix.kOne);
        }
        AdaptToScore();
    }

    /// <summary>Adapts the tactics to the score near the end of a match. A team that is behind defends high up and goes straight
    /// for goal. A team that leads by one goal drops deeper.</summary>
    void AdaptToScore()
    {
        const int late = 70, end = 85;
        if (match.Lesson.RecorderState != MatchRecorderState.None) return;
        int lead = match.GetStatistics().GetLead(team.GetIndex());
        if (lead is 0 or > 1) return;
        SFix boldness = SFixMath.InverseLerpLong(match.Defines.GetShowTimemin(match.GetPeriodStartTime()), late, end)
            * new SFix(lead < 0 ? 15 : -5, 100);
        activeTactics[(int)TeamTacticParam.DefenseOwnHalfFactor] -= boldness;
        activeTactics[(int)TeamTacticParam.DribbleOffensiveness] += boldness;
    }

    /// <summary>Updates how much the team has to push forward. If it is four goals behind, late in the match, and has the ball,
    /// everybody goes forward.</summary>
    void UpdateUrgency()
    {
        const int manyGoals = 4;
        var statistics = match.GetStatistics();
        int side = team.GetIndex();
        int behind = statistics.GetGoalCount(1 - side) - statistics.GetGoalCount(side);
        SFix score = match.Lesson.RecorderState != MatchRecorderState.None ? SFix.kHalf
            : SFix.Clamp(SFix.kHalf + behind / manyGoals, SFix.kZero, SFix.kOne);
        SFix played = SFix.FromInt((long)match.GetPeriodStartTime()) / SFix.FromInt((long)match.Defines.kSecondExtraTime);
        SFix late = SFix.Clamp(played, SFix.kZero, SFix.kOne);
        SFix need = SFix.Clamp(SFix.kHalf + (score - SFix.kHalf) * (SFix.kHalf + SFix.kHalf * late), SFix.kZero, SFix.kOne);
        SFix possession = SFix.kOne - SFix.Abs(statistics.GetPossessionFactor_60seconds() - side);
        urgency = need / 2 + possession / 2;
    }
}
