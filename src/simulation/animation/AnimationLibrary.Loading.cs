namespace Simulation;

public sealed partial class AnimationLibrary
{
    /// Takes in clip files, name and text, in an order that must be the same on every device: it numbers the clips.
    public void LoadClips(IEnumerable<(string Name, string Text)> files, Rig rig) => Missing.Body();
}
