namespace Engine;

/// <summary>A model, or one part of it, with its material.</summary>
struct RenderItem
{
    internal Mesh Mesh;
    internal Material Material;
    internal ShaderFile File;
    internal Model? Model;
    internal Matrix4x4 Transform;
    /// <summary>The part of the mesh; -1: all of it.</summary>
    internal int Part;
    internal int MeshId;
    internal long BatchKey;
    internal float Distance;
}

/// <summary>The models that a camera sees, in drawing order.</summary>
static class RenderQueue
{
    internal static readonly List<RenderItem> Opaque = [], Transparent = [], ShadowCasters = [];
    static readonly List<(Mesh Mesh, Matrix4x4 Transform, Material Material, int Layer)> singleDraws = [];
    static int lastMeshId;

    /// <summary>Whether an animated model that casts a shadow is large on the screen, as in close-ups.</summary>
    internal static bool HasLargeCaster { get; private set; }

    /// <summary>Adds a mesh without a node, for this tick only.</summary>
    internal static void DrawOnce(Mesh mesh, Matrix4x4 transform, Material material, int layer) =>
        singleDraws.Add((mesh, transform, material, layer));

    /// <summary>Drops what was drawn for one tick only.</summary>
    internal static void ClearSingleDraws() => singleDraws.Clear();

    /// <summary>Fills the queue for a camera, after its light was chosen.</summary>
    internal static void Fill(Camera camera, in Matrix4x4 viewProjection)
    {
        Opaque.Clear();
        Transparent.Clear();
        ShadowCasters.Clear();
        HasLargeCaster = false;
        Vector3 eye = camera.Node.WorldPosition;
        // Sizes on the screen, in pixels.
        const float maxVeryFarSize = 130, minLargeSize = 300;
        float focal = camera.FocalLength, maxFarSize = Quality.Level switch { 0 => 100000, 1 => 300, _ => 90 };
        foreach (Model model in Model.All)
        {
            if (!camera.CanSee(model.Node)) continue;
            if (model.Mesh is not { } mesh || mesh.Triangles.Length == 0) continue;
            bool isSkinned = model.Bones.Length > 0;
            Matrix4x4 transform = isSkinned ? Matrix4x4.Identity : model.Node.World;
            var (min, max) = mesh.Bounds;
            var (center, radius) = GetBoundingSphere(model, transform, min, max);
            float distance = Vector3.Distance(center, eye);
            // Long objects, such as a block of spectators, are also tested by their bounding box, as their bounding sphere is
            // much larger. The margin is for shaders that move the vertices a little.
            bool isVisible = IsInFrustum(viewProjection, center, radius) && (isSkinned
                || IsInFrustum(transform * viewProjection, (min + max) / 2, (max - min) / 2 + Vector3.One));
            float pixels = camera.Height > 0 ? float.MaxValue : radius * 2 * focal / MathF.Max(distance, 0.01f);
            bool isFar = pixels < (Quality.Level == 1 && model.FarBelow > 0 ? model.FarBelow : maxFarSize);
            bool isVeryFar = pixels < MathF.Min(maxFarSize / 2, maxVeryFarSize);
            if (pixels < model.Least) continue;
            bool castsShadow = model.Casts && ((Lighting.Sun?.Layers ?? -1) >> model.Node.Layer & 1) != 0;
            if (castsShadow && distance < Quality.ShadowDistance && !(isFar && model.FarBelow > 0)
                && Quality.Shadows != Shadows.None && PlanarShadows.IsVisible(viewProjection, center, radius))
            {
                Mesh shadowMesh = mesh.Shadow ?? (isFar ? mesh.Far : null) ?? mesh;
                if (isVeryFar && !Quality.DetailedShadows) shadowMesh = shadowMesh.Far ?? shadowMesh;
                AddShadow(shadowMesh, model, transform, camera);
                HasLargeCaster |= isSkinned && pixels > minLargeSize;
            }
            if (!isVisible) continue;
            if (isFar) mesh = mesh.Far ?? mesh;
            if (isVeryFar) mesh = mesh.Far ?? mesh;
            int parts = Math.Max(1, mesh.PartStarts.Length);
            for (int part = 0; part < parts; part++)
                Add(model.Materials[Math.Min(part, model.Materials.Length - 1)], mesh, parts == 1 ? -1 : part, model, transform,
                    distance, camera);
        }
        foreach (var (mesh, transform, material, layer) in singleDraws)
            if ((camera.Layers >> layer & 1) != 0 && mesh.Triangles.Length > 0)
                Add(material, mesh, 0, null, transform, Vector3.Distance(transform.Translation, eye), camera);
        Opaque.Sort(ByBatch);
        ShadowCasters.Sort(ByBatch);
        Transparent.Sort(BackToFront);
    }

    /// <summary>Returns the bounding sphere of a model, wherever its bones are.</summary>
    static (Vector3 Middle, float Radius) GetBoundingSphere(Model model, in Matrix4x4 transform, Vector3 min, Vector3 max)
    {
        float radius = (max - min).Length() / 2;
        Vector3 center = default;
        for (int i = 0; i < model.Bones.Length; i++) center += model.GetBoneTransform(i).Translation;
        if (model.Bones.Length > 0) return (center / model.Bones.Length, radius);
        float scale = MathF.Max(new Vector3(transform.M11, transform.M12, transform.M13).Length(), MathF.Max(
            new Vector3(transform.M21, transform.M22, transform.M23).Length(),
            new Vector3(transform.M31, transform.M32, transform.M33).Length()));
        return (Vector3.Transform((min + max) / 2, transform), radius * scale);
    }

    static readonly Comparison<RenderItem> ByBatch = static (a, b) =>
    {
        int order = a.Material.Queue.CompareTo(b.Material.Queue);
        if (order == 0) order = a.BatchKey.CompareTo(b.BatchKey);
        if (order == 0) order = a.MeshId.CompareTo(b.MeshId);
        return order != 0 ? order : a.Distance.CompareTo(b.Distance);
    };

    /// <summary>Sorts transparent models by distance, the farthest first. Decals come before them, in any order: they lie on
    /// opaque surfaces, so the depth buffer already hides those that are behind something.</summary>
    static readonly Comparison<RenderItem> BackToFront = static (a, b) =>
    {
        int order = a.Material.Queue.CompareTo(b.Material.Queue);
        if (order == 0) order = IsDecal(b).CompareTo(IsDecal(a));
        return order != 0 ? order : IsDecal(a) ? ByBatch(a, b) : b.Distance.CompareTo(a.Distance);
    };

    static bool IsDecal(in RenderItem item) => item.Material.Blend is Blend.Decal or Blend.Light;

    static void AddShadow(Mesh mesh, Model model, in Matrix4x4 transform, Camera camera)
    {
        ShaderFile file = ShaderFile.Find(camera.Shader ?? model.Material.Shader);
        ShadowCasters.Add(new()
        {
            Mesh = mesh, Material = model.Material, File = file, Model = model, Transform = transform, Part = -1,
            MeshId = GetMeshId(mesh), BatchKey = file.Id,
        });
    }

    static void Add(Material material, Mesh mesh, int part, Model? model, in Matrix4x4 transform, float distance, Camera camera)
    {
        ShaderFile file = ShaderFile.Find(camera.Shader ?? material.Shader);
        (material.Blend is Blend.Alpha or Blend.Decal or Blend.Add or Blend.Light ? Transparent : Opaque).Add(new()
        {
            Mesh = mesh, Material = material, File = file, Model = model, Transform = transform,
            Part = mesh.PartStarts.Length > 1 ? part : -1,
            MeshId = GetMeshId(mesh) * 64 + part + 1, BatchKey = material.GetBatchKey(file), Distance = distance,
        });
    }

    static int GetMeshId(Mesh mesh) => mesh.Id != 0 ? mesh.Id : mesh.Id = ++lastMeshId;

    /// <summary>Whether a sphere, or a box with these half extents, intersects the view frustum.</summary>
    internal static bool IsInFrustum(in Matrix4x4 viewProjection, Vector3 middle, float radius) =>
        IsInFrustum(viewProjection, middle, default, radius);

    static bool IsInFrustum(in Matrix4x4 m, Vector3 middle, Vector3 halfExtents, float radius = 0)
    {
        Vector4 x = new(m.M11, m.M21, m.M31, m.M41), y = new(m.M12, m.M22, m.M32, m.M42), z = new(m.M13, m.M23, m.M33, m.M43),
            w = new(m.M14, m.M24, m.M34, m.M44), point = new(middle, 1);
        return IsInsidePlane(w + x) && IsInsidePlane(w - x) && IsInsidePlane(w + y) && IsInsidePlane(w - y)
            && IsInsidePlane(w + z) && IsInsidePlane(w - z);

        bool IsInsidePlane(Vector4 plane)
        {
            Vector3 normal = new(plane.X, plane.Y, plane.Z);
            return Vector4.Dot(plane, point) >= -radius * normal.Length() - Vector3.Dot(Vector3.Abs(normal), halfExtents);
        }
    }
}
