namespace Game;

/// <summary>Keeps its node at a fixed height above the pitch, whatever moves it.</summary>
public sealed class KeepHeight : Component
{
    public float height { get; set; } = 0.05f;

    protected override void OnLateUpdate() => Node.WorldPosition = Node.WorldPosition with { Y = height };
}
