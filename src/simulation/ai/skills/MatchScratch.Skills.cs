/*
 * Holds three player lists, each with room for 11 before it reallocates, and a skill chain.
 */
namespace Simulation;

public sealed partial class MatchScratch
{
    public readonly List<MatchPlayer> candidatePlayers = new(11);
    public readonly List<MatchPlayer> behindPlayers = new(11);
    public readonly List<MatchPlayer> acrossPlayers = new(11);
    public readonly SkillChain skillChain = new();
}
