namespace Simulation;

/// Finds clips by what they do, how fast they start and end and which way the body looks at the start.
/// Equal clips come out in the order in which the library took them in: ties are decided by it.
public sealed class AnimLookupTree
{
    public void Insert(int clipIndex, AnimClip clip) => Missing.Body();
    /// Adds the numbers of the clips that may fit; what the list holds already stays.
    public void Query(List<int> results, PlayerDecisionFlags query) => Missing.Body();
}
