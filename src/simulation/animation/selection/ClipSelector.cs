/*
 * Turns a player command into a ranked list of clips, held in the shared ClipCandidates, and
 * leaves the winner at index 0. FindCandidates fills the query from the command, the running clip
 * and the body's motion, searches, and relaxes the query step by step while nothing is found. The
 * surviving clips are then narrowed by direction and sorted by priority, stance and start. All
 * steps work on the same query and clip list, so their order matters. PlacedIdleLevel can also be
 * read on its own, for the stance at a restart.
 */
namespace Simulation;

/// <summary>Finds the clips with which a player can carry out a command, and puts the best one first.</summary>
[Scratch]
sealed class ClipSelector(MatchHumanoid body, ClipCandidates candidates)
{
    /// <summary>
    /// 0.3 of a half turn, about 54°. Traps and interfering pass it to the direction filters, while
    /// the other actions pass zero.
    /// </summary>
    static readonly SFix directionTolerance = SFix.kDotThree * SFix.kPi;

    readonly MatchPlayer footballer = body.GetPlayer();
    readonly MatchTeam team = body.GetPlayer().GetTeam();
    readonly MatchSimulation match = body.GetPlayer().GetMatch();
    readonly ClipPlayback currentAnim = body.GetPlayback();
    readonly HumanoidMotionState motion = body.GetMotionState();

    /// <summary>Finds and sorts the clips that can carry out the command. Returns false if there are none; the current clip then
    /// continues.</summary>
    public bool FindCandidates(PlayerCommand command, InterruptionReason reason)
    {
        // This is the object that BuildClipQuery resets and fills, so the changes made below reach
        // the next Find without building the query again.
        PlayerDecisionFlags query = candidates.Query;
        BuildClipQuery(command);
        candidates.Find();
        // A facing straight back has x = 0, which is not below zero, and so takes the +x side. The
        // rest of the query stays as it was for the second search.
        if (candidates.Clips.Count == 0 && command.actionType == PlayerActionType.Trap && motion.snappedLocalFacing.y > 0)
        {
            // No clip starts walking while looking back at the ball: use one that starts looking sideways.
            query.direction = motion.snappedLocalFacing.x < 0 ? -FixVector3.UnitX : FixVector3.UnitX;
            candidates.Find();
        }
        if (candidates.Clips.Count == 0)
        {
            if (command.actionType != PlayerActionType.Movement) return false;
            // No clip starts with this facing at the final gait of the current clip: use the current gait, or running players
            // would stop dead.
            query.gait = motion.gait;
            // Special moves may have no clip from here either (from standing to a sprint, from a sprint to a charge): use any
            // movement.
            query.useEndGait = false;
            // The query may ask for Charge here although the command is a Movement, because
            // BuildClipQuery lets the Charge flag replace the action. The demand for an end gait
            // comes from a power dribble.
            query.actionType = PlayerActionType.Movement;
            candidates.Find();
        }
        if (candidates.Clips.Count == 0)
        {
            // Only movement commands get this far. A moving body that is interrupted can go on
            // with its current clip; in the other cases an idle clip takes the place of the
            // missing movement.
            if (reason == InterruptionReason.Interruption && motion.gait != Gait.Idle) return false;
            MatchDebugLog.Log("no movement animations to begin with (humanoid)");
            candidates.FindIdleClip(PlacedIdleLevel);
        }

        if (command.hasDesiredDirection) KeepClipsOfDirection(command);
        OrderCandidates(command);
        return true;
    }

    // The query

    void BuildClipQuery(PlayerCommand command)
    {
        PlayerActionType action = command.actionType;
        AnimClip running = currentAnim.anim;
        bool holdsBall = match.GetHolder() == footballer;
        PlayerDecisionFlags query = candidates.Query;
        // Many fields below are set only under a condition and rely on this reset otherwise.
        // Without it, values relaxed by an earlier search would leak into this one.
        query.Reset();

        query.useActionType = true;
        // The Charge flag wins over the action, whatever that is. The conditions further down test
        // the command's own action, not the one chosen here.
        query.actionType = (command.specialMoves & SpecialMoveCommand.Charge) != 0 ? PlayerActionType.Charge : action switch
        {
            PlayerActionType.ThroughPass => PlayerActionType.ShortPass,
            PlayerActionType.ChipPass or PlayerActionType.ChipShot => PlayerActionType.HighPass,
            _ => action,
        };
        bool kicks = command.kickMotion.kickPower != SFix.kZero;
        query.useBallDirection = kicks;
        if (kicks) query.ballDirection = body.ToBodyFrame(command.kickMotion.kickDirection);

        SetQueryGaits(command);
        query.useDirection = true;
        query.direction = motion.snappedLocalFacing;
        query.strictDirection = action == PlayerActionType.Movement;
        query.checkTurnDirection =
            action is not (PlayerActionType.Movement or PlayerActionType.Deflect or PlayerActionType.BallControl);

        // The look target is left out while the running clip ends in a special state, and for the
        // holder of the ball. If the target lies exactly on the body, the offset has no direction
        // and the current facing replaces it.
        if (command.hasDesiredLookAt && running.Info.outgoingSpecialState == "" && !holdsBall)
        {
            query.useTargetOffset = true;
            query.targetOffset = body.ToBodyFrame((command.desiredLookAt - motion.position).NormalizedOr(motion.facing));
        }
        query.touchOutcome = command.touchOutcome;
        // The && binds first: the three actions always use the ball's direction, a kick only if
        // the ball is above 1 m (10000 units). The direction is the difference between two
        // predicted positions, or zero if the ball does not move between them.
        if (action is PlayerActionType.Trap or PlayerActionType.Deflect or PlayerActionType.Interfere
            || kicks && body.PredictBall(0).z > 10000)
        {
            query.useIncomingBallDirection = true;
            query.incomingBallDirection =
                body.ToBodyFrame(body.PredictBall(180) - body.PredictBall(120)).NormalizedOr(FixVector3.Zero);
        }
        query.allowLastDitch = footballer.Reach.IsReachTooSlow(true);
        query.useTripType = action == PlayerActionType.Trip;
        query.tripType = command.tripType;
        // Chains the clips: the next one has to start in the special state in which the running
        // one ends. The retain state is passed on only while the player holds the ball.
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
        PlayerDecisionFlags query = candidates.Query;
        // There is no clip from a sprint to a sprint back: the player would run on, off the pitch.
        bool turnsBack = action == PlayerActionType.Movement && command.hasDesiredDirection
            && FixVector3.Dot(command.desiredDirection, motion.velocity) < 0;
        // A power dribble that turns back falls through to the ordinary case. With CrossOver and
        // no power dribble to apply, neither branch runs and no start gait is demanded.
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
            // In the second half of the clip, its final speed counts instead of the body's present
            // gait. With 25 frames, 25 / 2 is 12, so this starts at frame 13.
            query.gait = currentAnim.frame > running.GetFrameCount() / 2
                ? AnimationLibrary.GetSpeedBand(running.GetEndSpeedRaw())
                : motion.gait;
        }
        query.excludeSprint = footballer.GetAuxState();
        if (query.gait == Gait.Dribble && action != PlayerActionType.Movement)
            query.gait = action == PlayerActionType.Deflect ? Gait.Idle : Gait.Walk;

        query.exactGait = action is PlayerActionType.Movement or PlayerActionType.BallControl or PlayerActionType.FakeShot;
        // Trap, for example, gets all three restrictions, Shot only strictIdleStart, and Deflect
        // none of them.
        if (!query.exactGait && action != PlayerActionType.Deflect)
        {
            query.strictIdleStart = true;
            query.noSprintFromDribble = query.bracketStartSpeed = action is not (PlayerActionType.ShortPass
                or PlayerActionType.HighPass or PlayerActionType.CrossPass or PlayerActionType.Shot);
        }
        // Has to stay last, because it overrides the gait chosen above, including the replacement
        // for Dribble.
        if (running.Info.outgoingSpecialState != "") query.gait = Gait.Idle;
    }

    // Filters and order

    void KeepClipsOfDirection(PlayerCommand command)
    {
        // The filters below take no direction as an argument, so the wanted move and facing must
        // be set before them.
        candidates.SetDesiredMove(body.ToBodyFrame(command.desiredDirection),
            AnimationLibrary.GetSpeedClassA(command.desiredVelocity));
        candidates.SetFacingVector(body.ToBodyFrame(command.desiredLookAt - motion.position));

        PlayerActionType action = command.actionType;
        bool exact;
        // Actions without a case, such as passes, shots and slides, keep all their clips.
        switch (action)
        {
            case PlayerActionType.Movement:
                // False only for a goalkeeper inside his own penalty box while his team is not in
                // control; everyone else must match exactly.
                exact = !IsKeeperWithoutControl() || !footballer.IsInOwnPenaltyBox();
                candidates.KeepBestDirectionAnimsEx(action, SFix.kZero, exact, 0);
                if (command.hasDesiredLookAt) candidates.KeepBestDirectionAnims(action, SFix.kZero, true);
                break;
            case PlayerActionType.Special:
                candidates.KeepBestDirectionAnimsEx(action, SFix.kZero, true, 0);
                break;
            // Here the look direction is filtered before the move, the reverse of Movement. Each
            // filter works on what the one before has left, so the first has the greater say.
            case PlayerActionType.BallControl or PlayerActionType.FakeShot:
                exact = !footballer.Reach.IsReachTooSlow(true);
                if (command.hasDesiredLookAt) candidates.KeepBestDirectionAnims(action, SFix.kZero, exact);
                candidates.KeepBestDirectionAnimsEx(action, SFix.kZero, exact, 0);
                break;
            case PlayerActionType.Trap:
                exact = !(footballer.Reach.IsReachTooSlow(false) || body.IsBallHighOrRising());
                candidates.KeepBestDirectionAnimsEx(action, directionTolerance, exact, -1);
                if (command.hasDesiredLookAt) candidates.KeepBestDirectionAnims(action, directionTolerance, exact);
                if (candidates.Query.allowLastDitch) MatchDebugLog.Log("trap: last ditch allowed");
                break;
            case PlayerActionType.Interfere:
                exact = command.bestDirectionOnly == TriState.True;
                candidates.KeepBestDirectionAnimsEx(action, directionTolerance, exact, 1);
                if (command.hasDesiredLookAt) candidates.KeepBestDirectionAnims(action, directionTolerance, exact);
                break;
        }
    }

    /// <summary>
    /// Needs at least one clip, since it reads clip 0. A later sort takes precedence over the
    /// earlier ones, so moving a call changes which clip wins.
    /// </summary>
    void OrderCandidates(PlayerCommand command)
    {
        if (command.actionType == PlayerActionType.Shot) candidates.SortByBallDirection();
        candidates.SortByVariable("priority", 0);

        int idleLevel = GetWantedIdleLevel(command.actionType);
        candidates.SortByVariable("idlelevel", idleLevel);
        List<int> clips = candidates.Clips;
        if (candidates.GetClip(0).Info.idleLevel != IdleLevel.None)
        {
            // Runs backwards so that RemoveAt does not shift clips still to be checked. Clip 0 has
            // just been tested and stays, so the list cannot become empty.
            for (int i = clips.Count - 1; i > 0; i--)
                if (candidates.GetClip(i).Info.idleLevel == IdleLevel.None) clips.RemoveAt(i);
        }
        if (idleLevel == IdleLevel.BeforeKickOff)
        {
            // Draws from the match's own generator, so an additional or missing draw changes later
            // random results. With a single clip, the swap does nothing.
            int other = match.Random.RandomInt(0, clips.Count);
            (clips[0], clips[other]) = (clips[other], clips[0]);
        }
        candidates.SortByStart(command.actionType, body.GetLocalPush(command));
    }

    // The stance of a player who has nothing to do

    int GetWantedIdleLevel(PlayerActionType action)
    {
        // The tests are in order of precedence. The start of the match comes before the wall, and
        // a goalkeeper watching the ball at a restart comes before both the wall and the waiting
        // stances.
        if (match.GetPeriodStartTime() == 0 && match.GetPossessionPlayer() != footballer) return IdleLevel.BeforeKickOff;
        bool watchesBall = IsKeeperWithoutControl()
            && FixVector3.Distance(match.GetBall().PredictL(200), motion.position) <= 200000;
        if (watchesBall && match.GetReferee().GetRestartState().active) return IdleLevel.CrouchingArmsOut;
        if (IsInWall) return IdleLevel.InWall;
        // Below this line, only a goalkeeper remains whose team is not in control and who is
        // within 20 m (200000 units) of the predicted ball.
        if (!watchesBall) return GetWaitingIdleLevel();
        if (action == PlayerActionType.Sliding
            && (footballer.Skills.GetTimedMoveCommand() & SpecialMoveCommand.PowerSliding) == 0) return IdleLevel.Relaxed;
        // In open play this returns BeforeKickOff as well, which also triggers the random swap in
        // OrderCandidates.
        return match.IsHoldFlagSet() || match.IsPlayStopped() ? IdleLevel.None : IdleLevel.BeforeKickOff;
    }

    static readonly SFix outOfBreath = SFix.kDotThree;

    /// <summary>Returns the stance of a waiting player. Near the ball, he is ready for it. Further away, he rests his hands on
    /// his thighs if he is out of breath; otherwise players take turns looking around.</summary>
    int GetWaitingIdleLevel()
    {
        // 30 m at 10000 units per metre, measured along the ground because the ball's height is
        // flattened.
        const long near = 300000;
        const ulong interval = 5000;
        if (FixVector3.Distance(body.PredictBall(0).FlattenZ(), motion.position) < near) return IdleLevel.Ready;
        if (body.GetExertion() > outOfBreath) return IdleLevel.HandsOnThighs;
        // Adding the player's index makes neighbouring numbers alternate. At 12000 ms, 12000 /
        // 5000 is 2: player 4 gets 6, even, and looks around; player 3 gets 5 and relaxes. At
        // 15000 ms they swap.
        return (match.GetMatchTimeMs() / interval + (ulong)footballer.GetPlayerIndex()) % 2 == 0
            ? IdleLevel.LookingAround : IdleLevel.Relaxed;
    }

    /// <summary>Stance in which the player is placed for a restart.</summary>
    public int PlacedIdleLevel
    {
        get
        {
            // A missing referee, a missing restart state and an inactive one all end here, so
            // `restart` is set and active below.
            if (match.GetReferee()?.GetRestartState() is not { active: true } restart) return IdleLevel.Relaxed;
            if (footballer.IsGoalkeeper())
                return restart.kind == SetPieceType.Penalty ? IdleLevel.CrouchingArmsOut : IdleLevel.Relaxed;
            return IsInWall ? IdleLevel.InWall : IdleLevel.Relaxed;
        }
    }

    bool IsInWall => new FreeKickWall(team).IsWaiting(footballer);

    /// <summary>
    /// True for any control side other than the goalkeeper's own team index, not just for that of
    /// the opponents.
    /// </summary>
    bool IsKeeperWithoutControl() => footballer.IsGoalkeeper() && match.GetControlSide() != footballer.GetTeamIndex();
}
