namespace Simulation;

// Starts a new clip where the last one ends.
public partial class HumanoidBase
{
    /// <summary>Heading by which vectors are rotated between pitch and body coordinates while a clip is selected.</summary>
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
    /// <summary>Calculated only once, because a selection rotates many vectors.</summary>
    [Scratch] (SFix cos, SFix sin) bodyFrame = (SFix.kOne, SFix.kZero);

    internal FixVector3 ToBodyFrame(FixVector3 vector) => vector.RotateXY(bodyFrame.cos, bodyFrame.sin);
    internal FixVector3 ToPitchFrame(FixVector3 vector) => vector.RotateXY(SelectionHeading);

    /// <summary>Stance of a body that has nothing to do.</summary>
    protected virtual int PlacedIdleLevel => IdleLevel.Relaxed;

    /// <summary>Direction in which the body has been pushed, in body coordinates; `null`: it has not.</summary>
    internal FixVector3? GetLocalPush(PlayerCommand command) =>
        command.hasBumpDirection ? ToBodyFrame(FixVector3.FromSVector3(command.bumpDirection)) : null;

    /// <summary>Sets the state in which the next clip starts: on the foot that the current one ends on, and at rest if it ends in
    /// a special pose. An interrupted clip that has hardly moved the body yet does not count.</summary>
    protected void ApplyClipStartState(InterruptionReason reason)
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

    /// <summary>Starts a clip whose path has just been calculated.</summary>
    protected void BeginClip(PlayerCommand command, int clipIndex, InterruptionReason reason)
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

    /// <summary>Whether a clip continues from the pose and heading in which the previous one ended.</summary>
    static bool SmoothClipTransitions => true;
    /// <summary>Limit for the heading correction at the start of a clip.</summary>
    protected static SFix StartRotationLimit => SmoothClipTransitions ? SFix.kOneFourth * SFix.kPi : SFix.kZero;

    /// <summary>Angle between the initial facing of the current clip and that of the body, up to a limit.</summary>
    protected SFix GetStartTurn(SFix limit)
    {
        SFix turn = SFixMath.Wrap(-SFix.kPi, SFix.kPi, motion.LocalFacingAngle - currentAnim.anim.GetStartFacing());
        return SFix.Clamp(turn, -limit, limit);
    }

    /// <summary>Records where the new clip starts and where it leads.</summary>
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
    public void CalculatePredictedSituation(out FixVector3 position, out SFix heading)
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
