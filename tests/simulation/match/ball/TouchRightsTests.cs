namespace Simulation.Tests;

/// <summary>Tests of who may touch the ball: skills can reserve it for the team that plays it.</summary>
public class TouchRightsTests
{
    readonly MatchSimulation match = TestMatch.InPlay();
    Ball Ball => match.GetBall();
    MatchPlayer Source => match.GetTeam(0)!.GetPlayerAt(8)!;
    MatchPlayer Teammate => match.GetTeam(0)!.GetPlayerAt(7)!;
    MatchPlayer Opponent => match.GetTeam(1)!.GetPlayerAt(5)!;
    MatchPlayer Keeper => match.GetTeam(1)!.FindGoalkeeper()!;

    bool CanTouch(MatchPlayer player) => Ball.CanTouchBall(player.GetTeamIndex(), player, true);

    /// <summary>A ball with touch level 2: opponents, and the player who set the level, need level 2 to touch it. Teammates and
    /// goalkeepers only need level 1.</summary>
    [Fact]
    public void PlayersNeedTheTouchLevelOfTheBall()
    {
        Ball.SetBallTouchState(2, Source, 100000);
        foreach (MatchPlayer player in (MatchPlayer[])[Source, Teammate, Opponent, Keeper])
            player.Piercing.SetTouchLevel(1, 100000);
        Assert.Equal([false, true, false, true], [CanTouch(Source), CanTouch(Teammate), CanTouch(Opponent), CanTouch(Keeper)]);
        Opponent.Piercing.SetTouchLevel(2, 100000);
        Assert.True(CanTouch(Opponent));
    }

    [Fact]
    public void TheBallCanBeReservedForOneTeamAndGoalkeepers()
    {
        Ball.SetSpecialTouchLevel(Source, 500);
        Assert.Equal([true, false, true], [CanTouch(Teammate), CanTouch(Opponent), CanTouch(Keeper)]);
        match.Step(51);
        Assert.True(CanTouch(Opponent));
    }

    /// <summary>The power of a tactic routine costs the first opponent who reaches the ball stamina. If he does not have enough,
    /// he cannot stop the ball.</summary>
    [Theory]
    [InlineData(1, true)]
    [InlineData(10000, false)]
    public void ThePowerOfARoutineHitsTheFirstOpponent(int power, bool withstands)
    {
        SFix before = Opponent.Stamina.GetFatigueFactorInv();
        Ball.AddModelPower(Source, power, 2, 100000);
        Assert.True(CanTouch(Teammate));
        Assert.True(CanTouch(Keeper));
        Assert.Equal(withstands, CanTouch(Opponent));
        Assert.True(Opponent.Stamina.GetFatigueFactorInv() < before);
        Assert.Equal(SFix.kZero, Ball.ModelPower);
        Assert.Equal(withstands, CanTouch(match.GetTeam(1)!.GetPlayerAt(6)!));
    }

    /// <summary>Regression: an opponent who brushed the ball in a goalkeeper's hands was credited with a steal, and so was the
    /// goalkeeper for still having it.</summary>
    [Fact]
    public void NobodyElseCanTouchABallInAPlayersHands()
    {
        match.SetBallHolder(Keeper);
        Assert.Equal([true, false, false], [CanTouch(Keeper), CanTouch(Opponent), CanTouch(Source)]);
    }

    /// <summary>If the ball stayed reserved for the other team, nobody could take the restart until the reservation
    /// expires.</summary>
    [Fact]
    public void TheTakerOfARestartCanAlwaysTouchTheBall()
    {
        Ball.SetBallTouchState(9, Source, 100000);
        Ball.SetSpecialTouchLevel(Source, 100000);
        Ball.AddModelPower(Source, 10000, 2, 100000);
        Assert.False(CanTouch(Opponent));
        match.BeginSetPiece(SetPieceType.FreeKick);
        Assert.True(CanTouch(Opponent));
    }
}
