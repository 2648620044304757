namespace Simulation;

// How a tackler anticipates the dribbler's next touch.
public static partial class DribbleEvaluator
{
    /// <summary>How much faster the ball is than the dribbler after a touch: 2 m/s.</summary>
    const long kTouchSpeed = 20000;

    /// <summary>Where the ball will be, the dribbler's next touch included. The worse the tackler, the more he relies on his
    /// delayed perception.</summary>
    public static FixVector3 PredictDribble(MatchPlayer tackler, MatchThreadedEvaluator perceived, uint ms)
    {
        var match = tackler.GetMatch();
        var ball = match.GetBall();
        var foreseen = ball.PredictL((int)ms);
        ulong now = match.GetMatchTimeMs();
        if (match.GetPossessionPlayer() is { } dribbler
            && dribbler.GetPlayback() is { actionType: PlayerActionType.BallControl } clip
            && clip.clockMark > now && clip.clockMark < now + ms)
        {
            var run = clip.endVelocity.FlattenZ();
            var touchVelocity = run + run.NormalizedOr(dribbler.GetFacing()) * kTouchSpeed / 10000;
            foreseen = ball.PredictL((int)(clip.clockMark - now)) + touchVelocity * (long)(now + ms - clip.clockMark) / 1000;
        }
        SFix skill = SFix.Clamp(SFix.kDotThree + tackler.GetStat(PlayerProperty.TechSlidingTackle) * SFix.kHalf, 0, 1);
        return perceived.GetPredictedPosition(ms, tackler) * (1 - skill) + foreseen * skill;
    }
}
