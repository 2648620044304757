using System.Numerics;
using Engine;

namespace Content;

/// <summary>Builds a mesh from surfaces, or from flat pieces that have one colour each.</summary>
sealed class MeshBuilder
{
    readonly List<Vector3> points = [], normals = [];
    readonly List<Vector2> uvs = [];
    readonly List<Vector4> tints = [];
    readonly List<int> triangles = [];

    public Vector4 Color = Vector4.One;
    /// <summary>Ambient occlusion of the next pieces: 1 is fully open to the sky.</summary>
    public float Openness = 1;

    public static Vector4 Rgb(string hex, float alpha = 1)
    {
        int n = Convert.ToInt32(hex, 16);
        return new((n >> 16) / 255f, (n >> 8 & 255) / 255f, (n & 255) / 255f, alpha);
    }

    public int AddPoint(Vector3 at, Vector3 normal, Vector2 uv, Vector4 tint)
    {
        points.Add(at);
        normals.Add(normal);
        uvs.Add(uv);
        tints.Add(tint);
        return points.Count - 1;
    }

    public void AddTriangle(int a, int b, int c) => triangles.AddRange([a, b, c]);

    /// <summary>Adds the triangles of a surface. `addPoint(corner, region)` adds a vertex and returns its index. It is called
    /// once for each corner and region.</summary>
    public void AddSurface(Surface surface, Func<int, int, int> addPoint)
    {
        Dictionary<(int, int), int> known = [];
        foreach (var (a, b, c, region) in surface.Triangles)
            foreach (int corner in (int[])[a, b, c])
            {
                if (!known.TryGetValue((corner, region), out int point))
                    known[(corner, region)] = point = addPoint(corner, region);
                triangles.Add(point);
            }
    }

    /// <summary>Adds a quad. Its corners are clockwise when seen from the front, which is where Cross(b - a, c - a)
    /// points.</summary>
    public void AddQuad(Vector3 a, Vector3 b, Vector3 c, Vector3 d, Vector2? uvA = null, Vector2? uvC = null)
    {
        Vector3 normal = Vector3.Normalize(Vector3.Cross(c - a, d - b));
        Vector2 from = uvA ?? new(0, Openness), to = uvC ?? new(1, Openness);
        int first = AddPoint(a, normal, from, Color);
        AddPoint(b, normal, new(to.X, from.Y), Color);
        AddPoint(c, normal, to, Color);
        AddPoint(d, normal, new(from.X, to.Y), Color);
        triangles.AddRange([first, first + 1, first + 2, first, first + 2, first + 3]);
    }

    /// <summary>Adds a sheet of columns and rows. `addPoint` adds the vertex at the corner of a column and a row.</summary>
    public void AddGrid(int columns, int rows, Action<int, int> addPoint)
    {
        int first = points.Count;
        for (int row = 0; row <= rows; row++)
            for (int column = 0; column <= columns; column++) addPoint(column, row);
        for (int row = 0; row < rows; row++)
            for (int column = 0; column < columns; column++)
            {
                int a = first + row * (columns + 1) + column, below = a + columns + 1;
                triangles.AddRange([a, a + 1, below + 1, a, below + 1, below]);
            }
    }

    public void AddBox(Vector3 min, Vector3 max, Matrix4x4? transform = null)
    {
        Vector3 At(int x, int y, int z)
        {
            Vector3 p = new(x == 0 ? min.X : max.X, y == 0 ? min.Y : max.Y, z == 0 ? min.Z : max.Z);
            return transform is { } m ? Vector3.Transform(p, m) : p;
        }
        AddQuad(At(0, 0, 0), At(0, 1, 0), At(1, 1, 0), At(1, 0, 0));
        AddQuad(At(1, 0, 1), At(1, 1, 1), At(0, 1, 1), At(0, 0, 1));
        AddQuad(At(0, 0, 1), At(0, 1, 1), At(0, 1, 0), At(0, 0, 0));
        AddQuad(At(1, 0, 0), At(1, 1, 0), At(1, 1, 1), At(1, 0, 1));
        AddQuad(At(0, 1, 0), At(0, 1, 1), At(1, 1, 1), At(1, 1, 0));
        AddQuad(At(0, 0, 1), At(0, 0, 0), At(1, 0, 0), At(1, 0, 1));
    }

    /// <summary>Adds a cylinder without ends.</summary>
    public void AddCylinder(Vector3 a, Vector3 b, float radius, int sides = 8)
    {
        Vector3 axis = Vector3.Normalize(b - a),
            side = Vector3.Normalize(Vector3.Cross(axis, MathF.Abs(axis.Y) > 0.9f ? Vector3.UnitX : Vector3.UnitY)),
            other = Vector3.Cross(axis, side);
        int first = points.Count;
        for (int i = 0; i <= sides; i++)
        {
            float angle = i * MathF.Tau / sides;
            Vector3 normal = side * MathF.Cos(angle) + other * MathF.Sin(angle);
            AddPoint(a + normal * radius, normal, new(0, Openness), Color);
            AddPoint(b + normal * radius, normal, new(0, Openness), Color);
        }
        for (int i = 0; i < sides; i++)
        {
            int p = first + i * 2;
            triangles.AddRange([p, p + 2, p + 1, p + 1, p + 2, p + 3]);
        }
    }

    public Mesh ToMesh() =>
        new() { Vertices = [.. points], Normals = [.. normals], Uvs = [.. uvs], Tints = [.. tints], Triangles = [.. triangles] };

    public void Write(string file) => Write(ToMesh(), file);

    /// <summary>Writes a mesh to a file, whose name gets the extension .mesh.</summary>
    public static void Write(Mesh mesh, string file)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        using FileStream stream = File.Create(file + ".mesh");
        mesh.Write(stream);
    }
}
