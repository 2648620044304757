namespace Simulation;

/// <summary>Where a body is, how it moves and where it looks. Follows from the clip being played, never from forces.
/// Lengths: 10000 = 1 m, velocities per second, angles in radians; heading 0 looks along -y.</summary>
public sealed class HumanoidMotionState
{
    public FixVector3 position;
    /// <summary>Angle of `direction`.</summary>
    public SFix heading;
    /// <summary>Direction of travel; standing, where the body faces.</summary>
    public FixVector3 direction;
    public Gait gait;
    /// <summary>m/s</summary>
    public SFix speed;
    /// <summary>From the last two positions.</summary>
    public FixVector3 measuredVelocity;
    /// <summary>The same without what corrections and pushes add.</summary>
    public FixVector3 velocity;
    public FixVector3 contactCorrectionVelocity;
    public FixVector3 driftCorrectionVelocity;
    /// <summary>Lives for one step.</summary>
    public FixVector3 pushVelocity;
    /// <summary>Where the body looks, on the pitch.</summary>
    public FixVector3 facing;
    /// <summary>`localFacing`, rounded to one of the directions that clips are made for.</summary>
    public FixVector3 snappedLocalFacing;
    /// <summary>Where the body looks, seen from its direction of travel.</summary>
    public FixVector3 localFacing;
    public FootSide footSide;

    public SFix FacingAngle => facing.AngleTo(FixVector3.NegUnitY);
    public SFix LocalFacingAngle => localFacing.AngleTo(FixVector3.NegUnitY);
    public SFix SnappedLocalFacingAngle => snappedLocalFacing.AngleTo(FixVector3.NegUnitY);
}
