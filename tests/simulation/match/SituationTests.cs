namespace Simulation.Tests;

/// <summary>Tests of lessons and recordings, which put all players into position and let them play on from there.</summary>
public sealed class SituationTests
{
    static readonly FixVector3 spot = new(-100000, 20000, 0);

    /// <summary>Returns positions with team 0 behind the ball, team 1 far ahead of it, and the ball carrier at the
    /// ball.</summary>
    static FixVector3[] CreatePositions(FixVector3 holder, int slot, int side)
    {
        FixVector3[] positions = new FixVector3[22];
        for (int i = 0; i < 22; i++) positions[i] = new((i < 11 ? -250000 : 250000) + i % 3 * 50000, (i % 11 - 5) * 60000, 0);
        positions[side * 11 + slot - 1] = holder;
        return positions;
    }

    static MatchSimulation SetUp(MatchSimulation match, int side, int slot, int user = 0)
    {
        match.SetHoldFlag();
        match.GetReferee().ResumePlay();
        match.EnableInput();
        match.Random.SetState(77);
        match.GetReferee().SetupRecordedSituation(spot, match.GetTeam(side)!.GetPlayerAt(slot - 1), 30000, user,
            CreatePositions(spot + new FixVector3(-6000, 0, 0), slot, side));
        return match;
    }

    /// <summary>The player who gets the ball must not challenge for it as if it were an opponent's.</summary>
    [Theory]
    [InlineData(0, 7)]
    [InlineData(1, 8)]
    public void ThePlayerWhoIsGivenTheBallKeepsIt(int side, int slot)
    {
        var match = SetUp(TestMatch.New(options => options with { UserSide = 0 }), side, slot);
        MatchPlayer holder = match.GetTeam(side)!.GetPlayerAt(slot - 1);
        Assert.Same(holder, match.GetPossessionPlayer());
        Assert.Equal(side, match.GetControlSide());
        for (int i = 0; i < 60; i++)
        {
            match.Step(1);
            Assert.NotEqual(PlayerActionType.Interfere, holder.GetCurrentActionType());
        }
        Assert.Equal(side, match.GetPossessionTeamIndex());
        if (side == 0) Assert.True(FixVector3.Distance(match.GetBall().CurrentPos().FlattenZ(), holder.GetPosition()) < 20000);
    }

    [Fact]
    public void TheUserDoesNotControlTheGoalkeeperWhenTheOpponentsHaveTheBall()
    {
        var match = SetUp(TestMatch.New(options => options with { UserSide = 0 }), 1, 8);
        MatchPlayer controlled = match.GetTeam(0)!.GetActiveSlotPlayer()!;
        Assert.False(controlled.IsGoalkeeper());
        match.Step(30);
        Assert.False(match.GetTeam(0)!.GetActiveSlotPlayer()!.IsGoalkeeper());
    }

    /// <summary>A lesson may be repeated late in a match, and has to run as it did when it was designed.</summary>
    [Fact]
    public void ArrangedSituationsDoNotDependOnEarlierPlay()
    {
        var fresh = SetUp(TestMatch.New(options => options with { UserSide = 0 }), 0, 7);
        var played = TestMatch.New(options => options with { UserSide = 0 });
        played.Step(4000);
        SetUp(played, 0, 7);
        for (int i = 0; i < 20; i++)
        {
            fresh.Step(25);
            played.Step(25);
            Assert.Equal(GetPositions(fresh), GetPositions(played));
        }

        static string GetPositions(MatchSimulation match) =>
            string.Join(' ', match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers())
            .Select(player => player.GetPosition()).Append(match.GetBall().CurrentPos()));
    }
}
