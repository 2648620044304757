namespace Simulation;

/// <summary>Base class of match state that can be undone: keeps a snapshot per step. Copies all fields, including those of base
/// classes, except members marked as [Scratch] or [NoSnapshot]. Readonly arrays, lists and plain objects are copied by content; a
/// readonly field that implements `ISnapshots` is a part and takes its own snapshots.</summary>
public abstract class Undoable : ISnapshots
{
    sealed class Copy
    {
        public object? state;
    }

    [Scratch] readonly SnapshotRing<Copy> copies = new();
    [Scratch] readonly List<ISnapshots> parts = new(4);
    [Scratch] CopyPlan? plan;

    /// <summary>Adds parts that are not held in readonly fields.</summary>
    protected virtual void AddParts(List<ISnapshots> parts) { }

    List<ISnapshots> Parts()
    {
        plan ??= CopyPlan.For(GetType());
        parts.Clear();
        foreach (var part in plan.Parts)
            if (part(this) is { } found) parts.Add(found);
        AddParts(parts);
        return parts;
    }

    protected int CopyCount => copies.GetCount();
    /// <summary>An object of the same class that holds the oldest snapshot.</summary>
    protected Undoable OldestCopy => (Undoable)copies.Peek(oldest: true).state!;

    public virtual void TakeSnapshot()
    {
        foreach (var part in Parts()) part.TakeSnapshot();
        Copy copy = copies.Push();
        plan!.Copy(this, copy.state ??= CopyPlan.MakeEmpty(this));
    }

    public virtual void RestoreSnapshot(bool oldest)
    {
        foreach (var part in Parts()) part.RestoreSnapshot(oldest);
        plan!.Copy(copies.Peek(oldest).state!, this);
    }

    public virtual void DiscardSnapshot(bool oldest)
    {
        foreach (var part in Parts()) part.DiscardSnapshot(oldest);
        copies.Drop(oldest);
    }

    public virtual void ClearSnapshots()
    {
        foreach (var part in Parts()) part.ClearSnapshots();
        copies.Clear();
    }
}
