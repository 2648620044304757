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

    static readonly List<Item> solid = [], clear = [], casting = [];
    static int meshes;
    /// <summary>Whether anything that casts a shadow fills much of the image.</summary>
    static bool isNear;

    static void Gather(Camera camera, in Matrix4x4 sight)
    {
        solid.Clear();
        clear.Clear();
        casting.Clear();
        isNear = false;
        Vector3 eye = camera.Node.WorldPosition;
        const float tiny = 130, large = 300;
        float focal = camera.Focal, smallest = Quality.Level switch { 0 => 100000, 1 => 300, _ => 90 };
        foreach (Model model in Model.All)
        {
            if (!camera.Films(model.Node)) continue;
            model.Shape(camera);
            if (model.Mesh is not { } mesh || mesh.Triangles.Length == 0) continue;
            bool skinned = model.Bones.Length > 0;
            Matrix4x4 place = skinned ? Matrix4x4.Identity : model.Place;
            var (min, max) = mesh.Bounds;
            var (middle, radius) = Ball(model, place, min, max);
            float distance = Vector3.Distance(middle, eye);
            // Long objects, such as a block of spectators, are also tested by their bounding box, as their bounding sphere is
            // much larger. The margin is for shaders that move the vertices a little.
            bool seen = Inside(sight, middle, radius) && (skinned
                || Inside(place * sight, (min + max) / 2, (max - min) / 2 + Vector3.One));
            float pixels = camera.Height > 0 ? float.MaxValue : radius * 2 * focal / MathF.Max(distance, 0.01f);
            bool small = pixels < (Quality.Level == 1 && model.FarBelow > 0 ? model.FarBelow : smallest);
            bool isTiny = pixels < MathF.Min(smallest / 2, tiny);
            if (pixels < model.Least) continue;
            bool casts = model.Casts && ((sun?.Layers ?? -1) >> model.Node.Layer & 1) != 0;
            if (casts && distance < Quality.ShadowReach && !(small && model.FarBelow > 0) && Quality.Shadows != Shadows.None
                && SeesShadow(sight, middle, radius))
            {
                Mesh shadow = mesh.Shadow ?? (small ? mesh.Far : null) ?? mesh;
                if (isTiny && !Quality.FineShadows) shadow = shadow.Far ?? shadow;
                Add(casting, shadow, model, place, distance, camera, true);
                isNear |= skinned && pixels > large;
            }
            if (!seen) continue;
            Mesh size = small ? mesh.Far ?? mesh : mesh;
            Add(solid, isTiny ? size.Far ?? size : size, model, place, distance, camera, false);
        }
        foreach (var (mesh, at, with, layer) in once)
            if ((camera.Layers >> layer & 1) != 0 && mesh.Triangles.Length > 0)
                Add(with, mesh, 0, null, at, Vector3.Distance(at.Translation, eye), camera);
        solid.Sort(BySort);
        casting.Sort(BySort);
        clear.Sort(FromBehind);
    }

    /// <summary>Returns the bounding sphere of a model, wherever its bones are.</summary>
    static (Vector3 Middle, float Radius) Ball(Model model, in Matrix4x4 place, Vector3 min, Vector3 max)
    {
        float radius = (max - min).Length() / 2;
        Vector3 middle = default;
        for (int i = 0; i < model.Bones.Length; i++) middle += model.Pose(i).Translation;
        if (model.Bones.Length > 0) return (middle / model.Bones.Length, radius);
        float scale = MathF.Max(new Vector3(place.M11, place.M12, place.M13).Length(), MathF.Max(
            new Vector3(place.M21, place.M22, place.M23).Length(), new Vector3(place.M31, place.M32, place.M33).Length()));
        return (Vector3.Transform((min + max) / 2, place), radius * scale);
    }

    static readonly Comparison<Item> BySort = static (a, b) =>
    {
        int order = a.Material.Queue.CompareTo(b.Material.Queue);
        if (order == 0) order = a.Group.CompareTo(b.Group);
        if (order == 0) order = a.MeshId.CompareTo(b.MeshId);
        return order != 0 ? order : a.Distance.CompareTo(b.Distance);
    };

    /// <summary>Decals come first, in any order, as the surfaces that they lie on hide them from each other.</summary>
    static readonly Comparison<Item> FromBehind = static (a, b) =>
    {
        int order = a.Material.Queue.CompareTo(b.Material.Queue);
        if (order == 0) order = Lies(b).CompareTo(Lies(a));
        return order != 0 ? order : Lies(a) ? BySort(a, b) : b.Distance.CompareTo(a.Distance);
    };

    static bool Lies(in Item item) => item.Material.Blend is Blend.Decal or Blend.Light;

    static void Add(List<Item> to, Mesh mesh, Model model, in Matrix4x4 place, float distance, Camera camera, bool shadow)
    {
        if (shadow)
        {
            Material with = model.Material;
            ShaderFile file = ShaderFile.Find(camera.Shader ?? with.Shader);
            to.Add(new()
            {
                Mesh = mesh, Material = with, File = file, Model = model, Place = place, Part = -1, MeshId = Id(mesh),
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
        (with.Blend is Blend.Alpha or Blend.Decal or Blend.Add or Blend.Light ? clear : solid).Add(new()
        {
            Mesh = mesh, Material = with, File = file, Model = model, Place = place, Part = mesh.Parts.Length > 1 ? part : -1,
            MeshId = Id(mesh) * 64 + part + 1, Group = with.Group(file), Distance = distance,
        });
    }

    static int Id(Mesh mesh) => mesh.Id != 0 ? mesh.Id : mesh.Id = ++meshes;

    /// <summary>Whether a sphere, or a box with these half extents, intersects the view frustum.</summary>
    static bool Inside(in Matrix4x4 sight, Vector3 middle, float radius) => Inside(sight, middle, default, radius);

    static bool Inside(in Matrix4x4 m, Vector3 middle, Vector3 half, float radius = 0)
    {
        Vector4 x = new(m.M11, m.M21, m.M31, m.M41), y = new(m.M12, m.M22, m.M32, m.M42), z = new(m.M13, m.M23, m.M33, m.M43),
            w = new(m.M14, m.M24, m.M34, m.M44), at = new(middle, 1);
        return Side(w + x) && Side(w - x) && Side(w + y) && Side(w - y) && Side(w + z) && Side(w - z);

        bool Side(Vector4 side)
        {
            Vector3 way = new(side.X, side.Y, side.Z);
            return Vector4.Dot(side, at) >= -radius * way.Length() - Vector3.Dot(Vector3.Abs(way), half);
        }
    }
}
