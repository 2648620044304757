namespace Simulation.Tests;

public class ShootOutTests
{
    /// <summary>`kicks`: the penalties of both teams in turn, `+` for a goal. The shoot-out ends as soon as it is clear who has
    /// won, and not before.</summary>
    [Theory]
    [InlineData("+-+-+-", 0)]
    [InlineData("-+-+-+", 1)]
    [InlineData("++++++++-+", 1)]
    [InlineData("++++++++++++-+", 1)]
    [InlineData("----------+-", 0)]
    public void TheShootOutEndsWithTheDecidingKick(string kicks, int winner)
    {
        ShootOut shootOut = new();
        for (int i = 0; i < kicks.Length; i++)
        {
            shootOut.NextTurn();
            Assert.Equal(i % 2, shootOut.Side);
            shootOut.Count(kicks[i] == '+');
            Assert.Equal(i < kicks.Length - 1, shootOut.IsOn);
        }
        Assert.True(shootOut.GetLead(winner) > 0);
    }

    [Fact]
    public void TheUsualTakerBeginsThenTheBestAndTheGoalkeeperIsLast()
    {
        MatchSimulation match = TestMatch.New();
        MatchTeam team = match.GetTeam(0)!;
        ShootOut shootOut = match.GetStatistics().ShootOut;
        List<MatchPlayer> takers = [];
        for (int kick = 0; kick < 22; kick++)
        {
            shootOut.NextTurn();
            if (shootOut.Side == 0) takers.Add(SetPieceTakers.ChooseSetPieceTaker(team, SetPieceType.Penalty));
            shootOut.Count(true);
        }
        Assert.Equal(11, takers.Distinct().Count());
        Assert.Equal(team.GetTeamData().PenaltyPlayerDatabaseID, takers[0].GetPlayerData().DatabaseID);
        Assert.True(takers[^1].IsGoalkeeper());
        SFix[] skills = [.. takers[1..^1].Select(taker => taker.GetPlayerData().GetStat(PlayerProperty.Techpenaltykick))];
        Assert.Equal(skills.OrderDescending(), skills);
    }

    /// <summary>Starts a match in the last minute of extra time, with no goals scored.</summary>
    static MatchRunner StartMatch(int define, uint seed, int userSide = -1, UndoCheck? undo = null, ButtonFunction? button = null)
    {
        MatchSimulation match = TestMatch.New(options => options.WithMatchDefine(define) with
        {
            Seed = seed,
            UserSide = userSide,
            MatchBG = new() { StartMinute = 119, StartRestartType = 6 },
            MatchRule = options.MatchRule | MatchRuleFlags.Overtime | MatchRuleFlags.ShootOut,
        });
        return new MatchRunner(match, button is { } pressed ? new Taker(match, pressed) : null) { UndoCheck = undo };
    }

    /// <summary>User who aims past the goalkeeper, and presses `button` to take each penalty.</summary>
    sealed class Taker(MatchSimulation match, ButtonFunction button) : IMatchInput
    {
        const ulong delay = 1500, holdTime = 300;
        ulong turnStart;

        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            side0.modeSwitch = 1;
            ulong now = match.GetMatchTimeMs();
            bool isHis = match.GetPeriod() == MatchPeriod.Penalties && match.IsPlayStopped()
                && match.GetStatistics().ShootOut.Side == 0;
            if (!isHis) turnStart = now;
            side0.joystickY = 10000;
            if (now >= turnStart + delay && now < turnStart + delay + holdTime) side0.Press(button);
        }
    }

    [Theory]
    [InlineData(ButtonFunction.e_ButtonFunction_Shot)]
    [InlineData(ButtonFunction.e_ButtonFunction_ShortPass)]
    [InlineData(ButtonFunction.e_ButtonFunction_LongPass)]
    [InlineData(ButtonFunction.e_ButtonFunction_HighPass)]
    public void AnyKickButtonShootsThePenalty(ButtonFunction button)
    {
        int taken = 0, scored = 0;
        for (uint seed = 1; seed <= 3; seed++)
        {
            MatchRunner runner = StartMatch(1, seed, 0, button: button);
            runner.RunUntil(420000);
            ShootOut shootOut = runner.Match.GetStatistics().ShootOut;
            taken += shootOut.GetTaken(0);
            scored += shootOut.GetScored(0);
        }
        Assert.InRange(scored, taken / 3, taken);
    }

    /// <summary>Matches with eleven, five and three players a side, and with a user who presses nothing. Penalties of the
    /// shoot-out do not count as goals or shots.</summary>
    [Theory]
    [InlineData(1, -1)]
    [InlineData(4, -1)]
    [InlineData(3, -1)]
    [InlineData(1, 0)]
    [InlineData(1, 1)]
    public void TheShootOutDecidesAMatchThatIsLevel(int define, int userSide)
    {
        int taken = 0, scored = 0;
        for (uint seed = 15; seed <= 26; seed++)
        {
            MatchRunner runner = StartMatch(define, seed, userSide);
            MatchSimulation match = runner.Match;
            MatchStatistics score = match.GetStatistics();
            while (match.GetPeriod() != MatchPeriod.Penalties) runner.Tick();
            (int, int) shots = (score.GetShots(0), score.GetShots(1));
            runner.RunUntil(match.GetMatchTimeMs() + 300000);
            Assert.True(match.IsGameOver());
            Assert.Equal((0, 0), (score.GetGoalCount(0), score.GetGoalCount(1)));
            Assert.Equal(shots, (score.GetShots(0), score.GetShots(1)));
            Assert.Equal(score.ShootOut.GetLead(0) > 0 ? 0 : 1, score.WinTeamID);
            taken += score.ShootOut.GetTaken(0) + score.ShootOut.GetTaken(1);
            scored += score.ShootOut.GetScored(0) + score.ShootOut.GetScored(1);
        }
        Assert.InRange(scored, taken / 3, taken * 9 / 10);
    }

    [Fact]
    public void ShootOutsCanBeRolledBack()
    {
        var undo = new UndoCheck { StepsAhead = 6, Interval = 5 };
        Expect.NoDifference(UndoCheck.FindDifference(StartMatch(1, 2), StartMatch(1, 2, undo: undo), 420000));
        Assert.True(undo.Faults.Count == 0, string.Join("\n", undo.Faults));
    }
}
