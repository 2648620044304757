namespace Simulation;

// Whoever plays by keys sees and presses later than a computer does: it goes for his ball no sooner than a human being could.
public sealed partial class AiPlayerController
{
    /// The opponent who has the ball near him, and since when.
    MatchPlayer? rival;
    ulong rivalSince;

    bool IsAgainstPerson => Opponents.HasHumanControl && !Team.IsUserTeam();

    void WatchRival()
    {
        if (!IsAgainstPerson) return;
        var carrier = match.GetPossessionTeamLeadPlayer();
        bool isNear = carrier?.GetTeam() == Opponents
            && FixVector3.Distance(match.GetBall().CurrentPos(), Me.GetPosition()) < GameDefines.kChallengeRangeL;
        var seen = isNear ? carrier : null;
        if (seen == rival) return;
        rival = seen;
        rivalSince = match.GetMatchTimeMs();
    }

    bool MayChallenge()
    {
        if (!IsAgainstPerson) return true;
        SFix level = SFixMath.InverseLerp(match.Difficulty.Level, new SFix(6, 10), new SFix(17, 10));
        int slowest = GameDefines.kSlowestChallenge;
        int reaction = (int)(slowest - (slowest - GameDefines.kQuickestChallenge) * level);
        return rival != null && match.GetMatchTimeMs() >= rivalSince + (ulong)reaction;
    }
}
