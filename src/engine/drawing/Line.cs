/*
 * Rebuilds a ribbon for the given camera on each `UpdateMesh`, with two vertices per point, one on
 * either side. Arrays are allocated anew only when the number of points changes, and otherwise
 * overwritten.
 */
namespace Engine;

/// <summary>A ribbon through points relative to its node. It faces the camera or, if `Flat`, lies on the ground. Its texture runs
/// once from the first to the last point.</summary>
public class Line : Model
{
    public Vector3[] Points { get; set; } = [];
    public float Width { get; set; } = 0.1f;
    public bool Flat { get; set; }

    readonly Mesh ribbon = new();

    public override Mesh? Mesh { get => ribbon; set { } }
    /// <summary>
    /// The vertices are in world space already; the node's transform would apply twice.
    /// </summary>
    internal override Matrix4x4 Transform => Matrix4x4.Identity;

    /// <summary>
    /// By the winding rule of `Mesh`, the triangles face away from the eye, or down if `Flat`.
    /// </summary>
    protected override void OnCreate() => Material.TwoSided = true;

    internal override void UpdateMesh(Camera camera)
    {
        int count = Points.Length;
        if (count < 2) { ribbon.Triangles = []; return; }
        if (ribbon.Points.Length != count * 2)
        {
            (ribbon.Points, ribbon.Uvs, ribbon.Normals, ribbon.Triangles) = (new Vector3[count * 2], new Vector2[count * 2],
                new Vector3[count * 2], new int[(count - 1) * 6]);
            // Two triangles per segment; segment 1 gets 2, 3, 4 and 3, 5, 4.
            for (int i = 0, t = 0; i < count - 1; i++)
                foreach (int corner in (ReadOnlySpan<int>)[0, 1, 2, 1, 3, 2]) ribbon.Triangles[t++] = 2 * i + corner;
        }
        Matrix4x4 world = Node.World;
        Vector3 eye = camera.Node.WorldPosition;
        for (int i = 0; i < count; i++)
        {
            Vector3 at = Vector3.Transform(Points[i], world);
            // Runs from the previous to the next point, which smooths corners; the ends have one
            // neighbour only.
            Vector3 along = Vector3.TransformNormal(Points[Math.Min(i + 1, count - 1)] - Points[Math.Max(i - 1, 0)], world);
            Vector3 offset = Vector3.Cross(Flat ? Vector3.UnitY : eye - at, along);
            // Where the line points at the eye or points coincide, there is no sideways direction:
            // the width becomes zero instead of NaN.
            offset = offset.LengthSquared() < 1e-12f ? default : Vector3.Normalize(offset) * (Width / 2);
            (ribbon.Points[2 * i], ribbon.Points[2 * i + 1]) = (at - offset, at + offset);
            float fraction = i / (float)(count - 1);
            (ribbon.Uvs[2 * i], ribbon.Uvs[2 * i + 1]) = (new(fraction, 0), new(fraction, 1));
            ribbon.Normals[2 * i] = ribbon.Normals[2 * i + 1] = Vector3.UnitY;
        }
        ribbon.Changed();
    }
}
