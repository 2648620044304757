namespace Simulation;

// Starts a new clip where the last one ends.
public partial class HumanoidBase
{
    /// <summary>The direction that counts as straight ahead in body coordinates, in radians. Set before a clip is
    /// selected.</summary>
    [Scratch]
    internal SFix SelectionHeading
    {
        get;
        private protected set
        {
            if (field == value) return;
            field = value;
            bodyFrame = (SFix.Cos(-value), SFix.Sin(-value));
        }
    }
    /// <summary>Cosine and sine of `-SelectionHeading`, cached because each selection rotates many vectors.</summary>
    [Scratch] (SFix cos, SFix sin) bodyFrame = (SFix.kOne, SFix.kZero);

    internal FixVector3 ToBodyFrame(FixVector3 vector) => vector.RotateXY(bodyFrame.cos, bodyFrame.sin);
    internal FixVector3 ToPitchFrame(FixVector3 vector) => vector.RotateXY(SelectionHeading);

    /// <summary>`IdleLevel` of a body that has just been placed on the pitch, or for which no other clip fits.</summary>
    protected virtual int PlacedIdleLevel => IdleLevel.Relaxed;

    /// <summary>Returns the direction in which the body has been pushed, in body coordinates, or null if it has not.</summary>
    internal FixVector3? GetLocalPush(PlayerCommand command) =>
        command.hasBumpDirection ? ToBodyFrame(FixVector3.FromSVector3(command.bumpDirection)) : null;

    /// <summary>Prepares `motion` for the next clip: sets the foot that the current clip ends on, and stops the body if the clip
    /// ends in a special pose, such as lying. Changes nothing if the clip is interrupted in its first 12 frames.</summary>
    private protected void ApplyClipStartState(InterruptionReason reason)
    {
        const int freshClipFrames = 12;
        if (reason == InterruptionReason.Interruption && currentAnim.frame <= freshClipFrames) return;
        var clip = currentAnim.anim;
        motion.footSide = clip.EndsOnRightFoot() ? FootSide.Right : FootSide.Left;
        if (clip.Info.outgoingSpecialState.Length == 0) return;
        motion.speed = default;
        motion.gait = Gait.Idle;
        motion.velocity = default;
    }

    /// <summary>Starts a clip on the path that `paths` has just calculated.</summary>
    private protected void BeginClip(PlayerCommand command, int clipIndex, InterruptionReason reason)
    {
        previousActionType = currentAnim.actionType;
        currentAnim.Restart(library.GetClip(clipIndex), clipIndex, match.GetMatchTimeMs());
        currentAnim.actionType = command.actionType;
        currentAnim.startReason = reason;
        currentAnim.startVelocity = motion.velocity;
        currentAnim.endVelocity = GetEndVelocity(paths.Points);
        GameplayTuning.CopyList(currentAnim.positions, paths.Points);
        currentAnim.command.CopyFrom(command);
    }

    /// <summary>Whether new clips start smoothly, from the pose and heading in which the previous one ended.</summary>
    static bool SmoothClipTransitions => true;
    /// <summary>Maximum heading correction at the start of a clip, in radians.</summary>
    protected static SFix StartRotationLimit => SmoothClipTransitions ? SFix.kOneFourth * SFix.kPi : SFix.kZero;

    /// <summary>Returns the angle from the initial facing of the current clip to that of the body, at most `limit` to either
    /// side.</summary>
    protected SFix GetStartTurn(SFix limit)
    {
        SFix turn = SFixMath.Wrap(-SFix.kPi, SFix.kPi, motion.LocalFacingAngle - currentAnim.anim.GetStartFacing());
        return SFix.Clamp(turn, -limit, limit);
    }

    /// <summary>Stores where the new clip starts and where it will end. `interruptCooldownSteps`: see
    /// `interruptCooldown`.</summary>
    protected void SetClipStart(int interruptCooldownSteps)
    {
        clipStartPosition = motion.position;
        clipStartHeading = SelectionHeading;
        CalculatePredictedSituation(out predictedPosition, out predictedHeading);
        exertion = SFix.Max(exertion, currentAnim.anim.Info.difficulty);
        if (interruption == InterruptionReason.Interruption && previousActionType == currentAnim.actionType)
            interruptCooldown = interruptCooldownSteps;
    }

    /// <summary>Calculates position and heading at the end of the current clip.</summary>
    internal void CalculatePredictedSituation(out FixVector3 position, out SFix heading)
    {
        var clip = currentAnim.anim;
        var path = currentAnim.positions;
        FixVector3 offset;
        if (currentAnim.frame - currentAnim.startFrame < path.Count)
        {
            int last = clip.EffectiveFrameCount - currentAnim.startFrame;
            if (last >= path.Count)
                MatchDebugLog.Log("clip path too short: {0} points, last frame {1}", path.Count, clip.EffectiveFrameCount);
            offset = path[SFixMath.ClampInt(last, 0, path.Count - 1)];
        }
        else
        {
            offset = clip.GetRootDisplacement().FlattenZ().RotateXYRaw(ToRawAngle(motion.heading));
        }
        position = motion.position + offset + currentAnim.contactCorrectionTarget + currentAnim.extraCorrection +
            currentAnim.driftCorrectionTarget;
        heading = SFixMath.Wrap(-SFix.kPi, SFix.kPi,
            motion.heading + clip.GetEndMoveDirection() + currentAnim.headingOffsets.second);
    }
}
