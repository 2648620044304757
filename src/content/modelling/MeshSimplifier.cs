/*
 * Collapses edges of a copied surface, cheapest first, until the triangle count reaches a target
 * or no candidate is left. Simplify starts it: the constructor lists the triangles around each
 * vertex, then Run sums plane quadrics per vertex, queues the edges and works through the queue.
 * Collapse merges one vertex into another and queues the survivor's edges again, so outdated
 * entries stay in the queue and are told apart by version numbers. Triangle indexes must not shift
 * meanwhile, so removed triangles are only marked until Run compacts both lists at the end.
 */
using System.Numerics;

namespace Content;

/// <summary>Reduces the number of triangles by collapsing the edges that change the shape least (quadric error metrics). Borders
/// between regions stay in place.</summary>
sealed class MeshSimplifier
{
    /// <summary>The sum of squared distances to a set of planes.</summary>
    struct Quadric
    {
        /// <summary>
        /// The upper half of a symmetric 4x4 matrix. The lower half would be equal, so Error counts
        /// the mixed terms twice.
        /// </summary>
        double xx, xy, xz, xw, yy, yz, yw, zz, zw, ww;

        /// <summary>
        /// The normal must have length 1, or Error would not measure squared distance times weight.
        /// </summary>
        public void Add(Vector3 normal, Vector3 through, double weight)
        {
            double x = normal.X, y = normal.Y, z = normal.Z, w = -Vector3.Dot(normal, through);
            xx += weight * x * x; xy += weight * x * y; xz += weight * x * z; xw += weight * x * w;
            yy += weight * y * y; yz += weight * y * z; yw += weight * y * w;
            zz += weight * z * z; zw += weight * z * w; ww += weight * w * w;
        }

        public void Add(in Quadric o)
        {
            xx += o.xx; xy += o.xy; xz += o.xz; xw += o.xw; yy += o.yy; yz += o.yz; yw += o.yw; zz += o.zz; zw += o.zw;
            ww += o.ww;
        }

        /// <summary>
        /// Example: the plane z = 1 with weight 2 gives zz = 2, zw = -2, ww = 2. At z = 3 the sum
        /// is 18 - 12 + 2 = 8, which is 2 times the squared distance 4.
        /// </summary>
        public readonly double Error(Vector3 p) =>
            xx * p.X * p.X + 2 * xy * p.X * p.Y + 2 * xz * p.X * p.Z + 2 * xw * p.X + yy * p.Y * p.Y
                + 2 * yz * p.Y * p.Z + 2 * yw * p.Y
            + zz * p.Z * p.Z + 2 * zw * p.Z + ww;

        /// <summary>
        /// Solves for the point where the gradient of Error is zero, using the cofactors of the 3x3
        /// part. The result is null if the planes leave a direction nearly free, as on a flat area
        /// or along a straight crease.
        /// </summary>
        public readonly Vector3? Minimum()
        {
            double a = yy * zz - yz * yz, b = xz * yz - xy * zz, c = xy * yz - xz * yy, all = xx * a + xy * b + xz * c;
            double size = xx + yy + zz;
            // The determinant grows with the cube of the weights, so the limit does too and works
            // at any mesh scale.
            if (Math.Abs(all) < 1e-5 * size * size * size) return null;
            double d = xx * zz - xz * xz, e = xy * xz - xx * yz, f = xx * yy - xy * xy;
            return new((float)(-(a * xw + b * yw + c * zw) / all), (float)(-(b * xw + d * yw + e * zw) / all),
                (float)(-(c * xw + e * yw + f * zw) / all));
        }
    }

    readonly Surface surface;
    readonly List<int>[] trianglesAt;
    readonly Quadric[] quadrics;
    /// <summary>
    /// Goes up when a vertex takes in another and becomes -1 when it is merged away. Queue entries
    /// hold versions from 0 up, so those of a merged vertex can't match again.
    /// </summary>
    readonly int[] version;
    readonly bool[] isRemoved;
    readonly float[] importance;
    readonly PriorityQueue<(int A, int B, int VersionA, int VersionB, Vector3 To), (double, long)> queue = new();
    /// <summary>
    /// Breaks ties between equal costs by age, because PriorityQueue promises no order for them.
    /// </summary>
    long order;
    int remaining;

    MeshSimplifier(Surface surface, Func<Vector3, float>? detail)
    {
        this.surface = surface;
        int count = surface.Points.Count;
        trianglesAt = new List<int>[count];
        for (int i = 0; i < count; i++) trianglesAt[i] = [];
        quadrics = new Quadric[count];
        version = new int[count];
        isRemoved = new bool[surface.Triangles.Count];
        this.importance = new float[count];
        // A higher value makes errors near this point cost more, so its edges collapse later.
        // Without `detail` each point counts 1.
        for (int i = 0; i < count; i++) this.importance[i] = detail?.Invoke(surface.Points[i]) ?? 1;
        remaining = surface.Triangles.Count;
        for (int i = 0; i < surface.Triangles.Count; i++)
        {
            var (a, b, c, _) = surface.Triangles[i];
            trianglesAt[a].Add(i); trianglesAt[b].Add(i); trianglesAt[c].Add(i);
        }
    }

    public static Surface Simplify(Surface from, int triangles, Func<Vector3, float>? detail = null)
    {
        Surface surface = from.Copy();
        // A triangle with a repeated corner would be listed twice at that vertex and upset the
        // edge counts in IsBorder.
        surface.Triangles.RemoveAll(triangle => triangle.A == triangle.B || triangle.B == triangle.C || triangle.C == triangle.A);
        new MeshSimplifier(surface, detail).Run(triangles);
        return surface;
    }

    /// <summary>
    /// An edge is a border unless exactly two triangles of the same region share it. Open edges
    /// (one triangle) and edges with three or more triangles count too.
    /// </summary>
    bool IsBorder(int a, int b)
    {
        int count = 0, region = -1;
        bool mixed = false;
        foreach (int t in trianglesAt[a])
        {
            var triangle = surface.Triangles[t];
            if (triangle.A != b && triangle.B != b && triangle.C != b) continue;
            mixed |= region >= 0 && triangle.Region != region;
            region = triangle.Region;
            count++;
        }
        return mixed || count != 2;
    }

    /// <summary>
    /// The result is sorted and free of duplicates; Collapse relies on the order for its binary
    /// search.
    /// </summary>
    int[] Neighbours(int a)
    {
        int[] all = new int[trianglesAt[a].Count * 2];
        int count = 0;
        foreach (int t in trianglesAt[a])
        {
            var triangle = surface.Triangles[t];
            if (triangle.A != a) all[count++] = triangle.A;
            if (triangle.B != a) all[count++] = triangle.B;
            if (triangle.C != a) all[count++] = triangle.C;
        }
        Array.Sort(all, 0, count);
        int kept = 0;
        for (int i = 0; i < count; i++) if (i == 0 || all[i] != all[i - 1]) all[kept++] = all[i];
        return all[..kept];
    }

    /// <summary>
    /// The number of border edges at a vertex: 0 is the interior, 2 is a point along a border line,
    /// and other counts mark an end or a junction, which Enqueue holds in place.
    /// </summary>
    int BorderCount(int a)
    {
        // Inside a region, each neighbour belongs to two of the triangles around this vertex, so the XOR of all indexes is 0.
        int region = -1, odd = 0;
        bool mixed = false;
        foreach (int t in trianglesAt[a])
        {
            var triangle = surface.Triangles[t];
            mixed |= region >= 0 && triangle.Region != region;
            region = triangle.Region;
            odd ^= triangle.A ^ triangle.B ^ triangle.C ^ a;
        }
        if (!mixed && odd == 0) return 0;
        int count = 0;
        foreach (int b in Neighbours(a)) if (IsBorder(a, b)) count++;
        return count;
    }

    void Run(int targetCount)
    {
        for (int i = 0; i < surface.Triangles.Count; i++)
        {
            var (a, b, c, _) = surface.Triangles[i];
            Vector3 pa = surface.Points[a], pb = surface.Points[b], pc = surface.Points[c],
                cross = Vector3.Cross(pb - pa, pc - pa);
            float area = cross.Length();
            if (area < 1e-14f) continue;
            Vector3 normal = cross / area;
            // `area` is twice the triangle's area. Weighting by it keeps many small triangles from
            // outweighing one large one.
            foreach (int p in (int[])[a, b, c]) quadrics[p].Add(normal, pa, area * importance[p]);
            foreach (var (from, to) in ((int, int)[])[(a, b), (b, c), (c, a)])
            {
                if (!IsBorder(from, to)) continue;
                // A plane through the border edge, at right angles to the triangle. On a flat
                // sheet the triangle planes see no error in sideways moves, so this wall is what
                // holds the outline. For an edge of 0.1 its weight is 0.04, against 0.01 for a
                // right triangle with legs of 0.1.
                Vector3 along = surface.Points[to] - surface.Points[from], wall = Vector3.Cross(along, normal);
                float length = wall.Length();
                if (length < 1e-9f) continue;
                quadrics[from].Add(wall / length, surface.Points[from], along.LengthSquared() * 4 * importance[from]);
                quadrics[to].Add(wall / length, surface.Points[from], along.LengthSquared() * 4 * importance[to]);
            }
        }
        // Costs need the finished quadrics, so this can't join the loop above. `a < b` queues each
        // edge once.
        for (int a = 0; a < trianglesAt.Length; a++)
            foreach (int b in Neighbours(a)) if (a < b) Enqueue(a, b);
        // The result can stay above the target, since Collapse may refuse an edge and the queue
        // may run empty.
        while (remaining > targetCount && queue.TryDequeue(out var edge, out _))
            if (version[edge.A] == edge.VersionA && version[edge.B] == edge.VersionB) Collapse(edge.A, edge.B, edge.To);
        List<(int A, int B, int C, int Region)> kept = [];
        for (int i = 0; i < isRemoved.Length; i++) if (!isRemoved[i]) kept.Add(surface.Triangles[i]);
        surface.Triangles.Clear();
        int[] newIndex = new int[surface.Points.Count];
        Array.Fill(newIndex, -1);
        List<Vector3> used = [];
        // Numbers points by first use, so points without triangles drop out and indexes differ
        // from those of the input.
        int NewIndexOf(int p)
        {
            if (newIndex[p] >= 0) return newIndex[p];
            used.Add(surface.Points[p]);
            return newIndex[p] = used.Count - 1;
        }
        foreach (var (a, b, c, region) in kept) surface.Triangles.Add((NewIndexOf(a), NewIndexOf(b), NewIndexOf(c), region));
        surface.Points.Clear();
        surface.Points.AddRange(used);
    }

    void Enqueue(int a, int b)
    {
        int seamsA = BorderCount(a), seamsB = BorderCount(b);
        Vector3 pa = surface.Points[a], pb = surface.Points[b];
        Quadric sum = quadrics[a];
        sum.Add(quadrics[b]);
        Vector3 to;
        bool fixedA = seamsA is not (0 or 2), fixedB = seamsB is not (0 or 2);
        if (fixedA && fixedB) return;
        // Both ends lie on borders but the edge crosses between them; collapsing it would pinch
        // the borders together.
        if (seamsA > 0 && seamsB > 0 && !IsBorder(a, b)) return;
        // A border vertex must not move for an interior one, and a junction must not move at all,
        // so the other end goes to it.
        if (fixedA || seamsA > 0 && seamsB == 0) to = pa;
        else if (fixedB || seamsB > 0 && seamsA == 0) to = pb;
        else
        {
            // The minimum may lie far away if the planes are almost parallel, so it is used only
            // within one edge length of the middle. An end point wins if its error is lower.
            to = (pa + pb) / 2;
            if (sum.Minimum() is { } best && Vector3.Distance(best, to) < Vector3.Distance(pa, pb)) to = best;
            foreach (Vector3 other in (Vector3[])[pa, pb])
                if (sum.Error(other) < sum.Error(to)) to = other;
        }
        // Prefer short edges: long thin triangles look bad when they bend.
        double cost = Math.Max(0, sum.Error(to)) + 1e-7 * Vector3.DistanceSquared(pa, pb) * (importance[a] + importance[b]);
        // Rounding can push the error slightly below 0, hence the Max in the cost.
        queue.Enqueue((a, b, version[a], version[b], to), (cost, order++));
    }

    void Collapse(int a, int b, Vector3 to)
    {
        int[] ofA = Neighbours(a), ofB = Neighbours(b);
        int common = 0, shared = 0;
        foreach (int p in ofA) if (Array.BinarySearch(ofB, p) >= 0) common++;
        foreach (int t in trianglesAt[a])
        {
            var triangle = surface.Triangles[t];
            if (triangle.A == b || triangle.B == b || triangle.C == b) shared++;
        }
        // Each triangle on the edge accounts for one common neighbour, so an interior edge has 2
        // and 2. An extra common neighbour means that the collapse would fold the mesh onto
        // itself. The limit of 4 keeps at least a tetrahedron.
        if (common != shared || remaining <= 4) return;
        foreach (int end in (int[])[a, b])
            foreach (int t in trianglesAt[end])
            {
                var triangle = surface.Triangles[t];
                if ((triangle.A == a || triangle.B == a || triangle.C == a)
                    && (triangle.A == b || triangle.B == b || triangle.C == b)) continue;
                Vector3 A = surface.Points[triangle.A], B = surface.Points[triangle.B], C = surface.Points[triangle.C],
                    before = Vector3.Cross(B - A, C - A);
                if (triangle.A == end) A = to; else if (triangle.B == end) B = to; else C = to;
                Vector3 after = Vector3.Cross(B - A, C - A);
                float l = before.Length() * after.Length();
                // Refuses if a face would turn by more than about 75 degrees (cosine 0.25) or, for
                // tiny faces, shrink to nothing. Nothing has changed yet, so returning here leaves
                // the mesh intact.
                if (l > 1e-16f ? Vector3.Dot(before, after) < 0.25f * l : after.Length() < 1e-12f) return;
            }
        surface.Points[a] = to;
        quadrics[a].Add(quadrics[b]);
        importance[a] = MathF.Max(importance[a], importance[b]);
        foreach (int t in trianglesAt[b])
        {
            var triangle = surface.Triangles[t];
            if (triangle.A == a || triangle.B == a || triangle.C == a)
            {
                isRemoved[t] = true;
                remaining--;
                // The list of `b` is being enumerated and must not change here; it is cleared
                // after the loop.
                foreach (int p in (int[])[triangle.A, triangle.B, triangle.C]) if (p != b) trianglesAt[p].Remove(t);
                continue;
            }
            surface.Triangles[t] = (Replaced(triangle.A), Replaced(triangle.B), Replaced(triangle.C), triangle.Region);
            trianglesAt[a].Add(t);
        }
        trianglesAt[b].Clear();
        version[b] = -1;
        version[a]++;
        // Old entries for these edges are void now that the version of `a` has changed, so each
        // needs a new cost.
        foreach (int p in Neighbours(a)) Enqueue(a, p);

        int Replaced(int point) => point == b ? a : point;
    }
}
