using Simulation;

namespace Game;

// Clips say in which frames a foot is on the ground. It is pinned where it landed, and the other foot is steered to where it will
// land.
public sealed partial class SHumanoidInfo
{
    /// <summary>Speed at which a pinned foot is released: within a tenth of a second.</summary>
    const float fadePerSecond = 10;

    AnimIkFoot groundIKSide;
    /// <summary>`null` until the foot is pinned.</summary>
    Vector3? groundIKTarget;
    float groundIKWeight, groundHeight;
    bool groundIKFading;

    AnimIkFoot airIKSide;
    Vector3 airIKOffset;
    float airIKBias;

    /// <summary>Whether feet in the air are steered.</summary>
    public bool enableAirIK { get; set; } = true;

    /// <summary>Pins a foot. `height`: of the ankle while the foot is on the ground. `None` releases the pinned foot.</summary>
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

    /// <summary>`offset`: how much further than in the clip the foot will land.</summary>
    public void SetAirIK(AnimIkFoot side, Vector3 offset) => (airIKSide, airIKOffset) = (side, offset);
    public AnimIkFoot GetAirIK() => airIKSide;
    /// <summary>Fraction of the offset that is currently applied.</summary>
    public void SetAirIKBias(float bias) => airIKBias = bias;

    Vector3 GetPinnedPosition()
    {
        if (groundIKTarget is { } pinned) return pinned;
        Vector3 ankle = Ankle(groundIKSide);
        // Lower the foot to the ground if necessary, but never lift it.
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
