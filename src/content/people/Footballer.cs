using System.Numerics;
using Engine;
using static Content.Skeleton;
using static Content.Solids;
using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>Clothes and build of a body. People at the club who do not play wear a coat, one of them a woman's. Boys wear a man's
/// shirt on thinner arms.</summary>
enum Outfit { Shirt, Gloves, Coat, WomansCoat, BoysShirt }

/// <summary>Models a footballer's body and clothes as solids and converts them to meshes. The vertex colours hold ambient
/// occlusion and material.</summary>
sealed class Footballer
{
    readonly Skeleton rig;
    readonly Solid torso, pelvis, neck, arm, upperArm, thigh, leg, boot, shirt, shorts, sock, everything;
    readonly bool isKeeper, hasCoat, isWoman, isForMenus;
    /// <summary>Width of chest and arms, relative to a man's.</summary>
    readonly float build = 1;
    readonly Hand hand;
    readonly Solid sleeves;
    readonly float sleeve;
    /// <summary>Gap between neck and collar in metres. Coats have a standing collar.</summary>
    readonly float collar = 0.008f;
    /// <summary>Metres above the ground where the shirt ends, and from the hip to the end of the shorts.</summary>
    const float hem = 0.868f, shortsEnd = 0.325f;
    /// <summary>The plane at which the shirt ends: higher at the back of the neck than at the throat.</summary>
    readonly Vector neckline = new(0, 1.508f, 0), neckSlope = Vector.Normalize(new(0, 1, -0.5f));

    public Footballer(Skeleton rig, Outfit outfit)
    {
        (this.rig, isKeeper, hasCoat) = (rig, outfit == Outfit.Gloves, outfit is Outfit.Coat or Outfit.WomansCoat);
        if (hasCoat) (collar, neckline, neckSlope) = (0.019f, new(0, 1.568f, 0), Vector.Normalize(new(0, 1, -0.25f)));
        (isWoman, isForMenus) = (outfit == Outfit.WomansCoat, hasCoat || outfit == Outfit.BoysShirt);
        if (outfit is Outfit.WomansCoat or Outfit.BoysShirt) build = isWoman ? 0.84f : 0.78f;
        // Further up, this neck is hidden inside that of the head.
        neck = RoundCone(new(0, 1.44f, 0.025f), 0.0655f * (0.35f + 0.65f * build), new(0, 1.6f, 0.008f), 0.0475f);
        torso = Torso();
        pelvis = SmoothUnion(0.04f,
            Ellipsoid(new(0, 0.955f, 0.01f), new(0.146f, 0.115f, 0.1f)),
            Mirrored(Ball(new(0.068f, 0.905f, 0.04f), 0.074f), 0.03f));
        upperArm = UpperArm();
        hand = new(rig, isKeeper ? 0.006f : 0);
        arm = SmoothUnion(0.02f, upperArm, Forearm(), hand.All);
        thigh = SmoothUnion(0.04f,
            RoundCone(At(Thigh, -0.013f, -0.01f, 0.003f), 0.08f, At(Thigh, 0, -0.41f, -0.004f), 0.056f),
            Ellipsoid(At(Thigh, 0.006f, -0.2f, -0.032f), new(0.066f, 0.17f, 0.054f), rig.RotationOf(Thigh)),
            Ellipsoid(At(Thigh, -0.012f, -0.19f, 0.03f), new(0.056f, 0.17f, 0.05f), rig.RotationOf(Thigh)));
        Solid shin = Shin();
        leg = SmoothUnion(0.025f, thigh, shin);
        sock = Sock(shin);
        boot = Boot();
        sleeve = isKeeper || hasCoat ? 0.52f : 0.2f;
        sleeves = Sleeve();
        shorts = Shorts();
        shirt = Shirt();
        everything = SmoothUnion(0.01f, shirt, shorts, Mirrored(arm, 0.005f), Mirrored(leg, 0.005f), Mirrored(sock, 0.005f),
            Mirrored(boot, 0.005f), neck, Ellipsoid(new(0, 1.67f, -0.005f), new(0.078f, 0.112f, 0.098f)));
    }

    Vector At(int joint, float x, float y, float z) => rig.At(joint, x, y, z);

    Solid Torso() => SmoothUnion(0.05f,
        Ellipsoid(new(0, 1.29f, 0.008f), new(0.158f * build, 0.2f, 0.108f * build)),
        isWoman ? Mirrored(Ellipsoid(new(0.06f, 1.318f, -0.066f), new(0.055f, 0.058f, 0.046f)), 0.04f)
            : Mirrored(Ellipsoid(new(0.068f * build, 1.355f, -0.047f * build), new(0.092f * build, 0.072f, 0.041f * build)),
                0.05f),
        Mirrored(Ellipsoid(new(0.108f * build, 1.31f, 0.035f), new(0.068f * build, 0.14f, 0.066f * build)), 0.03f),
        Mirrored(RoundCone(new(0.025f, 1.512f, 0.028f), 0.037f * build, new(0.15f, 1.462f, 0.015f), 0.045f * build), 0.03f),
        Ellipsoid(new(0, 1.07f, 0), new(0.126f * build, 0.18f, 0.088f)));

    Solid UpperArm() => SmoothUnion(0.03f,
        Ellipsoid(At(Shoulder, 0.007f, -0.032f, 0), new Vector(0.055f, 0.08f, 0.058f) * build, rig.RotationOf(Shoulder)),
        RoundCone(At(Shoulder, 0, -0.06f, 0.002f), 0.05f * build, At(Shoulder, 0, -0.26f, 0), 0.0365f * build),
        Ellipsoid(At(Shoulder, 0, -0.15f, -0.018f), new Vector(0.038f, 0.075f, 0.037f) * build, rig.RotationOf(Shoulder)),
        Ellipsoid(At(Shoulder, 0.004f, -0.14f, 0.022f), new Vector(0.037f, 0.085f, 0.034f) * build, rig.RotationOf(Shoulder)));

    Solid Forearm() => SmoothUnion(0.004f,
        RoundCone(At(Elbow, 0, -0.012f, 0), 0.031f * build, At(Elbow, 0.002f, -0.085f, 0), 0.032f * build),
        RoundCone(At(Elbow, 0.002f, -0.085f, 0), 0.032f * build, At(Elbow, 0, -0.245f, 0), 0.0225f));

    Solid Shin() => SmoothUnion(0.03f,
        Ellipsoid(At(Knee, 0, -0.005f, -0.012f), new(0.05f, 0.062f, 0.052f), rig.RotationOf(Knee)),
        RoundCone(At(Knee, 0, -0.04f, 0), 0.047f, At(Knee, 0, -0.38f, 0), 0.035f),
        Ellipsoid(At(Knee, -0.008f, -0.12f, 0.027f), new(0.046f, 0.1f, 0.044f), rig.RotationOf(Knee)),
        Ellipsoid(At(Knee, 0.016f, -0.13f, 0.018f), new(0.038f, 0.095f, 0.042f), rig.RotationOf(Knee)));

    Solid Sock(Solid shin) => Cut(SmoothUnion(0.012f, Grow(shin, 0.0045f),
        RoundCone(At(Knee, 0, -0.1f, -0.018f), 0.042f, At(Knee, 0, -0.3f, -0.008f), 0.036f),
        RoundCone(At(Knee, 0, -0.055f, 0.004f), 0.058f, At(Knee, 0, -0.072f, 0.004f), 0.058f)),
        At(Knee, 0, -0.05f, 0), rig.Direction(Knee, 0, 1, 0.12f), 0.006f);

    Solid Boot() => Cut(Cut(SmoothUnion(0.028f,
        Ellipsoid(At(Ankle, 0, -0.045f, 0.028f), new(0.035f, 0.042f, 0.037f), rig.RotationOf(Ankle)),
        Ellipsoid(At(Ankle, 0.002f, -0.05f, -0.055f), new(0.034f, 0.036f, 0.095f), rig.RotationOf(Ankle)),
        Ellipsoid(At(Ankle, 0.004f, -0.061f, -0.115f), new(0.045f, 0.03f, 0.075f), rig.RotationOf(Ankle)),
        // Toes are broad and round.
        Ellipsoid(At(Ankle, 0, -0.058f, -0.155f), new(0.037f, 0.026f, 0.047f), rig.RotationOf(Ankle)),
        RoundCone(At(Ankle, 0, -0.03f, 0.006f), 0.04f, At(Ankle, 0, 0.02f, 0.002f), 0.041f)),
        At(Ankle, 0, -0.078f, 0), rig.Direction(Ankle, 0, -1, 0), 0.01f), At(Ankle, 0, 0.014f, 0),
        rig.Direction(Ankle, 0, 1, 0.25f), 0.006f);

    /// <summary>The sleeves of goalkeepers and coats are long. Those of a coat are also thicker.</summary>
    Solid Sleeve()
    {
        if (isKeeper || hasCoat)
        {
            float more = hasCoat ? 0.004f : 0;
            return Cut(SmoothUnion(0.03f,
                RoundCone(At(Shoulder, -0.007f, -0.014f, 0), 0.055f * build + more, At(Shoulder, 0, -0.2f, 0),
                    0.049f * build + more),
                Grow(upperArm, 0.007f + more),
                RoundCone(At(Elbow, 0, 0, 0), 0.048f * build + more, At(Elbow, 0, -0.25f, 0), 0.036f)),
                At(Elbow, 0, -0.235f, 0), rig.Direction(Elbow, 0, -1, 0));
        }
        float width = 0.35f + 0.65f * build;
        Solid cuff = SmoothUnion(0.04f,
            RoundCone(At(Shoulder, -0.004f, -0.016f, 0), 0.057f * width, At(Shoulder, 0.002f, -0.14f, 0.002f), 0.061f * width),
            RoundCone(At(Shoulder, 0, -0.14f, 0.002f), 0.061f * width, At(Shoulder, 0, -0.24f, 0.004f), 0.066f * width));
        return Cut(cuff, At(Shoulder, 0, -sleeve, 0), rig.Direction(Shoulder, 0, -1, 0));
    }

    Solid Shorts()
    {
        Solid trouser = Cut(SmoothUnion(0.05f,
            RoundCone(At(Thigh, -0.014f, 0, 0.003f), 0.086f, At(Thigh, 0, -0.34f, 0), 0.097f),
            Grow(thigh, 0.008f)), At(Thigh, 0, -shortsEnd, 0), rig.Direction(Thigh, 0, -1, 0));
        return Cut(SmoothUnion(0.03f, Grow(pelvis, 0.01f), Mirrored(trouser, 0.015f)), new(0, 1.03f, 0), new(0, 1, 0));
    }

    /// <summary>The shirt hangs from chest and shoulders, and over the shorts.</summary>
    Solid Shirt()
    {
        Solid chest = SmoothUnion(0.04f, Grow(torso, hasCoat ? 0.017f : 0.011f),
            Hang(0.8f, 0.16f * (0.4f + 0.6f * build), 0.12f, 1.34f, 0.183f * build, 0.115f)),
            hips = Grow(SmoothUnion(0.05f, pelvis, Mirrored(thigh, 0.05f)), 0.021f);
        Solid around = Cut(Grow(neck, collar), neckline, neckSlope);
        // Above the hips it hangs free, so that no waistband shows through.
        Solid skirt = at => hips(at) + 0.08f * SmoothStep(0.92f, 1.1f, at.Y);
        return SmoothUnion(0.035f,
            Cut(SmoothUnion(0.02f, SmoothUnion(0.03f, chest, skirt), around), new(0, hem, 0), new(0, -1, 0)),
            Mirrored(sleeves, 0.005f));
    }

    /// <summary>An elliptic tube that hangs down, with a half width and a depth for each of its two heights.</summary>
    static Solid Hang(float bottom, float bottomWidth, float bottomDepth, float top, float topWidth, float topDepth) => at =>
    {
        float t = Math.Clamp((at.Y - bottom) / (top - bottom), 0, 1), w = bottomWidth + (topWidth - bottomWidth) * t,
            d = bottomDepth + (topDepth - bottomDepth) * t;
        float round = (new Vector2(at.X / w, at.Z / d).Length() - 1) * d;
        return MathF.Max(round, MathF.Max(at.Y - top, bottom - 0.05f - at.Y));
    };

    /// <summary>Models in the menus, close to the camera, have this many times more triangles.</summary>
    const int closeUpFactor = 2;

    /// <summary>Everything with the same material, in several levels of detail: on the pitch, far away, on the other side of the
    /// pitch, and close up in the menus.</summary>
    sealed class DetailLevels
    {
        readonly Surface near = new(), far = new(), farthest = new();
        public readonly Surface Close = new();
        /// <summary>With the endings of their file names.</summary>
        public (Surface Size, string Ending)[] OnPitch => [(near, ""), (far, "_far"), (farthest, "_far_far")];

        /// <summary>Whether it is never used on the pitch.</summary>
        public bool IsMenuOnly { get; init; }

        /// <summary>`close`: a separate surface for the menus; `detail`: where it needs more detail.</summary>
        public void Add(Surface all, int near, int far, bool pair, Surface? close = null, Func<Vector, float>? detail = null)
        {
            foreach (var (list, count) in new[] { (close ?? Close, near * Footballer.closeUpFactor), (this.near, near),
                (this.far, far), (farthest, far / 2) })
            {
                if (IsMenuOnly && list != Close && list != close) continue;
                all = MeshSimplifier.Simplify(all, count, list == Close ? detail : null);
                list.Add(all);
                if (pair) list.Add(all.Mirrored());
            }
        }
    }

    /// <summary>Writes one mesh for clothes and one for skin, both in three levels of detail, the mesh for shadows, and the more
    /// detailed parts for the menus.</summary>
    public void Write(string folder, string name)
    {
        DetailLevels cloth = new() { IsMenuOnly = isForMenus }, skin = new() { IsMenuOnly = isForMenus };
        Surface closeHands = new();
        cloth.Add(ShirtSurface(), isKeeper || hasCoat ? 1700 : 1300, isKeeper ? 400 : 340, false,
            detail: p => p.Y > 1.42f && neck(p) < 0.03f ? 8 : 1);
        Surface trousers = Surface.Of(shorts, new(-0.3f, 0.55f, -0.3f), new(0.3f, 1.05f, 0.2f), 0.011f)
            .AssignRegions(p => shirt(p) < -0.03f || p.Y > 0.925f ? -1 : KitMap.Shorts);
        Hem(trousers, p => -rig.ToBone(Thigh, p with { X = MathF.Abs(p.X) }).Y - shortsEnd + 0.0025f);
        cloth.Add(trousers, 440, 170, false);
        cloth.Add(Surface.Of(sock, new(0, 0, -0.3f), new(0.3f, 0.55f, 0.3f), 0.006f)
            .AssignRegions(p => boot(p) < -0.01f ? -1 : KitMap.Sock), 160, 66, true);
        cloth.Add(Surface.Of(boot, new(0, -0.05f, -0.3f), new(0.35f, 0.2f, 0.35f), 0.005f)
            .AssignRegions(_ => KitMap.Boot), 240, 80, true);
        if (isKeeper) cloth.Add(ArmSurface(), 420, 90, true, closeHands);
        else skin.Add(ArmSurface(), 540, 130, true, closeHands);
        skin.Add(LegSurface(), 220, 64, true);
        skin.Add(ThroatSurface(), 130, 30, false);

        if (!isForMenus)
        {
            // In the evening, the shadow is drawn once for each floodlight.
            Surface shadow =
                MeshSimplifier.Simplify(Surface.Of(everything, new(-0.65f, -0.05f, -0.42f), new(0.65f, 1.82f, 0.42f), 0.014f),
                    170);
            Save(MeshSimplifier.Simplify(shadow, 84), Path.Combine(folder, name + "_cloth_shadow_far"), false);
            foreach (var (size, ending) in cloth.OnPitch) Save(size, Path.Combine(folder, name + "_cloth" + ending), true);
            foreach (var (size, ending) in skin.OnPitch) Save(size, Path.Combine(folder, name + "_skin" + ending), false);
            Save(shadow, Path.Combine(folder, name + "_cloth_shadow"), false);
        }
        string highFolder = Path.Combine(folder, "High");
        foreach (var (patch, suffix) in new (Func<Surface, Mesh>, string)[]
        {
            (Number, "number"), (Name, "name"), (Crest, "label"), (Band, "leader"),
        })
        {
            if (hasCoat && suffix != "label") continue;
            Write(patch(cloth.Close), Path.Combine(highFolder, $"{name}_{suffix}"));
            if (isForMenus) continue;
            foreach (var (size, ending) in cloth.OnPitch)
                Write(patch(size), Path.Combine(folder, $"{name}_{suffix}{ending}"));
        }
        Save(cloth.Close, Path.Combine(highFolder, name + "_shirt"), true);
        Save(skin.Close, Path.Combine(highFolder, name + "_body"), false);
        Save(closeHands, Path.Combine(highFolder, name + (isKeeper ? "_glove" : "_hand")), isKeeper);
    }

    Surface ShirtSurface()
    {
        Vector shoulder = rig.At(Shoulder);
        float Armhole(Vector p) =>
            Vector.Dot((p with { X = MathF.Abs(p.X) }) - shoulder, rig.Direction(Shoulder, 0.35f, -1, 0)) + 0.012f;
        bool NearSleeve(Vector p) => sleeves(p with { X = MathF.Abs(p.X) }) < 0.012f;
        Surface all = Surface.Of(shirt, new(-0.62f, 0.82f, -0.4f), new(0.62f, 1.6f, 0.2f), 0.011f)
            .Split(p => MathF.Abs(p.X) > 0.1f && NearSleeve(p) ? Armhole(p) : -1)
            .AssignRegions(p => Armhole(p) > 0 && MathF.Abs(p.X) > 0.12f && NearSleeve(p) ? KitMap.Sleeve : KitMap.Front);
        Divide(all, p => p.Z - 0.012f, region => region == KitMap.Front, KitMap.Back);
        Hem(all, p => hem + 0.0025f - p.Y);
        if (!isKeeper && !hasCoat)
            Hem(all, p => NearSleeve(p) ? -rig.ToBone(Shoulder, p with { X = MathF.Abs(p.X) }).Y - sleeve + 0.0025f : -1);
        OpenCollar(all);
        return all;
    }

    /// <summary>Cuts the opening for the neck. Behind the neck, the lining is visible.</summary>
    void OpenCollar(Surface all)
    {
        // The upper edge of a standing collar is an even line.
        float width = collar + (hasCoat ? 0.012f : 0.0015f);
        float Opening(Vector p) => MathF.Min(Vector.Dot(p - neckline, neckSlope) + (hasCoat ? 0.006f : 0.003f), width - neck(p));
        Vector Middle((int A, int B, int C, int Region) triangle) =>
            (all.Points[triangle.A] + all.Points[triangle.B] + all.Points[triangle.C]) / 3;
        all.Split(Opening);
        all.Triangles.RemoveAll(triangle => Opening(Middle(triangle)) > 0);
        SmoothEdge(all, p => p.Y > 1.42f && neck(p) < 0.035f);
        Surface lining = all.Copy();
        lining.Triangles.Clear();
        lining.Triangles.AddRange(all.Triangles.Where(triangle => neck(Middle(triangle)) < 0.03f)
            .Select(triangle => (triangle.A, triangle.C, triangle.B, KitMap.Inside)));
        all.Add(lining);
    }

    /// <summary>Smooths the open edges of a surface: moves each vertex towards the middle of its neighbours.</summary>
    static void SmoothEdge(Surface all, Func<Vector, bool> where)
    {
        HashSet<(int From, int To)> open = [];
        foreach (var (a, b, c, _) in all.Triangles)
            foreach (var (from, to) in ((int, int)[])[(a, b), (b, c), (c, a)])
                if (!open.Remove((to, from))) open.Add((from, to));
        open.RemoveWhere(edge => !where(all.Points[edge.From]) || !where(all.Points[edge.To]));
        for (int i = 0; i < 16; i++)
        {
            Dictionary<int, Vector> before = open.ToDictionary(edge => edge.To, edge => all.Points[edge.From]);
            foreach (var (point, next) in open.ToDictionary(edge => edge.From, edge => all.Points[edge.To]))
                if (before.TryGetValue(point, out Vector last))
                    all.Points[point] = Vector.Lerp(all.Points[point], (last + next) / 2, 0.6f);
        }
    }

    /// <summary>The part of the arm that the sleeve leaves visible: forearm and hand, or a goalkeeper's gloves.</summary>
    Surface ArmSurface()
    {
        Vector elbow = rig.At(Elbow), wrist = rig.At(Elbow, 0, -0.24f, 0);
        return Surface.Of(arm, Vector.Min(elbow, wrist) - new Vector(0.16f),
            Vector.Max(elbow, wrist) + new Vector(0.2f, 0.1f, 0.2f), 0.0034f)
            .AssignRegions(p =>
                sleeves(p) < -0.012f || (isKeeper || hasCoat) && rig.ToBone(Elbow, p).Y > -0.2f ? -1 : KitMap.Glove);
    }

    /// <summary>The neck, and as much of the chest as is visible in the open collar.</summary>
    Surface ThroatSurface() =>
        Surface.Of(SmoothUnion(0.03f, neck, torso), new(-0.1f, 1.4f, -0.11f), new(0.1f, 1.7f, 0.12f), 0.006f)
        .AssignRegions(p => p.Y > 1.59f || neck(p) > 0.025f || Vector.Dot(p - neckline, neckSlope) < -0.04f ? -1 : 0);

    Surface LegSurface()
    {
        Vector hip = rig.At(Thigh), knee = rig.At(Knee);
        return Surface.Of(leg, Vector.Min(hip, knee) - new Vector(0.12f),
            Vector.Max(hip, knee) + new Vector(0.12f, -0.05f, 0.12f), 0.007f)
            .AssignRegions(p => rig.ToBone(Thigh, p).Y > 0.025f - shortsEnd || sock(p) < -0.012f ? -1 : 0);
    }

    /// <summary>Makes everything beyond an edge part of the dark inside, because it is seen from below.</summary>
    static void Hem(Surface surface, Func<Vector, float> beyond) => Divide(surface, beyond, _ => true, KitMap.Inside);

    /// <summary>Cuts along a line and assigns another region to everything in front of it, if `accepts` accepts its current
    /// region.</summary>
    static void Divide(Surface surface, Func<Vector, float> side, Func<int, bool> accepts, int before)
    {
        surface.Split(side);
        for (int i = 0; i < surface.Triangles.Count; i++)
        {
            var (a, b, c, region) = surface.Triangles[i];
            if (accepts(region) && side((surface.Points[a] + surface.Points[b] + surface.Points[c]) / 3) > 0)
                surface.Triangles[i] = (a, b, c, before);
        }
    }

    // Prints are pieces of the shirt itself, slightly in front of it, so that they deform with it.
    Mesh Number(Surface cloth) => Print(cloth, KitMap.Back, -0.13f, 1.34f, 0.13f, 1.08f);
    Mesh Name(Surface cloth) => Print(cloth, KitMap.Back, -0.16f, 1.405f, 0.16f, 1.345f);
    Mesh Crest(Surface cloth) => Print(cloth, KitMap.Front, 0.045f, 1.375f, 0.105f, 1.305f);

    Mesh Print(Surface cloth, int region, float x0, float y0, float x1, float y1)
    {
        int side = region == KitMap.Back ? -1 : 1;
        Surface part = cloth.Copy();
        part.Triangles.RemoveAll(triangle => triangle.Region != region);
        part = part.Within(p => p.X * side - x0, p => x1 - p.X * side, p => y0 - p.Y, p => p.Y - y1);
        return Make(part, shirt, true, 0.0025f, (_, p) => new((p.X * side - x0) / (x1 - x0), (p.Y - y0) / (y1 - y0)));
    }

    /// <summary>The captain's armband on the left sleeve.</summary>
    Mesh Band(Surface cloth)
    {
        // Any higher, the armpit would distort it when the arm is raised.
        const float top = -0.13f;
        Surface part = cloth.Copy();
        part.Triangles.RemoveAll(triangle => triangle.Region != KitMap.Sleeve || cloth.Points[triangle.A].X < 0);
        part = part.Within(p => top - rig.ToBone(Shoulder, p).Y, p => rig.ToBone(Shoulder, p).Y - top + 0.05f);
        return Make(part, shirt, true, 0.003f,
            (_, p) => new(0.5f + rig.ToBone(Shoulder, p).Z * 4, (top - rig.ToBone(Shoulder, p).Y) / 0.05f));
    }

    void Save(Surface surface, string file, bool cloth) => Write(Make(surface, null, cloth, 0, Uv), file);

    static void Write(Mesh mesh, string file)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        using FileStream stream = File.Create(file + ".mesh");
        mesh.Write(stream);
    }

    Vector2 Uv(int region, Vector p)
    {
        Vector own = p with { X = MathF.Abs(p.X) };
        KitPatch patch = KitMap.Patches[region];
        switch (region)
        {
            case KitMap.Front: return patch.Uv(p.X, p.Y);
            case KitMap.Back: return patch.Uv(-p.X, p.Y);
            case KitMap.Sleeve:
                Vector upper = rig.ToBone(Shoulder, own), lower = rig.ToBone(Elbow, own);
                if (lower.Y < 0 && upper.Y < -0.2f) return patch.Uv(lower.X, 0.29f - lower.Y);
                // Stripes run straight down, however wide the sleeve is.
                const float sleeveRadius = 0.064f;
                return patch.Uv(upper.X * sleeveRadius / MathF.Max(0.03f, new Vector2(upper.X, upper.Z).Length()), -upper.Y);
            case KitMap.Shorts:
                float down = rig.ToBone(Thigh, own).Y;
                return patch.Uv(down < 0 ? Math.Max(0, rig.ToBone(Thigh, own).X + 0.095f) : own.X, 0.91f + down);
            case KitMap.Sock: return patch.Uv(rig.ToBone(Knee, own).X, rig.ToBone(Knee, own).Y);
            case KitMap.Boot: return patch.Uv(rig.ToBone(Ankle, own).Z, rig.ToBone(Ankle, own).Y);
            case KitMap.Glove: return patch.Uv(rig.ToBone(Elbow, own).Z, rig.ToBone(Elbow, own).Y);
            default: return patch.Uv(p.Y < 0.7f ? 0.75f : 0.25f, 0.5f);
        }
    }

    Mesh Make(Surface surface, Solid? solid, bool cloth, float offset, Func<int, Vector, Vector2> uv)
    {
        List<Vector> points = [], normals = [];
        List<Vector2> uvs = [];
        List<Vector4> tints = [], weights = [];
        List<(byte, byte, byte, byte)> bones = [];
        Vector[] smooth = surface.VertexNormals(KitMap.Inside);
        int[] triangles = surface.BuildTriangles((corner, region) =>
        {
            Vector p = surface.Points[corner];
            bool isNeck = !cloth && p.Y > 1.44f && p.X is > -0.1f and < 0.1f,
                hangs = region == KitMap.Inside && cloth && solid == null;
            Vector normal = hangs ? -Vector.UnitY : smooth[corner];
            points.Add(p + normal * offset);
            normals.Add(normal);
            uvs.Add(uv(region, p));
            // Thin cloth lets light through. The chin shades the throat evenly. Sleeves keep only part of the shading, because
            // most of it disappears when the arm is raised.
            float open = hangs ? 0.6f : isNeck ? 0.76f : Openness(everything, p, normal);
            if (cloth && sleeves(p with { X = MathF.Abs(p.X) }) < 0.01f) open = 0.6f + 0.4f * open;
            tints.Add(new(open,
                !cloth ? 0 : region == KitMap.Boot ? 1 : region == KitMap.Glove ? 0.5f : 0, 0, 1));
            var (bone, weight) = Bones(p, region, cloth);
            bones.Add(bone);
            weights.Add(weight);
        });
        AddCommonBounds(points, normals, uvs, tints);
        // Prints on the chest only need the joints of the rig.
        int joints = bones.Exists(bone => Math.Max(Math.Max(bone.Item1, bone.Item2), Math.Max(bone.Item3, bone.Item4)) >= Joints)
            ? Names.Length : Joints;
        bones.AddRange([default, default]);
        weights.AddRange([Vector4.UnitX, Vector4.UnitX]);
        return new()
        {
            Vertices = [.. points], Normals = [.. normals], Uvs = [.. uvs], Tints = [.. tints], Triangles = triangles,
            Bones = [.. bones], Weights = [.. weights], BindPoses = rig.BindPoses[..joints],
            BoneNames = Names[..joints],
        };
    }

    /// <summary>Adds two unused vertices, so that the bounding boxes of all parts of a player are the same and all of them switch
    /// to simpler meshes at the same distance.</summary>
    public static void AddCommonBounds(List<Vector> points, List<Vector> normals, List<Vector2> uvs, List<Vector4> tints)
    {
        points.AddRange([new(-0.6f, 0, -0.4f), new(0.6f, 1.85f, 0.4f)]);
        normals.AddRange([Vector.UnitY, Vector.UnitY]);
        uvs.AddRange([default, default]);
        tints.AddRange([default, default]);
    }

    /// <summary>Height below which clothes follow the legs.</summary>
    const float waist = 1.06f;

    static void Blend(Span<float> all, int joint, float weight)
    {
        for (int i = 0; i < all.Length; i++) all[i] *= 1 - weight;
        all[joint] += weight;
    }

    ((byte, byte, byte, byte), Vector4) Bones(Vector at, int region, bool cloth)
    {
        int side = at.X < 0 ? Right : 0;
        Vector own = at with { X = MathF.Abs(at.X) };
        Span<float> weights = stackalloc float[Names.Length];
        weights[Body] = 1;
        Blend(weights, Middle, SmoothStep(0.97f, 1.14f, own.Y));
        if (own.Y > 1.46f && own.X < 0.1f) Blend(weights, Neck, SmoothStep(1.49f, 1.575f, own.Y));
        bool shirtTorso = cloth
            && (region is KitMap.Front or KitMap.Back || region == KitMap.Inside && own.Y > hem - 0.02f && own.Y < hem + 0.02f),
                isArm = own.Y > 0.7f
                    && (region is KitMap.Sleeve or KitMap.Glove || !cloth || shirtTorso || region == KitMap.Inside);
        if (isArm && own.X > 0.05f && own.Y > (shirtTorso ? waist : 0.95f) || region == KitMap.Glove && cloth)
            FollowArm(weights, own, side, region == KitMap.Glove || !cloth);
        else if (own.Y < waist) FollowLeg(weights, own, side, cloth ? region : -1, shirtTorso);
        return Strongest(weights);
    }

    void FollowArm(Span<float> weights, Vector own, int side, bool isHand)
    {
        // The armpit bone, which follows the arm halfway, comes first: otherwise a raised arm would pinch the shoulder.
        float weight = SmoothStep(-0.04f, 0.05f, torso(own) - upperArm(own)) * 2;
        Blend(weights, Armpit + side / Right, MathF.Min(weight, 1));
        Blend(weights, Shoulder + side, MathF.Max(weight - 1, 0));
        Vector elbow = rig.At(Elbow), bend = Vector.Normalize(rig.Direction(Shoulder, 0, -1, 0) + rig.Direction(Elbow, 0, -1, 0));
        if (own.X > 0.25f) Blend(weights, Elbow + side, SmoothStep(-0.045f, 0.045f, Vector.Dot(own - elbow, bend)));
        if (!isHand || rig.ToBone(Elbow, own).Y > -0.27f) return;
        var (thumb, fingers, tips) = hand.BoneWeights(own);
        Blend(weights, Thumb + side, thumb);
        Blend(weights, Fingers + side, fingers);
        Blend(weights, Fingertips + side, tips);
    }

    /// <summary>`region` is -1 for skin.</summary>
    void FollowLeg(Span<float> weights, Vector own, int side, int region, bool isShirt)
    {
        // In the middle, both legs have an influence.
        float weight = SmoothStep(-0.05f, 0.05f, pelvis(own) - thigh(own)) * SmoothStep(waist, 0.93f, own.Y),
            other = 0.5f - 0.5f * SmoothStep(0, 0.07f, own.X);
        // Shorts below the shirt move with it, otherwise they would show through.
        float covered = isShirt ? 1 : region == KitMap.Shorts ? SmoothStep(hem - 0.05f, hem + 0.03f, own.Y) : 0,
            behind = covered * SmoothStep(-0.05f, 0.05f, own.Z);
        for (int i = 0; i < weights.Length; i++) weights[i] *= 1 - weight;
        Pull(weights, Thigh, 1 - covered);
        Pull(weights, FrontHem, covered - behind);
        Pull(weights, BackHem, behind);
        Vector knee = rig.At(Knee), bend = Vector.Normalize(rig.Direction(Thigh, 0, -1, 0) + rig.Direction(Knee, 0, -1, 0));
        if (!isShirt) Blend(weights, Knee + side, SmoothStep(-0.05f, 0.05f, Vector.Dot(own - knee, bend)));
        if (own.Y < 0.35f)
            Blend(weights, Ankle + side, region == KitMap.Boot ? 1 : SmoothStep(0.06f, -0.01f, rig.ToBone(Ankle, own).Y));

        void Pull(Span<float> all, int joint, float part)
        {
            all[joint + side] += weight * part * (1 - other);
            all[joint + Right - side] += weight * part * other;
        }
    }

    /// <summary>Keeps the four strongest bones, which is the maximum per vertex.</summary>
    static ((byte, byte, byte, byte), Vector4) Strongest(Span<float> weights)
    {
        Span<int> best = [0, 0, 0, 0];
        Vector4 shares = default;
        for (int i = 0; i < 4; i++)
        {
            int most = 0;
            for (int j = 1; j < weights.Length; j++) if (weights[j] > weights[most]) most = j;
            best[i] = most;
            shares[i] = weights[most] < 0.01f ? 0 : weights[most];
            weights[most] = -1;
        }
        return (((byte)best[0], (byte)best[1], (byte)best[2], (byte)best[3]),
            shares / (shares.X + shares.Y + shares.Z + shares.W));
    }
}
