using Simulation;

namespace Game;

// Leg IK: planted feet stay in place, and the kicking foot meets the ball.
public sealed partial class SHumanoidInfo
{
    float upperLegLength, lowerLegLength;
    bool hasNewPose;

    AnimIkFoot touchIKSide;
    Vector3 touchIKOffset;

    /// <summary>Makes the next late update correct the feet. Call once per pose, or the corrections would add up.</summary>
    internal void OnPosed() => hasNewPose = true;

    /// <summary>Sets the offset by which a foot is moved to meet the ball. `None`: neither foot.</summary>
    public void SetTouchIK(AnimIkFoot side, Vector3 offset) => (touchIKSide, touchIKOffset) = (side, offset);

    public void ResetIK()
    {
        if (headLook.Alive() is { } look) look.effect = 0;
        SetTouchIK(AnimIkFoot.None, default);
        SetAirIK(AnimIkFoot.None, default);
        SetGroundIK(AnimIkFoot.None, 0, true, 0);
    }

    Vector3 Ankle(AnimIkFoot side) => Bones[side == AnimIkFoot.Left ? LeftAnkle : RightAnkle].WorldPosition;

    protected override void OnLateUpdate()
    {
        if (hasNewPose) PlaceFeet();
        hasNewPose = false;
        SecondaryMotion.Update();
    }

    void PlaceFeet()
    {
        if (touchIKSide != AnimIkFoot.None) SolveLegIK(touchIKSide, GetTouchTarget());
        if (groundIKSide != AnimIkFoot.None)
            SolveLegIK(groundIKSide, Vector3.Lerp(Ankle(groundIKSide), GetPinnedPosition(), groundIKWeight));
        if (enableAirIK && airIKSide != AnimIkFoot.None) SolveLegIK(airIKSide, Ankle(airIKSide) + airIKOffset * airIKBias);
        UpdateFoot(ref leftFoot, AnimIkFoot.Left);
        UpdateFoot(ref rightFoot, AnimIkFoot.Right);
        lastRoot = Node.WorldPosition;
    }

    /// <summary>Returns where the ankle has to be to meet the ball. A foot that is still swinging back stays so far below the hip
    /// that the leg does not turn over.</summary>
    Vector3 GetTouchTarget()
    {
        const float minBelowHip = 0.4f;
        Vector3 ankle = Ankle(touchIKSide), target = ankle + touchIKOffset;
        float highest = Bones[touchIKSide == AnimIkFoot.Left ? LeftThigh : RightThigh].WorldPosition.Y - minBelowHip;
        return target with { Y = Math.Min(target.Y, Math.Max(ankle.Y, highest)) };
    }

    // Players run faster or slower than their clips and are steered towards the ball. Still, feet on the ground must not slide.

    struct Foot
    {
        /// <summary>Ankle position in the clip, and offset from there to where the ankle is displayed.</summary>
        public Vector3 Animated, Offset;
        public bool IsPlanted, HasPose;
    }

    /// <summary>In metres: height of the ankle when the shoe is flat on the ground, and maximum height for a planted
    /// foot.</summary>
    const float soleHeight = 0.08f, plantedHeight = 0.105f;
    /// <summary>Maximum distance in metres between a planted foot and its position in the clip.</summary>
    const float maxOffset = 0.22f;
    const float releaseSeconds = 0.06f;

    Foot leftFoot, rightFoot;
    Vector3 lastRoot;

    /// <summary>Whether feet on the ground stay in place. Off while the player falls, dives or slides.</summary>
    internal bool PlantsFeet { get; set; } = true;
    /// <summary>Seconds since the last pose.</summary>
    internal float PoseSeconds { get; set; }

    /// <summary>Releases both feet from the ground, after the player was moved elsewhere.</summary>
    internal void ResetFeet()
    {
        leftFoot = rightFoot = default;
        groundIKTarget = null;
        groundIKFading = false;
    }

    void UpdateFoot(ref Foot foot, AnimIkFoot side)
    {
        Vector3 ankle = Ankle(side);
        float size = Node.Scale.Y, seconds = PoseSeconds;
        if (!PlantsFeet || !foot.HasPose || seconds <= 0)
        {
            foot = new() { Animated = ankle, HasPose = PlantsFeet };
            return;
        }
        Vector3 motion = ankle - foot.Animated;
        float run = Flatten(Node.WorldPosition - lastRoot).Length() / seconds, speed = Flatten(motion).Length() / seconds;
        foot.IsPlanted = ankle.Y < plantedHeight * size && speed < 0.7f * run + 0.7f;
        if (foot.IsPlanted) foot.Offset -= Flatten(motion);
        else foot.Offset *= MathF.Exp(-seconds / releaseSeconds);
        float distance = foot.Offset.Length();
        if (distance > maxOffset) foot.Offset *= maxOffset / distance;
        foot.Animated = ankle;

        Vector3 target = ankle + foot.Offset;
        target.Y = Math.Max(target.Y, soleHeight * size);
        if (Vector3.DistanceSquared(target, ankle) > 1e-6f) SolveLegIK(side, target);
    }

    static Vector3 Flatten(Vector3 v) => v with { Y = 0 };

    /// <summary>Bends hip and knee so that the ankle reaches the target (two-bone IK). The foot keeps its rotation.</summary>
    internal void SolveLegIK(AnimIkFoot side, Vector3 target)
    {
        bool left = side == AnimIkFoot.Left;
        Node thigh = Bones[left ? LeftThigh : RightThigh], knee = Bones[left ? LeftKnee : RightKnee],
            ankle = Bones[left ? LeftAnkle : RightAnkle];
        Vector3 t = thigh.WorldPosition, k = knee.WorldPosition, a = ankle.WorldPosition;
        if (upperLegLength == 0) (upperLegLength, lowerLegLength) = (Vector3.Distance(k, t), Vector3.Distance(a, k));
        if (side == AnimIkFoot.None) return;

        Quaternion thighTurn = thigh.WorldRotation, kneeTurn = knee.WorldRotation, ankleTurn = ankle.WorldRotation;
        float hip = Angle(a - t, k - t), bend = Angle(t - k, a - k), swing = Angle(a - t, target - t);
        float d = Math.Clamp(Vector3.Distance(target, t), 0.01f, upperLegLength + lowerLegLength - 0.01f);
        float upper = upperLegLength, lower = lowerLegLength;
        float wantedHip = Arc((d * d + upper * upper - lower * lower) / (2 * d * upper));
        float wantedBend = Arc((upper * upper + lower * lower - d * d) / (2 * upper * lower));

        // A straight leg has no bend axis, and that of an overstretched knee points the other way. Bend both forwards.
        Vector3 forwards = Vector3.Transform(Vector3.UnitX, thighTurn), bendAxis = Axis(a - t, k - t) ?? forwards;
        if (Vector3.Dot(bendAxis, forwards) < 0) (bendAxis, hip, bend) = (-bendAxis, -hip, MathF.Tau - bend);
        Quaternion local = Quaternion.Inverse(thighTurn);
        Quaternion turn = thigh.Rotation * Turn(Vector3.Transform(bendAxis, local), wantedHip - hip);
        if (Axis(a - t, target - t) is { } swingAxis) turn *= Turn(Vector3.Transform(swingAxis, local), swing);
        thigh.Rotation = Quaternion.Normalize(turn);
        knee.Rotation = Quaternion.Normalize(
            knee.Rotation * Turn(Vector3.Transform(bendAxis, Quaternion.Inverse(kneeTurn)), wantedBend - bend));
        ankle.WorldRotation = ankleTurn;
    }

    static float Arc(float cosine) => MathF.Acos(Math.Clamp(cosine, -1, 1));

    static float Angle(Vector3 a, Vector3 b)
    {
        float lengths = a.Length() * b.Length();
        return lengths < 1e-9f ? 0 : Arc(Vector3.Dot(a, b) / lengths);
    }

    static Vector3? Axis(Vector3 a, Vector3 b)
    {
        Vector3 axis = Vector3.Cross(a, b);
        return axis.LengthSquared() < 1e-12f ? null : Vector3.Normalize(axis);
    }

    internal static Quaternion Turn(Vector3 axis, float radians) => Quaternion.CreateFromAxisAngle(axis, radians);
}
