namespace Engine;

/// <summary>A triangle mesh. Each triangle is visible from the side that Cross(b - a, c - a) points to.</summary>
public sealed class Mesh
{
    public Vector3[] Vertices { get; set; } = [];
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
    public int[] PartStarts { get; set; } = [];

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
            if (Vertices.Length == 0) return default;
            Vector3 min = Vertices[0], max = min;
            foreach (Vector3 point in Vertices) (min, max) = (Vector3.Min(min, point), Vector3.Max(max, point));
            bounds = (min, max);
            return (min, max);
        }
        set => bounds = value;
    }

    /// <summary>Makes the renderer upload the mesh again. Must be called after any change to the data.</summary>
    public void MarkChanged()
    {
        Version++;
        bounds = null;
    }

    const uint signature = 0x3148534d;

    /// <summary>Writes the mesh in the format of .mesh files, which `Assets.Load` reads.</summary>
    public void Write(Stream stream)
    {
        using BinaryWriter writer = new(stream, System.Text.Encoding.UTF8, true);
        writer.Write(signature);
        WriteArray(writer, Vertices);
        WriteArray(writer, Normals);
        WriteArray(writer, Uvs);
        WriteArray(writer, Tints);
        WriteArray(writer, Triangles);
        WriteArray(writer, Bones);
        WriteArray(writer, Weights);
        WriteArray(writer, BindPoses);
        WriteArray(writer, PartStarts);
        writer.Write(BoneNames.Length);
        foreach (string name in BoneNames) writer.Write(name);
    }

    public static Mesh Read(Stream stream)
    {
        using BinaryReader reader = new(stream, System.Text.Encoding.UTF8, true);
        if (reader.ReadUInt32() != signature) throw new InvalidDataException("it is not a mesh file.");
        Mesh mesh = new()
        {
            Vertices = ReadArray<Vector3>(reader), Normals = ReadArray<Vector3>(reader), Uvs = ReadArray<Vector2>(reader),
            Tints = ReadArray<Color>(reader),
            Triangles = ReadArray<int>(reader), Bones = ReadArray<(byte, byte, byte, byte)>(reader),
            Weights = ReadArray<Vector4>(reader), BindPoses = ReadArray<Matrix4x4>(reader), PartStarts = ReadArray<int>(reader),
        };
        mesh.BoneNames = new string[ReadCount(reader)];
        for (int i = 0; i < mesh.BoneNames.Length; i++) mesh.BoneNames[i] = reader.ReadString();
        int count = mesh.Vertices.Length;
        foreach (int vertex in mesh.Triangles)
            if ((uint)vertex >= (uint)count)
                throw new InvalidDataException("a triangle refers to a vertex that does not exist.");
        return mesh;
    }

    static void WriteArray<T>(BinaryWriter writer, T[] values) where T : unmanaged
    {
        writer.Write(values.Length);
        writer.Write(System.Runtime.InteropServices.MemoryMarshal.AsBytes(values.AsSpan()));
    }

    static T[] ReadArray<T>(BinaryReader reader) where T : unmanaged
    {
        T[] values = new T[ReadCount(reader)];
        reader.BaseStream.ReadExactly(System.Runtime.InteropServices.MemoryMarshal.AsBytes(values.AsSpan()));
        return values;
    }

    static int ReadCount(BinaryReader reader)
    {
        const int maxCount = 1 << 24;
        int count = reader.ReadInt32();
        return count is >= 0 and <= maxCount ? count : throw new InvalidDataException("the mesh file is damaged.");
    }
}
