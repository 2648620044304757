using Simulation;

namespace Game;

// Clips define in which frames a foot is on the ground. That foot is pinned where it landed, and the other one is steered to
// where it will land.
public sealed partial class SHumanoidInfo
{
    /// <summary>Weight that a pinned foot loses per second when it is released.</summary>
    const float fadePerSecond = 10;

    AnimIkFoot groundIKSide;
    /// <summary>Position at which the foot is pinned. `null`: still to be determined.</summary>
    Vector3? groundIKTarget;
    float groundIKWeight, groundHeight;
    bool groundIKFading;

    AnimIkFoot airIKSide;
    Vector3 airIKOffset;
    float airIKBias;

    /// <summary>Whether feet in the air are steered.</summary>
    public bool enableAirIK { get; set; } = true;

    /// <summary>Pins a foot to the ground, or releases the pinned one if `side` is `None`. `weight`: from 0 to 1; `immediate`:
    /// without a transition; `height`: of the ankle while the foot is on the ground.</summary>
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

    /// <summary>Steers a foot in the air. `offset`: from where it lands in the clip to where it should land.</summary>
    public void SetAirIK(AnimIkFoot side, Vector3 offset) => (airIKSide, airIKOffset) = (side, offset);
    public AnimIkFoot GetAirIK() => airIKSide;
    /// <summary>Sets the fraction of the offset of `SetAirIK` that is applied now.</summary>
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
