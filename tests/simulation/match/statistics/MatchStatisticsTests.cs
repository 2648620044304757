/*
 * Checks how MatchStatistics counts shots, possession and attacks, names the winner, and returns
 * to a snapshot. The tests build a match without stepping it and call the statistics directly, so
 * each number follows from the calls in the test. Possession is counted in units of 10 ms, and a
 * change of side starts a new round.
 */
namespace Simulation.Tests;

public class MatchStatisticsTests
{
    static MatchSimulation Match() => new(TestContent.Options(), TestContent.LineUp("redmoor"), TestContent.LineUp("bluehaven"));

    [Fact]
    public void OnlyTheLatestShotCanCountAsOnTargetAndOnlyOnce()
    {
        // A shot has to be added before it can be judged. The first call finds none and returns
        // false; of the two shots added next, one can be judged on target, so the total stays at
        // 1.
        MatchStatistics statistics = Match().GetStatistics();
        Assert.False(statistics.ShotForGoalJudge(0, true));
        statistics.AddShot(0);
        statistics.AddShot(0);
        Assert.True(statistics.ShotForGoalJudge(0, true));
        Assert.False(statistics.ShotForGoalJudge(0, true));
        Assert.Equal(1, statistics.GetShotForGoal(0));
    }

    [Theory]
    [InlineData(199, 0)]
    [InlineData(200, 1)]
    public void TwoSecondsOfPossessionCountAsAnAttack(int steps, int attacks)
    {
        MatchSimulation match = Match();
        MatchStatistics statistics = match.GetStatistics();
        // 199 calls make 1990 ms, just short of an attack, and 200 make 2000 ms, which is enough.
        // The number of attacks is read after the other side has had the ball.
        for (int i = 0; i < steps; i++) statistics.AddPossessionTime_10ms(0, match);
        Assert.Equal(steps * 10, statistics.GetRoundPossessionTime_ms(0));
        statistics.AddPossessionTime_10ms(1, match);
        Assert.Equal(attacks, statistics.GetAttackRounds(0));
        Assert.Equal(10, statistics.GetRoundPossessionTime_ms(1));
        // The share is cut, not rounded: 1990 of 2000 ms is 99.5 percent and 2000 of 2010 ms
        // slightly more, yet both give 99.
        Assert.Equal(99, statistics.GetTeamPossessionPercent(0));
    }

    [Theory]
    [InlineData(2, 1, MatchEndType.MatchEnd, 0)]
    [InlineData(1, 1, MatchEndType.MatchEnd, 2)]
    [InlineData(2, 1, MatchEndType.MatchLoseEnd, 1)]
    [InlineData(0, 1, MatchEndType.MatchOppoForceEnd, 0)]
    public void TeamsThatGiveUpLoseWhateverTheScore(int goals0, int goals1, MatchEndType end, int winner)
    {
        MatchStatistics statistics = Match().GetStatistics();
        statistics.SetGoalCount(0, goals0);
        statistics.SetGoalCount(1, goals1);
        // The kind of end can overrule the goals: at 2:1 MatchLoseEnd makes side 1 the winner, and
        // at 0:1 MatchOppoForceEnd makes it side 0. A winner of 2 stands for a draw, but the MVP
        // still belongs to one of the two sides.
        statistics.GameOver(0, end, 100000);
        Assert.Equal(winner, statistics.WinTeamID);
        Assert.InRange(statistics.MVPSideID, 0, 1);
    }

    /// <summary>Regression: the result of a final that was won in extra time did not mention extra time.</summary>
    [Theory]
    [InlineData(MatchPeriod.SecondHalf, MatchPeriod.FirstExtraTime)]
    [InlineData(MatchPeriod.Penalties, MatchPeriod.Penalties)]
    public void TheResultRemembersExtraTime(MatchPeriod last, MatchPeriod remembered)
    {
        MatchSimulation match = Match();
        match.SetPeriod(last);
        // SimGameData moves a match in its second half on to extra time, but must leave one that
        // has already reached penalties there.
        match.GetStatistics().SimGameData(match, 1);
        Assert.Equal(remembered, match.GetPeriod());
    }

    [Fact]
    public void AllStatisticsAreRolledBack()
    {
        MatchSimulation match = Match();
        MatchStatistics statistics = match.GetStatistics();
        // Possession before the snapshot gives it something to keep, so a restore that merely
        // cleared everything would be noticed.
        statistics.AddPossessionTime_10ms(1, match);
        statistics.TakeSnapshot();
        var before = StateImage.Of(statistics);
        statistics.AddPossessionTime_10ms(0, match);
        statistics.AddOffSide(1);
        statistics.AddCorners(0);
        statistics.AddFreekicks(1);
        statistics.AddPass(0);
        statistics.AddPassSuccess(1);
        statistics.AddShot(0);
        // This only counts because a shot was added for the same side just before.
        statistics.ShotForGoalJudge(0, true);
        statistics.SetGoalCount(1, 3);
        statistics.AddAssists(0, null);
        statistics.RestoreSnapshot(false);
        Assert.Empty(before.DifferencesTo(StateImage.Of(statistics), "statistics"));
    }
}
