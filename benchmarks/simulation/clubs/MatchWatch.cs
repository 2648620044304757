namespace Benchmarks;

/// <summary>Watches a single match and adds what it sees to the tally of all matches.</summary>
abstract class MatchWatch
{
    /// <summary>Called after each tick.</summary>
    public abstract void Update();

    /// <summary>Called at full time.</summary>
    public virtual void Finish() { }
}
