using Simulation;

namespace Game;

// Clips tell in which frames a foot stands. It is held where it came down, and the next one is led to where it will.
public sealed partial class SHumanoidInfo
{
    /// <summary>A foot is let go within a tenth of a second.</summary>
    const float fadePerSecond = 10;

    AnimIkFoot groundIKSide;
    /// <summary>Null until the foot is pinned.</summary>
    Vector3? groundIKTarget;
    float groundIKWeight, groundHeight;
    bool groundIKFading;

    AnimIkFoot airIKSide;
    Vector3 airIKOffset;
    float airIKBias;

    /// <summary>Feet in the air are led, too.</summary>
    public bool enableAirIK { get; set; } = true;

    /// <summary>`height` of the ankle while the foot stands. With None the foot that stood is let go.</summary>
    public void SetGroundIK(AnimIkFoot side, float weight, bool immediate, float height)
    {
        groundHeight = height;
        if (immediate) (groundIKSide, groundIKWeight) = (side, weight);
        else if (side == groundIKSide)
        {
            if (side == AnimIkFoot.None) return;
            groundIKWeight = weight;
            if (groundIKFading) groundIKTarget = null;
            groundIKFading = false;
        }
        else if (side == AnimIkFoot.None && groundIKWeight > 0)
        {
            groundIKWeight = Math.Max(0, groundIKWeight - fadePerSecond * App.Delta);
            groundIKFading = true;
        }
        else
        {
            (groundIKSide, groundIKWeight, groundIKTarget) = (side, weight, null);
            groundIKFading = false;
        }
    }

    /// <summary>`offset`: how much further than in the clip the foot will come down.</summary>
    public void SetAirIK(AnimIkFoot side, Vector3 offset) => (airIKSide, airIKOffset) = (side, offset);
    public AnimIkFoot GetAirIK() => airIKSide;
    /// <summary>How much of the offset shows by now.</summary>
    public void SetAirIKBias(float bias) => airIKBias = bias;

    Vector3 PinnedFoot()
    {
        if (groundIKTarget is { } pinned) return pinned;
        Vector3 ankle = Ankle(groundIKSide);
        // A flat shoe is not lifted.
        Vector3 target = ankle with { Y = Math.Min(ankle.Y, groundHeight) };
        if (groundIKSide == airIKSide)
        {
            target += airIKOffset;
            SetAirIK(AnimIkFoot.None, default);
            airIKBias = 0;
        }
        groundIKTarget = target;
        return target;
    }
}
