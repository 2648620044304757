namespace Simulation;

/// What a line-up asks the match that has taken it.
public interface ILineUpMatch
{
    /// Live play so far, in ms.
    ulong GetMatchClock();

    /// Football seconds that pass in each second played.
    int MatchTimeSpeed { get; }

    /// How long a match with extra time is played.
    int MatchSeconds { get; }
}
