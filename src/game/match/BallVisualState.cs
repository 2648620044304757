namespace Game;

/// <summary>Applies a position and rotation of the simulation, where z is up, to a scene node, where y is up.</summary>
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
