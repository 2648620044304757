namespace Simulation;

// Off the pitch he keeps no snapshots. He never leaves it in a step that can be undone.
public sealed partial class MatchPlayer
{
    protected override void AddParts(List<ISnapshots> parts)
    {
        if (GetAiController() is { } brain) parts.Add(brain);
        parts.Add(body);
    }

    public override void TakeSnapshot()
    {
        if (active) base.TakeSnapshot();
    }

    public override void RestoreSnapshot(bool oldest)
    {
        if (active) base.RestoreSnapshot(oldest);
    }

    public override void DiscardSnapshot(bool oldest)
    {
        if (active) base.DiscardSnapshot(oldest);
    }

    public override void ClearSnapshots()
    {
        if (active) base.ClearSnapshots();
    }
}
