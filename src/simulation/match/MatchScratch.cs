namespace Simulation;

/// <summary>Lists and buffers that code of one match works in and leaves behind without meaning. Whoever needs one adds it in a
/// file of his own; nobody may rely on what another call left there.</summary>
[Scratch]
public sealed partial class MatchScratch
{
    public readonly List<MatchPlayer> players = new(22);
}
