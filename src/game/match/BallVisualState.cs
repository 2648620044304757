namespace Game;

/// <summary>Displays the ball at its position in the simulation. Converts the axes: z points up in the simulation, y in the
/// scene.</summary>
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
