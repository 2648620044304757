using Simulation;

namespace Game;

// Clips tell in which frames a foot stands. It is held where it came down, and the next one is led to where it will.
public sealed partial class SHumanoidInfo
{
    /// <summary>A foot is let go within a tenth of a second.</summary>
    const float fadePerSecond = 10;

    AnimIkFoot groundSide;
    /// <summary>Null until the foot is pinned.</summary>
    Vector3? groundTarget;
    float groundWeight, groundHeight;
    bool groundFading;

    AnimIkFoot airSide;
    Vector3 airOffset;
    float airBias;

    /// <summary>Feet in the air are led, too.</summary>
    public bool enableAirIK { get; set; } = true;

    /// <summary>`height` of the ankle while the foot stands. With None the foot that stood is let go.</summary>
    public void SetGroundIK(AnimIkFoot side, float weight, bool immediate, float height)
    {
        groundHeight = height;
        if (immediate) (groundSide, groundWeight) = (side, weight);
        else if (side == groundSide)
        {
            if (side == AnimIkFoot.None) return;
            groundWeight = weight;
            if (groundFading) groundTarget = null;
            groundFading = false;
        }
        else if (side == AnimIkFoot.None && groundWeight > 0)
        {
            groundWeight = Math.Max(0, groundWeight - fadePerSecond * App.Delta);
            groundFading = true;
        }
        else
        {
            (groundSide, groundWeight, groundTarget) = (side, weight, null);
            groundFading = false;
        }
    }

    /// <summary>`offset`: how much further than in the clip the foot will come down.</summary>
    public void SetAirIK(AnimIkFoot side, Vector3 offset) => (airSide, airOffset) = (side, offset);
    public AnimIkFoot GetAirIK() => airSide;
    /// <summary>How much of the offset shows by now.</summary>
    public void SetAirIKBias(float bias) => airBias = bias;

    Vector3 PinnedFoot()
    {
        if (groundTarget is { } pinned) return pinned;
        Vector3 ankle = Ankle(groundSide);
        // A flat shoe is not lifted.
        Vector3 target = ankle with { Y = Math.Min(ankle.Y, groundHeight) };
        if (groundSide == airSide)
        {
            target += airOffset;
            SetAirIK(AnimIkFoot.None, default);
            airBias = 0;
        }
        groundTarget = target;
        return target;
    }
}
