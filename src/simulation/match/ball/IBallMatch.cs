namespace Simulation;

/// <summary>The match as its ball sees it: what the ball queries, and the events that it reports.</summary>
public interface IBallMatch
{
    GameDefines Defines { get; }
    ulong GetMatchTimeMs();
    bool IsPlayStopped();
    bool IsBallInGoal();

    /// <summary>Attack direction of the team in possession, as the sign of x; 0 while the ball is out of play.</summary>
    int GetAttackDirection();
    /// <summary>Whether the line between the two points passes between the posts.</summary>
    bool CrossesGoalMouth(FixVector3 from, FixVector3 to, int side);

    /// <summary>`force` from 0 to 1.</summary>
    void OnBallHits(BallObstacle what, SFix force);
    void OnGoalBound();
    void OnBallTouched(MatchPlayer? player);
    /// <summary>Recomputes for both teams who reaches the ball, and when.</summary>
    void UpdateReachTime();
    /// <summary>An opponent of `source` has touched a ball with stamina damage on it. Returns whether that exhausts
    /// him.</summary>
    bool OnStaminaDamage(MatchPlayer source, SFix power, MatchPlayer player);
}
