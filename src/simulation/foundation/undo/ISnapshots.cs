namespace Simulation;

/// <summary>Match state that can be undone. Keeps one snapshot per step, oldest first. The parameter `oldest` selects the oldest
/// snapshot, otherwise the latest.</summary>
public interface ISnapshots
{
    void TakeSnapshot();
    void RestoreSnapshot(bool oldest);
    void DiscardSnapshot(bool oldest);
    void ClearSnapshots();
}
