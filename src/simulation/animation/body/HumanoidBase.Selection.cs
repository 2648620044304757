namespace Simulation;

public partial class HumanoidBase
{
    /// <summary>Heading by which vectors are rotated between pitch and body coordinates while a clip is selected.</summary>
    [Scratch] protected SFix selectionHeading;

    [Scratch] protected readonly PlayerDecisionFlags clipQuery = new();
    [Scratch] protected readonly List<int> candidateClips = new(200);
    /// <summary>Path of the clip that is being evaluated.</summary>
    [Scratch] protected readonly List<FixVector3> fittedPoints = new(400);
    [Scratch] readonly PlayerDecisionFlags idleQuery = new();
    [Scratch] readonly List<int> idleClips = new(200);

    /// <summary>Limit and factor for the heading correction at the start of a new clip.</summary>
    protected static readonly SFix headingCorrectionLimit = SFix.kOneFourth * SFix.kPi;
    static readonly SFix headingCorrectionGain = SFix.kOne;

    protected static bool LogsClipSelection => TacticParamSet.GetInstance().IsDebugLogEnabled();

    /// <summary>Finds a clip that carries out the command and starts it. Returns false if there is none. `reason`: why the
    /// current clip is replaced.</summary>
    public virtual bool SelectAnim(PlayerCommand command, InterruptionReason reason, bool kickRequested)
    {
        if (command.desiredDirection.z != 0)
        {
            MatchDebugLog.Log("desired direction has a height");
            return false;
        }
        if (reason != InterruptionReason.Interruption || currentAnim.frame >= 13) ApplyClipStartState();

        FillClipQuery(command);
        candidateClips.Clear();
        library.QueryClips(candidateClips, clipQuery);
        if (candidateClips.Count == 0)
        {
            MatchDebugLog.LogTrace("No animations selected");
            if (command.actionType != PlayerActionType.Movement) return false;
            if (LogsClipSelection) MatchDebugLog.LogTrace("no movement clip");
            candidateClips.Add(FindIdleClip());
        }
        if (command.hasDesiredDirection) KeepClipsInDesiredDirection(command);
        KeepIdleLevel();
        SortByFit(command);
        if (command.actionType is not (PlayerActionType.Movement or PlayerActionType.Trip or PlayerActionType.Special))
            return false;

        int chosen = candidateClips[0];
        var clip = library.GetClip(chosen);
        if (reason == InterruptionReason.Interruption && EndsLikeRunningClip(command, clip))
        {
            MatchDebugLog.LogTrace("clip refused: same end direction");
            return false;
        }
        var velocity = FixVector3.FromSVector3((command.desiredDirection * command.desiredVelocity).ToSVector3());
        EvaluateClipForCommand(clip, command, velocity, GetLookDirection(command, clip), fittedPoints, out SFix fitAngle, 0,
            true, -1);
        LoadClip(command, chosen, reason, fitAngle);
        return true;
    }

    /// <summary>Sorts the best clip first. The last criterion counts most.</summary>
    void SortByFit(PlayerCommand command)
    {
        SetMode(motion.footSide);
        QuickSortClips(candidateClips, leadFootCriterion);
        SetStoredVectorB(motion.snappedLocalFacing);
        QuickSortClips(candidateClips, startFacingCriterion);
        SetGait(motion.gait);
        QuickSortClips(candidateClips, speedBandCriterion);
        if (command.hasBumpDirection)
        {
            SetStoredVectorA(FixVector3.FromSVector3(command.bumpDirection.GetRotated2D(-selectionHeading)));
            QuickSortClips(candidateClips, bumpDirectionCriterion);
        }
        if (command.actionType != PlayerActionType.Movement) QuickSortClips(candidateClips, baseAnimCriterion);
    }

    void FillClipQuery(PlayerCommand command)
    {
        var running = currentAnim.anim.Info;
        clipQuery.Reset();
        clipQuery.useActionType = true;
        clipQuery.actionType = command.actionType;
        clipQuery.useGait = clipQuery.exactGait = clipQuery.bracketStartSpeed = true;
        clipQuery.gait = running.outgoingSpecialState.Length > 0 ? Gait.Idle : motion.gait;
        clipQuery.useDirection = clipQuery.strictDirection = clipQuery.checkTurnDirection = true;
        clipQuery.direction = motion.snappedLocalFacing;
        if (command.actionType == PlayerActionType.Trip)
        {
            clipQuery.useTripType = true;
            clipQuery.tripType = command.tripType;
        }
        clipQuery.incomingSpecialState = running.outgoingSpecialState;
        if (match.GetHolder() == player) clipQuery.incomingRetainState = running.outgoingRetainState;
        if (command.hasSpecialVar1) clipQuery.specialVar1 = command.specialVar1;
        if (command.hasSpecialVar2) clipQuery.specialVar2 = command.specialVar2;
    }

    void KeepClipsInDesiredDirection(PlayerCommand command)
    {
        var direction = FixVector3.FromSVector3(command.desiredDirection.RotateXY(-motion.heading).ToSVector3());
        SetDesiredMove(direction, AnimationLibrary.GetSpeedClassA(command.desiredVelocity));
        SetFacingVector(command.desiredLookAt);
        if (command.actionType != PlayerActionType.Movement)
        {
            QuickSortClips(candidateClips, endOffsetCriterion);
            return;
        }
        KeepBestDirectionAnimsEx(candidateClips, command, SFix.kZero, true, 0);
        if (command.hasDesiredLookAt) KeepBestDirectionAnims(candidateClips, command, SFix.kZero, true);
    }

    /// <summary>Keeps only clips with the same idle level as the best one, if that has any.</summary>
    void KeepIdleLevel()
    {
        SetTagAndValue("idlelevel", IdleLevel.Relaxed);
        QuickSortClips(candidateClips, clipVariableCriterion);
        int level = library.GetClip(candidateClips[0]).Info.idleLevel;
        if (level == IdleLevel.None) return;
        for (int i = candidateClips.Count - 1; i > 0; i--)
            if (library.GetClip(candidateClips[i]).Info.idleLevel != level) candidateClips.RemoveAt(i);
    }

    /// <summary>Direction from the end of the clip to the point to look at, in body coordinates.</summary>
    protected FixVector3 GetLookDirection(PlayerCommand command, AnimClip clip)
    {
        if (!command.hasDesiredLookAt) return FixVector3.NegUnitY;
        var direction = (command.desiredLookAt - motion.position).FlattenZ().RotateXY(-selectionHeading)
            - clip.GetRootDisplacement();
        return FixVector3.FromSVector3(direction.NormalizedOr(FixVector3.NegUnitY).ToSVector3());
    }

    /// <summary>Whether interrupting the current clip would change nothing.</summary>
    bool EndsLikeRunningClip(PlayerCommand command, AnimClip clip)
    {
        if (currentAnim.positions.Count <= 1 || clip.GetFrameCount() <= 1 || currentAnim.actionType != command.actionType)
            return false;
        var running = currentAnim.anim;
        if (AnimationLibrary.GetSpeedClassA(running.GetEndSpeed()) != Gait.Idle)
            return running.Info.endVelocityClass == clip.Info.endVelocityClass;
        SFix turn = SnapToListedAngle(running.GetEndMoveDirection()) - SnapToListedAngle(clip.GetEndMoveDirection());
        return SFix.Abs(turn) < SFix.kDotTwo * SFix.kPi;
    }

    void LoadClip(PlayerCommand command, int clipIndex, InterruptionReason reason, SFix fitAngle)
    {
        BeginClip(command, clipIndex, reason);
        currentAnim.headingOffsets = (GetStartTurn(currentAnim.anim, headingCorrectionGain, headingCorrectionLimit), fitAngle);
    }

    /// <summary>Starts a clip whose path is in `fittedPoints`.</summary>
    protected void BeginClip(PlayerCommand command, int clipIndex, InterruptionReason reason)
    {
        previousActionType = currentAnim.actionType;
        currentAnim.Restart(library.GetClip(clipIndex), clipIndex, match.GetMatchTimeMs());
        currentAnim.actionType = command.actionType;
        currentAnim.startReason = reason;
        currentAnim.startVelocity = motion.velocity;
        currentAnim.endVelocity = GetEndVelocity(fittedPoints);
        GameplayTuning.CopyList(currentAnim.positions, fittedPoints);
        currentAnim.command.CopyFrom(command);
    }

    /// <summary>Angle between the initial facing of the clip and that of the body, scaled and limited.</summary>
    protected SFix GetStartTurn(AnimClip clip, SFix gain, SFix limit)
    {
        SFix turn = SFixMath.Wrap(-SFix.kPi, SFix.kPi, motion.LocalFacingAngle - clip.GetStartFacing());
        return SFix.Clamp(turn * gain, -limit, limit);
    }

    /// <summary>Stance of a body that has just been placed somewhere.</summary>
    protected virtual int PlacedIdleLevel => IdleLevel.Relaxed;

    /// <summary>Finds the idle clip that suits the body best.</summary>
    public int FindIdleClip()
    {
        idleQuery.Reset();
        idleQuery.useActionType = idleQuery.useGait = idleQuery.useEndGait = true;
        idleQuery.actionType = PlayerActionType.Movement;
        idleQuery.gait = idleQuery.endGait = Gait.Idle;
        idleClips.Clear();
        library.QueryClips(idleClips, idleQuery);
        if (idleClips.Count == 0)
            throw new InvalidOperationException("No movement clip starts and ends standing: add one.");

        SetStoredVectorB(FixVector3.NegUnitY);
        QuickSortClips(idleClips, startFacingCriterion);
        SetGait(Gait.Idle);
        QuickSortClips(idleClips, speedBandCriterion);
        SetDesiredMove(FixVector3.NegUnitY, Gait.Idle);
        SetFacingVector(motion.position + (FixVector3.NegUnitY * 10).RotateXY(motion.heading));
        QuickSortClips(idleClips, idleFacingCriterion);
        QuickSortClips(idleClips, endOffsetCriterion);
        SetTagAndValue("idlelevel", PlacedIdleLevel);
        QuickSortClips(idleClips, clipVariableCriterion);
        return idleClips[0];
    }

    /// <summary>Sets the requested gait and direction, relative to the body's direction of travel.</summary>
    public void SetDesiredMove(FixVector3 direction, Gait desiredGait)
    {
        desiredMove = direction;
        desiredMoveAngle = direction.AngleToRaw(FixVector3.NegUnitY);

        // A sharp turn at full speed costs up to 90% of it.
        var current = FixVector3.FromSFix(SFix.kZero, -motion.speed, SFix.kZero);
        var target = (direction * AnimationLibrary.GetGaitVelocityKey(desiredGait)).NormalizedOr(current);
        SFix turn = SFix.Abs(target.AngleTo(current));
        SFix sharpness = SFix.Sin(turn - SFix.kPiOver2) / 2 + SFix.kHalf;
        SFix pace = SFix.Clamp(SFix.FromRaw(current.Magnitude() * SFix.kOneRaw / 75000), SFix.kZero, SFix.kOne);
        long loss = (long)(SFix.Pow(pace, SFix.kOne) * sharpness * SFix.kDotNine * 10000);
        expectedEndOffset = direction * AnimationLibrary.GetGaitTableValue(desiredGait) / 10000
            * (10000 - loss) / 10000;
    }

    /// <summary>Sets the point that the body should look at.</summary>
    public void SetFacingVector(FixVector3 point)
    {
        lookAtPoint = point;
        localLookAt = (point - motion.position).RotateXY(-selectionHeading);
    }

    internal FixVector3 GetLookAtInFront() => (lookAtPoint - motion.position).RotateXY(-motion.heading);

    /// <summary>Sets the clip variable that `clipVariableCriterion` compares, and the requested value.</summary>
    public void SetTagAndValue(string name, SFix value)
    {
        sortVariableName = name;
        sortVariableTarget = value;
    }

    /// <summary>Sets the state in which the next clip starts: on the foot that the current one ends on, and at rest if it ends in
    /// a special pose.</summary>
    public void ApplyClipStartState()
    {
        var clip = currentAnim.anim;
        motion.footSide = clip.EndsOnRightFoot() ? FootSide.Right : FootSide.Left;
        if (clip.Info.outgoingSpecialState.Length == 0) return;
        motion.speed = default;
        motion.gait = Gait.Idle;
        motion.velocity = default;
    }
}
