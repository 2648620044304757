using Config;

namespace Simulation.Tests;

/// <summary>The home team attacks towards +x and knows routine group 1: a shot in the attacking third, after at least two other
/// actions.</summary>
public class TeamTacticRoutineTests : IMatchView
{
    const int attackingThird = 4;

    readonly List<MatchSignal> signals = [];
    void IMatchView.Show(in MatchSignal signal) => signals.Add(signal);

    /// <summary>Returns the game's tables with a few more routines.</summary>
    static Table Tables(Action<Table>? change = null) => TestContent.TablesWith(table =>
    {
        AddRoutine(table, 1101, 1, (int)SkillPlayKind.Shot);
        AddRoutine(table, 1201, 2, 0);
        table.TeamTacticRoutineGroup.Add(new()
        {
            ID = 1, RoutinePool = 3, Group = 5, RoutineID = [1101], TeamTacticRoutineStep = [0, 0, 0],
        });
        table.TeamTacticRoutineGroup.Add(new()
        {
            ID = 2, RoutinePool = 3, Group = 6, RoutineID = [1201, 1101], TeamTacticRoutineStep = [1, 0, 0],
        });
        table.TeamTacticRoutineBuff.Add(new() { ID = 7, TeamTacticRoutineStep = 1, AddMax = 2 });
        change?.Invoke(table);
    });

    static void AddRoutine(Table table, int id, int type, int playKind) => table.TeamTacticRoutine.Add(new()
    {
        ID = id, Type = type, name = $"Routine{id}", Color = "red", EffectPrefab = "Fx", EnergyFactor = 150,
        Step = [playKind, 0, 0, 0, attackingThird],
    });

    static MatchSimulation Match(Table? tables = null, int perk = 1, Func<MatchOptions, MatchOptions>? options = null,
        Action<TeamData>? changeLineUp = null)
    {
        var home = TestContent.LineUp("redmoor");
        home.perks[0] = (short)perk;
        changeLineUp?.Invoke(home);
        // Without skill files, nobody has a technique that changes the contributions of others.
        var baseOptions = TestContent.Options() with
        {
            Tables = tables ?? Tables(),
            UserSide = 0,
            SkillFiles = new Dictionary<string, string>(),
        };
        var match = new MatchSimulation(options?.Invoke(baseOptions) ?? baseOptions, home, TestContent.LineUp("bluehaven"));
        match.SetHoldFlag();
        foreach (int slot in new[] { 5, 6, 7, 8, 9, 10 })
            match.GetTeam(0)!.GetPlayerAt(slot).SetBodyPosition(new(400000, (slot - 7) * 40000, 0));
        match.GetBall().ResetSituation(new FixVector3(400000, 300000, 0).ToSVector3());
        match.Pace.AdvanceTimeBudget();
        match.Step();
        return match;
    }

    /// <summary>Gives the player the ball, which records what the previous player did, and lets him perform an action.</summary>
    static void Play(MatchSimulation match, int slot, int energy, SkillPlayKind kind = SkillPlayKind.Pass)
    {
        var team = match.GetTeam(0)!;
        var player = team.GetPlayerAt(slot);
        match.Possession.Owner = player;
        team.SetControlledPlayer(player);
        team.TakeBall(player, null, BallTouchKind.IntentionalNonkicked);
        var skill = new SkillComboTrigger(0, player) { playKind = kind, actionType = PlayerActionType.None };
        team.TacticRoutines.ApplyComboBehaviour(player, 0, skill, energy);
    }

    /// <summary>Runs the manager once. It only works on every third call.</summary>
    static void RunManager(MatchSimulation match)
    {
        for (int i = 0; i < 3; i++) match.GetTeam(0)!.TacticRoutines.Step();
    }

    TacticRoutineInfo? TakeActivatedRoutine(MatchSimulation match)
    {
        signals.Clear();
        match.Signals.DispatchQueued(this);
        return signals.SingleOrDefault(signal => signal.Kind == MatchSignalKind.RoutineActivated).Record as TacticRoutineInfo;
    }

    [Fact]
    public void CompletedRoutinesAddUpThePlayersContributions()
    {
        var match = Match();
        Play(match, 6, 10);
        Play(match, 7, 20);
        Play(match, 8, 30);
        RunManager(match);
        Assert.Null(TakeActivatedRoutine(match));
        Play(match, 9, 99, SkillPlayKind.Shot);
        RunManager(match);
        var routine = TakeActivatedRoutine(match)!;
        Assert.Equal((60, "Routine1101"), ((int)routine.power, routine.name));
        Assert.Equal([15, 30, 45, 0], routine.energies.Select(energy => (int)energy));
        Assert.Equal(match.GetTeam(0)!.GetPlayerAt(9).GetPlayerData().LastName, routine.names[3]);

        // All players involved glow for a moment.
        for (int i = 0; i < 6; i++)
        {
            match.Pace.SkipToNextStep();
            match.Step();
        }
        TakeActivatedRoutine(match);
        Assert.Equal(4,
            signals.Count(signal => signal is { Kind: MatchSignalKind.PlayerEffect, Text: "Fx", A: (int)EffectAction.Add }));

        // The next attack starts from zero.
        Play(match, 6, 10, SkillPlayKind.Shot);
        RunManager(match);
        Assert.Null(TakeActivatedRoutine(match));
    }

    [Fact]
    public void LosingTheBallEndsTheRoutine()
    {
        var match = Match();
        foreach (int slot in new[] { 6, 7, 8 }) Play(match, slot, 10);
        match.GetTeam(1)!.TakeBall(match.GetTeam(1)!.GetPlayerAt(3), null, BallTouchKind.IntentionalNonkicked);
        RunManager(match);
        Play(match, 9, 10, SkillPlayKind.Shot);
        RunManager(match);
        Assert.Null(TakeActivatedRoutine(match));
    }

    /// <summary>A goalkeeper who holds the ball counts as taking it in every step. That must not notify the view each
    /// time.</summary>
    [Fact]
    public void TheViewIsOnlyNotifiedOnceARoutineHasBegun()
    {
        var match = Match();
        var team = match.GetTeam(0)!;
        for (int i = 0; i < 5; i++)
        {
            team.TakeBall(team.GetPlayerAt(0), null, BallTouchKind.IntentionalNonkicked);
            RunManager(match);
        }
        Play(match, 6, 10);
        Play(match, 7, 10);
        RunManager(match);
        TakeActivatedRoutine(match);
        Assert.Single(signals, signal => signal.Kind == MatchSignalKind.RoutineChain);
    }

    [Theory]
    [InlineData(0, 3)]
    [InlineData(1, 4)]
    public void BuffsLetMorePlayersContribute(int buffs, int counted)
    {
        var match = Match();
        for (int i = 0; i < buffs; i++) match.GetTeam(0)!.TacticRoutines.AddTacticBuff(7, 5000);
        RunManager(match);
        foreach (int slot in new[] { 5, 6, 7, 8, 9 }) Play(match, slot, 10);
        Play(match, 10, 10, SkillPlayKind.Shot);
        RunManager(match);
        Assert.Equal(counted * 10, (int)TakeActivatedRoutine(match)!.power);
    }

    [Fact]
    public void RoutinesAreRolledBack()
    {
        var match = Match();
        var routines = match.GetTeam(0)!.TacticRoutines;
        Play(match, 6, 10);
        Play(match, 7, 20);
        routines.AddTacticBuff(7, 5000);
        match.TakeSnapshot();
        var before = StateImage.Of(routines);
        for (int round = 0; round < 2; round++)
        {
            routines.AddTacticBuff(7, 9000);
            Play(match, 8, 30);
            Play(match, 9, 30, SkillPlayKind.Shot);
            RunManager(match);
            match.RestoreSnapshot(false);
            Assert.Equal("", string.Join("\n", before.DifferencesTo(StateImage.Of(routines), "routines")));
        }
    }

    /// <summary>Both team buffs list the group, but the coach's factor of a fifth applies only once.</summary>
    [Fact]
    public void TheCoachsTrainingCountsOnce()
    {
        var tables = Tables(table =>
        {
            table.TeamBuff.Add(new() { ID = 1, TeamTacticRoutineGroupID = [1] });
            table.TeamBuff.Add(new() { ID = 2, TeamTacticRoutineGroupID = [1] });
        });
        var match = Match(tables, options: options => options with { TeamBuffID = [[1, 2], []] }, changeLineUp: lineUp =>
        {
            lineUp.onlineCoach[0] = 3;
            lineUp.CoachTacticRoutine[1] = new() { isActived = true, AddPerkValue = [20, 0], SkillAddPerkPower = [0, 5] };
        });
        Play(match, 6, 100);
        Play(match, 7, 100);
        Play(match, 8, 0, SkillPlayKind.Shot);
        RunManager(match);
        Assert.InRange((float)TakeActivatedRoutine(match)!.power, 49.9f, 50f);
    }

    [Fact]
    public void TeamBuffsCanReplaceGroupsAndUnknownOnesAreSkipped()
    {
        var tables =
            Tables(table =>
                table.TeamBuff.Add(new() { ID = 1, TeamTacticRoutineGroupID = [1], ChangeTeamTacticRoutineGroupID = [2] }));
        Assert.Equal([(1101, 305)], Routines(Match(tables)));
        Assert.Equal([(1201, 306), (1101, 306)],
            Routines(Match(tables, options: options => options with { TeamBuffID = [[1, 44], []] })));
        Assert.Empty(Routines(Match(tables, perk: 77)));

        static IEnumerable<(int, int)> Routines(MatchSimulation match) =>
            match.GetTeam(0)!.TacticRoutines.Routines.Select(routine => (routine.id, routine.condition));
    }
}
