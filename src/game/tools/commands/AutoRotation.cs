namespace Game;

/// <summary>Rotates around the vertical axis.</summary>
public sealed class AutoRotation : Component
{
    public float angle { get; set; }
    /// <summary>Degrees per second.</summary>
    public float speed { get; set; } = 180;

    protected override void OnUpdate()
    {
        if (angle >= 360) angle = 0;
        angle += speed * App.Delta;
        Node.WorldRotation = Maths.FromAngles(new(0, angle, 0));
    }
}
