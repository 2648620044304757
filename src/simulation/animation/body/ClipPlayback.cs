namespace Simulation;

/// <summary>The clip that a body plays: how far it has come, the path it takes over the pitch and what bends that path.
/// Lengths: 10000 = 1 m, velocities per second, times in ms.</summary>
public sealed class ClipPlayback
{
    /// <summary>Shared with the library.</summary>
    public AnimClip anim = null!;
    public int animIndex;
    /// <summary>The clip's own frame; starts at `startFrame`.</summary>
    public int frame;
    /// <summary>The clip frame that `positions` begins with.</summary>
    public int startFrame;
    public SFix time;
    /// <summary>The clip's pace is bent to bring its contact frame to `clockMark`.</summary>
    public bool timeScaled;
    public SFix rate = SFix.kOne;
    public ulong startClock;
    /// <summary>Match time of the planned touch; 0: none.</summary>
    public ulong clockMark;
    public PlayerActionType actionType;
    public InterruptionReason startReason;

    /// <summary>From the limb to the ball at the planned touch.</summary>
    public FixVector3 fitOffset;
    /// <summary>What moves the body onto the ball by `contactFrame`, and how much of it has been applied.</summary>
    public FixVector3 contactCorrectionTarget;
    public FixVector3 contactCorrection;
    public FixVector3 extraCorrection;
    public FixVector3 placementCorrection;
    /// <summary>What moves the end of a clip without a touch onto the ball's path, and how much of it has been applied.</summary>
    public FixVector3 driftCorrectionTarget;
    public FixVector3 driftCorrection;

    /// <summary>Turn at the start (first) and at the end (second), and the blend of both now.</summary>
    public (SFix first, SFix second) headingOffsets;
    public SFix headingOffset;

    /// <summary>-1: the clip touches no ball.</summary>
    public int contactFrame = -1;
    /// <summary>How well the planned touch was judged.</summary>
    public SFix fitValue;
    /// <summary>Where the ball is expected at the planned touch.</summary>
    public FixVector3 fitTarget;
    /// <summary>How high a header jumps.</summary>
    public long touchValue;

    public FixVector3 startVelocity;
    public FixVector3 endVelocity;
    /// <summary>Pushes since the clip started.</summary>
    public FixVector3 touchOffset;
    public readonly PlayerCommand command = new();
    /// <summary>The way from the clip's starting point, one entry for each frame, as seen on the pitch.</summary>
    public readonly List<FixVector3> positions = new(400);

    /// <summary>Begins a clip at its first frame: nothing bends it, it touches no ball, and it has no path yet.</summary>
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

    /// <summary>The body starts or ends lying, or in another pose that only some clips go on from.</summary>
    public bool HasSpecialState() =>
        anim.Info.incomingSpecialState.Length > 0 || anim.Info.outgoingSpecialState.Length > 0;

    public bool HasContactFrame() => contactFrame != -1;
}

/// <summary>What a view needs to show a body. Written in every step, read by nobody in the match.</summary>
[Scratch]
public sealed class HumanoidAnimPlayback
{
    public AnimClip? anim;
    public int startFrame;
    /// <summary>ms of the clip</summary>
    public float time;
    public float rate = 1;
    /// <summary>Given when the record is published.</summary>
    public ulong stamp;
    /// <summary>Match time at which the clip started: another clip or another time means that poses blend anew.</summary>
    public ulong clipStart;
    /// <summary>False after a placement: then nothing of the old pose is blended in.</summary>
    public bool isNewClip = true;
    public SFix blendWeight = SFix.kHalf;
    /// <summary>False once the clip has run past its path.</summary>
    public bool hasPosition;
    public FixVector3 position;
    public SFix heading;

    public void CopyFrom(HumanoidAnimPlayback other) => CopyPlan.CopyAll(other, this);
}
