using System.Numerics;
using static Content.Solids;
using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>The model of a person who works beside the pitch, in a fixed pose. It faces +z, and the right side mirrors the
/// left.</summary>
sealed class PitchsidePerson
{
    /// <summary>`Hips`: their height in metres. `Lean`: how far the person leans forward, in degrees. The others are positions of
    /// joints in metres. `Build`: the build, relative to that of a man.</summary>
    public readonly record struct Pose(float Hips, float Lean, Vector Knee, Vector Ankle, Vector Elbow, Vector Wrist,
        float Build = 1);

    /// <summary>Materials of the shader `Staff`. Coat, skin and hair differ from person to person; all other parts have a fixed
    /// colour.</summary>
    enum Material { Fixed, Coat, Skin, Hair }

    /// <summary>A part of the model, with its number of triangles near the camera and far away.</summary>
    readonly record struct Part(Surface Surface, Material Paint, Vector Colour, int Near, int Far);

    /// <summary>Height of the neck above the hips, and its height in the model of a head.</summary>
    const float neck = 0.56f, neckOfHead = 1.505f;
    static readonly Vector dark = new(0.09f, 0.1f, 0.13f), shoe = new(0.16f, 0.17f, 0.2f), metal = new(0.78f, 0.8f, 0.8f);

    readonly Pose pose;
    readonly Quaternion lean;
    readonly Solid trunk, sleeves, trousers, everything;
    readonly List<Part> parts = [];

    /// <summary>Models a person. `legs`, `arms`: colours of trousers and sleeves. Without `arms`, the sleeves belong to the
    /// coat.</summary>
    public PitchsidePerson(Pose pose, Head head, Vector legs, Vector? arms = null)
    {
        this.pose = pose;
        lean = Skeleton.About(Vector.UnitX, pose.Lean);
        (trunk, sleeves, trousers) = (Trunk(), Sleeves(), Trousers());
        everything = SmoothUnion(0.02f, trunk, sleeves, trousers, Ball(OnTrunk(0, neck + 0.17f, 0.01f), 0.1f));
        Add(trunk, Material.Coat, default, 190, 26);
        Add(sleeves, arms == null ? Material.Coat : Material.Fixed, arms ?? default, 200, 30);
        Add(trousers, Material.Fixed, legs, 216, 30);
        Add(Mirrored(Shoe(), 0.002f), Material.Fixed, shoe, 72, 12);
        Add(Mirrored(Hand(), 0.002f), Material.Skin, default, 84, 8);
        Solid coat = Grow(trunk, 0.007f);
        if (arms == null)
        {
            // Coats have a zip and a dark collar.
            Add(at => MathF.Max(coat(at), MathF.Max(MathF.Abs(at.X) - 0.011f, 0.02f - at.Z)), Material.Fixed, metal, 40, 0);
            Add(RoundCone(OnTrunk(0, neck - 0.035f, 0.003f), 0.077f, OnTrunk(0, neck - 0.01f, 0.006f), 0.068f),
                Material.Fixed, dark, 40, 0);
        }
        // Vests have reflective stripes.
        else Add(at => MathF.Max(coat(at), MathF.Abs(MathF.Abs(InTrunk(at).Y - 0.2f) - 0.08f) - 0.02f), Material.Fixed, metal, 90,
            0);
        // The neck, which comes out of the collar.
        Add(RoundCone(OnTrunk(0, neck - 0.06f, 0.002f), 0.052f, OnTrunk(0, neck + 0.05f, 0.01f), 0.05f), Material.Skin, default,
            24, 0);
        var (face, hair, marks) = head.SimpleModel();
        parts.Add(new(OnNeck(face), Material.Skin, default, 210, 18));
        parts.Add(new(OnNeck(hair), Material.Hair, default, 90, 14));
        parts.Add(new(OnNeck(marks), Material.Fixed, dark, 70, 0));
    }

    /// <summary>Adds something that the person holds or sits on.</summary>
    public PitchsidePerson With(Solid thing, Vector colour, int near = 40, int far = 8)
    {
        Add(thing, Material.Fixed, colour, near, far);
        return this;
    }

    void Add(Solid solid, Material paint, Vector colour, int near, int far) =>
        parts.Add(new(Surface.Of(solid, new(-0.6f, -0.05f, -0.45f), new(0.6f, 1.65f, 0.75f), 0.014f), paint, colour, near, far));

    Vector OnTrunk(float x, float y, float z) => new Vector(0, pose.Hips, 0) + Vector.Transform(new(x, y, z), lean);

    Vector InTrunk(Vector at) => Vector.Transform(at - new Vector(0, pose.Hips, 0), Quaternion.Conjugate(lean));

    /// <summary>Puts the head on the neck. Heads are modelled facing the other way.</summary>
    Surface OnNeck(Surface head)
    {
        for (int i = 0; i < head.Points.Count; i++)
        {
            Vector at = head.Points[i];
            head.Points[i] = OnTrunk(0, neck, 0.01f) + new Vector(-at.X, at.Y - neckOfHead, -at.Z);
        }
        return head;
    }

    Solid Trunk() => Cut(SmoothUnion(0.06f,
        Ellipsoid(OnTrunk(0, 0.36f, 0), new(0.168f * pose.Build, 0.2f, 0.118f * pose.Build), lean),
        Ellipsoid(OnTrunk(0, 0.12f, 0), new(0.158f * pose.Build, 0.19f, 0.125f * pose.Build), lean),
        Mirrored(RoundCone(OnTrunk(0.04f, 0.54f, 0), 0.05f, OnTrunk(0.165f * pose.Build, 0.49f, 0), 0.058f * pose.Build), 0.03f),
        // A collar, wider than the neck.
        RoundCone(OnTrunk(0, 0.5f, 0), 0.072f, OnTrunk(0, neck - 0.05f, 0.003f), 0.066f)),
        OnTrunk(0, -0.06f, 0), Vector.Transform(-Vector.UnitY, lean));

    /// <summary>A shoe, flat below, with a broad round toe.</summary>
    Solid Shoe()
    {
        Vector At(float x, float y, float z) => pose.Ankle + new Vector(x, y, z);
        return Cut(SmoothUnion(0.025f, RoundCone(At(0, -0.045f, -0.035f), 0.036f, At(0.006f, -0.052f, 0.07f), 0.034f),
            Ellipsoid(At(0.012f, -0.066f, 0.13f), new(0.044f, 0.032f, 0.068f))), At(0, -0.086f, 0), -Vector.UnitY);
    }

    /// <summary>A palm with its fingers, half closed, and a thumb.</summary>
    Solid Hand()
    {
        Vector direction = Vector.Normalize(pose.Wrist - pose.Elbow),
            inward = Vector.Normalize(new Vector(-1, 0, 0.4f) - direction * Vector.Dot(direction, new(-1, 0, 0.4f))),
            across = Vector.Cross(direction, inward), knuckles = pose.Wrist + direction * 0.075f;
        return SmoothUnion(0.012f,
            RoundCone(pose.Wrist, 0.027f, knuckles + across * 0.014f, 0.023f),
            RoundCone(pose.Wrist, 0.027f, knuckles - across * 0.014f, 0.023f),
            RoundCone(knuckles + across * 0.012f, 0.021f, knuckles + direction * 0.045f + inward * 0.03f + across * 0.01f,
                0.016f),
            RoundCone(knuckles - across * 0.014f, 0.021f, knuckles + direction * 0.045f + inward * 0.03f - across * 0.014f,
                0.016f),
            RoundCone(pose.Wrist + direction * 0.02f, 0.018f, pose.Wrist + direction * 0.07f + across * 0.045f + inward * 0.02f,
                0.013f));
    }

    Solid Sleeves() => Mirrored(SmoothUnion(0.03f,
        RoundCone(OnTrunk(0.172f * pose.Build, 0.475f, 0), 0.063f * pose.Build, pose.Elbow, 0.04f * pose.Build),
        RoundCone(pose.Elbow, 0.04f * pose.Build, pose.Wrist, 0.034f)), 0.005f);

    Solid Trousers()
    {
        Vector hip = new(0.09f * pose.Build, pose.Hips - 0.03f, 0);
        return SmoothUnion(0.05f, Ellipsoid(new(0, hip.Y, 0), new(0.155f * pose.Build, 0.12f, 0.12f * pose.Build)),
            Mirrored(SmoothUnion(0.04f, RoundCone(hip, 0.088f * pose.Build, pose.Knee, 0.053f),
                RoundCone(pose.Knee, 0.053f, pose.Ankle, 0.046f)), 0.015f));
    }

    public void Write(string file)
    {
        Make(part => part.Near).Write(file);
        Make(part => part.Far).Write(file + "_far");
        Surface whole =
            MeshSimplifier.Simplify(Surface.Of(everything, new(-0.6f, -0.05f, -0.45f), new(0.6f, 1.95f, 0.75f), 0.02f), 90);
        MeshBuilder shadow = new();
        Add(shadow, whole, new() { Surface = whole });
        shadow.Write(file + "_shadow");
    }

    MeshBuilder Make(Func<Part, int> triangles)
    {
        MeshBuilder body = new();
        foreach (Part part in parts)
            if (triangles(part) > 0) Add(body, MeshSimplifier.Simplify(part.Surface, triangles(part)), part);
        return body;
    }

    void Add(MeshBuilder to, Surface surface, in Part part)
    {
        Vector[] normals = surface.VertexNormals();
        Vector2 paint = new((int)part.Paint, 0);
        Vector colour = part.Colour;
        to.AddSurface(surface, (corner, _) => to.AddPoint(surface.Points[corner], normals[corner], paint,
            new(colour, Openness(everything, surface.Points[corner], normals[corner]))));
    }
}
