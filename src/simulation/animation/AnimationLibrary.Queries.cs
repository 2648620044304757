namespace Simulation;

public sealed partial class AnimationLibrary
{
    /// Adds the numbers of the clips that can carry out the request; what the list holds already stays.
    public void QueryClips(List<int> results, PlayerDecisionFlags query) => Missing.Body();
}
