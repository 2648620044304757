/*
 * Turns one command into a running clip. `SelectAnim` describes the body's state in the query,
 * lets `candidates` find matching clips, narrows and sorts them in place, and starts whichever
 * ends up first. The steps share the `candidates.Clips` list, so their order matters: the last
 * sort decides. The query and the direction filters read `motion`, which must already be up to
 * date for this step. A false result lets the caller try its next command.
 */
namespace Simulation;

// How officials choose their next clip. For players, `MatchHumanoid` replaces all of this.
public partial class HumanoidBase
{
    /// <summary>Finds a clip that carries out the command and starts it. Returns false if there is none. `reason`: why the
    /// current clip is replaced.</summary>
    internal virtual bool SelectAnim(PlayerCommand command, InterruptionReason reason, bool kickRequested)
    {
        // Checked before anything changes, so this refusal leaves the body as it was. The later
        // ones do not undo `ApplyClipStartState`.
        if (command.desiredDirection.z != 0)
        {
            MatchDebugLog.Log("desired direction has a height");
            return false;
        }
        ApplyClipStartState(reason);
        FillClipQuery(command);
        candidates.Find(isStable: false);
        if (candidates.Clips.Count == 0)
        {
            MatchDebugLog.LogTrace("No animations selected");
            // Only movement falls back to an idle clip. Other actions fail here, so that a command
            // further down the list gets its chance.
            if (command.actionType != PlayerActionType.Movement) return false;
            MatchDebugLog.LogTrace("no movement animations to begin with (humanoidbase)");
            candidates.FindIdleClip(PlacedIdleLevel);
        }
        if (command.hasDesiredDirection) KeepClipsInDesiredDirection(command);
        KeepIdleLevel();
        // Comes after the filters, so it only ranks clips that already suit the desired direction
        // and idle level.
        candidates.SortByStart(command.actionType, GetLocalPush(command));

        int chosen = candidates.Clips[0];
        var clip = library.GetClip(chosen);
        // Only an interruption may be refused as pointless, as the current clip can simply go on.
        // After a `Switch` that clip is over and even a similar one is needed.
        if (reason == InterruptionReason.Interruption && EndsLikeRunningClip(command, clip))
        {
            MatchDebugLog.LogTrace("clip refused: same end direction");
            return false;
        }
        var velocity = FixVector3.FromSVector3((command.desiredDirection * command.desiredVelocity).ToSVector3());
        SFix endTurn = paths.EvaluateClipForCommand(clip, command, velocity, GetLookDirection(command, clip));
        BeginClip(command, chosen, reason);
        // `BlendHeadingOffset` moves from the first value to the second while the clip plays.
        currentAnim.headingOffsets = (GetStartTurn(StartRotationLimit), endTurn);
        return true;
    }

    /// <summary>
    /// Resets the query first, so that no condition of an earlier command survives. If the running
    /// clip leaves a special state, the gait is taken as idle whatever the measured speed, and the
    /// state is passed on as the incoming one.
    /// </summary>
    void FillClipQuery(PlayerCommand command)
    {
        var query = candidates.Query;
        var running = currentAnim.anim.Info;
        query.Reset();
        query.useActionType = true;
        query.actionType = command.actionType;
        query.useGait = query.exactGait = query.bracketStartSpeed = true;
        query.gait = running.outgoingSpecialState.Length > 0 ? Gait.Idle : motion.gait;
        query.useDirection = query.strictDirection = query.checkTurnDirection = true;
        query.direction = motion.snappedLocalFacing;
        query.useTripType = command.actionType == PlayerActionType.Trip;
        query.tripType = command.tripType;
        query.incomingSpecialState = running.outgoingSpecialState;
        if (command.hasSpecialVar1) query.specialVar1 = command.specialVar1;
        if (command.hasSpecialVar2) query.specialVar2 = command.specialVar2;
    }

    void KeepClipsInDesiredDirection(PlayerCommand command)
    {
        // Turns the world direction into body coordinates: a command to go on along the current
        // heading becomes `NegUnitY`, whatever that heading is.
        var direction = FixVector3.FromSVector3(command.desiredDirection.RotateXY(-motion.heading).ToSVector3());
        candidates.SetDesiredMove(direction, AnimationLibrary.GetSpeedClassA(command.desiredVelocity));
        candidates.SetFacingVector(ToBodyFrame(command.desiredLookAt - motion.position));
        // Other actions are only ranked by how they end and lose no candidates. Movement is
        // filtered strictly, first by end velocity class, then by end facing if there is a point
        // to look at.
        if (command.actionType != PlayerActionType.Movement)
        {
            candidates.SortByEnd();
            return;
        }
        candidates.KeepBestDirectionAnimsEx(command.actionType, SFix.kZero, true, 0);
        if (command.hasDesiredLookAt) candidates.KeepBestDirectionAnims(command.actionType, SFix.kZero, true);
    }

    /// <summary>Removes all candidates whose idle level differs from that of the best one. Changes nothing if the best one is not
    /// an idle clip.</summary>
    void KeepIdleLevel()
    {
        candidates.SortByVariable("idlelevel", IdleLevel.Relaxed);
        int level = candidates.GetClip(0).Info.idleLevel;
        if (level == IdleLevel.None) return;
        // Runs backwards so that a removal does not shift clips still to be checked, and stops
        // before 0 so that the best clip stays.
        for (int i = candidates.Clips.Count - 1; i > 0; i--)
            if (candidates.GetClip(i).Info.idleLevel != level) candidates.Clips.RemoveAt(i);
    }

    /// <summary>Returns the direction from the end of the clip to the point to look at, in body coordinates.</summary>
    FixVector3 GetLookDirection(PlayerCommand command, AnimClip clip)
    {
        if (!command.hasDesiredLookAt) return FixVector3.NegUnitY;
        // Subtracts the clip's own displacement, as the player looks from where he will be. With
        // the point at (0, -5, 0) and a clip that moves him by (0, -2, 0), the rest is (0, -3, 0),
        // so the result is (0, -1, 0).
        var direction = ToBodyFrame((command.desiredLookAt - motion.position).FlattenZ()) - clip.GetRootDisplacement();
        return FixVector3.FromSVector3(direction.NormalizedOr(FixVector3.NegUnitY).ToSVector3());
    }

    /// <summary>Whether `clip` ends like the current one, so that an interruption would change nothing.</summary>
    bool EndsLikeRunningClip(PlayerCommand command, AnimClip clip)
    {
        // Without a path or with another action there is nothing to compare, so the new clip is
        // accepted.
        if (currentAnim.positions.Count <= 1 || currentAnim.actionType != command.actionType) return false;
        var running = currentAnim.anim;
        if (AnimationLibrary.GetSpeedClassA(running.GetEndSpeed()) != Gait.Idle)
            return running.Info.endVelocityClass == clip.Info.endVelocityClass;
        SFix turn = ClipDirections.SnapToListedAngle(running.GetEndMoveDirection())
            - ClipDirections.SnapToListedAngle(clip.GetEndMoveDirection());
        // After snapping, ends at 0 and 0.111π count as alike, but 0.111π and -0.111π, which are
        // 0.222π apart, do not.
        return SFix.Abs(turn) < SFix.kDotTwo * SFix.kPi;
    }
}
