namespace Simulation;

/// <summary>What a line-up asks the match that has taken it.</summary>
public interface ILineUpMatch
{
    /// <summary>Live play so far, in ms.</summary>
    ulong GetMatchClock();

    /// <summary>Football seconds that pass in each second played.</summary>
    int MatchTimeSpeed { get; }

    /// <summary>How long a match with extra time is played.</summary>
    int MatchSeconds { get; }
}
