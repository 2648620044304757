namespace Engine;

/// <summary>A triangle mesh. Each triangle is visible from the side that Cross(b - a, c - a) points to.</summary>
public sealed class Mesh
{
    public Vector3[] Points { get; set; } = [];
    public Vector3[] Normals { get; set; } = [];
    public Vector2[] Uvs { get; set; } = [];
    /// <summary>A value for each vertex, "tint" in shaders: its colour, how far a seat sways, or which part of a kit it
    /// is.</summary>
    public Color[] Tints { get; set; } = [];
    public int[] Triangles { get; set; } = [];

    /// <summary>Four bones for each vertex, and their weights.</summary>
    public (byte A, byte B, byte C, byte D)[] Bones { get; set; } = [];
    public Vector4[] Weights { get; set; } = [];
    /// <summary>For each bone, the transform from the mesh to the bone in the bind pose.</summary>
    public Matrix4x4[] BindPoses { get; set; } = [];
    public string[] BoneNames { get; set; } = [];

    /// <summary>Start index in `Triangles` of each part with a material of its own. Empty: one material for the whole
    /// mesh.</summary>
    public int[] Parts { get; set; } = [];

    /// <summary>Simplified versions of the mesh: for models that are small on the screen, and for casting shadows.</summary>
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

    /// <summary>Must be called after any change to the data.</summary>
    public void Changed()
    {
        Version++;
        bounds = null;
    }

    const uint signature = 0x3148534d;

    /// <summary>Writes a mesh file, as the content tool does and `Assets.Load` reads.</summary>
    public void Write(Stream stream)
    {
        using BinaryWriter to = new(stream, System.Text.Encoding.UTF8, true);
        to.Write(signature);
        WriteArray(to, Points);
        WriteArray(to, Normals);
        WriteArray(to, Uvs);
        WriteArray(to, Tints);
        WriteArray(to, Triangles);
        WriteArray(to, Bones);
        WriteArray(to, Weights);
        WriteArray(to, BindPoses);
        WriteArray(to, Parts);
        to.Write(BoneNames.Length);
        foreach (string name in BoneNames) to.Write(name);
    }

    public static Mesh Read(Stream stream)
    {
        using BinaryReader from = new(stream, System.Text.Encoding.UTF8, true);
        if (from.ReadUInt32() != signature) throw new InvalidDataException("it is not a mesh file.");
        Mesh mesh = new()
        {
            Points = ReadArray<Vector3>(from), Normals = ReadArray<Vector3>(from), Uvs = ReadArray<Vector2>(from), Tints = ReadArray<Color>(from),
            Triangles = ReadArray<int>(from), Bones = ReadArray<(byte, byte, byte, byte)>(from), Weights = ReadArray<Vector4>(from),
            BindPoses = ReadArray<Matrix4x4>(from), Parts = ReadArray<int>(from),
        };
        mesh.BoneNames = new string[ReadCount(from)];
        for (int i = 0; i < mesh.BoneNames.Length; i++) mesh.BoneNames[i] = from.ReadString();
        int count = mesh.Points.Length;
        foreach (int point in mesh.Triangles)
            if ((uint)point >= (uint)count)
                throw new InvalidDataException("a triangle refers to a vertex that does not exist.");
        return mesh;
    }

    static void WriteArray<T>(BinaryWriter to, T[] values) where T : unmanaged
    {
        to.Write(values.Length);
        to.Write(System.Runtime.InteropServices.MemoryMarshal.AsBytes(values.AsSpan()));
    }

    static T[] ReadArray<T>(BinaryReader from) where T : unmanaged
    {
        T[] values = new T[ReadCount(from)];
        from.BaseStream.ReadExactly(System.Runtime.InteropServices.MemoryMarshal.AsBytes(values.AsSpan()));
        return values;
    }

    static int ReadCount(BinaryReader from)
    {
        const int maxCount = 1 << 24;
        int count = from.ReadInt32();
        return count is >= 0 and <= maxCount ? count : throw new InvalidDataException("the mesh file is damaged.");
    }
}
