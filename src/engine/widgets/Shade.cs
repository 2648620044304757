namespace Engine;

/// Darkens what is behind it, more here and less there: places and strengths in percent, in turn, from the left edge to the right
/// and from the top to the bottom.
public sealed class Shade : Widget
{
    public float[] Across { get; set; } = [];
    public float[] Down { get; set; } = [];

    internal override void Draw(in Brush brush)
    {
        Matrix4x4 at = Node.Inside;
        for (int i = 0; i + 3 < Across.Length; i += 2)
            Part(at, Across[i] / 100 * Size.X, 0, Across[i + 2] / 100 * Size.X, Size.Y, Ink(brush, Across[i + 1]), Ink(brush, Across[i + 3]), true);
        for (int i = 0; i + 3 < Down.Length; i += 2)
            Part(at, 0, Down[i] / 100 * Size.Y, Size.X, Down[i + 2] / 100 * Size.Y, Ink(brush, Down[i + 1]), Ink(brush, Down[i + 3]), false);
    }

    uint Ink(in Brush brush, float strength) => Colors.Pack(Color with { W = Color.W * brush.Alpha * strength / 100 });

    void Part(in Matrix4x4 at, float left, float top, float right, float bottom, uint from, uint to, bool across)
    {
        // What does not darken costs no time.
        if (from >> 24 == 0 && to >> 24 == 0) return;
        Vector3 a = Spot(at, left, top), b = Spot(at, right, top), c = Spot(at, right, bottom), d = Spot(at, left, bottom);
        if (!across) Painter.Quad(null, a, b, c, d, default, default, from, to);
        else Painter.Quad(null, d, a, b, c, default, default, from, to);
    }
}
