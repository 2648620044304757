namespace Simulation;

/// <summary>Something in the match that can be undone: it keeps a copy of itself for each step. Every field belongs to the copy,
/// those of its base classes too, but for what is marked [Scratch] or [ByHand]. A readonly array, list or plain object is copied
/// with all that it holds; a readonly field that is undoable itself is a part and takes its own copy.</summary>
public abstract class Undoable : ISnapshots
{
    sealed class Copy
    {
        public object? state;
    }

    [Scratch] readonly SnapshotRing<Copy> copies = new();
    [Scratch] readonly List<ISnapshots> parts = new(4);
    [Scratch] CopyPlan? plan;

    /// <summary>Parts that no readonly field holds.</summary>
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
    /// <summary>An object of the same class with the state that was kept first.</summary>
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
