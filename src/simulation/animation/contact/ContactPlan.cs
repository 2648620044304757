namespace Simulation;

/// <summary>The action for which a touch of the ball is planned.</summary>
readonly struct ContactRequest(PlayerCommand command, FixVector3 lookDirection, bool kickRequested)
{
    public readonly PlayerCommand command = command;
    public readonly PlayerActionType action = command.actionType;
    public readonly FixVector3 desiredVelocity = command.desiredDirection * command.desiredVelocity;
    /// <summary>In body coordinates.</summary>
    public readonly FixVector3 lookDirection = lookDirection;
    /// <summary>Whether the player wants to kick the ball, now or after this touch.</summary>
    public readonly bool kickRequested = kickRequested;
    /// <summary>Whether it has been decided that the goalkeeper lets this shot in.</summary>
    public readonly bool mustMiss =
        command.actionType == PlayerActionType.Deflect && command.touchOutcome == BallTouchOutcome.Miss;
    /// <summary>Whether clips are entered at a frame that matches the body's pose. All others start at their first
    /// frame.</summary>
    public readonly bool matchesPose = command.actionType is PlayerActionType.BallControl or PlayerActionType.Trap
        or PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.HighPass or PlayerActionType.CrossPass
        or PlayerActionType.Shot;
}

/// <summary>The chosen clip and its planned touch of the ball. Lengths: 10000 = 1 m.</summary>
struct ContactPlan
{
    /// <summary>Index of the clip; -1: none.</summary>
    public int clip;
    /// <summary>Clip frame of the touch; -1: none.</summary>
    public int contactFrame;
    /// <summary>Clip frame at which the body enters the clip.</summary>
    public int entryFrame;
    /// <summary>Match time of the touch.</summary>
    public ulong contactTime;
    /// <summary>Whether playback speed is adjusted so that the contact frame falls on `contactTime`.</summary>
    public bool timeScaled;
    /// <summary>Rating of the touch. Always 1000, and no decision depends on it.</summary>
    public SFix fitValue;
    /// <summary>Expected position of the ball at the touch, in pitch coordinates.</summary>
    public FixVector3 fitTarget;
    /// <summary>Position of the ball relative to the limb that plays it, at the touch.</summary>
    public FixVector3 fitOffset;
    /// <summary>Horizontal offset by which the root has to leave its path to reach the ball.</summary>
    public FixVector3 contactCorrection;
    /// <summary>Heading correction at the end of the clip.</summary>
    public SFix turnValue;
    /// <summary>Whether a goalkeeper dives although he will not reach the ball.</summary>
    public bool isHopeless;
    /// <summary>Whether the goalkeeper could have reached the ball, but has to let it in.</summary>
    public bool letsBallIn;

    public static ContactPlan None => new() { clip = -1, contactFrame = -1 };
}

/// <summary>A possible touch of the ball by a clip, in body coordinates. The ball is predicted for two times: with the clip at
/// normal speed (fields ending in AtContact) and with the clip played faster (AtPlayTime).</summary>
struct ContactCandidate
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
    /// <summary>Offset from the root at the entry frame to the limb at the touch.</summary>
    public readonly FixVector3 contactFromStart => rootTravelToContact + (contactPoint - rootAtContact);
    public int contactFrame;
    public SFix contactYaw;
}
