namespace Engine;

/// <summary>Triangles. One is seen from the side to which Cross(b - a, c - a) points.</summary>
public sealed class Mesh
{
    public Vector3[] Points { get; set; } = [];
    public Vector3[] Normals { get; set; } = [];
    public Vector2[] Uvs { get; set; } = [];
    /// <summary>A colour for each point, "tint" in shaders: how far a seat sways, which part of a kit it is.</summary>
    public Color[] Tints { get; set; } = [];
    public int[] Triangles { get; set; } = [];

    /// <summary>Four bones for each point and how much each of them counts.</summary>
    public (byte A, byte B, byte C, byte D)[] Bones { get; set; } = [];
    public Vector4[] Weights { get; set; } = [];
    /// <summary>For each bone, from the mesh to the bone as the mesh was made.</summary>
    public Matrix4x4[] BindPoses { get; set; } = [];
    public string[] BoneNames { get; set; } = [];

    /// <summary>Where in Triangles each material's part begins; empty: one material for all.</summary>
    public int[] Parts { get; set; } = [];

    /// <summary>The same thing in fewer triangles: drawn where it is small, and to cast the shadow.</summary>
    public Mesh? Far { get; set; }
    public Mesh? Shadow { get; set; }

    (Vector3 Min, Vector3 Max)? bounds;
    internal GpuMesh? Gpu;
    internal int Version = 1, Id;

    public (Vector3 Min, Vector3 Max) Bounds
    {
        get
        {
            if (bounds is { } known) return known;
            if (Points.Length == 0) return default;
            Vector3 min = Points[0], max = min;
            foreach (Vector3 point in Points) (min, max) = (Vector3.Min(min, point), Vector3.Max(max, point));
            bounds = (min, max);
            return (min, max);
        }
        set => bounds = value;
    }

    /// <summary>After points, normals or anything else were written.</summary>
    public void Changed()
    {
        Version++;
        bounds = null;
    }

    const uint mark = 0x3148534d;

    /// <summary>The file of a mesh: what the content tool writes and Assets.Load reads.</summary>
    public void Write(Stream stream)
    {
        using BinaryWriter to = new(stream, System.Text.Encoding.UTF8, true);
        to.Write(mark);
        Array(to, Points);
        Array(to, Normals);
        Array(to, Uvs);
        Array(to, Tints);
        Array(to, Triangles);
        Array(to, Bones);
        Array(to, Weights);
        Array(to, BindPoses);
        Array(to, Parts);
        to.Write(BoneNames.Length);
        foreach (string name in BoneNames) to.Write(name);
    }

    public static Mesh Read(Stream stream)
    {
        using BinaryReader from = new(stream, System.Text.Encoding.UTF8, true);
        if (from.ReadUInt32() != mark) throw new InvalidDataException("This is no mesh file.");
        Mesh mesh = new()
        {
            Points = Array<Vector3>(from), Normals = Array<Vector3>(from), Uvs = Array<Vector2>(from), Tints = Array<Color>(from),
            Triangles = Array<int>(from), Bones = Array<(byte, byte, byte, byte)>(from), Weights = Array<Vector4>(from),
            BindPoses = Array<Matrix4x4>(from), Parts = Array<int>(from),
        };
        mesh.BoneNames = new string[Count(from)];
        for (int i = 0; i < mesh.BoneNames.Length; i++) mesh.BoneNames[i] = from.ReadString();
        int count = mesh.Points.Length;
        foreach (int point in mesh.Triangles)
            if ((uint)point >= (uint)count)
                throw new InvalidDataException("A triangle names a point that the mesh does not have.");
        return mesh;
    }

    static void Array<T>(BinaryWriter to, T[] values) where T : unmanaged
    {
        to.Write(values.Length);
        to.Write(System.Runtime.InteropServices.MemoryMarshal.AsBytes(values.AsSpan()));
    }

    static T[] Array<T>(BinaryReader from) where T : unmanaged
    {
        T[] values = new T[Count(from)];
        from.BaseStream.ReadExactly(System.Runtime.InteropServices.MemoryMarshal.AsBytes(values.AsSpan()));
        return values;
    }

    static int Count(BinaryReader from)
    {
        const int most = 1 << 24;
        int count = from.ReadInt32();
        return count is >= 0 and <= most ? count : throw new InvalidDataException("This mesh file is damaged.");
    }
}
