namespace Simulation;

// State of the race for the ball.
public partial class PlayerController
{
    /// <summary>Below this control ratio the team is about to lose the ball, and players near the ball react immediately instead
    /// of to the smoothed ratio.</summary>
    static readonly SFix kBallAlmostLost = SFix.kDotFour;

    public void RefreshReachInfo()
    {
        opponentFirstToBall = opponentTeam.GetFirstToBall();
        reachTime = Me.Reach.GetReachTime();
    }

    public void UpdateBallSituation()
    {
        MatchPlayer me = Me;
        canPlayBall = me.Reach.CanPlayBall;
        canPlayBallUncontested = me.Reach.IsFirstToBall;
        ownSideInControl = match.GetControlSide() == ownTeam.GetIndex();
        opponentCanPlayBall = opponentTeam.CanPlayBall();
        opponentMinReachTime = opponentTeam.GetMinReachTime();
        reachAdvantage = SFix.FromInt(opponentMinReachTime + 200) / (reachTime + SFix.FromInt(200));
        rawControlRatio = ownTeam.GetRawControlRatio();
        controlFactor = ownTeam.GetSmoothedControlRatio();
        if (rawControlRatio < kBallAlmostLost)
        {
            FixVector3 ball = match.GetBall().PredictL(300).FlattenZ();
            SFix smoothedWeight = SFixMath.InverseLerpLong(FixVector3.Distance(ball, me.GetPosition()), 30000, 200000);
            smoothedWeight *= smoothedWeight;
            controlFactor = controlFactor * smoothedWeight + rawControlRatio * (SFix.kOne - smoothedWeight);
        }
        winsBall = canPlayBall && reachAdvantage >= SFix.kOne;
    }
}
