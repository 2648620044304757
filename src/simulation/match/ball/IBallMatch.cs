namespace Simulation;

/// <summary>The match as its ball sees it: what the ball queries, and the events that it reports.</summary>
public interface IBallMatch
{
    GameDefines Defines { get; }
    ulong GetMatchTimeMs();
    bool IsPlayStopped();
    bool IsBallInGoal();
    MatchPlayer? GetHolder();

    /// <summary>Attack direction of the team in possession, as the sign of x; 0 while the ball is out of play.</summary>
    int GetAttackDirection();
    /// <summary>Whether the line between the two points passes between the posts of a goal.</summary>
    bool CrossesGoalMouth(FixVector3 from, FixVector3 to, int side);

    /// <summary>Called when the ball hits something other than a player. `force`: from 0 to 1.</summary>
    void OnBallHits(BallObstacle what, SFix force);
    /// <summary>Called when the predicted path leads into the attacked goal.</summary>
    void OnGoalBound();
    void OnBallTouched(MatchPlayer? player);
    /// <summary>Recomputes for both teams who reaches the ball, and when.</summary>
    void UpdateReachTime();
    /// <summary>Called when `player` touches a ball that costs him stamina, because of a skill of his opponent `source`. Returns
    /// whether `player` is exhausted now.</summary>
    bool OnStaminaDamage(MatchPlayer source, SFix power, MatchPlayer player);
}
