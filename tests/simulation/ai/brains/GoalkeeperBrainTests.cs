namespace Simulation.Tests;

public class GoalkeeperBrainTests
{
    /// <summary>A goalkeeper who does what `GoalkeeperBrain` decides ends up on the line that bisects the angle between ball and
    /// posts.</summary>
    [Theory]
    [InlineData(-350000, 0)]
    [InlineData(-400000, 150000)]
    [InlineData(-300000, -250000)]
    public void GoalkeepersBisectTheShootingAngle(long x, long y)
    {
        MatchSimulation match = PlayerControllerTests.StartMatch();
        MatchPlayer keeper = match.GetTeam(0)!.FindGoalkeeper()!;
        MatchPlayer striker = match.GetTeam(1)!.GetPlayerAt(10);
        var spot = new FixVector3(x, y, 0);
        // While he holds the ball in his hands, nobody takes it from him.
        striker.PlaceAndFace(spot, new FixVector3(-530000, 0, 0));
        striker.ArrangeBodyForRestart();
        match.Step(3);
        match.SetBallHolder(null);
        match.GetBall().ResetSituation(spot.ToSVector3());
        match.GetTeam(1)!.SetControlledPlayer(striker);
        Assert.Same(striker, match.GetPossessionPlayer());

        var brain = new GoalkeeperBrain(keeper.GetAiController()!);
        for (int i = 0; i < 1000; i++)
        {
            FixVector3 direction = default;
            long speed = 0;
            brain.AssessShot(match.Perception.GetEvaluatorAtTime(0));
            Assert.False(brain.IsShotOnGoal());
            brain.Decide(match.Perception.GetEvaluatorAtTime(0), ref direction, ref speed);
            keeper.SetBodyPosition(keeper.GetPosition().FlattenZ() + direction * speed / 100 / 10000);
        }
        FixVector3 toKeeper = keeper.GetPosition() - spot;
        SFix left = (new FixVector3(-530000, 37070, 0) - spot).AngleTo(toKeeper);
        SFix right = toKeeper.AngleTo(new FixVector3(-530000, -37070, 0) - spot);
        Assert.InRange(SFix.Abs(left - right).rawValue, 0, SFix.kOneRaw / 50);
        Assert.InRange(FixVector3.Distance(keeper.GetPosition(), new FixVector3(-530000, 0, 0)), 15000, 200000);
    }

    /// <summary>Goalkeepers come for crosses that they can catch. Further out, other players head the ball.</summary>
    [Theory]
    [InlineData(35000, true)]
    [InlineData(110000, false)]
    public void GoalkeepersComeForHighBallsNearTheirGoal(long goalDistance, bool comes)
    {
        MatchSimulation match = PlayerControllerTests.StartMatch();
        MatchPlayer keeper = match.GetTeam(0)!.FindGoalkeeper()!;
        keeper.PlaceAndFace(new(-520000, 0, 0), default);
        // The ball drops straight down, and is within reach of his hands after 1 s.
        match.GetBall().ResetSituation(new FixVector3(goalDistance - 530000, 20000, 70000).ToSVector3());
        match.GetBall().SetMomentum(default);
        match.Step(1);
        var brain = new GoalkeeperBrain(keeper.GetAiController()!);
        Assert.Equal(comes, brain.CanClaimCross(match.Perception.GetEvaluatorAtTime(0), out FixVector3 meeting));
        if (comes) Assert.InRange(FixVector3.Distance(meeting, new(goalDistance - 530000, 20000, 0)), 0, 3000);
    }
}
