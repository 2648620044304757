using System.Numerics;
using static Content.Solids;
using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>The model of a person on the stands, from which `CrowdAtlas` renders its sprites. It faces +z, and its origin is at
/// the hips.</summary>
sealed class Spectator
{
    /// <summary>Activities, in the order of their sprites. The first four are seated, the others standing.</summary>
    public enum Activity { Watch, OpenHands, Clap, Despair, Cheer, Punch }

    public const int SeatedCount = 4;

    /// <summary>Positions of elbow and wrist on the left side.</summary>
    readonly record struct Arm(Vector Elbow, Vector Wrist);

    enum Clothing { Shirt, Jacket, Scarf, Cap, Hat }

    /// <summary>Channel weights for the shader `Crowd`: red for the skin colour, green for the clothes, blue for the club's
    /// colour.</summary>
    static readonly Vector skin = new(1, 0, 0), cloth = new(0, 1, 0), club = new(0, 0, 1), trousers = new(0.09f, 0.09f, 0.03f);

    /// <summary>Height of the neck above the hips, and its height in the model of a head.</summary>
    const float neck = 0.56f, neckOfHead = 1.505f;

    readonly record struct Part(Solid Solid, Func<Vector, Vector> Paint);

    static readonly Arm
        knees = new(new(0.27f, 0.2f, 0.1f), new(0.13f, 0.08f, 0.34f)),
        lap = new(new(0.26f, 0.18f, 0.06f), new(0.05f, 0.1f, 0.27f)),
        folded = new(new(0.27f, 0.23f, 0.08f), new(-0.05f, 0.28f, 0.19f)),
        chin = new(new(0.22f, 0.18f, 0.27f), new(0.06f, 0.52f, 0.19f)),
        open = new(new(0.27f, 0.24f, 0.12f), new(0.16f, 0.42f, 0.31f)),
        together = new(new(0.25f, 0.23f, 0.12f), new(0.03f, 0.43f, 0.3f)),
        hair = new(new(0.31f, 0.66f, 0.08f), new(0.1f, 0.82f, 0.06f)),
        face = new(new(0.23f, 0.27f, 0.22f), new(0.06f, 0.6f, 0.2f)),
        high = new(new(0.29f, 0.74f, 0.03f), new(0.3f, 1.0f, 0.05f)),
        wide = new(new(0.34f, 0.66f, 0.03f), new(0.36f, 0.92f, 0.08f)),
        fist = new(new(0.33f, 0.56f, 0.12f), new(0.24f, 0.8f, 0.17f)),
        hangs = new(new(0.28f, 0.2f, 0), new(0.27f, -0.04f, 0.09f));

    static readonly (Arm Left, Arm Right)[][] arms =
    [
        [(knees, knees), (folded, folded), (lap, lap), (chin, knees), (knees, lap), (folded, folded), (lap, chin)],
        [(open, open)],
        [(together, together)],
        [(hair, hair), (face, face), (hair, face), (face, lap)],
        [(high, high), (wide, wide), (high, wide), (wide, high)],
        [(fist, hangs), (high, hangs), (fist, fist), (hangs, high), (fist, wide)],
    ];

    static readonly (string Hair, Clothing Wears)[] people =
    [
        ("short", Clothing.Shirt), ("bob", Clothing.Jacket), ("crop", Clothing.Scarf), ("side", Clothing.Jacket),
        ("curls", Clothing.Shirt), ("long", Clothing.Scarf), ("bald", Clothing.Jacket), ("short", Clothing.Cap),
        ("bob", Clothing.Shirt), ("side", Clothing.Shirt), ("short", Clothing.Hat), ("afro", Clothing.Jacket),
        ("bob", Clothing.Scarf), ("crop", Clothing.Shirt), ("top", Clothing.Jacket), ("short", Clothing.Cap),
    ];

    readonly List<Part> parts = [];
    readonly float hips, hairShade;
    readonly Quaternion turn;

    public Spectator(Skeleton rig, int index, Activity activity)
    {
        // Build, posture and direction vary from person to person.
        Random random = new(index * 77 + 5);
        float RandomBetween(float from, float to) => from + (to - from) * random.NextSingle();
        float build = RandomBetween(0.95f, 1.22f);
        hairShade = RandomBetween(0.08f, 0.5f) * RandomBetween(0.5f, 1.3f);
        turn = Skeleton.About(Vector.UnitY, RandomBetween(-22, 22)) * Skeleton.About(Vector.UnitZ, RandomBetween(-4, 4));
        Quaternion nod =
            Skeleton.About(Vector.UnitY, RandomBetween(-25, 25))
                * Skeleton.About(Vector.UnitX, activity == Activity.Despair ? 22 : 4);
        var (style, wears) = people[index];
        bool woman = style is "bob" or "long", bearded = !woman && random.Next(3) == 0, sits = (int)activity < SeatedCount;
        hips = sits ? 0.46f : 0.94f;
        var (left, right) = arms[(int)activity][index % arms[(int)activity].Length];

        parts.Add(new(Trunk(build), at => Front(wears, at)));
        parts.Add(new(WithBounds(Legs(sits), new(0, sits ? -0.1f : -0.4f, 0.15f), 0.7f), _ => trousers));
        Vector sleeve = woman && wears == Clothing.Shirt ? skin : cloth * 0.94f;
        AddArm(left, 1, build, sleeve);
        AddArm(right, -1, build, sleeve);
        AddHead(new(rig, woman ? ["", "0.95", "0.86", "0.8", "1", style] : ["", "1.02", "1.05", "1.1", "1", style]), nod, wears,
            bearded, index % 2 == 0 ? club : cloth);
        if (wears == Clothing.Scarf) parts.Add(Scarf(activity, left, right));
    }

    void AddArm(Arm arm, float side, float build, Vector sleeve)
    {
        Vector At(Vector position) => position with { X = position.X * side };
        Vector elbow = At(arm.Elbow), wrist = At(arm.Wrist), hand = Vector.Normalize(wrist - elbow) * 0.07f;
        parts.Add(new(SmoothUnion(0.03f, RoundCone(At(new(0.175f * build, 0.475f, 0)), 0.068f, elbow, 0.056f),
            RoundCone(elbow, 0.056f, wrist, 0.043f)), _ => sleeve));
        parts.Add(new(RoundCone(wrist, 0.032f, wrist + hand, 0.042f), _ => skin));
    }

    void AddHead(Head head, Quaternion nod, Clothing wears, bool bearded, Vector cap)
    {
        var (skull, locks) = head.Solids;
        Add(skull, at => Face(at, hairShade, bearded));
        if (head.HasHair) Add(locks, _ => skin * hairShade);
        if (wears == Clothing.Cap)
            Add(SmoothUnion(0.01f, Ellipsoid(new(0, 1.735f, 0), new(0.09f, 0.07f, 0.11f)),
                Ellipsoid(new(0, 1.72f, -0.1f), new(0.068f, 0.012f, 0.07f))), at => cap * (at.Z < -0.1f ? 0.6f : 1));
        if (wears == Clothing.Hat)
            Add(SmoothUnion(0.01f, Ellipsoid(new(0, 1.74f, 0.01f), new(0.094f, 0.084f, 0.112f)),
                Ball(new(0, 1.835f, 0.01f), 0.03f)), at => at.Y > 1.815f ? cloth : club * (at.Y < 1.735f ? 0.55f : 1));

        void Add(Solid solid, Func<Vector, Vector> paint) =>
            parts.Add(new(WithBounds(at => solid(InHead(at)), new(0, neck + 0.17f, 0.01f), 0.2f), at => paint(InHead(at))));
        // Heads are modelled facing the other way.
        Vector InHead(Vector at)
        {
            at = Vector.Transform(at - new Vector(0, neck, 0.01f), Quaternion.Conjugate(nod));
            return new(-at.X, at.Y + neckOfHead, -at.Z);
        }
    }

    /// <summary>The upper body with its clothes, which reach over the hips.</summary>
    static Solid Trunk(float build) => Cut(SmoothUnion(0.06f,
        Ellipsoid(new(0, 0.36f, 0), new(0.172f * build, 0.2f, 0.125f)),
        Ellipsoid(new(0, 0.12f, 0), new(0.165f * build, 0.2f, 0.13f * build)),
        RoundCone(new(-0.065f * build, -0.02f, 0), 0.125f, new(0.065f * build, -0.02f, 0), 0.125f),
        Mirrored(RoundCone(new(0.04f, 0.535f, 0), 0.052f, new(0.165f * build, 0.485f, 0), 0.062f), 0.03f),
        RoundCone(new(0, 0.5f, 0), 0.075f, new(0, 0.56f, 0.005f), 0.062f)), new(0, -0.07f, 0), -Vector.UnitY);

    static Solid Legs(bool sits) => Mirrored(sits
        ? SmoothUnion(0.03f, RoundCone(new(0.09f, 0, 0), 0.095f, new(0.13f, 0.03f, 0.42f), 0.072f),
            RoundCone(new(0.13f, 0.03f, 0.42f), 0.07f, new(0.13f, -0.4f, 0.4f), 0.055f))
        : RoundCone(new(0.09f, 0, 0), 0.1f, new(0.1f, -0.5f, 0.02f), 0.075f), 0.01f);

    /// <summary>A scarf: around the neck, or held up between both hands.</summary>
    static Part Scarf(Activity activity, Arm left, Arm right)
    {
        if (activity == Activity.Cheer)
        {
            float high = (left.Wrist.Y + right.Wrist.Y) / 2 + 0.03f;
            return new(Box(new(0, high, 0.1f), new(0.34f, 0.075f, 0.012f), 0.01f),
                at => club * (MathF.Abs(at.X) > 0.24f || MathF.Abs(at.Y - high) > 0.05f ? 0.5f : 1));
        }
        return new(SmoothUnion(0.02f, Ellipsoid(new(0, 0.555f, 0.015f), new(0.105f, 0.042f, 0.1f)),
            RoundCone(new(0.05f, 0.53f, 0.09f), 0.034f, new(0.07f, 0.22f, 0.135f), 0.036f)),
            at => club * (MathF.Sin(at.Y * 62) > 0.35f ? 0.45f : 1));
    }

    /// <summary>Returns the colour of a point of the upper body. Jackets are open over a shirt in the club's colour; shirts have
    /// a collar.</summary>
    static Vector Front(Clothing wears, Vector at)
    {
        if (wears == Clothing.Jacket && at.Z > 0 && MathF.Abs(at.X) < 0.02f + 0.11f * MathF.Max(0, at.Y)) return club;
        bool collar = at.Z > 0 && MathF.Abs(at.X) < (at.Y - 0.47f) * 0.7f;
        return !collar ? cloth : wears == Clothing.Shirt ? skin : cloth * 0.6f;
    }

    /// <summary>Returns the colour of a point of the head. Of the face, eyes, brows, mouth and beard are visible from the
    /// pitch.</summary>
    static Vector Face(Vector at, float hairShade, bool bearded)
    {
        if (at.Z > -0.03f) return skin;
        float x = MathF.Abs(at.X);
        if (MathF.Abs(x - 0.031f) < 0.015f && MathF.Abs(at.Y - 1.659f) < 0.0075f) return skin * 0.45f;
        if (MathF.Abs(x - 0.032f) < 0.02f && MathF.Abs(at.Y - 1.684f) < 0.006f) return skin * MathF.Min(0.45f, hairShade);
        if (x < 0.024f && MathF.Abs(at.Y - 1.599f) < 0.005f) return skin * 0.45f;
        return bearded && at.Y < 1.625f - 0.3f * MathF.Max(0, 0.03f - x) ? skin * (0.15f + 0.6f * hairShade) : skin;
    }

    /// <summary>Speeds up a solid with a bounding sphere: far outside of it, the distance to the sphere is exact
    /// enough.</summary>
    static Solid WithBounds(Solid solid, Vector middle, float radius) => at =>
    {
        float away = (at - middle).Length() - radius;
        return away > 0.03f ? away : solid(at);
    };

    /// <summary>Converts a position above the floor to the coordinates of the model.</summary>
    Vector ToModel(Vector at) => Vector.Transform(at - new Vector(0, hips, 0), Quaternion.Conjugate(turn));

    /// <summary>Renders a pixel as seen from the pitch, by ray marching. Returns the lit colour, and in W how much of the pixel
    /// the person covers.</summary>
    public Vector4 Render(float x, float y, float pixel)
    {
        const float before = 0.75f, behind = -0.3f, down = 0.1f;
        Vector direction = Vector.Normalize(new(0, -down, -1)), at = new(x, y + down * before, before), nearest = at;
        float minDistance = float.MaxValue;
        while (at.Z > behind)
        {
            float distance = Distance(at);
            if (distance < minDistance) (minDistance, nearest) = (distance, at);
            if (distance < 0.0015f) break;
            at += direction * MathF.Max(distance * 0.9f, 0.0015f);
        }
        float coverage = Math.Clamp(1 - minDistance / pixel, 0, 1);
        if (coverage == 0) return default;
        Vector normal = Normal(Distance, nearest, 0.004f), own = ToModel(nearest);
        int part = 0;
        for (int i = 1; i < parts.Count; i++)
            if (parts[i].Solid(own) < parts[part].Solid(own)) part = i;
        // Light from the upper left, and some from everywhere.
        float light = 0.55f + 0.55f * MathF.Max(0, Vector.Dot(normal, Vector.Normalize(new(-0.5f, 0.75f, 0.65f))));
        light *= 0.45f + 0.55f * Openness(Distance, nearest, normal);
        return new(parts[part].Paint(own) * (light * coverage), coverage);
    }

    float Distance(Vector at)
    {
        at = ToModel(at);
        float minDistance = float.MaxValue;
        foreach (Part part in parts) minDistance = MathF.Min(minDistance, part.Solid(at));
        return minDistance;
    }
}
