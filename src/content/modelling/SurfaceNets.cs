using System.Numerics;

namespace Content;

/// <summary>Converts a solid to a mesh with the surface nets algorithm: samples the solid at the corners of small cells, and adds
/// one vertex in each cell that its surface passes through.</summary>
sealed class SurfaceNets
{
    /// <summary>Cells per side of a block. Far from the surface, one sample in the middle of a block is enough for all of its
    /// cells.</summary>
    const int blockSize = 6;

    readonly Solid solid;
    readonly Vector3 min;
    readonly float cell;
    readonly int nx, ny, nz;
    /// <summary>The sampled distances, negative inside the solid.</summary>
    readonly float[] distances;

    public SurfaceNets(Solid solid, Vector3 min, Vector3 max, float cell)
    {
        (this.solid, this.min, this.cell) = (solid, min, cell);
        nx = Count(max.X - min.X);
        ny = Count(max.Y - min.Y);
        nz = Count(max.Z - min.Z);
        distances = new float[nx * ny * nz];
        Parallel.For(0, (nz + blockSize - 1) / blockSize, layer =>
        {
            for (int y = 0; y < ny; y += blockSize)
                for (int x = 0; x < nx; x += blockSize) SampleBlock(x, y, layer * blockSize);
        });

        int Count(float length) => (int)MathF.Ceiling(length / cell) + 2;
    }

    int At(int x, int y, int z) => (z * ny + y) * nx + x;

    void SampleBlock(int x0, int y0, int z0)
    {
        float middle = solid(min + (new Vector3(x0, y0, z0) + new Vector3((blockSize - 1) / 2f)) * cell);
        bool far = MathF.Abs(middle) > cell * blockSize * 1.6f;
        for (int z = z0; z < Math.Min(nz, z0 + blockSize); z++)
            for (int y = y0; y < Math.Min(ny, y0 + blockSize); y++)
                for (int x = x0; x < Math.Min(nx, x0 + blockSize); x++)
                {
                    // The surface is closed at the walls of the box.
                    bool wall = x == 0 || y == 0 || z == 0 || x == nx - 1 || y == ny - 1 || z == nz - 1;
                    float value = far ? middle : solid(min + new Vector3(x, y, z) * cell);
                    distances[At(x, y, z)] = wall ? MathF.Max(value, cell / 2) : value;
                }
    }

    public Surface ToSurface()
    {
        Surface surface = new();
        int[] points = AddPoints(surface);
        Vector3[] exact = [.. surface.Points];
        Parallel.For(0, exact.Length, i =>
        {
            for (int step = 0; step < 2; step++)
                exact[i] -= Solids.Normal(solid, exact[i]) * Math.Clamp(solid(exact[i]), -cell, cell);
        });
        for (int i = 0; i < exact.Length; i++) surface.Points[i] = exact[i];
        AddFaces(surface, points);
        return surface;
    }

    /// <summary>Adds a vertex in each cell that the surface passes through. Returns their indexes by cell; -1: none.</summary>
    int[] AddPoints(Surface surface)
    {
        int[] points = new int[distances.Length];
        Array.Fill(points, -1);
        Span<float> corners = stackalloc float[8];
        for (int z = 0; z < nz - 1; z++)
            for (int y = 0; y < ny - 1; y++)
                for (int x = 0; x < nx - 1; x++)
                {
                    int inside = 0;
                    for (int i = 0; i < 8; i++)
                    {
                        corners[i] = distances[At(x + (i & 1), y + (i >> 1 & 1), z + (i >> 2))];
                        if (corners[i] < 0) inside++;
                    }
                    if (inside is 0 or 8) continue;
                    points[At(x, y, z)] = surface.Points.Count;
                    surface.Points.Add(min + (new Vector3(x, y, z) + FindMiddle(corners)) * cell);
                }
        return points;
    }

    /// <summary>The average of all points where the surface crosses an edge of the cell.</summary>
    static Vector3 FindMiddle(ReadOnlySpan<float> corners)
    {
        Vector3 sum = default;
        int crossings = 0;
        for (int i = 0; i < 8; i++)
            for (int bit = 1; bit < 8; bit <<= 1)
            {
                if ((i & bit) != 0 || corners[i] < 0 == corners[i | bit] < 0) continue;
                float t = corners[i] / (corners[i] - corners[i | bit]);
                sum += Corner(i) + Corner(bit) * t;
                crossings++;
            }
        return sum / crossings;

        static Vector3 Corner(int i) => new(i & 1, i >> 1 & 1, i >> 2);
    }

    /// <summary>Adds a quad for each edge that crosses the surface, between the vertices of the four cells around it.</summary>
    void AddFaces(Surface surface, int[] points)
    {
        int Point(int x, int y, int z) => points[At(x, y, z)];
        for (int z = 1; z < nz - 1; z++)
            for (int y = 1; y < ny - 1; y++)
                for (int x = 1; x < nx - 1; x++)
                {
                    bool isInside = distances[At(x, y, z)] < 0;
                    if (isInside != distances[At(x + 1, y, z)] < 0)
                        surface.AddQuad(Point(x, y - 1, z - 1), Point(x, y, z - 1), Point(x, y, z), Point(x, y - 1, z), isInside);
                    if (isInside != distances[At(x, y + 1, z)] < 0)
                        surface.AddQuad(Point(x - 1, y, z - 1), Point(x - 1, y, z), Point(x, y, z), Point(x, y, z - 1), isInside);
                    if (isInside != distances[At(x, y, z + 1)] < 0)
                        surface.AddQuad(Point(x - 1, y - 1, z), Point(x, y - 1, z), Point(x, y, z), Point(x - 1, y, z), isInside);
                }
    }
}
