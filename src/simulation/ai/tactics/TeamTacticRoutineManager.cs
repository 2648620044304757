namespace Simulation;

/// <summary>Chains of moves that a side has trained: recognised while they are played, rewarded when they come off.
/// Lengths: 10000 = 1 m. Times: ms of live play.</summary>
public sealed partial class TeamTacticRoutineManager : Undoable
{
    const int kWorkSteps = 3;

    [Scratch] readonly MatchSimulation match;
    [Scratch] readonly MatchTeam team;

    /// <summary>What the players who had the ball before have added to this attack, oldest first; nobody is in it
    /// twice.</summary>
    readonly List<KeyStepInfo> chain = new(8);
    /// <summary>What the player who has the ball now would add.</summary>
    KeyStepInfo? pendingStep;

    /// <summary>Has received the ball and may become a dribbler.</summary>
    MatchPlayer? watchedPlayer;
    bool dribbleCounted;
    FixVector3 dribbleStart;

    int stepCountdown = kWorkSteps;
    /// <summary>Something was added: a routine may be complete.</summary>
    bool evaluateRequested;
    /// <summary>Level of the routines that may start where the controlled player stands; 0: none.</summary>
    int availableLevel;
    bool viewChanged;
    /// <summary>The view shows something of the attack.</summary>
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
        stepCountdown = kWorkSteps;
        if (match.NoPerk) return;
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
        int needed = Math.Max(1, minChainForLevel - groupStepExtra1 - buffStepForce);
        int level = chain.Count >= needed && area >= 0 && area < zoneLevels.Length ? zoneLevels[area] : 0;
        viewChanged |= level != availableLevel;
        availableLevel = level;
        if (hasDribbleRoutine && controlled == match.GetPossessionPlayer()
            && controlled.GetPlayback().anim.Is(ClipWords.Sprint))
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

    /// <summary>The attack is over.</summary>
    void ResetChain()
    {
        viewChanged = true;
        chain.Clear();
        pendingStep = null;
        dribbleCounted = false;
        watchedPlayer = null;
        dribbleStart = default;
        availableLevel = 0;
    }

    void ShowChain()
    {
        if (!viewChanged || Routines.Count == 0) return;
        viewChanged = false;
        bool shows = chain.Count > 0 || availableLevel > 0;
        if (shows || isShown)
            match.View.Show(
                new MatchSignal(MatchSignalKind.RoutineChain, team.GetIndex(), A: availableLevel, Record: chain.ToArray()));
        isShown = shows;
    }

    /// <summary>Before a match that begins anew.</summary>
    public void ResetState()
    {
        ResetChain();
        ForgetAttack();
        foreach (var (_, skill) in strategySkills) skill.ResetState();
    }

    /// <summary>Before every restart of play.</summary>
    public void ResetSituation()
    {
        ForgetAttack();
        foreach (var (_, skill) in strategySkills) skill.ResetSituation();
    }

    void ForgetAttack()
    {
        viewChanged = true;
        chain.Clear();
        pendingStep = null;
        tacticBuffs.Clear();
        buffStepBonus = buffStepForce = buffStepsKept = 0;
        availableLevel = 0;
    }

    public void Release()
    {
        foreach (var (_, skill) in strategySkills) skill.Release();
        strategySkills.Clear();
    }
}
