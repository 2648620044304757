namespace Simulation;

// What a tackler reads off the man on the ball.
public static partial class DribbleEvaluator
{
    /// <summary>A dribbler pushes the ball on so much faster than he runs. 2 m/s</summary>
    const long kPush = 20000;

    /// <summary>Where the ball will be, his next touch included. The worse somebody tackles, the more he goes by what he saw a
    /// moment ago.</summary>
    public static FixVector3 ForeseeDribble(MatchPlayer tackler, MatchThreadedEvaluator seen, uint ms)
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
            var push = run + run.NormalizedOr(dribbler.GetFacing()) * kPush / 10000;
            foreseen = ball.PredictL((int)(clip.clockMark - now)) + push * (long)(now + ms - clip.clockMark) / 1000;
        }
        SFix skill = SFix.Clamp(SFix.kDotThree + tackler.GetStat(PlayerProperty.TechSlidingTackle) * SFix.kHalf, 0, 1);
        return seen.GetPredictedPosition(ms, tackler) * (1 - skill) + foreseen * skill;
    }
}
