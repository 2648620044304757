namespace Simulation;

// Users see and press later than the AI does. Against them, AI players need at least as long as a human to react, except at
// expert difficulty.
public sealed partial class AiPlayerController
{
    /// <summary>The opponent on the ball while the ball is in range for a challenge, and since when it has been.</summary>
    MatchPlayer? rival;
    ulong rivalSince;

    bool IsAgainstUser => opponentTeam.HasHumanControl && !ownTeam.IsUserTeam() && !match.Difficulty.HasNoReactionTime;

    public override int GetReactionDelay()
    {
        int own = base.GetReactionDelay();
        return IsKeeper || !IsAgainstUser ? own : Math.Max(own, match.Difficulty.ReactionTime);
    }

    void WatchRival()
    {
        if (!IsAgainstUser) return;
        var carrier = match.GetPossessionTeamLeadPlayer();
        bool isNear = carrier?.GetTeam() == opponentTeam
            && FixVector3.Distance(match.GetBall().CurrentPos(), Me.GetPosition()) < GameDefines.kChallengeRangeL;
        var current = isNear ? carrier : null;
        if (current == rival) return;
        rival = current;
        rivalSince = match.GetMatchTimeMs();
    }

    bool MayChallenge() =>
        !IsAgainstUser || rival != null && match.GetMatchTimeMs() >= rivalSince + (ulong)match.Difficulty.ReactionTime;

    /// <summary>Whether he may take the ball. Like a challenge, this has to wait while the ball is at the opponent's
    /// feet.</summary>
    bool MayTakeBall() => MayChallenge() || rival?.Reach.CanPlayBall != true;

    bool IsShieldedFromBall() => IsShieldedFromBall((int)Me.Reach.GetReachTime());

    /// <summary>Whether the receiver of a user's high pass shields the ball from him. `time`: when he would reach the ball, in ms
    /// from now.</summary>
    public bool IsShieldedFromBall(int time)
    {
        const long high = 10000;
        const int maxLookAhead = 300;
        if (IsKeeper || !IsAgainstUser || opponentTeam.GetSameGroupPartner() is not { } receiver) return false;
        var ball = match.GetBall();
        var meeting = ball.PredictL(time);
        if (ball.CurrentPos().z < high && meeting.z < high) return false;
        var receiverThen = receiver.GetPosition() + receiver.GetVelocity() * Math.Min(time, maxLookAhead) / 1000;
        return FixVector3.Distance(receiverThen, meeting.FlattenZ()) < GameDefines.kReceiverProtectionL;
    }
}
