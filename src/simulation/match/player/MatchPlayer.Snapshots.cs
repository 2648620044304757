namespace Simulation;

// He never leaves the pitch in a step that can be undone. Once he has left it others may still spoil his last pass, and that
// must not count twice: he keeps his snapshots.
public sealed partial class MatchPlayer
{
    protected override void AddParts(List<ISnapshots> parts)
    {
        if (GetAiController() is { } brain) parts.Add(brain);
        parts.Add(body);
    }
}
