namespace Simulation;

/// <summary>How a chosen clip meets the ball. Lengths: 10000 = 1 m.</summary>
public struct ContactPlan
{
    /// <summary>Clip frame of the touch; -1: the clip touches no ball.</summary>
    public int contactFrame;
    /// <summary>Clip frame at which the body enters the clip.</summary>
    public int entryFrame;
    /// <summary>Match time of the touch.</summary>
    public ulong contactTime;
    /// <summary>The clip's pace is bent to bring its contact frame to `contactTime`.</summary>
    public bool timeScaled;
    /// <summary>How well the contact was judged: 1000 for each that is taken.</summary>
    public SFix fitValue;
    /// <summary>Where the ball will be, on the pitch.</summary>
    public FixVector3 fitTarget;
    /// <summary>From the limb to the ball at the touch.</summary>
    public FixVector3 fitOffset;
    /// <summary>What the root has to move beside its path, on the ground.</summary>
    public FixVector3 contactCorrection;
    /// <summary>Turn that remains at the end of the clip.</summary>
    public SFix turnValue;

    public static ContactPlan None => new() { contactFrame = -1 };
}

/// <summary>One way in which a clip can meet the ball, seen from the body. Two moments are looked at: the clip at its own pace,
/// and played faster.</summary>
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
    /// <summary>From where the body enters the clip to the limb at the touch.</summary>
    public readonly FixVector3 contactFromStart => rootTravelToContact + (contactPoint - rootAtContact);
    public int contactFrame;
    public SFix contactYaw;
}
