using System.Numerics;
using Engine;
using static Content.Skeleton;
using static Content.Solids;
using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>Cuts a footballer's body and clothes into the meshes that the game draws. The vertex colours hold ambient occlusion
/// and material.</summary>
sealed class Footballer
{
    readonly Skeleton rig;
    readonly BodyShape shape;
    readonly BoneWeights boneWeights;
    /// <summary>Whether only the menus show him.</summary>
    readonly bool isForMenus;

    public Footballer(Skeleton rig, Outfit outfit)
    {
        this.rig = rig;
        shape = new(rig, outfit);
        boneWeights = new(rig, shape);
        isForMenus = shape.HasCoat || outfit == Outfit.BoysShirt;
    }

    public void Write(string folder, string name)
    {
        DetailLevels cloth = new() { IsMenuOnly = isForMenus }, skin = new() { IsMenuOnly = isForMenus };
        Surface closeHands = new();
        cloth.Add(ShirtSurface(), shape.HasLongSleeves ? 1700 : 1300, shape.IsKeeper ? 400 : 340, false,
            detail: p => p.Y > 1.42f && shape.LowerNeck(p) < 0.03f ? 8 : 1);
        cloth.Add(ShortsSurface(), 440, 170, false);
        cloth.Add(Surface.Of(shape.Sock, new(0, 0, -0.3f), new(0.3f, 0.55f, 0.3f), 0.006f)
            .AssignRegions(p => shape.Boot(p) < -0.01f ? -1 : KitMap.Sock), 160, 66, true);
        cloth.Add(Surface.Of(shape.Boot, new(0, -0.05f, -0.3f), new(0.35f, 0.2f, 0.35f), 0.005f)
            .AssignRegions(_ => KitMap.Boot), 240, 80, true);
        if (shape.IsKeeper) cloth.Add(ArmSurface(), 420, 90, true, closeHands);
        else skin.Add(ArmSurface(), 540, 130, true, closeHands);
        skin.Add(LegSurface(), 220, 64, true);
        skin.Add(ThroatSurface(), 130, 30, false);

        string onPitch = Path.Combine(folder, name), inMenus = Path.Combine(folder, "High", name);
        if (!isForMenus) WriteForPitch(onPitch, cloth, skin);
        Save(cloth.Close, inMenus + "_shirt", true);
        Save(skin.Close, inMenus + "_body", false);
        Save(closeHands, inMenus + (shape.IsKeeper ? "_glove" : "_hand"), shape.IsKeeper);
        WritePrint("label", CrestPrint);
        if (shape.HasCoat) return;
        WritePrint("number", NumberPrint);
        WritePrint("name", NamePrint);
        WritePrint("leader", Armband);

        void WritePrint(string suffix, Func<Surface, Mesh> print)
        {
            MeshBuilder.Write(print(cloth.Close), $"{inMenus}_{suffix}");
            if (isForMenus) return;
            foreach (var (size, ending) in cloth.OnPitch) MeshBuilder.Write(print(size), $"{onPitch}_{suffix}{ending}");
        }
    }

    /// <summary>Writes one mesh for clothes and one for skin in three levels of detail, and two for shadows.</summary>
    void WriteForPitch(string file, DetailLevels cloth, DetailLevels skin)
    {
        foreach (var (size, ending) in cloth.OnPitch) Save(size, $"{file}_cloth{ending}", true);
        foreach (var (size, ending) in skin.OnPitch) Save(size, $"{file}_skin{ending}", false);
        // Few triangles, because in the evening the shadow is drawn once for each floodlight.
        Surface whole = Surface.Of(shape.Everything, new(-0.65f, -0.05f, -0.42f), new(0.65f, 1.82f, 0.42f), 0.014f),
            shadow = MeshSimplifier.Simplify(whole, 170);
        Save(shadow, file + "_cloth_shadow", false);
        Save(MeshSimplifier.Simplify(shadow, 84), file + "_cloth_shadow_far", false);
    }

    Surface ShirtSurface()
    {
        Vector shoulder = rig.At(Shoulder);
        float Armhole(Vector p) =>
            Vector.Dot((p with { X = MathF.Abs(p.X) }) - shoulder, rig.Direction(Shoulder, 0.35f, -1, 0)) + 0.012f;
        bool NearSleeve(Vector p) => shape.Sleeves(p with { X = MathF.Abs(p.X) }) < 0.012f;
        Surface all = Surface.Of(shape.Shirt, new(-0.62f, 0.82f, -0.4f), new(0.62f, 1.6f, 0.2f), 0.011f)
            .Split(p => MathF.Abs(p.X) > 0.1f && NearSleeve(p) ? Armhole(p) : -1)
            .AssignRegions(p => Armhole(p) > 0 && MathF.Abs(p.X) > 0.12f && NearSleeve(p) ? KitMap.Sleeve : KitMap.Front);
        all.Divide(p => p.Z - 0.012f, KitMap.Back, from: KitMap.Front);
        all.Divide(p => BodyShape.Hem + 0.0025f - p.Y, KitMap.Inside);
        if (!shape.HasLongSleeves)
            all.Divide(p => !NearSleeve(p) ? -1
                : -rig.ToBone(Shoulder, p with { X = MathF.Abs(p.X) }).Y - shape.SleeveEnd + 0.0025f, KitMap.Inside);
        OpenCollar(all);
        return all;
    }

    Surface ShortsSurface()
    {
        Surface all = Surface.Of(shape.Shorts, new(-0.3f, 0.55f, -0.3f), new(0.3f, 1.05f, 0.2f), 0.011f)
            .AssignRegions(p => shape.Shirt(p) < -0.03f || p.Y > 0.925f ? -1 : KitMap.Shorts);
        // Everything that is seen from below belongs to the dark inside of the shorts.
        all.Divide(p => -rig.ToBone(Thigh, p with { X = MathF.Abs(p.X) }).Y - BodyShape.ShortsEnd + 0.0025f, KitMap.Inside);
        return all;
    }

    /// <summary>Cuts the opening for the neck. Behind the neck, the lining is visible.</summary>
    void OpenCollar(Surface all)
    {
        // The upper edge of a standing collar is an even line.
        float width = shape.Collar + (shape.HasCoat ? 0.012f : 0.0015f);
        float Opening(Vector p) =>
            MathF.Min(shape.AboveNeckline(p) + (shape.HasCoat ? 0.006f : 0.003f), width - shape.LowerNeck(p));
        Vector Middle((int A, int B, int C, int Region) triangle) =>
            (all.Points[triangle.A] + all.Points[triangle.B] + all.Points[triangle.C]) / 3;
        all.Split(Opening);
        all.Triangles.RemoveAll(triangle => Opening(Middle(triangle)) > 0);
        all.SmoothEdges(p => p.Y > 1.42f && shape.LowerNeck(p) < 0.035f);
        Surface lining = all.Copy();
        lining.Triangles.Clear();
        lining.Triangles.AddRange(all.Triangles.Where(triangle => shape.LowerNeck(Middle(triangle)) < 0.03f)
            .Select(triangle => (triangle.A, triangle.C, triangle.B, KitMap.Inside)));
        all.Add(lining);
    }

    /// <summary>The part of the arm that the sleeve leaves visible: forearm and hand, or a goalkeeper's gloves.</summary>
    Surface ArmSurface()
    {
        Vector elbow = rig.At(Elbow), wrist = rig.At(Elbow, 0, -0.24f, 0);
        return Surface.Of(shape.Arm, Vector.Min(elbow, wrist) - new Vector(0.16f),
            Vector.Max(elbow, wrist) + new Vector(0.2f, 0.1f, 0.2f), 0.0034f)
            .AssignRegions(p => shape.Sleeves(p) < -0.012f || shape.HasLongSleeves && rig.ToBone(Elbow, p).Y > -0.2f ? -1
                : KitMap.Glove);
    }

    /// <summary>The neck, and as much of the chest as is visible in the open collar.</summary>
    Surface ThroatSurface() =>
        Surface.Of(SmoothUnion(0.03f, shape.LowerNeck, shape.Torso), new(-0.1f, 1.4f, -0.11f), new(0.1f, 1.7f, 0.12f), 0.006f)
        .AssignRegions(p => p.Y > 1.59f || shape.LowerNeck(p) > 0.025f || shape.AboveNeckline(p) < -0.04f ? -1 : 0);

    Surface LegSurface()
    {
        Vector hip = rig.At(Thigh), knee = rig.At(Knee);
        return Surface.Of(shape.Leg, Vector.Min(hip, knee) - new Vector(0.12f),
            Vector.Max(hip, knee) + new Vector(0.12f, -0.05f, 0.12f), 0.007f)
            .AssignRegions(p => rig.ToBone(Thigh, p).Y > 0.025f - BodyShape.ShortsEnd || shape.Sock(p) < -0.012f ? -1 : 0);
    }

    // Prints are pieces of the shirt itself, slightly in front of it, so that they deform with it.
    Mesh NumberPrint(Surface cloth) => Print(cloth, KitMap.Back, -0.13f, 1.34f, 0.13f, 1.08f);
    Mesh NamePrint(Surface cloth) => Print(cloth, KitMap.Back, -0.16f, 1.405f, 0.16f, 1.345f);
    Mesh CrestPrint(Surface cloth) => Print(cloth, KitMap.Front, 0.045f, 1.375f, 0.105f, 1.305f);

    Mesh Print(Surface cloth, int region, float x0, float y0, float x1, float y1)
    {
        int side = region == KitMap.Back ? -1 : 1;
        Surface part = cloth.Copy();
        part.Triangles.RemoveAll(triangle => triangle.Region != region);
        part = part.Within(p => p.X * side - x0, p => x1 - p.X * side, p => y0 - p.Y, p => p.Y - y1);
        return MakeMesh(part, shape.Shirt, true, 0.0025f, (_, p) => new((p.X * side - x0) / (x1 - x0), (p.Y - y0) / (y1 - y0)));
    }

    /// <summary>The captain's armband on the left sleeve.</summary>
    Mesh Armband(Surface cloth)
    {
        // Any higher, the armpit would distort the armband when the arm is raised.
        const float top = -0.13f;
        Surface part = cloth.Copy();
        part.Triangles.RemoveAll(triangle => triangle.Region != KitMap.Sleeve || cloth.Points[triangle.A].X < 0);
        part = part.Within(p => top - rig.ToBone(Shoulder, p).Y, p => rig.ToBone(Shoulder, p).Y - top + 0.05f);
        return MakeMesh(part, shape.Shirt, true, 0.003f,
            (_, p) => new(0.5f + rig.ToBone(Shoulder, p).Z * 4, (top - rig.ToBone(Shoulder, p).Y) / 0.05f));
    }

    void Save(Surface surface, string file, bool cloth) => MeshBuilder.Write(MakeMesh(surface, null, cloth, 0, Uv), file);

    Vector2 Uv(int region, Vector p)
    {
        Vector own = p with { X = MathF.Abs(p.X) };
        TextureRegion area = KitMap.Regions[region];
        switch (region)
        {
            case KitMap.Front: return area.Uv(AroundTorso(p.Z), p.Y);
            case KitMap.Back: return area.Uv(-AroundTorso(-p.Z), p.Y);
            case KitMap.Sleeve:
                Vector upper = rig.ToBone(Shoulder, own), lower = rig.ToBone(Elbow, own);
                return lower.Y < 0 && upper.Y < -0.2f
                    ? area.Uv(AcrossSleeve(lower), 0.29f - lower.Y) : area.Uv(AcrossSleeve(upper), -upper.Y);
            case KitMap.Shorts:
                float down = rig.ToBone(Thigh, own).Y;
                return area.Uv(down < 0 ? Math.Max(0, rig.ToBone(Thigh, own).X + 0.095f) : own.X, 0.91f + down);
            case KitMap.Sock: return area.Uv(rig.ToBone(Knee, own).X, rig.ToBone(Knee, own).Y);
            case KitMap.Boot: return area.Uv(rig.ToBone(Ankle, own).Z, rig.ToBone(Ankle, own).Y);
            case KitMap.Glove: return area.Uv(rig.ToBone(Elbow, own).Z, rig.ToBone(Elbow, own).Y);
            default: return area.Uv(p.Y < 0.7f ? 0.75f : 0.25f, 0.5f);
        }

        // Measured along the cloth, because the texture would be smeared at the sides of the body. `depth`: how far the point
        // lies towards the other half of the shirt.
        float AroundTorso(float depth)
        {
            const float sideBegins = -0.06f;
            float aside = MathF.Max(0, depth - sideBegins);
            return p.X + MathF.Sign(p.X) * 0.75f * aside * aside / (aside + 0.02f);
        }

        // Stripes run straight down, however wide the sleeve is.
        static float AcrossSleeve(Vector p)
        {
            const float sleeveRadius = 0.064f;
            return p.X * sleeveRadius / MathF.Max(0.03f, new Vector2(p.X, p.Z).Length());
        }
    }

    Mesh MakeMesh(Surface surface, Solid? solid, bool cloth, float offset, Func<int, Vector, Vector2> uv)
    {
        MeshBuilder mesh = new();
        List<((byte, byte, byte, byte), Vector4)> bones = [];
        Vector[] smooth = surface.VertexNormals(KitMap.Inside);
        mesh.AddSurface(surface, (corner, region) =>
        {
            Vector p = surface.Points[corner];
            bool isNeck = !cloth && p.Y > 1.44f && p.X is > -0.1f and < 0.1f,
                hangs = region == KitMap.Inside && cloth && solid == null;
            Vector normal = hangs ? -Vector.UnitY : smooth[corner];
            // Ambient occlusion. The inside of the cloth and the throat get fixed values, because thin cloth lets light through
            // and the chin shades the throat evenly. Sleeves keep only part of the shading, because most of it disappears when
            // the arm is raised.
            float open = hangs ? 0.6f : isNeck ? 0.76f : Openness(shape.Everything, p, normal);
            if (cloth && shape.Sleeves(p with { X = MathF.Abs(p.X) }) < 0.01f) open = 0.6f + 0.4f * open;
            float material = !cloth ? 0 : region == KitMap.Boot ? 1 : region == KitMap.Glove ? 0.5f : 0;
            bones.Add(boneWeights.At(p, region, cloth));
            return mesh.AddPoint(p + normal * offset, normal, uv(region, p), new(open, material, 0, 1));
        });
        return rig.Attach(mesh, bones);
    }
}
