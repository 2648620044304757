namespace Simulation;

/// <summary>Position, velocity and facing of a body. They follow from the clip being played (root motion), not from physics.
/// Lengths: 10000 = 1 m, velocities per second, angles in radians; heading 0 faces -y.</summary>
public sealed class HumanoidMotionState
{
    public FixVector3 position;
    /// <summary>Angle of `direction`.</summary>
    public SFix heading;
    /// <summary>Direction of travel or, when standing, the direction that the body faces.</summary>
    public FixVector3 direction;
    public Gait gait;
    /// <summary>In m/s.</summary>
    public SFix speed;
    /// <summary>Velocity between the last two positions.</summary>
    public FixVector3 measuredVelocity;
    /// <summary>`measuredVelocity` without the corrections and without half of `pushVelocity`.</summary>
    public FixVector3 velocity;
    public FixVector3 contactCorrectionVelocity;
    public FixVector3 driftCorrectionVelocity;
    /// <summary>Velocity caused by pushes in this step.</summary>
    public FixVector3 pushVelocity;
    /// <summary>The direction that the body faces, in pitch coordinates.</summary>
    public FixVector3 facing;
    /// <summary>`localFacing`, rounded to one of the directions that clips are authored for.</summary>
    public FixVector3 snappedLocalFacing;
    /// <summary>The direction that the body faces, relative to its direction of travel.</summary>
    public FixVector3 localFacing;
    public FootSide footSide;

    public SFix FacingAngle => facing.AngleTo(FixVector3.NegUnitY);
    public SFix LocalFacingAngle => localFacing.AngleTo(FixVector3.NegUnitY);
    public SFix SnappedLocalFacingAngle => snappedLocalFacing.AngleTo(FixVector3.NegUnitY);
}
