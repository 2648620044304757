namespace Simulation;

/// <summary>What the ball asks of the match that it is played in, and what it tells it.</summary>
public interface IBallMatch
{
    GameDefines Defines { get; }
    ulong GetMatchTimeMs();
    bool IsPlayStopped();
    bool IsBallInGoal();

    /// <summary>As a sign, which way the side plays that has the ball; 0 while the ball is not in play.</summary>
    int GetAttackedSide();
    /// <summary>From one point to the other it goes between the posts.</summary>
    bool CrossesGoalMouth(FixVector3 from, FixVector3 to, int side);

    /// <summary>`force` from 0 to 1.</summary>
    void OnBallHits(BallObstacle what, SFix force);
    void OnGoalBound();
    void OnBallTouched(MatchPlayer? player);
    /// <summary>Both sides look anew at who gets to the ball, and when.</summary>
    void UpdateReachTime();
    /// <summary>A ball with power behind it has come to an opponent; true when it was too much for his legs.</summary>
    bool OnBallWeakens(MatchPlayer source, SFix power, MatchPlayer player);
}
