namespace Engine;

/// A set of authored changes that a node plays by name.
public sealed class Motions
{
    public string Name { get; set; } = "";

    internal static Tween Play(Node node, string motion, int times, float delay) => Tween.Run(node, 0, _ => { });
    internal static void Stop(Node node, string motion) { }
}
