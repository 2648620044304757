namespace Simulation;

/// <summary>The match that a line-up takes part in.</summary>
public interface ILineUpMatch
{
    /// <summary>Returns the real time in ms during which the clock has been running.</summary>
    ulong GetMatchClock();

    /// <summary>Displayed seconds per second of real time.</summary>
    int MatchTimeSpeed { get; }

    /// <summary>Duration of a match including extra time, in seconds of real time.</summary>
    int MatchSeconds { get; }
}
