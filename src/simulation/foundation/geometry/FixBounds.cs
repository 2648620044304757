using Simulation;

namespace Vela;

/// <summary>Axis-aligned bounding box of a body part.</summary>
public sealed class FixBounds
{
    FixVector3 min;
    FixVector3 max;

    // Computed on demand and cached until a corner changes.
    [Scratch] FixVector3 center;
    [Scratch] long radius;
    [Scratch] bool centerDirty;
    [Scratch] bool radiusDirty;

    /// <summary>The corners in scene coordinates, for drawing.</summary>
    [Scratch] public readonly List<System.Numerics.Vector3> corners = [];

    public FixVector3 Min => min;
    public FixVector3 Max => max;

    public void CopyFrom(FixBounds other) => Set(other.min, other.max);
    public void SetMin(FixVector3 value) => Set(value, max);
    public void SetMax(FixVector3 value) => Set(min, value);

    /// <summary>Makes the box empty, so that it contains and intersects nothing.</summary>
    public void SetEmpty() => Set(FixVector3.CreateUniform(long.MaxValue), FixVector3.CreateUniform(-long.MaxValue));

    public void Expand(long amount) => Set(min - amount, max + amount);

    void Set(FixVector3 lower, FixVector3 upper)
    {
        min = lower;
        max = upper;
        centerDirty = true;
        radiusDirty = true;
    }

    /// <summary>Whether the boxes overlap. False if they merely touch.</summary>
    public bool Intersects(FixBounds other) =>
        other.min.x < max.x && other.min.y < max.y && other.min.z < max.z
        && min.x < other.max.x && min.y < other.max.y && min.z < other.max.z;

    public FixVector3 ClosestPoint(FixVector3 p) => new(
        Math.Min(Math.Max(p.x, min.x), max.x),
        Math.Min(Math.Max(p.y, min.y), max.y),
        Math.Min(Math.Max(p.z, min.z), max.z));

    public FixVector3 GetCenter()
    {
        if (centerDirty)
        {
            center = (max + min) / 2;
            centerDirty = false;
        }
        return center;
    }

    /// <summary>Returns half the length of the diagonal.</summary>
    public long GetRadius()
    {
        if (radiusDirty)
        {
            radius = (max - min).Magnitude() / 2;
            radiusDirty = false;
        }
        return radius;
    }
}
