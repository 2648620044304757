/*
 * Works out how the race for the ball stands for one player and leaves the answer in fields that
 * the movement code reads. RefreshReachInfo has to run before UpdateBallSituation, which divides
 * by the reachTime it stores. IssueMovement and ShouldPressControlled then decide by
 * reachAdvantage.
 */
namespace Simulation;

// How the race for the ball stands.
public partial class PlayerController
{
    /// Below this ratio a side is about to lose the ball, and players near it feel that at once.
    static readonly SFix kBallAlmostLost = SFix.kDotFour;

    public virtual void RefreshReachInfo()
    {
        opponentFirstToBall = GetOpponentTeam().GetFirstToBall();
        reachTime = Me.GetReachTime();
    }

    public void UpdateBallSituation()
    {
        MatchPlayer me = Me;
        MatchTeam team = me.GetTeam();
        MatchTeam opponents = team.GetOpponent();
        canPlayBall = me.CanPlayBall();
        canPlayBallUncontested = me.IsFirstToBall();
        ownSideInControl = match.GetControlSide() == team.GetIndex();
        opponentCanPlayBall = opponents.CanPlayBall();
        opponentMinReachTime = opponents.GetMinReachTime();
        // The 200 on both sides keeps tiny times from giving huge ratios, and a reach time of 0
        // from dividing by zero: 800 against 300 gives 1000 / 500 = 2.
        reachAdvantage = SFix.FromInt(opponentMinReachTime + 200) / (reachTime + SFix.FromInt(200));
        rawControlRatio = team.GetRawControlRatio();
        controlFactor = team.GetSmoothedControlRatio();
        if (rawControlRatio < kBallAlmostLost)
        {
            FixVector3 ball = match.GetBall().PredictL(300).FlattenZ();
            // 0 at 3 m, 1 at 20 m. At 11.5 m it is 0.5, squared 0.25: a quarter smoothed ratio,
            // three quarters raw.
            SFix far = SFixMath.InverseLerpLong(FixVector3.Distance(ball, me.GetPosition()), 30000, 200000);
            far *= far;
            controlFactor = controlFactor * far + rawControlRatio * (SFix.kOne - far);
        }
        // A tie counts as won, since equal times give exactly 1.
        winsBall = canPlayBall && reachAdvantage >= SFix.kOne;
    }
}
