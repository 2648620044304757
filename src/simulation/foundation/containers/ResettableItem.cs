namespace Simulation;

/// <summary>Base class of pooled objects. Overrides of `Reset` clear the object, release what it holds and call the base
/// method.</summary>
public class ResettableItem
{
    [NoSnapshot] public bool isFree = true;

    public virtual void Reset() => isFree = true;
}
