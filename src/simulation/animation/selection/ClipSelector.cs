namespace Simulation;

// Selects a clip for a command: finds all clips that can carry it out, then the best of them.
public sealed partial class MatchHumanoid
{
    /// <summary>Clips interrupted before this frame have hardly moved the body, so the next clip ignores the state they end
    /// in.</summary>
    const int freshClipFrames = 12;

    static readonly SFix directionTolerance = SFix.kDotThree * SFix.kPi;

    public override bool SelectAnim(PlayerCommand command, InterruptionReason reason, bool kickRequested)
    {
        if (!CanAcceptRequest(command, reason)) return false;
        if (command.desiredLookAt.z != 0) MatchDebugLog.Log("desired look at direction height != 0");
        if (reason != InterruptionReason.Interruption || currentAnim.frame > freshClipFrames) ApplyClipStartState();

        if (!FindCandidates(command, reason)) return false;
        fittedPoints.Clear();

        FixVector3 lookDirection = GetWantedLook(command);
        var plan = ContactPlan.None;
        bool goesForBall = command.actionType is not (PlayerActionType.Movement or PlayerActionType.Trip
            or PlayerActionType.Special or PlayerActionType.Charge);
        int chosen = goesForBall ? ChooseBallActionClip(command, kickRequested, lookDirection, ref plan) : candidateClips[0];
        if (chosen == -1) return false;
        AnimClip clip = library.GetClip(chosen);
        int pathLength = goesForBall ? fittedPoints.Count : clip.GetFrameCount();
        if (reason == InterruptionReason.Interruption && ContinuesAsBefore(clip, pathLength, command))
        {
            if (!TacticParamSet.GetInstance().IsEnabledA())
                MatchDebugLog.LogTrace("clip refused: same end direction (type: {0})", command.actionType);
            return false;
        }
        if (!goesForBall && command.desiredDirection.z != 0) MatchDebugLog.Log("functiontype {0}", command.actionType);
        if (!goesForBall)
            EvaluateClipForCommand(clip, command, command.desiredDirection * command.desiredVelocity, lookDirection,
                fittedPoints, out plan.turnValue, 0, true, -1);

        Start(command, chosen, reason, plan);
        return true;
    }

    /// <summary>Fills `candidateClips`, the best first. Returns false if there is none and the current clip should
    /// continue.</summary>
    bool FindCandidates(PlayerCommand command, InterruptionReason reason)
    {
        bool moves = command.actionType == PlayerActionType.Movement;
        BuildClipQuery(command);
        candidateClips.Clear();
        library.QueryClips(candidateClips, clipQuery);
        if (candidateClips.Count == 0 && command.actionType == PlayerActionType.Trap && motion.snappedLocalFacing.y > 0)
        {
            // No clip starts walking while looking back at the ball: use one that starts looking sideways.
            clipQuery.direction = motion.snappedLocalFacing.x < 0 ? -FixVector3.UnitX : FixVector3.UnitX;
            library.QueryClips(candidateClips, clipQuery);
        }
        if (candidateClips.Count == 0)
        {
            if (!moves) return false;
            // No clip starts with this facing at the upcoming gait: use the current gait, or running players would stop dead.
            clipQuery.gait = motion.gait;
            // Special moves may have no clip from here either (from standing to a sprint, from a sprint to a charge): use any
            // movement.
            clipQuery.useEndGait = false;
            clipQuery.actionType = PlayerActionType.Movement;
            library.QueryClips(candidateClips, clipQuery);
        }
        if (candidateClips.Count == 0)
        {
            if (reason == InterruptionReason.Interruption && motion.gait != Gait.Idle) return false;
            if (LogsClipSelection) MatchDebugLog.Log("no movement animations to begin with (humanoid)");
            candidateClips.Add(FindIdleClip());
        }

        if (command.hasDesiredDirection) KeepClipsOfDirection(command);
        OrderCandidates(command);
        if (candidateClips.Count > 0) return true;
        if (!moves) return false;
        if (LogsClipSelection) MatchDebugLog.Log("no movement animations left (humanoid)");
        candidateClips.Add(FindIdleClip());
        return true;
    }

    /// <summary>Direction to look in, in body coordinates, from the body's position in 0.1 s.</summary>
    FixVector3 GetWantedLook(PlayerCommand command)
    {
        if (!command.hasDesiredLookAt) return FixVector3.NegUnitY;
        FixVector3 bodySoon = motion.position + motion.velocity / 10;
        FixVector3 direction = (command.desiredLookAt - bodySoon).NormalizedOr(FixVector3.Zero);
        return direction == FixVector3.Zero ? FixVector3.NegUnitY : ToBodyFrame(direction);
    }

    void Start(PlayerCommand command, int chosen, InterruptionReason reason, in ContactPlan plan)
    {
        SpecialMoveCommand ending = currentAnim.command.specialMoves;
        bool dribbles = currentAnim.command.actionType == PlayerActionType.BallControl;
        if (ending != SpecialMoveCommand.None && ((ending & SpecialMoveCommand.PowerDribble) == 0 || dribbles))
            footballer.OnAnimationEnd(ending);

        StartClip(command, chosen, reason, plan);
        footballer.SetInDragClip(currentAnim.anim.HasTag(ClipTags.Trip));
        if (command.specialMoves != SpecialMoveCommand.None) footballer.OnAnimationStart(command.specialMoves);
        if (match.GetPossessionPlayer() == footballer)
            team.TacticRoutines.TryStartBehaviour(footballer, (int)command.actionType, command.kickMotion.receiver);
    }

    /// <summary>Whether the new clip would only continue the current movement.</summary>
    bool ContinuesAsBefore(AnimClip next, int pathLength, PlayerCommand command)
    {
        if (currentAnim.positions.Count < 2 || pathLength < 2 || currentAnim.actionType != command.actionType) return false;
        AnimClip running = currentAnim.anim;
        // A player with the ball in his hands finishes his turn first, or he would never face the receiver of his throw. If no
        // clip turns him far enough, restarting the same one does the rest.
        if (match.GetHolder() == footballer)
            return running.GetEndMoveDirection() != SFix.kZero || !HasToTurnWithHeldBall(command);
        Gait endGait = AnimationLibrary.GetSpeedClassA(running.GetEndSpeed());
        if (endGait != Gait.Idle && running.Info.endVelocityClass == next.Info.endVelocityClass) return true;
        if (endGait != Gait.Idle || AnimationLibrary.GetSpeedClassA(next.GetEndSpeed()) != Gait.Idle) return false;
        SFix difference = SnapToListedAngle(running.GetEndMoveDirection()) - SnapToListedAngle(next.GetEndMoveDirection());
        return SFix.Abs(difference) < new SFix(6, 100) * SFix.kPi;
    }

    /// <summary>Cached rotation, because a search uses the same heading throughout.</summary>
    [Scratch] (SFix heading, SFix cos, SFix sin) bodyFrame = (SFix.kZero, SFix.kOne, SFix.kZero);

    FixVector3 ToBodyFrame(FixVector3 direction)
    {
        if (bodyFrame.heading != selectionHeading)
            bodyFrame = (selectionHeading, SFix.Cos(-selectionHeading), SFix.Sin(-selectionHeading));
        return direction.RotateXY(bodyFrame.cos, bodyFrame.sin);
    }

    FixVector3 ToPitchFrame(FixVector3 direction) => direction.RotateXY(selectionHeading);

    void KeepClipsOfDirection(PlayerCommand command)
    {
        SetDesiredMove(ToBodyFrame(command.desiredDirection), AnimationLibrary.GetSpeedClassA(command.desiredVelocity));
        SetFacingVector(command.desiredLookAt);

        switch (command.actionType)
        {
            case PlayerActionType.Movement:
                {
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
                    if (command.hasDesiredLookAt) KeepBestDirectionAnims(candidateClips, command, SFix.kZero, exact);
                    KeepBestDirectionAnimsEx(candidateClips, command, SFix.kZero, exact, 0);
                    break;
                }
            case PlayerActionType.Trap:
                {
                    bool exact = !(footballer.Reach.IsReachTooSlow(false) || IsBallHighOrRising());
                    KeepBestDirectionAnimsEx(candidateClips, command, directionTolerance, exact, -1);
                    if (command.hasDesiredLookAt) KeepBestDirectionAnims(candidateClips, command, directionTolerance, exact);
                    if (clipQuery.allowLastDitch && LogsClipSelection) MatchDebugLog.Log("trap: last ditch allowed");
                    break;
                }
            case PlayerActionType.Interfere:
                {
                    bool exact = command.bestDirectionOnly == TriState.True;
                    KeepBestDirectionAnimsEx(candidateClips, command, directionTolerance, exact, 1);
                    if (command.hasDesiredLookAt) KeepBestDirectionAnims(candidateClips, command, directionTolerance, exact);
                    break;
                }
        }
    }

    bool IsKeeperWithoutControl()
    {
        return footballer.IsGoalkeeper() && match.GetControlSide() != footballer.GetTeamIndex();
    }

    /// <summary>Stable sorts: the last criterion counts most, and earlier ones break its ties.</summary>
    void OrderCandidates(PlayerCommand command)
    {
        if (candidateClips.Count == 0) return;

        if (command.actionType == PlayerActionType.Shot)
        {
            localBallDirection = clipQuery.ballDirection;
            SortClipsByKey(candidateClips, ballDirectionCriterion);
        }
        SetTagAndValue("priority", SFix.kZero);
        SortClipsByKey(candidateClips, clipVariableCriterion);

        int idleLevel = GetWantedIdleLevel(command.actionType);
        SetTagAndValue("idlelevel", idleLevel);
        SortClipsByKey(candidateClips, clipVariableCriterion);
        if (library.GetClip(candidateClips[0]).Info.idleLevel != IdleLevel.None)
        {
            for (int i = candidateClips.Count - 1; i > 0; i--)
                if (library.GetClip(candidateClips[i]).Info.idleLevel == IdleLevel.None) candidateClips.RemoveAt(i);
        }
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
        SetGait(motion.gait);
        SortClipsByKey(candidateClips, speedBandCriterion);
        if (command.hasBumpDirection)
        {
            SetStoredVectorA(ToBodyFrame(FixVector3.FromSVector3(command.bumpDirection)));
            SortClipsByKey(candidateClips, bumpDirectionCriterion);
        }
        if (command.actionType != PlayerActionType.Movement)
        {
            SortClipsByKey(candidateClips, baseAnimCriterion);
            if (command.actionType == PlayerActionType.Deflect)
                SortClipsByKey(candidateClips, retainStateCriterion);
        }
    }

    /// <summary>Tackles predict the ball from the dribbler's movement, all other actions from its own.</summary>
    FixVector3 PredictBall(uint ms) => predictsDribble
        ? DribbleEvaluator.PredictDribble(footballer, evaluator!, ms)
        : evaluator!.GetPredictedPosition(ms, player);
    FixVector3 PredictBallOnGround(uint ms) => PredictBall(ms).FlattenZ();

    void BuildClipQuery(PlayerCommand command)
    {
        PlayerActionType action = command.actionType;
        AnimClip running = currentAnim.anim;
        bool holdsBall = match.GetHolder() == footballer;
        PlayerDecisionFlags query = clipQuery;
        query.Reset();

        query.useActionType = true;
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

        SetQueryGaits(command);
        query.useDirection = true;
        query.direction = motion.snappedLocalFacing;
        query.strictDirection = action == PlayerActionType.Movement;
        query.checkTurnDirection =
            action is not (PlayerActionType.Movement or PlayerActionType.Deflect or PlayerActionType.BallControl);

        if (command.hasDesiredLookAt && running.Info.outgoingSpecialState == "" && !holdsBall)
        {
            query.useTargetOffset = true;
            query.targetOffset = ToBodyFrame((command.desiredLookAt - motion.position).NormalizedOr(motion.facing));
        }
        query.touchOutcome = command.touchOutcome;
        if (action is PlayerActionType.Trap or PlayerActionType.Deflect or PlayerActionType.Interfere
            || kicks && PredictBall(0).z > 10000)
        {
            query.useIncomingBallDirection = true;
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

    /// <summary>Sets the gaits at which the clip has to start and end. Power dribbles end at a sprint.</summary>
    void SetQueryGaits(PlayerCommand command)
    {
        PlayerActionType action = command.actionType;
        AnimClip running = currentAnim.anim;
        PlayerDecisionFlags query = clipQuery;
        // There is no clip from a sprint to a sprint back: the player would run on, off the pitch.
        bool turnsBack = action == PlayerActionType.Movement && command.hasDesiredDirection
            && FixVector3.Dot(command.desiredDirection, motion.velocity) < 0;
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
            query.gait = currentAnim.frame > running.GetFrameCount() / 2
                ? AnimationLibrary.GetSpeedBand(running.GetEndSpeedRaw())
                : motion.gait;
        }
        query.excludeSprint = footballer.GetAuxState();
        if (query.gait == Gait.Dribble && action != PlayerActionType.Movement)
            query.gait = action == PlayerActionType.Deflect ? Gait.Idle : Gait.Walk;

        query.exactGait = action is PlayerActionType.Movement or PlayerActionType.BallControl or PlayerActionType.FakeShot;
        if (!query.exactGait && action != PlayerActionType.Deflect)
        {
            query.strictIdleStart = true;
            query.noSprintFromDribble = query.bracketStartSpeed = action is not (PlayerActionType.ShortPass
                or PlayerActionType.HighPass or PlayerActionType.CrossPass or PlayerActionType.Shot);
        }
        if (running.Info.outgoingSpecialState != "") query.gait = Gait.Idle;
    }
}
