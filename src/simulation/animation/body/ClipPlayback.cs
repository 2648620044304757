namespace Simulation;

/// <summary>Playback of a body's current clip: the time reached, the path over the pitch and the corrections to it. Lengths:
/// 10000 = 1 m, velocities per second, times in ms.</summary>
public sealed class ClipPlayback
{
    /// <summary>Shared with the library.</summary>
    public AnimClip anim = null!;
    public int animIndex;
    /// <summary>Current frame of the clip, from `startFrame` on.</summary>
    public int frame;
    /// <summary>The clip frame of the first entry in `positions`.</summary>
    public int startFrame;
    public SFix time;
    /// <summary>Whether playback speed is adjusted so that the contact frame falls on `clockMark`.</summary>
    public bool timeScaled;
    public SFix rate = SFix.kOne;
    public ulong startClock;
    /// <summary>Match time of the planned touch; 0: none.</summary>
    public ulong clockMark;
    public PlayerActionType actionType;
    public InterruptionReason startReason;

    /// <summary>Offset from the limb to the ball at the planned touch.</summary>
    public FixVector3 fitOffset;
    /// <summary>Offset that moves the body to the ball by `contactFrame`, and the part of it that has been applied so
    /// far.</summary>
    public FixVector3 contactCorrectionTarget;
    public FixVector3 contactCorrection;
    /// <summary>Further offsets, of the predicted end of the clip and of the position in every step. Always zero so
    /// far.</summary>
    public FixVector3 extraCorrection;
    public FixVector3 placementCorrection;
    /// <summary>Offset that moves the end of a clip without a touch onto the ball's path, and the part of it that has been
    /// applied so far.</summary>
    public FixVector3 driftCorrectionTarget;
    public FixVector3 driftCorrection;

    /// <summary>Heading corrections at the start and at the end of the clip. `headingOffset` is the current blend of the
    /// two.</summary>
    public (SFix first, SFix second) headingOffsets;
    public SFix headingOffset;

    /// <summary>Clip frame of the planned touch; -1: none.</summary>
    public int contactFrame = -1;
    /// <summary>Rating of the planned touch.</summary>
    public SFix fitValue;
    /// <summary>Expected position of the ball at the planned touch.</summary>
    public FixVector3 fitTarget;
    /// <summary>Jump height of a header.</summary>
    public long touchValue;

    public FixVector3 startVelocity;
    public FixVector3 endVelocity;
    /// <summary>Sum of all pushes since the clip started.</summary>
    public FixVector3 touchOffset;
    public readonly PlayerCommand command = new();
    /// <summary>The path as offsets from the clip's starting point, one for each frame, in pitch coordinates.</summary>
    public readonly List<FixVector3> positions = new(400);

    /// <summary>Starts a clip at its first frame, without corrections, a planned touch or a path.</summary>
    public void Restart(AnimClip clip, int clipIndex, ulong now)
    {
        anim = clip;
        animIndex = clipIndex;
        frame = startFrame = 0;
        time = default;
        timeScaled = false;
        rate = SFix.kOne;
        startClock = now;
        clockMark = 0;
        actionType = PlayerActionType.Movement;
        startReason = InterruptionReason.None;
        fitOffset = contactCorrectionTarget = contactCorrection = extraCorrection = placementCorrection = default;
        driftCorrectionTarget = driftCorrection = default;
        headingOffsets = default;
        headingOffset = default;
        contactFrame = -1;
        fitValue = default;
        fitTarget = default;
        touchValue = 0;
        startVelocity = endVelocity = touchOffset = default;
        command.Release();
        positions.Clear();
    }

    /// <summary>Whether the clip starts or ends in a special pose, such as lying, that only some clips continue from.</summary>
    public bool HasSpecialState() =>
        anim.Info.incomingSpecialState.Length > 0 || anim.Info.outgoingSpecialState.Length > 0;

    public bool HasContactFrame() => contactFrame != -1;
}

/// <summary>Data from which a view draws a body. Written in every step, never read by the match.</summary>
[Scratch]
public sealed class HumanoidAnimPlayback
{
    public AnimClip? anim;
    public int startFrame;
    /// <summary>Clip time in ms.</summary>
    public float time;
    public float rate = 1;
    /// <summary>Set when the record is published.</summary>
    public ulong stamp;
    /// <summary>Match time at which the clip started. If it or the clip changes, the view blends into a new pose.</summary>
    public ulong clipStart;
    /// <summary>False after the body has been placed somewhere: the view then does not blend from the old pose.</summary>
    public bool isNewClip = true;
    public SFix blendWeight = SFix.kHalf;
    /// <summary>False once the clip has passed the end of its path.</summary>
    public bool hasPosition;
    public FixVector3 position;
    public SFix heading;

    public void CopyFrom(HumanoidAnimPlayback other) => CopyPlan.CopyAll(other, this);
}
