namespace Simulation;

/// <summary>Playback of a body's current clip: the time reached, the path over the pitch and the corrections to it. Lengths:
/// 10000 = 1 m, velocities per second, times in ms.</summary>
public sealed class ClipPlayback
{
    /// <summary>The clip being played. Bodies share the clips of the library, so never change it.</summary>
    public AnimClip anim = null!;
    internal int animIndex;
    /// <summary>Current clip frame. Playback started at `startFrame`.</summary>
    public int frame;
    /// <summary>The clip frame of the first entry in `positions`.</summary>
    internal int startFrame;
    internal SFix time;
    /// <summary>Whether playback speed is adjusted so that the contact frame falls on `clockMark`.</summary>
    internal bool timeScaled;
    internal SFix rate = SFix.kOne;
    internal ulong startClock;
    /// <summary>Match time of the planned touch; 0: none.</summary>
    public ulong clockMark;
    public PlayerActionType actionType;
    internal InterruptionReason startReason;

    /// <summary>Position of the ball relative to the limb that plays it, at the planned touch.</summary>
    public FixVector3 fitOffset;
    /// <summary>Offset that the body has to be moved by until `contactFrame` to reach the ball, and the part of it that has been
    /// applied so far.</summary>
    public FixVector3 contactCorrectionTarget;
    internal FixVector3 contactCorrection;
    /// <summary>Unused offsets, always zero. `extraCorrection` would move the predicted end of the clip, `placementCorrection`
    /// the body in every step.</summary>
    internal FixVector3 extraCorrection;
    internal FixVector3 placementCorrection;
    /// <summary>Offset that moves the end of a clip without a touch onto the ball's path, and the part of it that has been
    /// applied so far.</summary>
    internal FixVector3 driftCorrectionTarget;
    internal FixVector3 driftCorrection;

    /// <summary>Heading corrections at the start and at the end of the clip. `headingOffset` is the current blend of the
    /// two.</summary>
    internal (SFix first, SFix second) headingOffsets;
    internal SFix headingOffset;

    /// <summary>Clip frame of the planned touch; -1: none.</summary>
    public int contactFrame = -1;
    /// <summary>Rating of the planned touch. Always 1000, and no decision depends on it.</summary>
    internal SFix fitValue;
    /// <summary>Expected position of the ball at the planned touch.</summary>
    internal FixVector3 fitTarget;
    /// <summary>Jump height of a header in 1/10000 m.</summary>
    public long touchValue;

    internal FixVector3 startVelocity;
    internal FixVector3 endVelocity;
    /// <summary>Sum of the offsets by which the body has been pushed since the clip started.</summary>
    internal FixVector3 touchOffset;
    public readonly PlayerCommand command = new();
    /// <summary>The path as offsets from the clip's starting point, one for each frame, in pitch coordinates.</summary>
    public readonly List<FixVector3> positions = new(400);

    /// <summary>Starts a clip at its first frame, without corrections, a planned touch or a path.</summary>
    internal void Restart(AnimClip clip, int clipIndex, ulong now)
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
    internal bool HasSpecialState() =>
        anim.Info.incomingSpecialState.Length > 0 || anim.Info.outgoingSpecialState.Length > 0;

    public bool HasContactFrame() => contactFrame != -1;
    internal bool TouchesBallAt(ulong now) => clockMark != 0 && clockMark == now;

    /// <summary>Offset by which corrections have moved the body off its path so far.</summary>
    internal FixVector3 Correction => contactCorrection + placementCorrection + driftCorrection;

    /// <summary>Advances the clip by one step: faster than normal if `timeScaled` is set, otherwise at the player's own pace. In
    /// the second case, the clip pauses in the step of the planned touch, so that the touch falls exactly on the contact
    /// frame.</summary>
    internal void Advance(ulong now, SFix pace)
    {
        if (timeScaled) AdvanceTowardContact(now, pace);
        else if (!TouchesBallAt(now)) time += rate * GameDefines.kAnimIntervalMS;
        if (TouchesBallAt(now)) rate = pace;
        frame = (int)((time + GameDefines.kAnimIntervalMS / 2) / GameDefines.kAnimIntervalMS);
    }

    /// <summary>Advances the clip at increasing speed until the planned touch, on average 25% faster than normal.</summary>
    void AdvanceTowardContact(ulong now, SFix pace)
    {
        int startTime = startFrame * GameDefines.kAnimIntervalMS;
        SFix elapsed = now - startClock;
        SFix duration = clockMark - startClock;
        time = startTime + (SFix.kOne + elapsed / duration / 4) * elapsed * pace;
        if (time >= contactFrame * GameDefines.kAnimIntervalMS || clockMark == now)
        {
            rate = pace;
            timeScaled = false;
            return;
        }
        SFix faster = SFix.kOne + (time - startTime) / (contactFrame - startFrame) * 5;
        rate = SFix.Min(faster, GameDefines.kAnimMaxPlaySpeed) * pace;
    }

    /// <summary>Returns the position on the path at the current time, interpolated between two frames.</summary>
    internal FixVector3 InterpolatePath()
    {
        int passed = (int)(time / 10);
        int index = passed - startFrame;
        var from = positions[index];
        var to = index + 1 < positions.Count ? positions[index + 1] : index > 0 ? from + from - positions[index - 1] : from;
        return from + (to - from) * (time - passed * 10) / 10;
    }

    /// <summary>Returns how high the body has jumped for a header. The height increases until the touch, then decreases until the
    /// clip ends.</summary>
    internal long GetJumpHeight()
    {
        if (frame <= contactFrame) return touchValue * frame / contactFrame;
        long end = positions.Count + startFrame;
        return SFixMath.Div(touchValue * (end - frame), end - contactFrame + 1);
    }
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
    /// <summary>Match time of the step that this record describes.</summary>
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

    internal void CopyFrom(HumanoidAnimPlayback other) => CopyPlan.CopyAll(other, this);
}
