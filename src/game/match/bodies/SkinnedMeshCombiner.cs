namespace Game;

/// <summary>Merges the parts of a player's model into one, which is faster to draw. Players with the same parts share the
/// mesh.</summary>
public sealed class SkinnedMeshCombiner : Component
{
    static readonly Dictionary<string, WeakReference<Mesh>> combined = [];
    static long meshCount;
    static readonly System.Runtime.CompilerServices.ConditionalWeakTable<Mesh, object> meshIds = new();

    /// <summary>Merges the parts of a model, except for heads, parts that are only drawn at close range, and the captain's
    /// armband unless `keepLeader`.</summary>
    public void CombineMeshes(Node root, bool keepLeader = false)
    {
        Model[] parts =
            [.. root.All<Model>().Where(part => part.Bones.Length > 0 && part.Mesh != null && part.Least == 0
                && IsPart(part.Node, keepLeader))];
        CombineRenderers(root, parts);
    }

    static bool IsPart(Node node, bool keepLeader) =>
        node.Parent?.Name != "head_skin" && (keepLeader || node.Name != "leader")
            && node.Name is not ("wrister" or "label01" or "label03");

    internal static Model CombineRenderers(Node root, Model[] parts)
    {
        if (parts.Length == 0) return root.Find<Model>() ?? root.Add<Model>();
        Mesh mesh = GetCombinedMesh(parts);
        Material[] materials = [.. parts.Select(part => part.Material)];
        Dictionary<string, Node> nodes = [];
        foreach (Model part in parts)
            foreach (var (name, bone) in part.Mesh!.BoneNames.Zip(part.Bones)) nodes.TryAdd(name, bone);
        Node[] bones = [.. mesh.BoneNames.Select(name => nodes[name])];
        bool casts = parts.Any(part => part.Casts);
        foreach (Model part in parts) part.Destroy();

        Model target = root.Components.OfType<Model>().FirstOrDefault() ?? root.Add<Model>();
        target.Mesh = mesh;
        target.Materials = materials;
        target.Bones = bones;
        target.Casts = casts;
        return target;
    }

    static Mesh GetCombinedMesh(Model[] parts)
    {
        string key = string.Join(' ', parts.Select(part => meshIds.GetValue(part.Mesh!, _ => ++meshCount)));
        if (combined.TryGetValue(key, out var known) && known.TryGetTarget(out Mesh? mesh)) return mesh;
        Mesh[] level = [.. parts.Select(part => part.Mesh!)];
        Mesh last = mesh = Merge(level);
        while (level.All(part => part.Far != null))
        {
            level = [.. level.Select(part => part.Far!)];
            last = last.Far = Merge(level, mesh);
        }
        // One of the parts casts the shadow of the whole model.
        if (Array.Find(parts, part => part.Mesh!.Shadow != null) is { Mesh: { } whole })
            mesh.Shadow = MapShadow(whole.Shadow!, whole, mesh);
        // Remove meshes that have been garbage-collected since earlier matches.
        foreach (var (old, made) in combined)
            if (!made.TryGetTarget(out _)) combined.Remove(old);
        combined[key] = new(mesh);
        return mesh;
    }

    /// <summary>Maps the shadow mesh of a part to the bones of the merged mesh.</summary>
    static Mesh MapShadow(Mesh body, Mesh part, Mesh all)
    {
        byte[] indices = GetBoneIndices(part, [.. all.BoneNames], [.. all.BindPoses]);
        return new()
        {
            Vertices = body.Vertices, Normals = body.Normals, Uvs = body.Uvs, Tints = body.Tints, Triangles = body.Triangles,
            Bones = [.. body.Bones.Select(vertex => MapBones(vertex, indices))], Weights = body.Weights,
            BindPoses = all.BindPoses, BoneNames = all.BoneNames, Far = body.Far is { } far ? MapShadow(far, part, all) : null,
        };
    }

    static (byte, byte, byte, byte) MapBones((byte A, byte B, byte C, byte D) bones, byte[] indices) =>
        (indices[bones.A], indices[bones.B], indices[bones.C], indices[bones.D]);

    /// <summary>Returns the index of each of the part's bones in the merged mesh. Appends new bones to `names` and
    /// `bindPoses`.</summary>
    static byte[] GetBoneIndices(Mesh part, List<string> names, List<Matrix4x4> bindPoses)
    {
        byte[] indices = new byte[part.BoneNames.Length];
        for (int i = 0; i < indices.Length; i++)
        {
            int index = 0;
            while (index < names.Count && (names[index] != part.BoneNames[i] || bindPoses[index] != part.BindPoses[i])) index++;
            if (index == names.Count)
            {
                names.Add(part.BoneNames[i]);
                bindPoses.Add(part.BindPoses[i]);
            }
            indices[i] = (byte)index;
        }
        return indices;
    }

    /// <summary>Merges parts into one mesh. Bones that are equal in several parts are merged, too, since each bone costs time in
    /// every frame. `near`: a more detailed version of the same model, whose bone order is used.</summary>
    internal static Mesh Merge(Mesh[] parts, Mesh? near = null)
    {
        List<Vector3> points = [], normals = [];
        List<Vector2> uvs = [];
        List<Color> tints = [];
        List<int> triangles = [], starts = [];
        List<(byte, byte, byte, byte)> bones = [];
        List<Vector4> weights = [];
        List<Matrix4x4> bindPoses = [.. near?.BindPoses ?? []];
        List<string> boneNames = [.. near?.BoneNames ?? []];
        foreach (Mesh part in parts)
        {
            if (part.Weights.Length != part.Vertices.Length || part.BindPoses.Length < part.BoneNames.Length)
                throw new InvalidDataException("A part of a player's model lacks bones or weights.");
            int first = points.Count;
            byte[] indices = GetBoneIndices(part, boneNames, bindPoses);
            starts.Add(triangles.Count);
            points.AddRange(part.Vertices);
            normals.AddRange(Filled(part.Normals, part.Vertices.Length));
            uvs.AddRange(Filled(part.Uvs, part.Vertices.Length));
            tints.AddRange(part.Tints.Length > 0 ? part.Tints : Enumerable.Repeat(Color.One, part.Vertices.Length));
            triangles.AddRange(part.Triangles.Select(point => point + first));
            bones.AddRange(part.Bones.Select(vertex => MapBones(vertex, indices)));
            weights.AddRange(part.Weights);
        }
        return new Mesh
        {
            Vertices = [.. points], Normals = [.. normals], Uvs = [.. uvs], Tints = [.. tints], Triangles = [.. triangles],
            PartStarts = [.. starts], Bones = [.. bones], Weights = [.. weights], BoneNames = [.. boneNames],
            // If both meshes share this array, the renderer calculates the bones' transforms only once.
            BindPoses = bindPoses.Count == near?.BindPoses.Length ? near.BindPoses : [.. bindPoses],
        };

        static T[] Filled<T>(T[] values, int count) => values.Length == count ? values : new T[count];
    }
}
