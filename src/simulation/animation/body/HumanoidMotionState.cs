namespace Simulation;

/// Where a body is, how it moves and where it looks. Follows from the clip being played, never from forces.
/// Lengths: 10000 = 1 m, velocities per second, angles in radians; heading 0 looks along -y.
public sealed class HumanoidMotionState
{
    public FixVector3 position;
    /// Angle of `direction`.
    public SFix heading;
    /// Direction of travel; standing, where the body faces.
    public FixVector3 direction;
    public Gait gait;
    /// m/s
    public SFix speed;
    /// From the last two positions.
    public FixVector3 measuredVelocity;
    /// The same without what corrections and pushes add.
    public FixVector3 velocity;
    public FixVector3 contactCorrectionVelocity;
    public FixVector3 driftCorrectionVelocity;
    /// Lives for one step.
    public FixVector3 pushVelocity;
    /// Where the body looks, on the pitch.
    public FixVector3 facing;
    /// `localFacing`, rounded to one of the directions that clips are made for.
    public FixVector3 snappedLocalFacing;
    /// Where the body looks, seen from its direction of travel.
    public FixVector3 localFacing;
    public FootSide footSide;

    public SFix FacingAngle => facing.AngleTo(FixVector3.NegUnitY);
    public SFix LocalFacingAngle => localFacing.AngleTo(FixVector3.NegUnitY);
    public SFix SnappedLocalFacingAngle => snappedLocalFacing.AngleTo(FixVector3.NegUnitY);
}
