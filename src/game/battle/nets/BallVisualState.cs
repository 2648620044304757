namespace Game;

/// <summary>Puts a node where the simulation has a thing. The simulation counts height as z, the scene as y.</summary>
public sealed class BallVisualState(Node node, string name)
{
    public string Name => name;
    public Vector3 Position => node.WorldPosition;

    public void Apply(FixVector3 position, FixQuaternion rotation)
    {
        node.WorldRotation = rotation.ToFloatQuaternion();
        node.WorldPosition = position.ToSceneVector();
    }
}
