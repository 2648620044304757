using static Content.Skeleton;
using static Content.Solids;
using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>A relaxed left hand: the palm faces the thigh, the thumb points forward, and each finger is bent more than the one
/// before it. The game closes it further. Coordinates are in metres, relative to the bone of the forearm.</summary>
sealed class Hand
{
    /// <summary>`Length`: metres from the middle joint to the tip. `Offset`: where the knuckle is across the palm. `Spread`,
    /// `Bend`: angles between finger and palm in degrees. `BendPerJoint`: additional degrees at each further joint.</summary>
    readonly record struct Finger(float Length, float Radius, float Offset, float Spread, float Bend, float BendPerJoint);

    static readonly Finger[] fingers =
    [
        new(0.043f, 0.0089f, -0.0295f, -6, 13, 20), new(0.049f, 0.0091f, -0.01f, -2, 15, 23),
        new(0.045f, 0.0087f, 0.0095f, 3, 18, 26), new(0.033f, 0.0077f, 0.0275f, 6, 21, 30),
    ];

    readonly Skeleton rig;
    readonly float glove;
    readonly Solid palm, thumb, others;
    public readonly Solid All;

    /// <summary>Models the hand. `glove`: metres of padding around it.</summary>
    public Hand(Skeleton rig, float glove)
    {
        (this.rig, this.glove) = (rig, glove);
        palm = Palm();
        thumb = Thumb();
        others = SmoothUnion(0.0015f, [.. fingers.Select(MakeFinger)]);
        All = SmoothUnion(0.006f, SmoothUnion(0.009f, palm, thumb), others);
    }

    /// <summary>Gloves are wider because of the padding between the fingers.</summary>
    float WidthFactor => 1 + glove * 55;

    Vector At(float x, float y, float z) => rig.At(Elbow, x, y, z * WidthFactor);

    Solid Palm() => SmoothUnion(0.012f,
        RoundCone(At(0, -0.245f, 0), 0.0245f + glove, At(0, -0.285f, 0), 0.02f + glove),
        Box(At(0, -0.314f, -0.001f), new(0.0125f + glove, 0.04f, 0.0375f * WidthFactor), 0.0115f + glove * 0.5f,
            rig.RotationOf(Elbow)),
        // The balls of the thumb and of the little finger.
        Ellipsoid(At(-0.008f, -0.293f, -0.02f), new(0.014f + glove, 0.028f, 0.016f + glove), rig.RotationOf(Elbow)),
        Ellipsoid(At(-0.006f, -0.3f, 0.02f), new(0.012f + glove, 0.03f, 0.014f + glove), rig.RotationOf(Elbow)));

    Solid Thumb()
    {
        Vector root = At(-0.009f, -0.282f, -0.026f), joint = At(-0.0165f, -0.317f, -0.049f),
            middle = At(-0.021f, -0.345f, -0.059f), tip = At(-0.026f, -0.366f, -0.061f);
        return SmoothUnion(0.004f, RoundCone(root, 0.0145f + glove, joint, 0.0112f + glove * 0.7f),
            RoundCone(joint, 0.0108f + glove * 0.7f, middle, 0.0102f + glove * 0.7f),
            RoundCone(middle, 0.0102f + glove * 0.7f, tip, 0.0078f + glove * 0.7f));
    }

    /// <summary>Models a finger. The middle joints of all fingers lie side by side, so that the fingers close together.</summary>
    Solid MakeFinger(Finger finger)
    {
        const float middleBone = 0.55f;
        float thick = finger.Radius + glove * 0.55f, bend = finger.Bend, x = 0, z = finger.Offset,
            y = finger.Offset > 0.02f ? -0.343f : -0.35f, outer = finger.Length * (1 + glove * 12);
        List<Solid> bones = [];
        foreach (float length in (float[])[(MiddleJoints + y) / Cos(bend), outer * middleBone, outer * (1 - middleBone)])
        {
            Vector from = At(x, y, z);
            x -= length * Cos(90 - bend);
            y -= length * Cos(bend);
            z += length * Cos(90 - finger.Spread);
            bones.Add(RoundCone(from, thick, At(x, y, z), thick *= 0.94f));
            bend += finger.BendPerJoint;
        }
        return SmoothUnion(0.003f, [.. bones]);

        static float Cos(float degrees) => MathF.Cos(degrees * MathF.PI / 180);
    }

    /// <summary>How much a point moves with the thumb, the fingers, and the fingertips.</summary>
    public (float Thumb, float Fingers, float Tips) BoneWeights(Vector at)
    {
        const float soft = 0.007f;
        float thumbWeight = SmoothStep(-soft, soft, MathF.Min(palm(at), others(at)) - thumb(at)),
            down = -rig.ToBone(Elbow, at).Y;
        return (thumbWeight, (1 - thumbWeight) * SmoothStep(-soft, soft, down - Knuckles),
            (1 - thumbWeight) * SmoothStep(-soft, soft, down - MiddleJoints));
    }
}
