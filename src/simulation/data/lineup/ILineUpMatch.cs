namespace Simulation;

/// <summary>The match that a line-up takes part in.</summary>
public interface ILineUpMatch
{
    /// <summary>Time played so far, in milliseconds.</summary>
    ulong GetMatchClock();

    /// <summary>Seconds that the match clock advances per second played.</summary>
    int MatchTimeSpeed { get; }

    /// <summary>Duration of a match with extra time, in seconds played.</summary>
    int MatchSeconds { get; }
}
