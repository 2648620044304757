namespace Simulation;

/// <summary>Lists and buffers for temporary use by any code of a match. Declare yours in a partial file of this class. Clear them
/// before use, since other code may have left something in them.</summary>
[Scratch]
sealed partial class MatchScratch
{
    public readonly List<MatchPlayer> players = new(22);
}
