using System.Numerics;
using Engine;
using static Content.Solids;
using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>A head with its hair, modelled from a line of scene/heads.txt. The face is on the left of its texture, hair and
/// everything else on the right.</summary>
sealed class Head
{
    public readonly string Name;
    /// <summary>Tag by which the game recognises the person: "grey", "woman", "boy" or none.</summary>
    readonly string tag;
    readonly Skeleton rig;
    readonly Solid skull, ears, face, hair, faceAndHair;
    /// <summary>Height of the hairline at the back of the neck and on the forehead, in metres.</summary>
    readonly float nape, forehead;
    readonly float width;
    /// <summary>Whether the hair covers the ears.</summary>
    readonly bool coversEars;

    const int facePart = 0, skinPart = 1, hairPart = 2, rootsPart = 3;
    /// <summary>The texture of the face covers everything in front of this z coordinate, which is just before the ears.</summary>
    const float ear = -0.0095f;
    /// <summary>Behind this z coordinate, the lower part of the neck belongs to the body.</summary>
    const float chin = -0.045f;
    public static readonly TextureRegion FaceRegion = new(0, 0, 0.75f, 1, -0.1f, 1.79f, 0.1f, 1.53f);

    /// <summary>Returns the texture coordinates of a point of the face. The texture is projected from the front. On the cheeks,
    /// the depth counts as well, so that the texture is not smeared towards the ears.</summary>
    public Vector2 FaceUv(Vector p)
    {
        float back = MathF.Max(0, p.Z + 0.058f), around = 0.5f * back * back / (back + 0.012f),
            aside = SmoothStep(0, 0.03f, back) * (1 / width - 1);
        return FaceRegion.Uv(p.X * (1 + aside) + MathF.Sign(p.X) * around, p.Y);
    }

    public Head(Skeleton rig, string[] line)
    {
        this.rig = rig;
        Name = line[0];
        float N(int i) => Number.ParseFloat(line[i]);
        float jaw = N(2);
        width = N(1);
        tag = line.Length > FaceTraits.NextIndex ? line[FaceTraits.NextIndex]
            : line is [_, _, _, _, _, _, "woman" or "boy", ..] ? line[6] : "";
        FaceTraits traits = FaceTraits.Of(line);
        skull = Skull(jaw, traits.Chin);
        coversEars = line[5] == "bob";
        ears = coversEars ? _ => 1 : Ears();
        face = Features(N(3), N(4), traits);
        (nape, forehead) = HairEdges(line[5]);
        forehead += traits.Forehead;
        Solid? cut = HairStyle(line[5]);
        hair = cut ?? (_ => 1);
        HasHair = cut != null;
        faceAndHair = HasHair ? SmoothUnion(0.004f, face, hair) : face;
    }

    static Solid Pair(Solid left) => Mirrored(left, 0.006f);

    Solid Skull(float jaw, float chin) => SmoothUnion(0.035f,
        Ellipsoid(new(0, 1.694f, 0.006f), new(0.0755f * width, 0.087f, 0.093f)),
        Ellipsoid(new(0, 1.632f, -0.022f), new(0.0615f * width * (0.2f + 0.8f * jaw), 0.082f, 0.071f)),
        Ellipsoid(new(0, 1.589f - 0.5f * chin, -0.032f), new(0.0465f * jaw, 0.033f, 0.049f)),
        Ball(new(0, 1.568f - chin, -0.068f), 0.0162f * jaw));

    /// <summary>Models brows, cheeks, nose, eyes, lips, ears and neck.</summary>
    Solid Features(float nose, float brow, in FaceTraits traits)
    {
        float eye = 0.031f * width * traits.Apart, tip = 1.636f - FaceTraits.ExtraNoseLength(nose);
        Solid cheeks = Pair(Ellipsoid(new(0.043f * width, 1.64f, -0.057f), new(0.021f, 0.02f, 0.0215f)));
        Solid front = SmoothUnion(0.014f, SmoothUnion(0.035f, skull, cheeks),
            Pair(RoundCone(new(0.042f, 1.681f, -0.0755f), 0.01f * brow, new(0.013f, 1.678f, -0.0875f), 0.0105f * brow)),
            RoundCone(new(0, 1.67f, -0.0915f), 0.0068f, new(0, tip, -0.1005f - 0.0045f * nose), 0.0092f * nose));
        front = SmoothUnion(0.006f, front, Pair(Ball(new(0.0095f * nose, tip - 0.005f, -0.0955f), 0.0068f * nose)));
        front = Subtract(front, Pair(Ball(new(eye, 1.66f, -0.102f), 0.0145f)), 0.016f);
        front = SmoothUnion(0.005f, front, Pair(Ball(new(eye, 1.66f, -0.0772f), 0.0126f)),
            Ellipsoid(new(0, 1.603f, -0.0865f), new(0.0235f * traits.Mouth, 0.0065f * traits.Lips, 0.0105f)),
            Ellipsoid(new(0, 1.5945f, -0.085f), new(0.02f * traits.Mouth, 0.007f * traits.Lips, 0.011f)));
        return SmoothUnion(0.008f, front,
            ears,
            RoundCone(new(0, 1.6f, 0.01f), 0.05f, new(0, 1.535f, 0.0155f), 0.0505f));
    }

    Solid Ears()
    {
        Quaternion turn =
            Skeleton.About(Vector.UnitZ, -9) * Skeleton.About(Vector.UnitY, 20) * Skeleton.About(Vector.UnitX, -12);
        Vector ear = new(0.0752f * width, 1.654f, 0.009f);
        // The ear is hollow like a shell.
        return Pair(Subtract(Ellipsoid(ear, new(0.0085f, 0.03f, 0.0185f), turn),
            Ellipsoid(ear + new Vector(0.009f, 0.003f, -0.002f), new(0.008f, 0.019f, 0.0105f), turn), 0.005f));
    }

    static (float Nape, float Forehead) HairEdges(string style) => style switch
    {
        "crop" => (1.618f, 1.73f),
        "curls" => (1.612f, 1.73f),
        "afro" => (1.615f, 1.735f),
        "long" => (1.592f, 1.735f),
        // Over the ears down to the jaw.
        "bob" => (1.57f, 1.72f),
        _ => (1.614f, 1.725f),
    };

    /// <summary>The hair of a style; null: bald.</summary>
    Solid? HairStyle(string style)
    {
        return style switch
        {
            "short" => Cap(0.002f, 0.012f),
            "crop" => Cap(0.0018f, 0.006f),
            "side" => SmoothUnion(0.03f, Cap(0.0018f, 0.011f),
                Ellipsoid(new(0.014f, 1.757f, -0.053f), new(0.046f, 0.02f, 0.034f), Skeleton.About(Vector.UnitZ, -14))),
            "curls" => Cap(0.006f, 0.026f, 0.0045f),
            "afro" => Above(
                SmoothUnion(0.02f, Cap(0.012f, 0.03f, 0.003f), Ellipsoid(new(0, 1.728f, 0.02f), new(0.091f, 0.077f, 0.096f)))),
            "long" => SmoothUnion(0.02f, Cap(0.005f, 0.01f),
                RoundCone(new(0, 1.7f, 0.1f), 0.022f, new(0, 1.71f, 0.125f), 0.027f)),
            "top" => SmoothUnion(0.015f, Cap(0.0015f, 0.006f), Ellipsoid(new(0, 1.77f, -0.015f), new(0.052f, 0.024f, 0.074f))),
            "bob" => SmoothUnion(0.02f, Cap(0.012f, 0.016f),
                Pair(RoundCone(new(0.071f * width, 1.715f, -0.012f), 0.022f, new(0.073f * width, 1.6f, 0.004f), 0.019f)),
                Pair(RoundCone(new(0.06f, 1.7f, 0.05f), 0.03f, new(0.056f, 1.6f, 0.045f), 0.026f))),
            "bald" => null,
            _ => throw new ContentException($"scene/heads.txt: the hair style {style} is unknown"),
        };

        // Models short hair all over the head, very short at the ears and in the neck. It emerges from the skin at its edge,
        // otherwise it would look like a helmet.
        Solid Cap(float sides, float top, float waves = 0) => at =>
        {
            const float under = -0.002f, full = 0.022f, hidden = 0.006f;
            float below = HairLine(at),
                more = SmoothStep(1.69f, 1.77f, at.Y) * (1 - 0.45f * SmoothStep(0.02f, 0.1f, at.Z)),
                length = sides + (top - sides) * more + (waves > 0 ? waves * Curl(at, 230) : 0);
            float cap = skull(at) - under - (length - under) * SmoothStep(0, full, -below);
            return -SmoothUnion(-cap, hidden - below, 0.003f);
        };
        Solid Above(Solid all) => at => -SmoothUnion(-all(at), -HairLine(at), 0.01f);
        static float Curl(Vector p, float size) => MathF.Sin(p.X * size) * MathF.Sin(p.Y * size + 1) * MathF.Sin(p.Z * size + 2);
    }

    /// <summary>Returns the vertical distance to the hairline, positive below it. The hairline runs from the forehead over the
    /// temples, above and behind the ears to the neck, where it is round.</summary>
    float HairLine(Vector p)
    {
        float temple = SmoothStep(-0.065f, -0.03f, p.Z), behind = SmoothStep(0.014f, 0.05f, p.Z);
        float height = forehead - 0.35f * MathF.Max(0, MathF.Abs(p.X) - 0.045f);
        height += (1.686f - height) * temple;
        float low = nape + 0.35f * MathF.Max(0, MathF.Abs(p.X) - 0.012f);
        return height + (low - height) * behind - p.Y;
    }

    /// <summary>Whether this part of the skin is so deep below the hair that it is never visible.</summary>
    bool IsCovered(Vector p) => HasHair && (hair(p) < -0.01f || HairLine(p) < -0.03f && hair(p) < -0.0005f);

    public bool HasHair { get; }

    Surface SkinSurface(float cell) => Surface.Of(face, new(-0.11f, 1.535f, -0.15f), new(0.11f, 1.8f, 0.13f), cell);

    Surface HairSurface(float cell) =>
        HasHair ? Surface.Of(hair, new(-0.13f, 1.54f, -0.15f), new(0.13f, 1.83f, 0.18f), cell)
            .AssignRegions(p => face(p) < -0.003f ? -1 : hairPart) : new();

    /// <summary>A simple model without a texture of the face, for people in the background.</summary>
    public (Surface Skin, Surface Hair, Surface Marks) SimpleModel() =>
        (SkinSurface(0.007f).AssignRegions(p => IsCovered(p) ? -1 : skinPart), HairSurface(0.008f),
            Surface.Of(FacialFeatures(), new(-0.06f, 1.58f, -0.11f), new(0.06f, 1.7f, -0.07f), 0.003f));

    /// <summary>Eyes, brows and mouth of heads without a texture.</summary>
    static Solid FacialFeatures() =>
        SmoothUnion(0.001f, Pair(Ellipsoid(new(0.031f, 1.66f, -0.0865f), new(0.013f, 0.0065f, 0.005f))),
        Pair(RoundCone(new(0.046f, 1.681f, -0.083f), 0.0035f, new(0.018f, 1.684f, -0.096f), 0.004f)),
        Ellipsoid(new(0, 1.599f, -0.0935f), new(0.021f, 0.0032f, 0.0055f)));

    /// <summary>Skin and hair as solids. If there is no hair, the distance to it is always large.</summary>
    public (Solid Skin, Solid Hair) Solids => (face, hair);

    public void Write(string folder)
    {
        Surface skin = SkinSurface(0.0042f)
            .Split(p => p.Z - ear).Split(p => HairFade(p) - 1).AssignRegions(p => IsCovered(p) || p.Y < 1.542f && p.Z > chin ? -1
                : p.Z < ear ? facePart : HairFade(p) < 1 ? rootsPart : skinPart);
        Surface locks = HairSurface(0.005f);
        bool HairBegins(Vector p) => HasHair && MathF.Abs(hair(p) - face(p)) < 0.004f && MathF.Abs(face(p)) < 0.006f;
        bool IsBesideEar(Vector p) => p.Y is > 1.59f and < 1.69f && p.Z < 0.03f && MathF.Abs(p.X) > 0.05f;
        float Care(Vector p) => p.Z < -0.04f && p.Y < 1.7f ? 5 : HairBegins(p) || IsBesideEar(p) ? 4 : 1;
        foreach (var (ending, faces, hairs) in new[] { ("_high", 2600, 1200), ("", 1100, 420), ("_far", 190, 100),
            ("_far_far", 100, 60) })
        {
            Surface all = MeshSimplifier.Simplify(skin, faces, Care);
            all.Add(MeshSimplifier.Simplify(locks, hairs, Care));
            MeshBuilder.Write(MakeMesh(all), Path.Combine(folder, Name + ending));
        }
    }

    /// <summary>Writes the layouts from which the game creates this head, on the pitch and in the menus.</summary>
    public void WriteLayouts(string folder)
    {
        Write(Path.Combine(folder, "Low", Name, "Prefab"), "", "Face");
        Write(Path.Combine(folder, "High", Name), "_high", "FaceHigh");

        void Write(string target, string size, string face)
        {
            Directory.CreateDirectory(target);
            File.WriteAllText(Path.Combine(target, Name + ".txt"),
                $"head  {(tag != "" ? $"tag={tag}  " : "")}Model mesh=PlayerModel/Head/Mesh/{Name}{size} material=Head "
                + $"material.texture=PlayerModel/Head/{face}/{Name}\n");
        }
    }

    /// <summary>A point's angle around the crown, from 0 on the forehead to 1 at the back, and its distance below the crown. Hair
    /// grows along these coordinates.</summary>
    static float Round(Vector p) => MathF.Atan2(MathF.Abs(p.X), 0.02f - p.Z) / MathF.PI;
    static float Down(Vector p) => (1.8f - p.Y) / 0.25f;

    /// <summary>Returns how short the hair is at the sides and in the neck: 0 where the long hair ends, 1 where only skin is
    /// left. No hair grows on the ears.</summary>
    float HairFade(Vector p)
    {
        const float length = 0.032f, hidden = 0.006f, onEar = 0.002f;
        // Hair that hangs over the neck is not cut short.
        return HasHair && ears(p) > onEar && !(coversEars && p.Z > 0) ? (HairLine(p) + hidden) / length : 1;
    }

    Mesh MakeMesh(Surface surface)
    {
        MeshBuilder mesh = new();
        Vector[] smooth = surface.VertexNormals();
        mesh.AddSurface(surface, (corner, region) =>
        {
            Vector p = surface.Points[corner], normal = smooth[corner];
            Vector2 uv = region == facePart ? FaceUv(p) : region == hairPart ? FaceTexture.Strand(Round(p), Down(p))
                : FaceTexture.Fade(Round(p), region == rootsPart ? MathF.Max(0.02f, HairFade(p)) : 1);
            float closed = 0;
            for (int i = 1; i <= 3; i++)
                closed += MathF.Max(0, 0.012f * i - faceAndHair(p + normal * (0.012f * i))) / (0.012f * i);
            // The jaw shades the throat.
            float under = MathF.Max(SmoothStep(1.595f, 1.525f, p.Y) * 0.35f,
                SmoothStep(1.6f, 1.575f, p.Y) * SmoothStep(-0.15f, -0.75f, normal.Y) * 0.4f);
            // Skin shows through very short hair.
            float scalp = region != hairPart ? 0
                : SmoothStep(0.0075f, 0.0018f, skull(p)) * (0.55f + 0.45f * SmoothStep(0.035f, 0, -HairLine(p)));
            return mesh.AddPoint(p, normal, uv,
                new(Math.Clamp(1 - closed * 0.3f - under, 0.3f, 1), region == hairPart ? 1 : 0, scalp, 1));
        });
        return rig.Attach(mesh, Skeleton.Neck);
    }
}
