namespace Simulation;

/// <summary>Makes AI players wait for a human's reaction time before they challenge a user's player, except at expert difficulty.
/// Otherwise they would react faster than any user can.</summary>
struct ChallengeDelay
{
    /// <summary>The opponent on the ball while the ball is in range for a challenge, and the match time at which it came into
    /// range.</summary>
    MatchPlayer? rival;
    ulong rivalSince;

    public static bool AppliesTo(MatchPlayer me) => me.GetTeam().GetOpponent().HasHumanControl && !me.GetTeam().IsUserTeam()
        && !me.GetMatch().Difficulty.HasNoReactionTime;

    public void Reset() => rival = null;

    /// <summary>Measures how long the same opponent has been on the ball near this player. Call in every step.</summary>
    public void Update(MatchPlayer me)
    {
        if (!AppliesTo(me)) return;
        var match = me.GetMatch();
        var carrier = match.GetPossessionTeamLeadPlayer();
        bool isNear = carrier?.GetTeam() == me.GetTeam().GetOpponent()
            && FixVector3.Distance(match.GetBall().CurrentPos(), me.GetPosition()) < GameDefines.kChallengeRangeL;
        var current = isNear ? carrier : null;
        if (current == rival) return;
        rival = current;
        rivalSince = match.GetMatchTimeMs();
    }

    public readonly bool MayChallenge(MatchPlayer me) => !AppliesTo(me)
        || rival != null && me.GetMatch().GetMatchTimeMs() >= rivalSince + (ulong)me.GetMatch().Difficulty.ReactionTime;

    /// <summary>Whether the player may take the ball. If an opponent can play it, the same delay applies as for a
    /// challenge.</summary>
    public readonly bool MayTakeBall(MatchPlayer me) => MayChallenge(me) || rival?.Reach.CanPlayBall != true;

    /// <summary>Whether the receiver of a user's high pass shields the ball from the AI player `me`. `time`: when `me` would
    /// reach the ball, in ms from now.</summary>
    public static bool IsKeptFromBall(MatchPlayer me, int time)
    {
        const long high = 10000;
        const int maxLookAhead = 300;
        if (me.IsGoalkeeper() || !AppliesTo(me) || me.GetTeam().GetOpponent().GetSameGroupPartner() is not { } receiver)
            return false;
        var ball = me.GetMatch().GetBall();
        var meeting = ball.PredictL(time);
        if (ball.CurrentPos().z < high && meeting.z < high) return false;
        var receiverThen = receiver.GetPosition() + receiver.GetVelocity() * Math.Min(time, maxLookAhead) / 1000;
        return FixVector3.Distance(receiverThen, meeting.FlattenZ()) < GameDefines.kReceiverProtectionL;
    }
}
