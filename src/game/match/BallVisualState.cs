namespace Game;

/// <summary>Moves a scene node to a position and rotation of the simulation, whose z axis points up. In the scene, y
/// does.</summary>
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
