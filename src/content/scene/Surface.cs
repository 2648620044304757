using System.Numerics;

namespace Content;

/// Triangles in work, each belonging to a region: the part of the texture that it shows.
sealed class Surface
{
    public readonly List<Vector3> Points = [];
    public readonly List<(int A, int B, int C, int Region)> Triangles = [];

    /// The triangles of a mesh. Each corner is added once for each region that it belongs to.
    public int[] Join(Action<int, int> add)
    {
        List<int> triangles = [];
        Dictionary<(int, int), int> known = [];
        foreach (var (a, b, c, region) in Triangles)
            foreach (int corner in (int[])[a, b, c])
            {
                if (!known.TryGetValue((corner, region), out int at))
                {
                    known[(corner, region)] = at = known.Count;
                    add(corner, region);
                }
                triangles.Add(at);
            }
        return [.. triangles];
    }

    /// The surface of a solid within a box, in cells of "cell" metres.
    public static Surface Of(Solid solid, Vector3 min, Vector3 max, float cell)
    {
        int nx = (int)MathF.Ceiling((max.X - min.X) / cell) + 2, ny = (int)MathF.Ceiling((max.Y - min.Y) / cell) + 2,
            nz = (int)MathF.Ceiling((max.Z - min.Z) / cell) + 2;
        float[] values = new float[nx * ny * nz];
        int At(int x, int y, int z) => (z * ny + y) * nx + x;
        // Far from the surface one look in the middle of a block tells enough about all of it.
        const int block = 6;
        Parallel.For(0, (nz + block - 1) / block, bz =>
        {
            for (int y0 = 0; y0 < ny; y0 += block)
                for (int x0 = 0; x0 < nx; x0 += block)
                {
                    float middle = solid(min + (new Vector3(x0, y0, bz * block) + new Vector3((block - 1) / 2f)) * cell);
                    bool far = MathF.Abs(middle) > cell * block * 1.6f;
                    for (int z = bz * block; z < Math.Min(nz, (bz + 1) * block); z++)
                        for (int y = y0; y < Math.Min(ny, y0 + block); y++)
                            for (int x = x0; x < Math.Min(nx, x0 + block); x++)
                            {
                                // Closed at the walls of the box.
                                bool wall = x == 0 || y == 0 || z == 0 || x == nx - 1 || y == ny - 1 || z == nz - 1;
                                float value = far ? middle : solid(min + new Vector3(x, y, z) * cell);
                                values[At(x, y, z)] = wall ? MathF.Max(value, cell / 2) : value;
                            }
                }
        });
        Surface surface = new();
        int[] point = new int[values.Length];
        Array.Fill(point, -1);
        Span<float> corner = stackalloc float[8];
        for (int z = 0; z < nz - 1; z++)
            for (int y = 0; y < ny - 1; y++)
                for (int x = 0; x < nx - 1; x++)
                {
                    int inside = 0;
                    for (int i = 0; i < 8; i++)
                    {
                        corner[i] = values[At(x + (i & 1), y + (i >> 1 & 1), z + (i >> 2))];
                        if (corner[i] < 0) inside++;
                    }
                    if (inside is 0 or 8) continue;
                    Vector3 sum = default;
                    int crossings = 0;
                    for (int i = 0; i < 8; i++)
                        for (int bit = 1; bit < 8; bit <<= 1)
                        {
                            if ((i & bit) != 0 || corner[i] < 0 == corner[i | bit] < 0) continue;
                            float t = corner[i] / (corner[i] - corner[i | bit]);
                            sum += new Vector3(i & 1, i >> 1 & 1, i >> 2) + new Vector3(bit & 1, bit >> 1 & 1, bit >> 2) * t;
                            crossings++;
                        }
                    point[At(x, y, z)] = surface.Points.Count;
                    surface.Points.Add(min + (new Vector3(x, y, z) + sum / crossings) * cell);
                }
        Vector3[] exact = [.. surface.Points];
        Parallel.For(0, exact.Length, i =>
        {
            for (int step = 0; step < 2; step++)
                exact[i] -= Solids.Out(solid, exact[i]) * Math.Clamp(solid(exact[i]), -cell, cell);
        });
        for (int i = 0; i < exact.Length; i++) surface.Points[i] = exact[i];
        for (int z = 1; z < nz - 1; z++)
            for (int y = 1; y < ny - 1; y++)
                for (int x = 1; x < nx - 1; x++)
                {
                    bool here = values[At(x, y, z)] < 0;
                    if (here != values[At(x + 1, y, z)] < 0)
                        surface.Quad(point[At(x, y - 1, z - 1)], point[At(x, y, z - 1)], point[At(x, y, z)],
                            point[At(x, y - 1, z)], here);
                    if (here != values[At(x, y + 1, z)] < 0)
                        surface.Quad(point[At(x - 1, y, z - 1)], point[At(x - 1, y, z)], point[At(x, y, z)],
                            point[At(x, y, z - 1)], here);
                    if (here != values[At(x, y, z + 1)] < 0)
                        surface.Quad(point[At(x - 1, y - 1, z)], point[At(x, y - 1, z)], point[At(x, y, z)],
                            point[At(x - 1, y, z)], here);
                }
        return surface;
    }

    void Quad(int a, int b, int c, int d, bool outward)
    {
        if (a < 0 || b < 0 || c < 0 || d < 0) return;
        if (!outward) (b, d) = (d, b);
        if (Vector3.DistanceSquared(Points[a], Points[c]) <= Vector3.DistanceSquared(Points[b], Points[d]))
        {
            Triangles.Add((a, b, c, 0));
            Triangles.Add((a, c, d, 0));
        }
        else
        {
            Triangles.Add((a, b, d, 0));
            Triangles.Add((b, c, d, 0));
        }
    }

    /// Cuts all triangles along the line where "side" is 0, so that each lies on one side of it.
    public Surface Split(Func<Vector3, float> side, float snap = 0.0015f)
    {
        float[] sides = new float[Points.Count];
        for (int i = 0; i < sides.Length; i++) sides[i] = Math.Abs(side(Points[i])) < snap ? 0 : side(Points[i]);
        Dictionary<(int, int), int> cuts = [];
        List<(int A, int B, int C, int Region)> old = [.. Triangles];
        Triangles.Clear();
        int Middle(int a, int b)
        {
            if (a > b) (a, b) = (b, a);
            if (cuts.TryGetValue((a, b), out int known)) return known;
            Points.Add(Vector3.Lerp(Points[a], Points[b], sides[a] / (sides[a] - sides[b])));
            return cuts[(a, b)] = Points.Count - 1;
        }
        foreach (var (a, b, c, region) in old)
        {
            int[] p = [a, b, c];
            int before = 0, behind = 0;
            foreach (int i in p) { if (sides[i] > 0) before++; if (sides[i] < 0) behind++; }
            if (before == 0 || behind == 0) { Triangles.Add((a, b, c, region)); continue; }
            if (before + behind == 2)
            {
                // One corner lies on the line.
                int on = Array.FindIndex(p, i => sides[i] == 0), next = p[(on + 1) % 3], last = p[(on + 2) % 3],
                    cut = Middle(next, last);
                Triangles.Add((p[on], next, cut, region));
                Triangles.Add((p[on], cut, last, region));
                continue;
            }
            int alone = Array.FindIndex(p, i => sides[i] > 0 == (before == 1)), one = p[alone], two = p[(alone + 1) % 3],
                three = p[(alone + 2) % 3];
            int first = Middle(one, two), second = Middle(one, three);
            Triangles.Add((one, first, second, region));
            Triangles.Add((first, two, three, region));
            Triangles.Add((first, three, second, region));
        }
        return this;
    }

    /// Gives each triangle its region by the middle of it; below 0: it goes.
    public Surface Sort(Func<Vector3, int> region)
    {
        for (int i = 0; i < Triangles.Count; i++)
        {
            var (a, b, c, _) = Triangles[i];
            Triangles[i] = (a, b, c, region((Points[a] + Points[b] + Points[c]) / 3));
        }
        Triangles.RemoveAll(one => one.Region < 0);
        return this;
    }

    public Surface Copy()
    {
        Surface copy = new();
        copy.Points.AddRange(Points);
        copy.Triangles.AddRange(Triangles);
        return copy;
    }

    public void Add(Surface other)
    {
        int first = Points.Count;
        Points.AddRange(other.Points);
        foreach (var (a, b, c, region) in other.Triangles) Triangles.Add((a + first, b + first, c + first, region));
    }

    public Surface Mirrored(Func<int, int>? region = null)
    {
        Surface other = new();
        foreach (Vector3 p in Points) other.Points.Add(p with { X = -p.X });
        foreach (var (a, b, c, r) in Triangles) other.Triangles.Add((a, c, b, region?.Invoke(r) ?? r));
        return other;
    }

    /// What lies in front of all planes: side above 0.
    public Surface Within(params Func<Vector3, float>[] sides)
    {
        Surface part = Copy();
        foreach (var side in sides) part.Split(side, 1e-5f);
        return part.Sort(p => Array.TrueForAll(sides, side => side(p) >= 0) ? 0 : -1);
    }
}
