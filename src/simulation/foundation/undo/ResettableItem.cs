namespace Simulation;

/// <summary>A record that the match uses again instead of making a new one. Overrides clear what belongs to the last use,
/// give back what they hold, and call this.</summary>
public class ResettableItem
{
    [ByHand] public bool isFree = true;

    public virtual void Reset() => isFree = true;
}
