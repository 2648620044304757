namespace Simulation;

/// <summary>Recognises tactic routines, which are trained sequences of passes, dribbles and shots, while they are played. Rewards
/// the team when one is complete. Lengths: 10000 = 1 m. Times: ms of live play.</summary>
public sealed partial class TeamTacticRoutineManager : Undoable
{
    const int kStepInterval = 3;

    [Scratch] readonly MatchSimulation match;
    [Scratch] readonly MatchTeam team;

    /// <summary>The key steps of this attack by players who had the ball before, oldest first. At most one for each
    /// player.</summary>
    readonly List<KeyStepInfo> chain = new(8);
    /// <summary>The key step of the player who has the ball now.</summary>
    KeyStepInfo? pendingStep;

    /// <summary>A player who has received the ball and may start to dribble.</summary>
    MatchPlayer? possibleDribbler;
    bool dribbleCounted;
    FixVector3 dribbleStart;

    int stepCountdown = kStepInterval;
    /// <summary>Set when a key step was added: a routine may be complete.</summary>
    bool evaluateRequested;
    /// <summary>Level of the routines available where the controlled player stands. 0: none.</summary>
    int availableLevel;
    bool viewChanged;
    /// <summary>Whether the view currently shows key steps of this attack.</summary>
    bool isShown;

    [Scratch] readonly List<MatchPlayer> nearbyOpponents = new(11);

    public TeamTacticRoutineManager(MatchTeam team)
    {
        this.team = team;
        match = team.GetMatch();
        SetUpRoutines();
    }

    public void Step()
    {
        if (--stepCountdown > 0) return;
        stepCountdown = kStepInterval;
        if (match.Lesson.NoPerk) return;
        var lead = match.GetPossessionTeamLeadPlayer();
        if (lead != null && lead.GetTeam() != team)
        {
            ResetChain();
        }
        else
        {
            ExpireTacticBuffs();
            if (match.IsHoldFlagSet()) UpdateRoutines();
            else ResetChain();
        }
        ShowChain();
    }

    void UpdateRoutines()
    {
        foreach (var (_, skill) in strategySkills) skill.Step();
        TrimChain(GetChainCapacity());

        var controlled = team.GetControlledPlayer();
        int area = controlled.PitchAreaId;
        if (team.GetDefendedSide() == 1) area = match.Areas.areaCount - area + 1;
        int needed = Math.Max(1, minChainForLevel - groupStepReduction - buffStepReduction);
        int level = chain.Count >= needed && area >= 0 && area < zoneLevels.Length ? zoneLevels[area] : 0;
        viewChanged |= level != availableLevel;
        availableLevel = level;
        if (hasDribbleRoutine && controlled == match.GetPossessionPlayer()
            && controlled.GetPlayback().anim.HasTag(ClipTags.Sprint))
            evaluateRequested = true;

        if (!evaluateRequested) return;
        evaluateRequested = false;
        if (availableLevel < 1) return;
        foreach (var routine in Routines)
        {
            if (!CheckRoutine(routine)) continue;
            ActivateRoutine(routine);
            return;
        }
    }

    /// <summary>Forgets the key steps of the attack, because it is over.</summary>
    void ResetChain()
    {
        viewChanged = true;
        chain.Clear();
        pendingStep = null;
        dribbleCounted = false;
        possibleDribbler = null;
        dribbleStart = default;
        availableLevel = 0;
    }

    void ShowChain()
    {
        if (!viewChanged || Routines.Count == 0) return;
        viewChanged = false;
        bool shows = chain.Count > 0 || availableLevel > 0;
        if (shows || isShown)
            match.Signals.Send(
                new MatchSignal(MatchSignalKind.RoutineChain, team.GetIndex(), A: availableLevel, Record: chain.ToArray()));
        isShown = shows;
    }

    /// <summary>Forgets the attack and resets the skills of routines, before a match starts again from the beginning.</summary>
    public void ResetState()
    {
        ResetChain();
        ClearAttack();
        foreach (var (_, skill) in strategySkills) skill.ResetState();
    }

    /// <summary>Forgets the attack and ends the skills of routines, before every restart of play.</summary>
    public void ResetSituation()
    {
        ClearAttack();
        foreach (var (_, skill) in strategySkills) skill.ResetSituation();
    }

    void ClearAttack()
    {
        viewChanged = true;
        chain.Clear();
        pendingStep = null;
        tacticBuffs.Clear();
        buffStepBonus = buffStepReduction = buffStepsKept = 0;
        availableLevel = 0;
    }

    public void Release()
    {
        foreach (var (_, skill) in strategySkills) skill.Release();
        strategySkills.Clear();
    }
}
