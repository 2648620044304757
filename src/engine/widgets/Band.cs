namespace Engine;

/// <summary>A ribbon in the world, through points relative to its node: flat on the ground, or facing the camera. Its texture
/// only varies across its width.</summary>
public class Band : Widget
{
    const float hiddenHeight = -1000;

    string source = "";

    public Vector3[] Points { get; set; } = [];
    public float Width { get; set; } = 0.1f;
    /// <summary>Width at the last point; 0: the same as `Width`.</summary>
    public float EndWidth { get; set; }
    /// <summary>Whether the ribbon faces the camera, as lines in the air do. Otherwise it lies flat.</summary>
    public bool Faces { get; set; }
    /// <summary>The visible part of its length, from 0 to 1: it begins at `Hidden` and ends at `Fill`.</summary>
    public float Hidden { get; set; }
    public float Fill { get; set; } = 1;
    /// <summary>Number of dashes, and the fraction of each that is left out.</summary>
    public int Pieces { get; set; } = 1;
    public float Gap { get; set; }
    public Texture? Texture { get; set; }

    public string Source
    {
        get => source;
        set => Texture = (source = value) == "" ? null : Assets.Load<Texture>(value);
    }

    /// <summary>Number of straight segments from which the ribbon is drawn.</summary>
    protected virtual int Steps => Points.Length - 1;

    protected virtual (Vector3 At, Vector3 Along) GetPoint(float part)
    {
        float position = part * (Points.Length - 1);
        int i = Math.Clamp((int)position, 0, Points.Length - 2);
        Vector3 along = Points[i + 1] - Points[i];
        // Where two segments meet, both get the same edge.
        float fraction = position - i;
        if (fraction < 0.001f && i > 0) along += Points[i] - Points[i - 1];
        else if (fraction > 0.999f && i + 2 < Points.Length) along += Points[i + 2] - Points[i + 1];
        return (Vector3.Lerp(Points[i], Points[i + 1], fraction), along);
    }

    internal override void Draw(in DrawState brush)
    {
        if (Steps < 1 || Fill <= Hidden || Node.World.M42 < hiddenHeight) return;
        uint color = GetColor(brush, Color.One);
        for (int i = 0; i < Pieces; i++)
        {
            float from = MathF.Max(Hidden, (i + Gap / 2) / Pieces), to = MathF.Min(Fill, (i + 1 - Gap / 2) / Pieces);
            if (to > from) DrawPiece(from, to, color);
        }
    }

    void DrawPiece(float from, float to, uint color)
    {
        Matrix4x4 world = Node.World;
        // Draws a straight quad up to each point of the path, and to the end of the piece.
        int steps = Steps;
        var (left, right) = GetEdges(from);
        for (int next = (int)(from * steps + 0.001f) + 1; ; next++)
        {
            float part = MathF.Min(to, next / (float)steps);
            var (newLeft, newRight) = GetEdges(part);
            QuadBatch.DrawQuad(Texture, left, newLeft, newRight, right, new(0.5f, 0), new(0.5f, 1), color, color);
            if (part >= to) return;
            (left, right) = (newLeft, newRight);
        }

        (Vector3, Vector3) GetEdges(float part)
        {
            var (at, along) = GetPoint(part);
            at = Vector3.Transform(at, world);
            Vector3 halfWidth = Vector3.Cross(Faces ? QuadBatch.Eye - at : Vector3.UnitY, Vector3.TransformNormal(along, world));
            float width = EndWidth > 0 ? Width + (EndWidth - Width) * part : Width;
            halfWidth = halfWidth.LengthSquared() < 1e-12f ? default : Vector3.Normalize(halfWidth) * (width / 2);
            return (at - halfWidth, at + halfWidth);
        }
    }
}

/// <summary>A ribbon around its node. Angles are in degrees, clockwise as seen from above, from the node's forward
/// axis.</summary>
public sealed class Ring : Band
{
    public float Radius { get; set; } = 1;
    public float From { get; set; }
    public float Sweep { get; set; } = 360;

    protected override int Steps => Math.Max(3, (int)(MathF.Abs(Sweep) / 9));

    protected override (Vector3 At, Vector3 Along) GetPoint(float part)
    {
        var (sin, cos) = MathF.SinCos((From + Sweep * part) * MathF.PI / 180);
        return (new(sin * Radius, 0, cos * Radius), new(cos, 0, -sin));
    }
}
