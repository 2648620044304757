namespace Simulation.Tests;

public class ShootOutTests
{
    /// <summary>Side 0 begins; `+` is in. Nobody shoots once it is clear who has won, and nobody wins before.</summary>
    [Theory]
    [InlineData("+-+-+-", 0)]
    [InlineData("-+-+-+", 1)]
    [InlineData("++++++++-+", 1)]
    [InlineData("++++++++++++-+", 1)]
    [InlineData("----------+-", 0)]
    public void ItEndsWithTheKickThatDecidesIt(string kicks, int winner)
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

    /// <summary>In the last minute of extra time nobody has scored.</summary>
    static MatchRunner Begin(int define, uint seed, int userSide = -1, UndoCheck? undo = null)
    {
        MatchSimulation match = TestMatch.New(options => options.WithMatchDefine(define) with
        {
            Seed = seed,
            UserSide = userSide,
            MatchBG = new() { StartMinute = 119, StartRestartType = 6 },
            MatchRule = options.MatchRule | MatchRuleFlags.Overtime | MatchRuleFlags.ShootOut,
        });
        return new MatchRunner(match) { Undo = undo };
    }

    /// <summary>With eleven, five and three on each side, and with a person who touches nothing. Nobody's goals or shots are more
    /// for it.</summary>
    [Theory]
    [InlineData(1, -1)]
    [InlineData(4, -1)]
    [InlineData(3, -1)]
    [InlineData(1, 0)]
    [InlineData(1, 1)]
    public void SomebodyWinsAMatchThatIsLevel(int define, int userSide)
    {
        int taken = 0, scored = 0;
        for (uint seed = 3; seed <= 6; seed++)
        {
            MatchRunner runner = Begin(define, seed, userSide);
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
    public void ItCanBeTakenBack()
    {
        var undo = new UndoCheck { Depth = 6, Every = 5 };
        Same.Matches(UndoCheck.FindDifference(Begin(1, 2), Begin(1, 2, undo: undo), 420000));
        Assert.True(undo.Faults.Count == 0, string.Join("\n", undo.Faults));
    }
}
