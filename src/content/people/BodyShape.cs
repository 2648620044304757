using System.Numerics;
using static Content.Skeleton;
using static Content.Solids;
using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>Clothes and build of a body. The coats are for people at the club who do not play. Boys wear a man's shirt on thinner
/// arms.</summary>
enum Outfit { Shirt, Gloves, Coat, WomansCoat, BoysShirt }

/// <summary>The shape of a footballer: his body and clothes as solids, in the pose of the skeleton. Of arms and legs, only the
/// left ones are modelled; they are mirrored later.</summary>
sealed class BodyShape
{
    public readonly Solid Torso, Pelvis, LowerNeck, UpperArm, Arm, UpperLeg, Leg, Sock, Boot, Sleeves, Shorts, Shirt, Everything;
    public readonly Hand Hand;
    public readonly bool IsKeeper, HasCoat;
    public bool HasLongSleeves => IsKeeper || HasCoat;

    /// <summary>Height above the ground where the shirt ends, in metres.</summary>
    public const float Hem = 0.868f;
    /// <summary>Metres from the hip to the end of the shorts, and from the shoulder to the end of the sleeve.</summary>
    public const float ShortsEnd = 0.325f;
    public readonly float SleeveEnd;
    /// <summary>Gap between neck and collar in metres. Coats have a standing collar.</summary>
    public readonly float Collar = 0.008f;
    /// <summary>The plane at which the shirt ends: higher at the back of the neck than at the throat.</summary>
    readonly Vector neckline = new(0, 1.508f, 0), neckSlope = Vector.Normalize(new(0, 1, -0.5f));

    readonly Skeleton rig;
    /// <summary>Width of chest and arms, relative to a man's.</summary>
    readonly float build = 1;

    public BodyShape(Skeleton rig, Outfit outfit)
    {
        this.rig = rig;
        IsKeeper = outfit == Outfit.Gloves;
        HasCoat = outfit is Outfit.Coat or Outfit.WomansCoat;
        if (HasCoat) (Collar, neckline, neckSlope) = (0.019f, new(0, 1.568f, 0), Vector.Normalize(new(0, 1, -0.25f)));
        build = outfit switch { Outfit.WomansCoat => 0.84f, Outfit.BoysShirt => 0.78f, _ => 1 };
        SleeveEnd = HasLongSleeves ? 0.52f : 0.2f;

        // The upper part of the neck belongs to the model of the head.
        LowerNeck = RoundCone(new(0, 1.44f, 0.025f), 0.0655f * (0.35f + 0.65f * build), new(0, 1.6f, 0.008f), 0.0475f);
        Torso = MakeTorso(outfit == Outfit.WomansCoat);
        Pelvis = SmoothUnion(0.04f,
            Ellipsoid(new(0, 0.955f, 0.01f), new(0.146f, 0.115f, 0.1f)),
            Mirrored(Ball(new(0.068f, 0.905f, 0.04f), 0.074f), 0.03f));
        UpperArm = MakeUpperArm();
        Hand = new(rig, IsKeeper ? 0.006f : 0);
        Arm = SmoothUnion(0.02f, UpperArm, MakeForearm(), Hand.All);
        UpperLeg = MakeUpperLeg();
        Solid shin = MakeShin();
        Leg = SmoothUnion(0.025f, UpperLeg, shin);
        Sock = MakeSock(shin);
        Boot = MakeBoot();
        Sleeves = MakeSleeve();
        Shorts = MakeShorts();
        Shirt = MakeShirt();
        Everything = SmoothUnion(0.01f, Shirt, Shorts, Mirrored(Arm, 0.005f), Mirrored(Leg, 0.005f), Mirrored(Sock, 0.005f),
            Mirrored(Boot, 0.005f), LowerNeck, Ellipsoid(new(0, 1.67f, -0.005f), new(0.078f, 0.112f, 0.098f)));
    }

    /// <summary>Distance from the plane at which the shirt ends.</summary>
    public float AboveNeckline(Vector p) => Vector.Dot(p - neckline, neckSlope);

    Vector At(int joint, float x, float y, float z) => rig.At(joint, x, y, z);

    Solid MakeTorso(bool isWoman) => SmoothUnion(0.05f,
        Ellipsoid(new(0, 1.29f, 0.008f), new(0.158f * build, 0.2f, 0.108f * build)),
        isWoman ? Mirrored(Ellipsoid(new(0.06f, 1.318f, -0.066f), new(0.055f, 0.058f, 0.046f)), 0.04f)
            : Mirrored(Ellipsoid(new(0.068f * build, 1.355f, -0.047f * build), new(0.092f * build, 0.072f, 0.041f * build)),
                0.05f),
        Mirrored(Ellipsoid(new(0.108f * build, 1.31f, 0.035f), new(0.068f * build, 0.14f, 0.066f * build)), 0.03f),
        Mirrored(RoundCone(new(0.025f, 1.512f, 0.028f), 0.037f * build, new(0.15f, 1.462f, 0.015f), 0.045f * build), 0.03f),
        Ellipsoid(new(0, 1.07f, 0), new(0.126f * build, 0.18f, 0.088f)));

    Solid MakeUpperArm() => SmoothUnion(0.03f,
        Ellipsoid(At(Shoulder, 0.007f, -0.032f, 0), new Vector(0.055f, 0.08f, 0.058f) * build, rig.RotationOf(Shoulder)),
        RoundCone(At(Shoulder, 0, -0.06f, 0.002f), 0.05f * build, At(Shoulder, 0, -0.26f, 0), 0.0365f * build),
        Ellipsoid(At(Shoulder, 0, -0.15f, -0.018f), new Vector(0.038f, 0.075f, 0.037f) * build, rig.RotationOf(Shoulder)),
        Ellipsoid(At(Shoulder, 0.004f, -0.14f, 0.022f), new Vector(0.037f, 0.085f, 0.034f) * build, rig.RotationOf(Shoulder)));

    Solid MakeForearm() => SmoothUnion(0.004f,
        RoundCone(At(Elbow, 0, -0.012f, 0), 0.031f * build, At(Elbow, 0.002f, -0.085f, 0), 0.032f * build),
        RoundCone(At(Elbow, 0.002f, -0.085f, 0), 0.032f * build, At(Elbow, 0, -0.245f, 0), 0.0225f));

    Solid MakeUpperLeg() => SmoothUnion(0.04f,
        RoundCone(At(Thigh, -0.013f, -0.01f, 0.003f), 0.08f, At(Thigh, 0, -0.41f, -0.004f), 0.056f),
        Ellipsoid(At(Thigh, 0.006f, -0.2f, -0.032f), new(0.066f, 0.17f, 0.054f), rig.RotationOf(Thigh)),
        Ellipsoid(At(Thigh, -0.012f, -0.19f, 0.03f), new(0.056f, 0.17f, 0.05f), rig.RotationOf(Thigh)));

    Solid MakeShin() => SmoothUnion(0.03f,
        Ellipsoid(At(Knee, 0, -0.005f, -0.012f), new(0.05f, 0.062f, 0.052f), rig.RotationOf(Knee)),
        RoundCone(At(Knee, 0, -0.04f, 0), 0.047f, At(Knee, 0, -0.38f, 0), 0.035f),
        Ellipsoid(At(Knee, -0.008f, -0.12f, 0.027f), new(0.046f, 0.1f, 0.044f), rig.RotationOf(Knee)),
        Ellipsoid(At(Knee, 0.016f, -0.13f, 0.018f), new(0.038f, 0.095f, 0.042f), rig.RotationOf(Knee)));

    Solid MakeSock(Solid shin) => Cut(SmoothUnion(0.012f, Grow(shin, 0.0045f),
        RoundCone(At(Knee, 0, -0.1f, -0.018f), 0.042f, At(Knee, 0, -0.3f, -0.008f), 0.036f),
        RoundCone(At(Knee, 0, -0.055f, 0.004f), 0.058f, At(Knee, 0, -0.072f, 0.004f), 0.058f)),
        At(Knee, 0, -0.05f, 0), rig.Direction(Knee, 0, 1, 0.12f), 0.006f);

    Solid MakeBoot() => Cut(Cut(SmoothUnion(0.028f,
        Ellipsoid(At(Ankle, 0, -0.045f, 0.028f), new(0.035f, 0.042f, 0.037f), rig.RotationOf(Ankle)),
        Ellipsoid(At(Ankle, 0.002f, -0.05f, -0.055f), new(0.034f, 0.036f, 0.095f), rig.RotationOf(Ankle)),
        Ellipsoid(At(Ankle, 0.004f, -0.061f, -0.115f), new(0.045f, 0.03f, 0.075f), rig.RotationOf(Ankle)),
        // Toes are broad and round.
        Ellipsoid(At(Ankle, 0, -0.058f, -0.155f), new(0.037f, 0.026f, 0.047f), rig.RotationOf(Ankle)),
        RoundCone(At(Ankle, 0, -0.03f, 0.006f), 0.04f, At(Ankle, 0, 0.02f, 0.002f), 0.041f)),
        At(Ankle, 0, -0.078f, 0), rig.Direction(Ankle, 0, -1, 0), 0.01f), At(Ankle, 0, 0.014f, 0),
        rig.Direction(Ankle, 0, 1, 0.25f), 0.006f);

    /// <summary>Models a sleeve. Those of goalkeepers and coats are long, those of coats also thicker.</summary>
    Solid MakeSleeve()
    {
        if (HasLongSleeves)
        {
            float more = HasCoat ? 0.004f : 0;
            return Cut(SmoothUnion(0.02f,
                RoundCone(At(Shoulder, -0.007f, -0.014f, 0), 0.06f * build + more, At(Shoulder, 0, -0.28f, 0),
                    0.044f * build + more),
                RoundCone(At(Elbow, 0, 0, 0), 0.044f * build + more, At(Elbow, 0, -0.25f, 0), 0.036f)),
                At(Elbow, 0, -0.235f, 0), rig.Direction(Elbow, 0, -1, 0));
        }
        float width = 0.35f + 0.65f * build;
        Solid cuff = SmoothUnion(0.04f,
            RoundCone(At(Shoulder, -0.004f, -0.016f, 0), 0.057f * width, At(Shoulder, 0.002f, -0.14f, 0.002f), 0.061f * width),
            RoundCone(At(Shoulder, 0, -0.14f, 0.002f), 0.061f * width, At(Shoulder, 0, -0.24f, 0.004f), 0.066f * width));
        return Cut(cuff, At(Shoulder, 0, -SleeveEnd, 0), rig.Direction(Shoulder, 0, -1, 0));
    }

    Solid MakeShorts()
    {
        Solid trouser = Cut(SmoothUnion(0.05f,
            RoundCone(At(Thigh, -0.014f, 0, 0.003f), 0.086f, At(Thigh, 0, -0.34f, 0), 0.097f),
            Grow(UpperLeg, 0.008f)), At(Thigh, 0, -ShortsEnd, 0), rig.Direction(Thigh, 0, -1, 0));
        return Cut(SmoothUnion(0.03f, Grow(Pelvis, 0.01f), Mirrored(trouser, 0.015f)), new(0, 1.03f, 0), new(0, 1, 0));
    }

    /// <summary>Models the shirt, which hangs from chest and shoulders, and over the shorts.</summary>
    Solid MakeShirt()
    {
        Solid chest = SmoothUnion(0.04f, Grow(Torso, HasCoat ? 0.017f : 0.011f),
            Hang(0.8f, 0.16f * (0.4f + 0.6f * build), 0.12f, 1.34f, 0.183f * build, 0.115f, 0.02f)),
            hips = Grow(SmoothUnion(0.05f, Pelvis, Mirrored(UpperLeg, 0.05f)), 0.021f);
        Solid around = Cut(Grow(LowerNeck, Collar), neckline, neckSlope);
        // Above the hips the shirt hangs free, so that no waistband shows through.
        Solid skirt = at => hips(at) + 0.08f * SmoothStep(0.92f, 1.1f, at.Y);
        return SmoothUnion(0.035f,
            Cut(SmoothUnion(0.02f, SmoothUnion(0.03f, chest, skirt), around), new(0, Hem, 0), new(0, -1, 0)),
            Mirrored(Sleeves, 0.005f));
    }

    /// <summary>An elliptic tube that hangs down, with a half width and a depth for each of its two heights. `behind`: how far
    /// back its lower end lies.</summary>
    static Solid Hang(float bottom, float bottomWidth, float bottomDepth, float top, float topWidth, float topDepth,
        float behind) => at =>
    {
        float t = Math.Clamp((at.Y - bottom) / (top - bottom), 0, 1), w = bottomWidth + (topWidth - bottomWidth) * t,
            d = bottomDepth + (topDepth - bottomDepth) * t;
        float round = (new Vector2(at.X / w, (at.Z - behind * (1 - t)) / d).Length() - 1) * d;
        return MathF.Max(round, MathF.Max(at.Y - top, bottom - 0.05f - at.Y));
    };
}
