/*
 * Builds shapes as functions that return a signed distance, and combines them by wrapping
 * functions in new ones. Nothing is computed until the outermost function is called with a point,
 * which then calls its parts. Subtract, Cut and Mirrored all rest on the numeric SmoothUnion, the
 * first two by flipping signs to turn a union into an intersection. Normal and Openness sample a
 * finished solid around a point, so their cost grows with the number of its parts.
 */
using System.Numerics;

namespace Content;

/// <summary>A shape as a signed distance function: the distance from a point to the surface, negative inside.</summary>
delegate float Solid(Vector3 at);

/// <summary>Basic shapes and operations from which bodies and objects are modelled.</summary>
static class Solids
{
    /// <summary>Two spheres and everything between them.</summary>
    public static Solid RoundCone(Vector3 a, float radiusA, Vector3 b, float radiusB)
    {
        Vector3 axis = b - a;
        float length2 = axis.LengthSquared(), difference = radiusA - radiusB, side2 = length2 - difference * difference,
            inverse = 1 / length2;
        // One ball contains the other, so the larger one is the whole shape. This also catches
        // equal centres, where `inverse` is infinite.
        if (side2 <= 0) return radiusA > radiusB ? Ball(a, radiusA) : Ball(b, radiusB);
        return at =>
        {
            Vector3 from = at - a;
            float y = Vector3.Dot(from, axis), z = y - length2;
            // Squared distances across and along the axis, scaled by length2 squared to save
            // divisions; `inverse` undoes this after the root.
            float x2 = (from * length2 - axis * y).LengthSquared(), y2 = y * y * length2, z2 = z * z * length2;
            float k = MathF.Sign(difference) * difference * difference * x2;
            // The three results are the cap at `b`, the cap at `a` and the slanted side between
            // them.
            if (MathF.Sign(z) * side2 * z2 > k) return MathF.Sqrt(x2 + z2) * inverse - radiusB;
            if (MathF.Sign(y) * side2 * y2 < k) return MathF.Sqrt(x2 + y2) * inverse - radiusA;
            return (MathF.Sqrt(x2 * side2 * inverse) + y * difference) * inverse - radiusA;
        };
    }

    public static Solid Ball(Vector3 centre, float radius) => at => (at - centre).Length() - radius;

    public static Solid Ellipsoid(Vector3 centre, Vector3 size, Quaternion? turn = null)
    {
        Quaternion back = Quaternion.Conjugate(turn ?? Quaternion.Identity);
        float small = MathF.Min(size.X, MathF.Min(size.Y, size.Z));
        return at =>
        {
            Vector3 p = at - centre;
            if (turn != null) p = Vector3.Transform(p, back);
            // Zero exactly on the surface and an estimate elsewhere. For a ball it is exact: with
            // size 2 at distance 3, 1.5 * 0.5 / 0.75 = 1. At the centre `twice` is 0, so the
            // smallest radius stands in.
            float once = (p / size).Length(), twice = (p / (size * size)).Length();
            return twice < 1e-6f ? -small : once * (once - 1) / twice;
        };
    }

    public static Solid Box(Vector3 centre, Vector3 half, float round, Quaternion? turn = null)
    {
        Quaternion back = Quaternion.Conjugate(turn ?? Quaternion.Identity);
        return at =>
        {
            // The box shrinks by `round` and the result grows by it again, so rounding keeps the
            // outer size. With half 1 and round 0.1, a point at x = 1.5 gives 0.6 - 0.1 = 0.5.
            Vector3 p = Vector3.Abs(Vector3.Transform(at - centre, back)) - half + new Vector3(round);
            return Vector3.Max(p, default).Length() + MathF.Min(MathF.Max(p.X, MathF.Max(p.Y, p.Z)), 0) - round;
        };
    }

    /// <summary>Smooth union: parts that are closer than `soft` blend into each other.</summary>
    public static Solid SmoothUnion(float soft, params Solid[] parts) => at =>
    {
        // Needs at least one part. Blending goes pair by pair, so the order of parts can slightly
        // change the result.
        float all = parts[0](at);
        for (int i = 1; i < parts.Length; i++) all = SmoothUnion(all, parts[i](at), soft);
        return all;
    };

    /// <summary>
    /// `soft` must be above 0. Distances that differ by `soft` or more give the plain minimum;
    /// equal ones gain the most, soft / 4: 0.02 and 0.02 with soft 0.04 give 0.01.
    /// </summary>
    public static float SmoothUnion(float a, float b, float soft)
    {
        float near = MathF.Max(soft - MathF.Abs(a - b), 0) / soft;
        return MathF.Min(a, b) - near * near * soft / 4;
    }

    /// <summary>Removes everything in front of a plane and rounds the edge slightly.</summary>
    public static Solid Cut(Solid solid, Vector3 through, Vector3 normal, float soft = 0.004f) => at =>
        -SmoothUnion(-solid(at), -Vector3.Dot(at - through, normal), soft);

    /// <summary>
    /// A negative `by` shrinks the solid.
    /// </summary>
    public static Solid Grow(Solid solid, float by) => at => solid(at) - by;
    public static Solid Subtract(Solid solid, Solid hole, float soft = 0.004f) => at => -SmoothUnion(-solid(at), hole(at), soft);
    public static Solid Mirrored(Solid left, float soft) => at => SmoothUnion(left(at), left(at with { X = -at.X }), soft);

    public static float SmoothStep(float from, float to, float at)
    {
        // If `from` is above `to`, the ramp falls instead of rising. They must differ.
        float t = Math.Clamp((at - from) / (to - from), 0, 1);
        return t * t * (3 - 2 * t);
    }

    /// <summary>Ambient occlusion at a point of the surface: 1 is fully open to the sky, less in folds and between
    /// limbs.</summary>
    public static float Openness(Solid all, Vector3 at, Vector3 normal)
    {
        float closed = 0, weight = 1;
        for (int i = 1; i <= 5; i++)
        {
            float far = 0.022f * i;
            // The share of the free distance that is missing: 0 over a flat surface, 1 where
            // another surface touches the sample. Nearer samples weigh more. If all five are 1,
            // the weights sum to about 3.05 and the result stops at 0.25.
            closed += MathF.Max(0, far - all(at + normal * far)) / far * weight;
            weight *= 0.75f;
        }
        return Math.Clamp(1 - closed * 0.33f, 0.25f, 1);
    }

    /// <summary>The surface normal, which points out of the solid.</summary>
    public static Vector3 Normal(Solid solid, Vector3 at, float step = 0.002f)
    {
        // The differences aren't divided by 2 * step, since normalizing removes that factor.
        Vector3 gradient = new(
            solid(at with { X = at.X + step }) - solid(at with { X = at.X - step }),
            solid(at with { Y = at.Y + step }) - solid(at with { Y = at.Y - step }),
            solid(at with { Z = at.Z + step }) - solid(at with { Z = at.Z - step }));
        float length = gradient.Length();
        // Opposite samples cancel at places such as the centre of a ball, where no direction
        // exists, so up is returned.
        return length < 1e-9f ? Vector3.UnitY : gradient / length;
    }
}
