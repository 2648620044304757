global using EntryFlags = Simulation.PitchZoneFlags;

namespace Simulation;

/// <summary>A group of pitch areas, with its name and its number in the tables.</summary>
public sealed class FlaggedEntry
{
    public string text = "";
    public long number;
    public EntryFlags flags;
}
