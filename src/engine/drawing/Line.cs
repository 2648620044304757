namespace Engine;

/// A band through points of its node, turned to the viewer or, when flat, lying on the ground.
public class Line : Model
{
    public Vector3[] Points { get; set; } = [];
    public float Width { get; set; } = 0.1f;
    public bool Flat { get; set; }
}
