namespace Simulation.Tests;

public class TeamPositioningTests
{
    static MatchSimulation Match(int userSide = -1) =>
        new(TestContent.Options() with { UserSide = userSide }, TestContent.LineUp("redmoor"), TestContent.LineUp("bluehaven"));

    static void Arrange(MatchSimulation match, SetPieceType kind, int side, FixVector3 ball)
    {
        match.ResetSituation(ball);
        match.GetTeam(0)!.GetPositioning().ArrangeForRestart(kind, side, TutorialCheckType.None);
        match.GetTeam(1)!.GetPositioning().ArrangeForRestart(kind, side, TutorialCheckType.None);
    }

    static IEnumerable<MatchPlayer> Outfield(MatchSimulation match, int side) =>
        match.GetTeam(side)!.GetPlayers().Where(player => !player.IsGoalkeeper());

    /// <summary>Team 0 defends the goal at -x.</summary>
    [Theory]
    [InlineData(SetPieceType.KickOff, 0, 0)]
    [InlineData(SetPieceType.GoalKick, -487600, 0)]
    [InlineData(SetPieceType.FreeKick, 300000, 50000)]
    [InlineData(SetPieceType.Corner, 525000, 325000)]
    [InlineData(SetPieceType.Corner, 525000, -325000)]
    [InlineData(SetPieceType.ThrowIn, 100000, -330000)]
    [InlineData(SetPieceType.ThrowIn, 420000, -330000)]
    [InlineData(SetPieceType.ThrowIn, 524000, 330000)]
    [InlineData(SetPieceType.Penalty, 420000, 0)]
    public void RestartsPlaceBothTeams(SetPieceType kind, long x, long y)
    {
        var match = Match();
        var ball = new FixVector3(x, y, 0);
        Arrange(match, kind, 0, ball);

        var taker = match.GetTeam(0)!.GetPositioning().GetSetPieceTaker()!;
        Assert.True(FixVector3.Distance(taker.GetPosition(), ball) < 50000, $"The taker is at {taker.GetPosition()}");
        // The taker has to run past the corner flag, not through it.
        if (kind == SetPieceType.Corner) Assert.True(Math.Abs(taker.GetPosition().x) < match.Defines.pitchHalfWL - 4000);
        Assert.Null(match.GetTeam(1)!.GetPositioning().GetSetPieceTaker());
        Assert.Equal(kind, match.GetTeam(1)!.GetPositioning().GetSetPieceKind());
        var defines = match.Defines;
        foreach (var player in match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers()))
        {
            var spot = player.GetPosition();
            long margin = player == taker ? 30000 : 0;
            Assert.True(Math.Abs(spot.x) <= defines.pitchHalfWL + margin && Math.Abs(spot.y) <= defines.pitchHalfHL + margin,
                $"{player.GetPlayerIndex()} at {spot}");
            if (player.GetTeamIndex() == 1)
                Assert.True(FixVector3.Distance(spot, ball) >= (kind == SetPieceType.ThrowIn ? 79990 : 49990),
                    $"{player.GetPlayerIndex()} too close at {spot}");
            if (player.IsGoalkeeper() && player != taker)
            {
                bool onLine = kind == SetPieceType.Penalty && player.GetTeamIndex() == 1;
                Assert.Equal(new FixVector3((onLine ? 527000 : 519400) * player.GetTeam().GetDefendedSide(), 0, 0), spot);
            }
            if (kind == SetPieceType.KickOff && player != taker) Assert.True(spot.x * player.GetTeam().GetDefendedSide() > 0);
        }
        // No two players have the same position.
        var positions = match.GetTeam(0)!.GetPlayers().Select(player => player.GetPosition()).ToList();
        Assert.Equal(positions.Count, positions.Distinct().Count());
    }

    /// <summary>The ball is near the touchline, so that the direction to the goal is diagonal.</summary>
    [Theory]
    [InlineData(430000, 250000)]
    [InlineData(480000, -180000)]
    public void PlayersInTheWallDoNotOverlap(long x, long y)
    {
        var match = Match();
        var ball = new FixVector3(x, y, 0);
        Arrange(match, SetPieceType.FreeKick, 0, ball);
        MatchPlayer[] wall =
            [.. Outfield(match, 1).OrderBy(defender => FixVector3.Distance(defender.GetPosition(), ball)).Take(3)];
        for (int i = 0; i < 3; i++)
            Assert.True(FixVector3.Distance(wall[i].GetPosition(), wall[(i + 1) % 3].GetPosition()) > 5500);
    }

    [Theory]
    [InlineData(0, 0)]
    [InlineData(200000, 3)]
    [InlineData(280000, 5)]
    [InlineData(320000, 6)]
    [InlineData(380000, 3)]
    public void TheSizeOfTheWallDependsOnTheDistanceToTheGoal(long x, int size)
    {
        var match = Match();
        var ball = new FixVector3(x, 0, 0);
        Arrange(match, SetPieceType.FreeKick, 0, ball);
        var wall = Outfield(match, 1).Where(player => player.GetPosition().x > x && Math.Abs(player.GetPosition().y) < 30000
            && FixVector3.Distance(player.GetPosition(), ball) is > 91000 and < 91600).ToList();
        Assert.Equal(size, wall.Count);
        Assert.All(wall.OrderBy(player => player.GetPosition().y).Zip(wall.OrderBy(player => player.GetPosition().y).Skip(1)),
            pair => Assert.InRange(pair.Second.GetPosition().y - pair.First.GetPosition().y, 5500, 6600));
    }

    /// <summary>Defensive lines 30 m inside the team's own half, and just inside it.</summary>
    [Theory]
    [InlineData(1, 300000, 270000, 270000)]
    [InlineData(1, 300000, 280001, 280000)]
    [InlineData(1, 300000, 290000, 285000)]
    [InlineData(1, 300000, 300000, 290000)]
    [InlineData(1, 300000, 310000, 295000)]
    [InlineData(1, 300000, 330000, 300000)]
    [InlineData(0, -300000, -290000, -285000)]
    [InlineData(1, 10000, 0, -5000)]
    [InlineData(1, 10000, -9999, -9999)]
    public void RunsDoNotDropBehindTheDefensiveLine(int side, long line, long x, long expected)
    {
        var positioning = Match().GetTeam(side)!.GetPositioning();
        positioning.SetPrivate("defensiveLineX", line);
        var target = new FixVector3(x, 7, 9);
        positioning.SoftClampToLine(ref target);
        Assert.Equal(new FixVector3(expected, 7, 9), target);
    }

    /// <summary>Starts a match in which team 0 has the ball after a kick-off.</summary>
    static MatchSimulation StartMatch(int userSide = -1, Action<TeamData>? changeLineUp = null)
    {
        var home = TestContent.LineUp("redmoor");
        changeLineUp?.Invoke(home);
        var match = new MatchSimulation(TestContent.Options() with { UserSide = userSide }, home,
            TestContent.LineUp("bluehaven"));
        Arrange(match, SetPieceType.KickOff, 0, default);
        match.SetHoldFlag();
        match.Step(1);
        return match;
    }

    /// <summary>The defenders guard their goal while the ball is in the air, until somebody touches it.</summary>
    [Fact]
    public void PlayersKeepTheirPositionsUntilTheFirstTouchAfterACorner()
    {
        var match = TestMatch.New();
        Arrange(match, SetPieceType.Corner, 0, new(530000, 330000, 0));
        TeamPositioning attack = match.GetTeam(0)!.GetPositioning(), defence = match.GetTeam(1)!.GetPositioning();
        MatchPlayer taker = attack.GetSetPieceTaker()!, defender = match.GetTeam(1)!.GetPlayerAt(3);
        match.BeginSetPiece(SetPieceType.Corner);
        match.EndSetPiece();
        taker.GetTeam().TakeBall(taker, null, BallTouchKind.IntentionalKicked);
        Assert.False(attack.TryGetCornerPosition(taker, out _));
        Assert.True(defence.TryGetCornerPosition(defender, out FixVector3 cornerPosition));
        Assert.Equal(defender.GetPosition(), cornerPosition);
        for (var task = CornerTask.NearPost; task < CornerTask.Count; task++)
        {
            MatchPlayer player = attack.GetCornerTarget(task, out FixVector3 taskPosition)!;
            Assert.True(attack.TryGetCornerPosition(player, out FixVector3 runPosition));
            Assert.Equal(taskPosition, runPosition);
        }
        // Two players wait for a clearance.
        Assert.Equal(2, match.GetTeam(0)!.GetPlayers().Count(player => player.GetPosition().x is > 0 and < 100000));
        defender.GetTeam().TakeBall(defender, null, BallTouchKind.IntentionalNonkicked);
        match.Step(1);
        taker.GetTeam().TakeBall(taker, null, BallTouchKind.IntentionalNonkicked);
        Assert.False(defence.TryGetCornerPosition(defender, out _));
    }

    [Fact]
    public void PlayersWhoHaveSwitchedWingsTakeOverEachOthersRoles()
    {
        var match = StartMatch();
        var team = match.GetTeam(0)!;
        foreach (var player in team.GetPlayers()) player.SetBodyPosition(team.GetPositioning().GetTargetPosition(player, false));
        team.GetPositioning().ReassignFormationSlots();
        Assert.All(team.GetPlayers(),
            player => Assert.Equal(player.GetFormationEntry().role, player.GetAssignedFormationEntry().role));

        var left = team.GetPlayers().Single(player => player.GetFormationEntry().role == PlayerRole.LM);
        var right = team.GetPlayers().Single(player => player.GetFormationEntry().role == PlayerRole.RM);
        var leftPosition = left.GetPosition();
        left.SetBodyPosition(right.GetPosition());
        right.SetBodyPosition(leftPosition);
        team.GetPositioning().ReassignFormationSlots();
        Assert.Equal((PlayerRole.RM, PlayerRole.LM),
            (left.GetAssignedFormationEntry().role, right.GetAssignedFormationEntry().role));
        Assert.Equal(10, Outfield(match, 0).Select(player => player.GetAssignedFormationEntry().position).Distinct().Count());
    }

    [Fact]
    public void TheThreeMostDangerousOpponentsAreMarkedGoalSide()
    {
        var match = StartMatch();
        var team = match.GetTeam(0)!;
        // A striker alone in front of the goal, with one defender close behind him and another one farther from the goal.
        var striker = match.GetTeam(1)!.GetPlayerAt(10);
        striker.SetBodyPosition(new(-420000, 0, 0));
        var behind = team.GetPlayerAt(2);
        behind.SetBodyPosition(new(-440000, 0, 0));
        team.GetPlayerAt(3).SetBodyPosition(new(-400000, 0, 0));
        team.GetPositioning().Step();
        team.GetPositioning().AssignMarkers();
        Assert.Equal(striker.GetPlayerIndex(), behind.GetAssignedIndex());
        Assert.Equal(-1, team.FindGoalkeeper()!.GetAssignedIndex());
        var marked = team.GetPlayers().Select(player => player.GetAssignedIndex()).Where(index => index >= 0).ToList();
        Assert.Equal(3, marked.Distinct().Count());
        Assert.Equal(3, marked.Count);
    }

    /// <summary>The width factors of the tactics range from 0 to 1. The default is 0.5.</summary>
    [Fact]
    public void TacticsMakeATeamWiderOrNarrower()
    {
        long[] widths = [.. new[] { "0", "0.5", "1" }.Select(setting =>
        {
            var match = StartMatch(changeLineUp: home =>
            {
                home.GetTactics().TacticParams.SetText(nameof(TeamTacticParam.OffenseWidthFactor), setting);
                home.GetTactics().TacticParams.SetText(nameof(TeamTacticParam.DefenseWidthFactor), setting);
            });
            var team = match.GetTeam(0)!;
            // Wingers may already be at the touchline, so this compares the whole team.
            var places = team.GetPlayers().Select(player => team.GetPositioning().GetTargetPosition(player, false).y).ToList();
            return places.Sum(y => Math.Abs(y - (long)places.Average()));
        })];
        Assert.True(widths[0] + 50000 < widths[1] && widths[1] + 50000 < widths[2], string.Join(" ", widths));
    }

    /// <summary>The defensive line depends on the tactics and, near the end, on the score. Distances to the team's own goal, in
    /// metres.</summary>
    [Fact]
    public void AttackingTeamsDefendHigherUp()
    {
        double standard = Line("0.5");
        Assert.InRange(Line("0.2"), standard + 2, standard + 15);
        Assert.InRange(Line("0.8"), standard - 15, standard - 2);
        Assert.Equal(standard, Line("0.5", minute: 60, against: 1));
        Assert.InRange(Line("0.5", minute: 88, against: 1), standard + 2, standard + 15);
        Assert.InRange(Line("0.5", minute: 88, goals: 1), standard - 5, standard - 0.5);

        static double Line(string ownHalf, int minute = 50, int goals = 0, int against = 0)
        {
            var situation = new Situation();
            var team = situation.Team(0);
            team.GetTeamData().GetTactics().TacticParams.SetText(nameof(TeamTacticParam.DefenseOwnHalfFactor), ownHalf);
            for (int i = 0; i < goals; i++) situation.Match.GetStatistics().AddGoalCount(0);
            for (int i = 0; i < against; i++) situation.Match.GetStatistics().AddGoalCount(1);
            situation.Match.SetPeriod(MatchPeriod.SecondHalf);
            situation.Match.SetHoldFlag();
            situation.Match.GetPrivate<MatchClock>("clock").DisplayedTime =
                situation.Match.Defines.GetTimeOfShownSeconds(minute * 60);
            team.GetPositioning().RefreshTactics();
            long side = team.GetDefendedSide();
            situation.Ball(10 * side, 0);
            situation.Settle();
            return (situation.Match.Defines.pitchHalfWL - team.GetPositioning().GetDefensiveLineX() * side) / 10000.0;
        }
    }

    [Fact]
    public void ForwardRunsAreAnnouncedAndLastFiveSeconds()
    {
        var match = StartMatch();
        var team = match.GetTeam(0)!;
        List<(MatchPlayer?, int)> announced = [];
        match.Events.BecomeSpecialRole.Add((in TriggerArguments arguments) => announced.Add((arguments.Player, arguments.Value)));
        team.GetPositioning().SetSpecialRolePlayer(null);
        var (runner, role) = Assert.Single(announced);
        Assert.Equal((int)SpecialRoleType.ForwardRun, role);
        Assert.Equal(match.GetMatchTimeMs() + 5000, runner!.GetLockUntil());
        // The next run is made by somebody else.
        team.GetPositioning().SetSpecialRolePlayer(null);
        Assert.NotSame(runner, announced[1].Item1);
    }

    /// <summary>The run must be made neither by the ball carrier, who plays on the wing, nor by the goalkeeper, who is just ahead
    /// of him.</summary>
    [Fact]
    public void ForwardRunsAreMadeByAnotherOutfieldPlayer()
    {
        var match = StartMatch();
        var team = match.GetTeam(0)!;
        MatchPlayer keeper = team.FindGoalkeeper()!,
            winger = team.GetPlayers().Single(player => player.GetFormationEntry().role == PlayerRole.LM);
        winger.SetBodyPosition(new(-400000, 0, 0));
        keeper.SetBodyPosition(new(-370000, 0, 0));
        team.SetControlledPlayer(winger);
        MatchPlayer? runner = null;
        match.Events.BecomeSpecialRole.Add((in TriggerArguments arguments) => runner = arguments.Player);
        for (int i = 0; i < 3; i++)
        {
            team.GetPositioning().SetSpecialRolePlayer(null);
            Assert.False(runner is null || runner == winger || runner == keeper);
        }
    }

    [Fact]
    public void TeamPositioningIsRolledBack()
    {
        var match = StartMatch();
        match.Step(700);
        match.TakeSnapshot();
        var before = StateImage.Of(match.GetTeam(0)!.GetPositioning());
        match.GetTeam(0)!.GetPositioning().SetSpecialRolePlayer(null);
        match.GetTeam(0)!.GetPositioning().AssignPresser();
        Arrange(match, SetPieceType.Corner, 0, new(530000, 330000, 0));
        match.SetHoldFlag();
        match.Step(1000);
        match.RestoreSnapshot(false);
        Assert.Equal("",
            string.Join("\n", before.DifferencesTo(StateImage.Of(match.GetTeam(0)!.GetPositioning()), "positioning")));
    }
}
