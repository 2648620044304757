using System.Numerics;
using static Content.Skeleton;
using static Content.Solids;
using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>Determines how much the skin and clothes of a footballer follow each bone.</summary>
sealed class BoneWeights(Skeleton rig, BodyShape shape)
{
    /// <summary>Height in metres below which clothes follow the legs.</summary>
    const float waist = 1.06f;

    static void Blend(Span<float> all, int joint, float weight)
    {
        for (int i = 0; i < all.Length; i++) all[i] *= 1 - weight;
        all[joint] += weight;
    }

    /// <summary>Returns the bones of a point and their weights. `region`: the part of the kit, if the point is on
    /// cloth.</summary>
    public ((byte, byte, byte, byte) Bones, Vector4 Weights) At(Vector at, int region, bool cloth)
    {
        int side = at.X < 0 ? Right : 0;
        Vector own = at with { X = MathF.Abs(at.X) };
        Span<float> weights = stackalloc float[Names.Length];
        weights[Body] = 1;
        Blend(weights, Middle, SmoothStep(0.97f, 1.14f, own.Y));
        if (own.Y > 1.46f && own.X < 0.1f) Blend(weights, Neck, SmoothStep(1.49f, 1.575f, own.Y));
        bool isHem = region == KitMap.Inside && own.Y > BodyShape.Hem - 0.02f && own.Y < BodyShape.Hem + 0.02f;
        bool shirtTorso = cloth && (region is KitMap.Front or KitMap.Back || isHem);
        bool isArm = own.Y > 0.7f && (!cloth || shirtTorso || region is KitMap.Sleeve or KitMap.Glove or KitMap.Inside);
        if (isArm && own.X > 0.05f && own.Y > (shirtTorso ? waist : 0.95f) || region == KitMap.Glove && cloth)
            FollowArm(weights, own, side, region == KitMap.Glove || !cloth);
        else if (own.Y < waist) FollowLeg(weights, own, side, cloth ? region : -1, shirtTorso);
        return Strongest(weights);
    }

    void FollowArm(Span<float> weights, Vector own, int side, bool isHand)
    {
        // The armpit bone, which follows the arm halfway, comes first: otherwise a raised arm would pinch the shoulder.
        float weight = SmoothStep(-0.04f, 0.05f, shape.Torso(own) - shape.UpperArm(own)) * 2;
        Blend(weights, Armpit + side / Right, MathF.Min(weight, 1));
        Blend(weights, Shoulder + side, MathF.Max(weight - 1, 0));
        Vector elbow = rig.At(Elbow), bend = Vector.Normalize(rig.Direction(Shoulder, 0, -1, 0) + rig.Direction(Elbow, 0, -1, 0));
        if (own.X > 0.25f) Blend(weights, Elbow + side, SmoothStep(-0.045f, 0.045f, Vector.Dot(own - elbow, bend)));
        if (!isHand || rig.ToBone(Elbow, own).Y > -0.27f) return;
        var (thumb, fingers, tips) = shape.Hand.BoneWeights(own);
        Blend(weights, Thumb + side, thumb);
        Blend(weights, Fingers + side, fingers);
        Blend(weights, Fingertips + side, tips);
    }

    /// <summary>Attaches a point to the bones of the legs. `region`: its part of the kit; -1 for skin.</summary>
    void FollowLeg(Span<float> weights, Vector own, int side, int region, bool isShirt)
    {
        // In the middle, both legs have an influence.
        float weight = SmoothStep(-0.05f, 0.05f, shape.Pelvis(own) - shape.UpperLeg(own)) * SmoothStep(waist, 0.93f, own.Y),
            other = 0.5f - 0.5f * SmoothStep(0, 0.07f, own.X);
        // Shorts below the shirt move with it, otherwise they would show through.
        float underShirt = SmoothStep(BodyShape.Hem - 0.05f, BodyShape.Hem + 0.03f, own.Y),
            covered = isShirt ? 1 : region == KitMap.Shorts ? underShirt : 0,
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

    /// <summary>Returns the four strongest bones: a vertex cannot have more.</summary>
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
