/*
 * Gives a match one place to reach its officials, whose visibility outside code can read but not
 * set.
 */
namespace Simulation;

/// The referee and his two linesmen.
public sealed class MatchOfficialsCrew
{
    /// <summary>
    /// Holds its type's default value until the crew itself assigns another.
    /// </summary>
    public OfficialsVisibility Visibility { get; private set; }
    public MatchOfficial Referee => Missing.Value<MatchOfficial>();
    public IReadOnlyList<MatchOfficial> Linesmen => Missing.Value<IReadOnlyList<MatchOfficial>>();
    public void Step() => Missing.Body();
    public void AppendOfficials(List<MatchPlayerBase> figures) => Missing.Body();
}
