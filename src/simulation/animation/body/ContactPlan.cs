namespace Simulation;

/// How a chosen clip meets the ball. Lengths: 10000 = 1 m.
public struct ContactPlan
{
    /// Clip frame of the touch; -1: the clip touches no ball.
    public int contactFrame;
    /// Clip frame at which the body enters the clip.
    public int entryFrame;
    /// Match time of the touch.
    public ulong contactTime;
    /// The clip's pace is bent to bring its contact frame to `contactTime`.
    public bool timeScaled;
    /// How well the contact was judged: 1000 for each that is taken.
    public SFix fitValue;
    /// Where the ball will be, on the pitch.
    public FixVector3 fitTarget;
    /// From the limb to the ball at the touch.
    public FixVector3 fitOffset;
    /// What the root has to move beside its path, on the ground.
    public FixVector3 contactCorrection;
    /// Turn that remains at the end of the clip.
    public SFix turnValue;

    public static ContactPlan None => new() { contactFrame = -1 };
}

/// One way in which a clip can meet the ball, seen from the body. Two moments are looked at: the clip at its own pace, and
/// played faster.
public struct ContactCandidate
{
    public FixVector3 ballPosAtContact;
    public bool heightOkAtContact;
    public FixVector3 ballPosAtPlayTime;
    public bool heightOkAtPlayTime;
    public FixVector3 ballVelAtContact;
    public FixVector3 ballVelAtPlayTime;
    public FixVector3 contactPoint;
    public FixVector3 rootAtContact;
    public FixVector3 rootTravelToContact;
    /// From where the body enters the clip to the limb at the touch.
    public readonly FixVector3 contactFromStart => rootTravelToContact + (contactPoint - rootAtContact);
    public int contactFrame;
    public SFix contactYaw;
}
