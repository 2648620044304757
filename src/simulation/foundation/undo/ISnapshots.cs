namespace Simulation;

/// <summary>Everything in a match that can be undone keeps one snapshot per step, oldest first.
/// `oldest` picks the end of the ring: true the oldest held, false the latest.</summary>
public interface ISnapshots
{
    void TakeSnapshot();
    void RestoreSnapshot(bool oldest);
    void DiscardSnapshot(bool oldest);
    void ClearSnapshots();
}
