namespace Simulation;

/// The clip that a body plays: how far it has come, the path it takes over the pitch and what bends that path.
/// Lengths: 10000 = 1 m, velocities per second, times in ms.
public sealed class ClipPlayback
{
    /// Shared with the library.
    public AnimClip anim = null!;
    public int animIndex;
    /// The clip's own frame; starts at `startFrame`.
    public int frame;
    /// The clip frame that `positions` begins with.
    public int startFrame;
    public SFix time;
    /// The clip's pace is bent to bring its contact frame to `clockMark`.
    public bool timeScaled;
    public SFix rate = SFix.kOne;
    public ulong startClock;
    /// Match time of the planned touch; 0: none.
    public ulong clockMark;
    public PlayerActionType actionType;
    public InterruptionReason startReason;

    /// From the limb to the ball at the planned touch.
    public FixVector3 fitOffset;
    /// What moves the body onto the ball by `contactFrame`, and how much of it has been applied.
    public FixVector3 contactCorrectionTarget;
    public FixVector3 contactCorrection;
    public FixVector3 extraCorrection;
    public FixVector3 placementCorrection;
    /// What moves the end of a clip without a touch onto the ball's path, and how much of it has been applied.
    public FixVector3 driftCorrectionTarget;
    public FixVector3 driftCorrection;

    /// Turn at the start (first) and at the end (second), and the blend of both now.
    public (SFix first, SFix second) headingOffsets;
    public SFix headingOffset;

    /// -1: the clip touches no ball.
    public int contactFrame = -1;
    /// How well the planned touch was judged.
    public SFix fitValue;
    /// Where the ball is expected at the planned touch.
    public FixVector3 fitTarget;
    /// How high a header jumps.
    public long touchValue;

    public FixVector3 startVelocity;
    public FixVector3 endVelocity;
    /// Pushes since the clip started.
    public FixVector3 touchOffset;
    public readonly PlayerCommand command = new();
    /// The way from the clip's starting point, one entry for each frame, as seen on the pitch.
    public readonly List<FixVector3> positions = new(400);

    /// Begins a clip at its first frame: nothing bends it, it touches no ball, and it has no path yet.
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

    /// The body starts or ends lying, or in another pose that only some clips go on from.
    public bool HasSpecialState() =>
        anim.Info.incomingSpecialState.Length > 0 || anim.Info.outgoingSpecialState.Length > 0;

    public bool HasContactFrame() => contactFrame != -1;
}

/// What a view needs to show a body. Written in every step, read by nobody in the match.
[Scratch]
public sealed class HumanoidAnimPlayback
{
    public AnimClip? anim;
    public int startFrame;
    /// ms of the clip
    public float time;
    public float rate = 1;
    /// Given when the record is published.
    public ulong stamp;
    /// Match time at which the clip started: another clip or another time means that poses blend anew.
    public ulong clipStart;
    /// False after a placement: then nothing of the old pose is blended in.
    public bool isNewClip = true;
    public SFix blendWeight = SFix.kHalf;
    /// False once the clip has run past its path.
    public bool hasPosition;
    public FixVector3 position;
    public SFix heading;

    public void CopyFrom(HumanoidAnimPlayback other)
    {
        anim = other.anim;
        startFrame = other.startFrame;
        time = other.time;
        rate = other.rate;
        stamp = other.stamp;
        clipStart = other.clipStart;
        isNewClip = other.isNewClip;
        blendWeight = other.blendWeight;
        hasPosition = other.hasPosition;
        position = other.position;
        heading = other.heading;
    }
}
