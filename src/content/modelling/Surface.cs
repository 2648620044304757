using System.Numerics;

namespace Content;

/// <summary>An editable mesh. Each triangle belongs to a region, the part of the texture that it shows.</summary>
sealed class Surface
{
    public readonly List<Vector3> Points = [];
    public readonly List<(int A, int B, int C, int Region)> Triangles = [];

    /// <summary>Computes the vertex normals, weighted by the area of the triangles. Triangles of the region `lining` have almost
    /// no weight.</summary>
    public Vector3[] VertexNormals(int lining = -1)
    {
        Vector3[] normals = new Vector3[Points.Count];
        foreach (var (a, b, c, region) in Triangles)
        {
            Vector3 face = Vector3.Cross(Points[b] - Points[a], Points[c] - Points[a]);
            if (region == lining) face *= 0.05f;
            normals[a] += face; normals[b] += face; normals[c] += face;
        }
        for (int i = 0; i < normals.Length; i++)
            normals[i] = normals[i].LengthSquared() < 1e-20f ? Vector3.UnitY : Vector3.Normalize(normals[i]);
        return normals;
    }

    /// <summary>Converts the part of a solid within a box to a mesh, in cells of `cell` metres.</summary>
    public static Surface Of(Solid solid, Vector3 min, Vector3 max, float cell) =>
        new SurfaceNets(solid, min, max, cell).ToSurface();

    /// <summary>Adds two triangles between four corners. Does nothing if a corner is missing (below 0).</summary>
    public void AddQuad(int a, int b, int c, int d, bool outward)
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

    /// <summary>Cuts all triangles along the line where `side` is 0, so that none extends to both sides of it.</summary>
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

    /// <summary>Assigns a region to each triangle by its centre. Triangles with a region below 0 are removed.</summary>
    public Surface AssignRegions(Func<Vector3, int> region)
    {
        for (int i = 0; i < Triangles.Count; i++)
        {
            var (a, b, c, _) = Triangles[i];
            Triangles[i] = (a, b, c, region((Points[a] + Points[b] + Points[c]) / 3));
        }
        Triangles.RemoveAll(triangle => triangle.Region < 0);
        return this;
    }

    /// <summary>Cuts the surface where `side` is 0, and assigns the region `to` to everything where it is positive, or only to
    /// such parts of the region `from`.</summary>
    public void Divide(Func<Vector3, float> side, int to, int? from = null)
    {
        Split(side);
        for (int i = 0; i < Triangles.Count; i++)
        {
            var (a, b, c, region) = Triangles[i];
            if ((from ?? region) == region && side((Points[a] + Points[b] + Points[c]) / 3) > 0) Triangles[i] = (a, b, c, to);
        }
    }

    /// <summary>Smooths open edges: moves each vertex towards the middle of its neighbours.</summary>
    public void SmoothEdges(Func<Vector3, bool> where)
    {
        HashSet<(int From, int To)> open = [];
        foreach (var (a, b, c, _) in Triangles)
            foreach (var (from, to) in ((int, int)[])[(a, b), (b, c), (c, a)])
                if (!open.Remove((to, from))) open.Add((from, to));
        open.RemoveWhere(edge => !where(Points[edge.From]) || !where(Points[edge.To]));
        for (int i = 0; i < 16; i++)
        {
            Dictionary<int, Vector3> before = open.ToDictionary(edge => edge.To, edge => Points[edge.From]);
            foreach (var (point, next) in open.ToDictionary(edge => edge.From, edge => Points[edge.To]))
                if (before.TryGetValue(point, out Vector3 last))
                    Points[point] = Vector3.Lerp(Points[point], (last + next) / 2, 0.6f);
        }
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

    /// <summary>The part of the mesh for which all `sides` are positive.</summary>
    public Surface Within(params Func<Vector3, float>[] sides)
    {
        Surface part = Copy();
        foreach (var side in sides) part.Split(side, 1e-5f);
        return part.AssignRegions(p => Array.TrueForAll(sides, side => side(p) >= 0) ? 0 : -1);
    }
}
