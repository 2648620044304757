/*
 * Turns a player's command into a running clip, or refuses it and leaves the current one alone.
 * SelectAnim checks the request, FindCandidates fills candidateClips with the best first, and then
 * either the ball-action choice or simply the first candidate decides; Start switches over. The
 * steps share clipQuery, candidateClips and fittedPoints, which each search refills, so their
 * order matters: the query is built before the clips are filtered, and filtered before they are
 * sorted. Directions are compared in the body's frame, which depends on selectionHeading.
 */
namespace Simulation;

// A request for an action: which clips can do it, and which of them does it best.
public sealed partial class MatchHumanoid
{
    /// <summary>An interrupted clip younger than this has not moved the body enough to count.</summary>
    const int freshClipFrames = 12;

    /// <summary>
    /// This is 54 degrees. Trap and Interfere pass it to the direction filters, where the other
    /// actions pass zero.
    /// </summary>
    static readonly SFix directionTolerance = SFix.kDotThree * SFix.kPi;

    /// <summary>
    /// False means that no new clip has started, but the start state, the query and the candidate
    /// list may have changed by then.
    /// </summary>
    public override bool SelectAnim(PlayerCommand command, InterruptionReason reason, bool kickRequested)
    {
        if (!CanAcceptRequest(command, reason)) return false;
        if (command.desiredLookAt.z != 0) MatchDebugLog.Log("desired look at direction height != 0");
        // An interruption at frame 12 still skips this and one at frame 13 does not; for other
        // reasons the frame doesn't matter.
        if (reason != InterruptionReason.Interruption || currentAnim.frame > freshClipFrames) ApplyClipStartState();

        if (!FindCandidates(command, reason)) return false;
        // For ball actions the number of points becomes pathLength below, so points left from an
        // earlier search would be counted as this clip's path.
        fittedPoints.Clear();

        FixVector3 lookDirection = GetWantedLook(command);
        var plan = ContactPlan.None;
        bool goesForBall = command.actionType is not (PlayerActionType.Movement or PlayerActionType.Trip
            or PlayerActionType.Special or PlayerActionType.Charge);
        // Index 0 exists, since FindCandidates returns true only with a list that is not empty.
        // Without a ball to reach, the order of the list alone decides; with one, the choice also
        // fills the plan and gives -1 if no clip gets there.
        int chosen = goesForBall ? ChooseBallActionClip(command, kickRequested, lookDirection, ref plan) : candidateClips[0];
        if (chosen == -1) return false;
        AnimClip clip = library.GetClip(chosen);
        // The path of a clip that doesn't go for the ball is only worked out after the refusal
        // below, so its frame count stands in for the number of points.
        int pathLength = goesForBall ? fittedPoints.Count : clip.GetFrameCount();
        // Only an interruption can be refused as more of the same. When a clip has ended, the same
        // movement has to be able to start again.
        if (reason == InterruptionReason.Interruption && ContinuesAsBefore(clip, pathLength, command))
        {
            if (!TacticParamSet.GetInstance().IsEnabledA())
                MatchDebugLog.LogTrace("clip refused: same end direction (type: {0})", command.actionType);
            return false;
        }
        if (!goesForBall && command.desiredDirection.z != 0) MatchDebugLog.Log("functiontype {0}", command.actionType);
        // This comes after the refusal, so that a refused clip costs no evaluation. It fills
        // fittedPoints and the turn value, which ball actions already have from their choice.
        if (!goesForBall)
            EvaluateClipForCommand(clip, command, command.desiredDirection * command.desiredVelocity, lookDirection,
                fittedPoints, out plan.turnValue, 0, true, -1);

        Start(command, chosen, reason, plan);
        return true;
    }

    /// <summary>The clips that can do it, the best first. False: there is none, and he goes on with what he does.</summary>
    bool FindCandidates(PlayerCommand command, InterruptionReason reason)
    {
        bool moves = command.actionType == PlayerActionType.Movement;
        BuildClipQuery(command);
        candidateClips.Clear();
        library.QueryClips(candidateClips, clipQuery);
        // Straight ahead is negative y in the body's frame, so y > 0 means that he faces
        // backwards. The second search asks for the side he is already turned to: a facing with x
        // < 0 becomes -X, and x = 0 counts as +X.
        if (candidateClips.Count == 0 && command.actionType == PlayerActionType.Trap && motion.snappedLocalFacing.y > 0)
        {
            // He walks on while he looks back at the ball, as no clip starts: he turns halfway before he takes it.
            clipQuery.direction = motion.snappedLocalFacing.x < 0 ? -FixVector3.UnitX : FixVector3.UnitX;
            library.QueryClips(candidateClips, clipQuery);
        }
        if (candidateClips.Count == 0)
        {
            // Only a movement has substitutes. A pass or trap without a clip fails here, and the
            // current clip runs on.
            if (!moves) return false;
            // Still turned as no clip starts at the pace to come: one for the pace he has, or a runner would stop dead.
            clipQuery.gait = motion.gait;
            // Nor does a special move stop him that has no clip from here: no stand leads to a sprint, no sprint to a charge.
            clipQuery.useEndGait = false;
            // BuildClipQuery asks for Charge when the command carries that special move, even for
            // a movement. Without this line the second search would look for charges again.
            clipQuery.actionType = PlayerActionType.Movement;
            library.QueryClips(candidateClips, clipQuery);
        }
        // Standing idle is the last resort. A moving player who is merely being interrupted keeps
        // his clip instead, but one whose clip has ended needs something to play, even if it stops
        // him.
        if (candidateClips.Count == 0)
        {
            if (reason == InterruptionReason.Interruption && motion.gait != Gait.Idle) return false;
            if (ExplainsChoices) MatchDebugLog.Log("no movement animations to begin with (humanoid)");
            candidateClips.Add(FindIdleClip());
        }

        if (command.hasDesiredDirection) KeepClipsOfDirection(command);
        OrderCandidates(command);
        // The direction filters can empty a list that had clips in it. A movement then falls back
        // to the idle clip, while other actions give up.
        if (candidateClips.Count > 0) return true;
        if (!moves) return false;
        if (ExplainsChoices) MatchDebugLog.Log("no movement animations left (humanoid)");
        candidateClips.Add(FindIdleClip());
        return true;
    }

    /// <summary>As the body sees it, from where it will be in a moment.</summary>
    FixVector3 GetWantedLook(PlayerCommand command)
    {
        // Without a point to look at, or with one exactly where the body will be, he looks
        // straight ahead, which is negative y here. At 5 m/s the body is taken to be 0.5 m further
        // on.
        if (!command.hasDesiredLookAt) return FixVector3.NegUnitY;
        FixVector3 bodySoon = motion.position + motion.velocity / 10;
        FixVector3 direction = (command.desiredLookAt - bodySoon).NormalizedOr(FixVector3.Zero);
        return direction == FixVector3.Zero ? FixVector3.NegUnitY : ToBodyFrame(direction);
    }

    /// <summary>
    /// The special move of the old clip is read and ended before StartClip, and the new one is
    /// reported after it, so the footballer hears of the end before the next start.
    /// </summary>
    void Start(PlayerCommand command, int chosen, InterruptionReason reason, in ContactPlan plan)
    {
        SpecialMoveCommand ending = currentAnim.command.specialMoves;
        bool dribbles = currentAnim.command.actionType == PlayerActionType.BallControl;
        // An old command with PowerDribble is reported as ended only if its clip was BallControl.
        // With Movement and PowerDribble nothing is reported; with Movement and only CrossOver it
        // is.
        if (ending != SpecialMoveCommand.None && ((ending & SpecialMoveCommand.PowerDribble) == 0 || dribbles))
            footballer.OnAnimationEnd(ending);

        StartClip(command, chosen, reason, plan);
        // Has to follow StartClip, because it asks about the clip that is now current.
        footballer.SetInDragClip(currentAnim.anim.Is(ClipWords.Trip));
        if (command.specialMoves != SpecialMoveCommand.None) footballer.OnAnimationStart(command.specialMoves);
        if (match.GetPossessionPlayer() == footballer)
            team.TacticRoutines.TryStartBehaviour(footballer, (int)command.actionType, command.kickMotion.receiver);
    }

    /// <summary>The same movement again is not worth a new clip.</summary>
    bool ContinuesAsBefore(AnimClip next, int pathLength, PlayerCommand command)
    {
        // With fewer than two points on either path there is no movement to compare, so the new
        // clip is let through.
        if (currentAnim.positions.Count < 2 || pathLength < 2 || currentAnim.actionType != command.actionType) return false;
        AnimClip running = currentAnim.anim;
        // With the ball in his hands he finishes his turn, or he never comes to face the one he throws to. Where no clip
        // turns him, the same one begun anew brings him round the last bit.
        if (match.GetHolder() == footballer)
            return running.GetEndMoveDirection() != SFix.kZero || !TurnsWithBallInHands(command);
        Gait endGait = AnimationLibrary.GetSpeedClassA(running.GetEndSpeed());
        // If the running clip ends in motion, an equal end velocity class is enough to refuse the
        // new one, whatever its direction within that class.
        if (endGait != Gait.Idle && running.Info.endVelocityClass == next.Info.endVelocityClass) return true;
        // From here both clips must end idle to count as the same; if one ends moving and the
        // other standing, the new clip is a real change.
        if (endGait != Gait.Idle || AnimationLibrary.GetSpeedClassA(next.GetEndSpeed()) != Gait.Idle) return false;
        SFix difference = SnapToListedAngle(running.GetEndMoveDirection()) - SnapToListedAngle(next.GetEndMoveDirection());
        // The limit is 10.8 degrees, so two turns on the spot that end 45 degrees apart are
        // different.
        return SFix.Abs(difference) < new SFix(6, 100) * SFix.kPi;
    }

    /// <summary>A search turns everything by the same heading.</summary>
    [Scratch] (SFix heading, SFix cos, SFix sin) bodyFrame = (SFix.kZero, SFix.kOne, SFix.kZero);

    /// <summary>
    /// Rotates by minus the heading. The cosine and sine are kept until selectionHeading changes,
    /// since one search converts many directions; the starting values 1 and 0 belong to heading
    /// zero.
    /// </summary>
    FixVector3 ToBodyFrame(FixVector3 direction)
    {
        if (bodyFrame.heading != selectionHeading)
            bodyFrame = (selectionHeading, SFix.Cos(-selectionHeading), SFix.Sin(-selectionHeading));
        return direction.RotateXY(bodyFrame.cos, bodyFrame.sin);
    }

    /// <summary>
    /// The inverse of ToBodyFrame: a direction sent through both with the same heading comes back,
    /// apart from rounding.
    /// </summary>
    FixVector3 ToPitchFrame(FixVector3 direction) => direction.RotateXY(selectionHeading);

    /// <summary>
    /// Narrows candidateClips in place, so each filter works on what the one before it left.
    /// Actions without a case, such as Shot or Deflect, keep all their candidates.
    /// </summary>
    void KeepClipsOfDirection(PlayerCommand command)
    {
        SetDesiredMove(ToBodyFrame(command.desiredDirection), AnimationLibrary.GetSpeedClassA(command.desiredVelocity));
        SetFacingVector(command.desiredLookAt);

        switch (command.actionType)
        {
            case PlayerActionType.Movement:
                {
                    // Inexact only for a goalkeeper in his own penalty area while his team is not
                    // in control; everybody else's movement is filtered exactly.
                    bool exact = !IsKeeperWithoutControl() || !footballer.IsInOwnPenaltyBox();
                    KeepBestDirectionAnimsEx(candidateClips, command, SFix.kZero, exact, 0);
                    if (command.hasDesiredLookAt) KeepBestDirectionAnims(candidateClips, command, SFix.kZero, true);
                    break;
                }
            case PlayerActionType.Special:
                KeepBestDirectionAnimsEx(candidateClips, command, SFix.kZero, true, 0);
                break;
            case PlayerActionType.BallControl or PlayerActionType.FakeShot:
                {
                    bool exact = !footballer.Reach.IsReachTooSlow(true);
                    // The look comes before the direction here, the reverse of the other cases, so
                    // the move direction chooses among clips that already suit the look.
                    if (command.hasDesiredLookAt) KeepBestDirectionAnims(candidateClips, command, SFix.kZero, exact);
                    KeepBestDirectionAnimsEx(candidateClips, command, SFix.kZero, exact, 0);
                    break;
                }
            case PlayerActionType.Trap:
                {
                    // Either a reach that is too slow or a high or rising ball is enough to loosen
                    // both filters.
                    bool exact = !(footballer.Reach.IsReachTooSlow(false) || IsBallHighOrRising());
                    KeepBestDirectionAnimsEx(candidateClips, command, directionTolerance, exact, -1);
                    if (command.hasDesiredLookAt) KeepBestDirectionAnims(candidateClips, command, directionTolerance, exact);
                    if (clipQuery.allowLastDitch && ExplainsChoices) MatchDebugLog.Log("trap: last ditch allowed");
                    break;
                }
            case PlayerActionType.Interfere:
                {
                    // Only an explicit True makes this exact; any other value of the setting
                    // leaves it loose.
                    bool exact = command.bestDirectionOnly == TriState.True;
                    KeepBestDirectionAnimsEx(candidateClips, command, directionTolerance, exact, 1);
                    if (command.hasDesiredLookAt) KeepBestDirectionAnims(candidateClips, command, directionTolerance, exact);
                    break;
                }
        }
    }

    bool IsKeeperWithoutControl()
    {
        // Also true when the control side is no team's index, not just when the opponents have the
        // ball.
        return footballer.IsGoalkeeper() && match.GetControlSide() != footballer.GetTeamIndex();
    }

    /// <summary>Later passes weigh more: each keeps the order of its equals.</summary>
    void OrderCandidates(PlayerCommand command)
    {
        if (candidateClips.Count == 0) return;

        // Sorted first, so for a shot the ball direction only decides between clips that are equal
        // in everything below.
        if (command.actionType == PlayerActionType.Shot)
        {
            localBallWay = clipQuery.ballDirection;
            SortClipsByKey(candidateClips, ballDirectionCriterion);
        }
        SetTagAndValue("priority", SFix.kZero);
        SortClipsByKey(candidateClips, clipVariableCriterion);

        int idleLevel = GetWantedIdleLevel(command.actionType);
        // The same criterion serves this pass and the one for priority; the tag and value set just
        // before each sort tell them apart.
        SetTagAndValue("idlelevel", idleLevel);
        SortClipsByKey(candidateClips, clipVariableCriterion);
        // Once a clip with an idle level leads the list, ordinary clips are dropped so that no
        // later pass can bring one to the front. The loop runs backwards because RemoveAt shifts
        // the clips behind it, and stops before index 0, which was just checked.
        if (library.GetClip(candidateClips[0]).Info.idleLevel != IdleLevel.None)
        {
            for (int i = candidateClips.Count - 1; i > 0; i--)
                if (library.GetClip(candidateClips[i]).Info.idleLevel == IdleLevel.None) candidateClips.RemoveAt(i);
        }
        // Gives variety before kick-off. The passes below can still move the drawn clip back, but
        // among its equals it stays first.
        if (idleLevel == IdleLevel.BeforeKickOff)
        {
            int other = match.Random.RandomInt(0, candidateClips.Count);
            if (other != 0) (candidateClips[0], candidateClips[other]) = (candidateClips[other], candidateClips[0]);
        }

        SetMode(motion.footSide);
        SortClipsByKey(candidateClips, leadFootCriterion);
        if (command.actionType != PlayerActionType.BallControl)
        {
            SetStoredVectorB(motion.snappedLocalFacing);
            SortClipsByKey(candidateClips, startFacingCriterion);
        }
        // For a movement this pass is the strongest, unless there is a bump direction, which then
        // outranks it.
        SetGait(motion.gait);
        SortClipsByKey(candidateClips, speedBandCriterion);
        if (command.hasBumpDirection)
        {
            SetStoredVectorA(ToBodyFrame(FixVector3.FromSVector3(command.bumpDirection)));
            SortClipsByKey(candidateClips, bumpDirectionCriterion);
        }
        if (command.actionType != PlayerActionType.Movement)
        {
            // Runs last and therefore outweighs all the passes above, except for Deflect, where
            // the retained state comes on top.
            SortClipsByKey(candidateClips, baseAnimCriterion);
            if (command.actionType == PlayerActionType.Deflect)
                SortClipsByKey(candidateClips, retainStateCriterion);
        }
    }

    /// <summary>Who tackles goes by the dribbler's feet, everybody else by the ball.</summary>
    FixVector3 PredictBall(uint ms) => readsDribble
        ? DribbleEvaluator.ForeseeDribble(footballer, evaluator!, ms)
        : evaluator!.GetPredictedPosition(ms, player);
    FixVector3 PredictBallOnGround(uint ms) => PredictBall(ms).FlattenZ();

    /// <summary>
    /// Describes the wanted clip in the shared clipQuery. Reset comes first, so that no condition
    /// from the previous search stays on. FindCandidates later changes this same object to widen a
    /// search, and OrderCandidates reads the ball direction from it.
    /// </summary>
    void BuildClipQuery(PlayerCommand command)
    {
        PlayerActionType action = command.actionType;
        AnimClip running = currentAnim.anim;
        bool holdsBall = match.GetHolder() == footballer;
        PlayerDecisionFlags query = clipQuery;
        query.Reset();

        query.useActionType = true;
        // The Charge flag wins over the action. Otherwise a through pass uses the short-pass
        // clips, and chips use those of high passes.
        query.actionType = (command.specialMoves & SpecialMoveCommand.Charge) != 0 ? PlayerActionType.Charge : action switch
        {
            PlayerActionType.ThroughPass => PlayerActionType.ShortPass,
            PlayerActionType.ChipPass or PlayerActionType.ChipShot => PlayerActionType.HighPass,
            _ => action,
        };
        query.nextFoot = motion.footSide == FootSide.Left ? FootSide.Right : FootSide.Left;
        bool kicks = command.kickMotion.kickPower != SFix.kZero;
        query.useBallDirection = kicks;
        if (kicks) query.ballDirection = ToBodyFrame(command.kickMotion.kickDirection);

        AskForGait(command);
        query.useDirection = true;
        query.direction = motion.snappedLocalFacing;
        query.strictDirection = action == PlayerActionType.Movement;
        query.checkTurnDirection =
            action is not (PlayerActionType.Movement or PlayerActionType.Deflect or PlayerActionType.BallControl);

        // The offset is only asked for when he is not holding the ball and his clip ends in no
        // special state. If the point lies exactly on his position, his facing takes its place.
        if (command.hasDesiredLookAt && running.Info.outgoingSpecialState == "" && !holdsBall)
        {
            query.useTargetOffset = true;
            query.targetOffset = ToBodyFrame((command.desiredLookAt - motion.position).NormalizedOr(motion.facing));
        }
        query.touchOutcome = command.touchOutcome;
        // A kick needs the incoming direction only when the ball is more than 1 m up; for Trap,
        // Deflect and Interfere the height doesn't matter.
        if (action is PlayerActionType.Trap or PlayerActionType.Deflect or PlayerActionType.Interfere
            || kicks && PredictBall(0).z > 10000)
        {
            query.useIncomingBallDirection = true;
            // The ball's travel between 120 and 180 ms from now, turned into a direction; it is
            // zero if the ball doesn't move in that time.
            query.incomingBallDirection = ToBodyFrame(PredictBall(180) - PredictBall(120)).NormalizedOr(FixVector3.Zero);
        }
        query.allowLastDitch = footballer.Reach.IsReachTooSlow(true);
        query.useTripType = action == PlayerActionType.Trip;
        query.tripType = command.tripType;
        query.incomingSpecialState = running.Info.outgoingSpecialState;
        if (holdsBall) query.incomingRetainState = running.Info.outgoingRetainState;
        query.skill = footballer.Skills.GetSkillId();
        if (command.hasSpecialVar1) query.specialVar1 = command.specialVar1;
        if (command.hasSpecialVar2) query.specialVar2 = command.specialVar2;
    }

    /// <summary>How fast the clip has to begin and to end; who dribbles with power also runs on at a sprint.</summary>
    void AskForGait(PlayerCommand command)
    {
        PlayerActionType action = command.actionType;
        AnimClip running = currentAnim.anim;
        PlayerDecisionFlags query = clipQuery;
        // No movement leads from one sprint to another one back: he would run on, and off the pitch.
        bool turnsBack = action == PlayerActionType.Movement && command.hasDesiredDirection
            && FixVector3.Dot(command.desiredDirection, motion.velocity) < 0;
        // A power dribble that turns back, more than 90 degrees from the current velocity, is
        // treated like a normal start. A CrossOver without a power dribble sets no start gait
        // here.
        if ((command.specialMoves & SpecialMoveCommand.PowerDribble) != 0 && !turnsBack)
        {
            query.useGait = query.useEndGait = true;
            query.gait = AnimationLibrary.GetSpeedClassA(running.GetEndSpeed());
            query.endGait = Gait.Sprint;
            command.desiredVelocity = GameDefines.kSprintVelocity;
        }
        else if ((command.specialMoves & SpecialMoveCommand.CrossOver) == 0)
        {
            query.useGait = true;
            // In a clip of 40 frames, the end speed counts from frame 21; up to frame 20 it is the
            // gait he has now.
            query.gait = currentAnim.frame > running.GetFrameCount() / 2
                ? AnimationLibrary.GetSpeedBand(running.GetEndSpeedRaw())
                : motion.gait;
        }
        query.excludeSprint = footballer.GetAuxState();
        // Actions other than movements don't ask for a start at Dribble pace: Deflect asks for
        // Idle instead and the others for Walk.
        if (query.gait == Gait.Dribble && action != PlayerActionType.Movement)
            query.gait = action == PlayerActionType.Deflect ? Gait.Idle : Gait.Walk;

        query.exactGait = action is PlayerActionType.Movement or PlayerActionType.BallControl or PlayerActionType.FakeShot;
        // Actions that don't need an exact gait get these limits instead, with Deflect left free
        // of both. ShortPass, HighPass, CrossPass and Shot only get the strict idle start.
        if (!query.exactGait && action != PlayerActionType.Deflect)
        {
            query.strictIdleStart = true;
            query.noSprintFromDribble = query.bracketStartSpeed = action is not (PlayerActionType.ShortPass
                or PlayerActionType.HighPass or PlayerActionType.CrossPass or PlayerActionType.Shot);
        }
        // Comes last to override every gait chosen above: after a clip that ends in a special
        // state, the next one has to start from Idle.
        if (running.Info.outgoingSpecialState != "") query.gait = Gait.Idle;
    }
}
