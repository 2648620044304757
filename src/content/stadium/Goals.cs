using System.Numerics;

namespace Content;

/// <summary>The goals with their nets, and the corner flags.</summary>
static class Goals
{
    /// <summary>Depth of a goal, radius of its posts, and how much the roof of the net slopes down, in metres.</summary>
    const float goalDepth = 2.24f, postRadius = 0.07f, netSlope = 0.08f;

    public static void Write(string folder, Pitch pitch)
    {
        var (name, length, width, _, _, _, _, _, _, goalHalf, goalHeight) = pitch;
        MeshBuilder frame = new() { Color = MeshBuilder.Rgb("f4f5f6") };
        foreach (int side in (int[])[-1, 1])
        {
            float x = side * length, back = side * (length + goalDepth);
            frame.Color = MeshBuilder.Rgb("f4f5f6");
            foreach (int z in (int[])[-1, 1])
            {
                frame.AddCylinder(new(x, 0, z * goalHalf), new(x, goalHeight + postRadius, z * goalHalf), postRadius, 10);
                frame.Color = MeshBuilder.Rgb("aab0b8");
                Vector3 foot = new(back, 0, z * (goalHalf + 0.02f));
                frame.AddCylinder(foot, foot with { Y = goalHeight - netSlope }, 0.03f, 6);
                frame.AddCylinder(new(back, 0.03f, z * goalHalf), new(x, 0.03f, z * goalHalf), 0.03f, 6);
                frame.Color = MeshBuilder.Rgb("f4f5f6");
            }
            frame.AddCylinder(new(x, goalHeight, -goalHalf - postRadius), new(x, goalHeight, goalHalf + postRadius), postRadius,
                10);
            frame.Color = MeshBuilder.Rgb("aab0b8");
            frame.AddCylinder(new(back, 0.03f, -goalHalf), new(back, 0.03f, goalHalf), 0.03f, 6);
            Net(side, pitch).Write(Path.Combine(folder, (side < 0 ? "net_right" : "net_left") + name));
        }
        foreach (int x in (int[])[-1, 1])
            foreach (int z in (int[])[-1, 1])
            {
                frame.Color = MeshBuilder.Rgb("f0f0ea");
                Vector3 foot = new(x * length, 0, z * width);
                frame.AddCylinder(foot, foot + new Vector3(0, 1.5f, 0), 0.025f, 6);
                AddPennant(frame, foot + new Vector3(0.02f * x, 1.49f, 0), x);
            }
        frame.Write(Path.Combine(folder, "goals" + name));
    }

    /// <summary>Adds a corner flag in the wind, which hangs slightly lower with every fold. It blows away from the pitch, so that
    /// it doesn't hide the arrow with which users aim corners. `side`: the end of the pitch, -1 or 1.</summary>
    static void AddPennant(MeshBuilder to, Vector3 top, int side)
    {
        const int folds = 6;
        const float width = 0.42f, height = 0.34f;
        to.Color = MeshBuilder.Rgb("e8502a");
        Vector3 At(float fold, float down)
        {
            float t = fold / folds;
            return top + new Vector3(side * width * t, -height * down - (0.05f + 0.05f * down) * t * t,
                t * (0.12f + 0.075f * MathF.Sin(t * 7.5f - down * 0.9f)));
        }
        foreach (int face in (int[])[1, -1])
            for (int i = 0; i <= folds; i++)
            {
                Vector3 normal = Vector3.Normalize(Vector3.Cross(At(i + 0.1f, 0.5f) - At(i - 0.1f, 0.5f), -Vector3.UnitY)) * face;
                int a = to.AddPoint(At(i, 0), normal, new(0, 1), to.Color),
                    b = to.AddPoint(At(i, 1), normal, new(0, 1), to.Color);
                if (i == 0) continue;
                if (face < 0) (a, b) = (b, a);
                to.AddTriangle(a - 2, a, b);
                to.AddTriangle(a - 2, b, b - 2);
            }
    }

    /// <summary>Builds the net of one goal. The ball can move each of its vertices. The texture repeats for each cell of 12
    /// cm.</summary>
    static MeshBuilder Net(int side, Pitch pitch)
    {
        var (_, length, _, _, _, _, _, _, _, goalHalf, goalHeight) = pitch;
        MeshBuilder net = new();
        const float vertexDistance = 0.25f, cell = 0.12f;
        float x0 = length, x1 = length + goalDepth;
        void AddSheet(Func<float, float, Vector3> at, float width, float height)
        {
            int columns = (int)MathF.Round(width / vertexDistance), rows = (int)MathF.Round(height / vertexDistance);
            net.AddGrid(columns, rows, (column, row) =>
            {
                float u = (float)column / columns, v = (float)row / rows;
                Vector3 p = at(u, v), normal = Vector3.Normalize(Vector3.Cross(at(u + 0.01f, v) - p, at(u, v + 0.01f) - p));
                net.AddPoint(p with { X = p.X * side }, normal, new Vector2(u * width, v * height) / cell, Vector4.One);
            });
        }
        // The net sags slightly between the bars. All of its panels have their vertices at the same heights.
        float Sag(float u, float v) => 0.1f * MathF.Sin(u * MathF.PI) * MathF.Sin(v * MathF.PI);
        float roof = goalHeight - netSlope;
        AddSheet((u, v) => new(x1 - Sag(u, v) * 0.8f, (1 - v) * roof, (u * 2 - 1) * goalHalf), goalHalf * 2, goalHeight);
        AddSheet((u, v) => new(x0 + v * (x1 - x0), goalHeight + (roof - goalHeight) * v - Sag(u, v), (u * 2 - 1) * goalHalf),
            goalHalf * 2, goalDepth);
        foreach (int z in (int[])[-1, 1])
            AddSheet((u, v) => new(x0 + u * (x1 - x0), (1 - v) * (goalHeight + (roof - goalHeight) * u),
                z * (goalHalf - Sag(u, v) * 0.5f)), goalDepth, goalHeight);
        return net;
    }
}
