namespace Simulation;

/// <summary>Position, velocity and facing of a body. They follow from the clip being played (root motion), not from physics.
/// Lengths: 10000 = 1 m, velocities per second, angles in radians; heading 0 faces -y.</summary>
public sealed class HumanoidMotionState
{
    internal FixVector3 position;
    /// <summary>Angle of `direction`.</summary>
    internal SFix heading;
    /// <summary>Direction of travel or, when standing, the direction that the body faces.</summary>
    internal FixVector3 direction;
    internal Gait gait;
    /// <summary>In m/s.</summary>
    public SFix speed;
    /// <summary>Velocity between the last two positions.</summary>
    internal FixVector3 measuredVelocity;
    /// <summary>`measuredVelocity` without the corrections and without half of `pushVelocity`.</summary>
    internal FixVector3 velocity;
    internal FixVector3 contactCorrectionVelocity;
    internal FixVector3 driftCorrectionVelocity;
    /// <summary>Velocity caused by pushes in this step.</summary>
    internal FixVector3 pushVelocity;
    /// <summary>The direction that the body faces, in pitch coordinates.</summary>
    internal FixVector3 facing;
    /// <summary>`localFacing`, rounded to one of the directions that clips are authored for.</summary>
    internal FixVector3 snappedLocalFacing;
    /// <summary>The direction that the body faces, relative to its direction of travel.</summary>
    internal FixVector3 localFacing;
    internal FootSide footSide;

    internal SFix FacingAngle => facing.AngleTo(FixVector3.NegUnitY);
    internal SFix LocalFacingAngle => localFacing.AngleTo(FixVector3.NegUnitY);
    internal SFix SnappedLocalFacingAngle => snappedLocalFacing.AngleTo(FixVector3.NegUnitY);
}
