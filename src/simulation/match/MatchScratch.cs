namespace Simulation;

/// <summary>Temporary lists and buffers, shared by all code of a match. Declare yours in a file of your own, and never rely on
/// what another call has left in one.</summary>
[Scratch]
public sealed partial class MatchScratch
{
    public readonly List<MatchPlayer> players = new(22);
}
