namespace Engine;

// Culling and sorting: what a camera sees, in the order in which it is drawn.
static unsafe partial class Renderer
{
    /// <summary>A model, or one part of it, with its material.</summary>
    struct Item
    {
        internal Mesh Mesh;
        internal Material Material;
        internal ShaderFile File;
        internal Model? Model;
        internal Matrix4x4 Place;
        internal int Part, MeshId;
        internal long Group;
        internal float Distance;
    }

    static readonly List<Item> opaque = [], transparent = [], shadowCasters = [];
    static int lastMeshId;
    /// <summary>Whether anything that casts a shadow fills much of the image.</summary>
    static bool hasLargeCaster;

    static void CollectVisible(Camera camera, in Matrix4x4 viewProjection)
    {
        opaque.Clear();
        transparent.Clear();
        shadowCasters.Clear();
        hasLargeCaster = false;
        Vector3 eye = camera.Node.WorldPosition;
        const float tiny = 130, large = 300;
        float focal = camera.FocalLength, smallest = Quality.Level switch { 0 => 100000, 1 => 300, _ => 90 };
        foreach (Model model in Model.All)
        {
            if (!camera.CanSee(model.Node)) continue;
            model.UpdateMesh(camera);
            if (model.Mesh is not { } mesh || mesh.Triangles.Length == 0) continue;
            bool skinned = model.Bones.Length > 0;
            Matrix4x4 place = skinned ? Matrix4x4.Identity : model.Transform;
            var (min, max) = mesh.Bounds;
            var (middle, radius) = GetBoundingSphere(model, place, min, max);
            float distance = Vector3.Distance(middle, eye);
            // Long objects, such as a block of spectators, are also tested by their bounding box, as their bounding sphere is
            // much larger. The margin is for shaders that move the vertices a little.
            bool isVisible = IsInFrustum(viewProjection, middle, radius) && (skinned
                || IsInFrustum(place * viewProjection, (min + max) / 2, (max - min) / 2 + Vector3.One));
            float pixels = camera.Height > 0 ? float.MaxValue : radius * 2 * focal / MathF.Max(distance, 0.01f);
            bool small = pixels < (Quality.Level == 1 && model.FarBelow > 0 ? model.FarBelow : smallest);
            bool isTiny = pixels < MathF.Min(smallest / 2, tiny);
            if (pixels < model.Least) continue;
            bool casts = model.Casts && ((sun?.Layers ?? -1) >> model.Node.Layer & 1) != 0;
            if (casts && distance < Quality.ShadowDistance && !(small && model.FarBelow > 0) && Quality.Shadows != Shadows.None
                && IsShadowVisible(viewProjection, middle, radius))
            {
                Mesh shadow = mesh.Shadow ?? (small ? mesh.Far : null) ?? mesh;
                if (isTiny && !Quality.DetailedShadows) shadow = shadow.Far ?? shadow;
                Add(shadowCasters, shadow, model, place, distance, camera, true);
                hasLargeCaster |= skinned && pixels > large;
            }
            if (!isVisible) continue;
            Mesh size = small ? mesh.Far ?? mesh : mesh;
            Add(opaque, isTiny ? size.Far ?? size : size, model, place, distance, camera, false);
        }
        foreach (var (mesh, at, with, layer) in singleDraws)
            if ((camera.Layers >> layer & 1) != 0 && mesh.Triangles.Length > 0)
                Add(with, mesh, 0, null, at, Vector3.Distance(at.Translation, eye), camera);
        opaque.Sort(ByBatch);
        shadowCasters.Sort(ByBatch);
        transparent.Sort(BackToFront);
    }

    /// <summary>Returns the bounding sphere of a model, wherever its bones are.</summary>
    static (Vector3 Middle, float Radius) GetBoundingSphere(Model model, in Matrix4x4 place, Vector3 min, Vector3 max)
    {
        float radius = (max - min).Length() / 2;
        Vector3 middle = default;
        for (int i = 0; i < model.Bones.Length; i++) middle += model.GetBoneTransform(i).Translation;
        if (model.Bones.Length > 0) return (middle / model.Bones.Length, radius);
        float scale = MathF.Max(new Vector3(place.M11, place.M12, place.M13).Length(), MathF.Max(
            new Vector3(place.M21, place.M22, place.M23).Length(), new Vector3(place.M31, place.M32, place.M33).Length()));
        return (Vector3.Transform((min + max) / 2, place), radius * scale);
    }

    static readonly Comparison<Item> ByBatch = static (a, b) =>
    {
        int order = a.Material.Queue.CompareTo(b.Material.Queue);
        if (order == 0) order = a.Group.CompareTo(b.Group);
        if (order == 0) order = a.MeshId.CompareTo(b.MeshId);
        return order != 0 ? order : a.Distance.CompareTo(b.Distance);
    };

    /// <summary>Decals come first, in any order, as the surfaces that they lie on hide them from each other.</summary>
    static readonly Comparison<Item> BackToFront = static (a, b) =>
    {
        int order = a.Material.Queue.CompareTo(b.Material.Queue);
        if (order == 0) order = IsDecal(b).CompareTo(IsDecal(a));
        return order != 0 ? order : IsDecal(a) ? ByBatch(a, b) : b.Distance.CompareTo(a.Distance);
    };

    static bool IsDecal(in Item item) => item.Material.Blend is Blend.Decal or Blend.Light;

    static void Add(List<Item> to, Mesh mesh, Model model, in Matrix4x4 place, float distance, Camera camera, bool shadow)
    {
        if (shadow)
        {
            Material with = model.Material;
            ShaderFile file = ShaderFile.Find(camera.Shader ?? with.Shader);
            to.Add(new()
            {
                Mesh = mesh, Material = with, File = file, Model = model, Place = place, Part = -1, MeshId = GetMeshId(mesh),
                Group = file.Id,
            });
            return;
        }
        int parts = Math.Max(1, mesh.Parts.Length);
        for (int part = 0; part < parts; part++)
            Add(model.Materials[Math.Min(part, model.Materials.Length - 1)], mesh, parts == 1 ? -1 : part, model, place, distance,
                camera);
    }

    static void Add(Material with, Mesh mesh, int part, Model? model, in Matrix4x4 place, float distance, Camera camera)
    {
        ShaderFile file = ShaderFile.Find(camera.Shader ?? with.Shader);
        (with.Blend is Blend.Alpha or Blend.Decal or Blend.Add or Blend.Light ? transparent : opaque).Add(new()
        {
            Mesh = mesh, Material = with, File = file, Model = model, Place = place, Part = mesh.Parts.Length > 1 ? part : -1,
            MeshId = GetMeshId(mesh) * 64 + part + 1, Group = with.Group(file), Distance = distance,
        });
    }

    static int GetMeshId(Mesh mesh) => mesh.Id != 0 ? mesh.Id : mesh.Id = ++lastMeshId;

    /// <summary>Whether a sphere, or a box with these half extents, intersects the view frustum.</summary>
    static bool IsInFrustum(in Matrix4x4 viewProjection, Vector3 middle, float radius) => IsInFrustum(viewProjection, middle, default, radius);

    static bool IsInFrustum(in Matrix4x4 m, Vector3 middle, Vector3 half, float radius = 0)
    {
        Vector4 x = new(m.M11, m.M21, m.M31, m.M41), y = new(m.M12, m.M22, m.M32, m.M42), z = new(m.M13, m.M23, m.M33, m.M43),
            w = new(m.M14, m.M24, m.M34, m.M44), at = new(middle, 1);
        return IsInsidePlane(w + x) && IsInsidePlane(w - x) && IsInsidePlane(w + y) && IsInsidePlane(w - y) && IsInsidePlane(w + z) && IsInsidePlane(w - z);

        bool IsInsidePlane(Vector4 plane)
        {
            Vector3 normal = new(plane.X, plane.Y, plane.Z);
            return Vector4.Dot(plane, at) >= -radius * normal.Length() - Vector3.Dot(Vector3.Abs(normal), half);
        }
    }
}
