namespace Simulation;

// Collisions with the ball, carrying it in the hands, and corrections that move clips onto it.
public sealed partial class MatchHumanoid
{
    /// <summary>Plays the ball if the body has run into it, unless the current clip will touch it anyway.</summary>
    void ResolveControlledCollision()
    {
        const long reachableHeight = 15999;
        var ball = match.GetBall();
        if (match.GetPossessionPlayer() == footballer && ball.CurrentPos().z <= reachableHeight && NeedsKeepBallTouch(ball))
            footballer.MarkBodyTouchedBall();
        if (!footballer.IsBodyTouchingBall()) return;
        footballer.ClearBodyTouchedBall();
        if (!ControlledCollisionOn || HasContactFrame() && !footballer.IsHandsClipActive()) return;

        MatchDebugLog.LogTrace("HIT: controlledcollision\n");
        var velocity = SoftenTouch(KnockOn(ComputeControlTouch(out SFix spinX, out SFix spinY)));

        if (!CanTouch()) return;
        ball.SetRotation(spinX, spinY, SFix.kZero, SFix.kDotTwo, false);
        ball.Touch(velocity, currentAnim.actionType, footballer);
        TakePossession(GetTouchKind());
    }

    /// <summary>Steers a sliding tackle towards the predicted position of the ball until the touch.</summary>
    void SlideAfterBall(ulong now)
    {
        // Per step, which is 7 m/s.
        const long maxOffset = 700;
        if (currentAnim.clockMark <= now) return;
        predictsDribble = true;
        FixVector3 ball = PredictBallOnGround((uint)(currentAnim.clockMark - now));
        predictsDribble = false;
        ApplyTargetPoint((ball - currentAnim.fitTarget - currentAnim.touchOffset).FlattenZ().ClampedMagnitude(maxOffset));
    }

    /// <summary>Plays the ball further ahead if the player wants to run after it.</summary>
    FixVector3 KnockOn(FixVector3 velocity)
    {
        var moves = currentAnim.command.specialMoves | footballer.Skills.GetTimedMoveCommand();
        return (moves & SpecialMoveCommand.KnockOn) != 0 ? velocity * 13500 / 10000 : velocity;
    }

    /// <summary>Slows down touches above 8 m/s. Better ball control takes off more speed.</summary>
    FixVector3 SoftenTouch(FixVector3 velocity)
    {
        const long fast = 80000;
        long speed = velocity.Magnitude();
        if (speed <= fast) return velocity;
        SFix control = SFix.Clamp(player.GetStat(PlayerProperty.TechBallControl), SFix.kHalf, SFix.kOne);
        SFix excess = SFix.FromInt(speed - fast) / speed;
        return velocity * (SFix.kDotNine - excess + excess * (SFix.kOne - control * SFix.kDotSeven));
    }

    /// <summary>Whether the ball is getting away from a body that could still touch it.</summary>
    bool NeedsKeepBallTouch(Ball ball)
    {
        long distanceNow = (motion.position - ball.CurrentPos().FlattenZ()).FlattenZ().Magnitude();
        long distanceSoon = (motion.position + motion.velocity / 5 - ball.PredictL(200).FlattenZ()).FlattenZ().Magnitude();
        SFix ownRecency = player.GetTimerRemainingFraction(1500);
        SFix opponentRecency = match.GetTeam(1 - team.GetIndex())!.GetBallHolderTimeDecay(240);
        return currentAnim.actionType switch
        {
            PlayerActionType.Movement => NeedsDribbleCatchUp(ownRecency, opponentRecency, distanceNow, distanceSoon),
            PlayerActionType.Trip => NeedsTripTouch(ownRecency, distanceNow),
            _ => false,
        };
    }

    bool NeedsTripTouch(SFix ownRecency, long distanceNow) =>
        ownRecency <= SFix.kDotSeven && distanceNow < 4000 && footballer.Reach.CanPlayBall;

    internal static bool NeedsDribbleCatchUp(SFix ownRecency, SFix opponentRecency, long distanceNow, long distanceSoon) =>
        ownRecency <= SFix.kDot01 && opponentRecency <= SFix.kDot01
        && distanceNow < 6000 && distanceSoon > 6500 && distanceSoon > distanceNow;

    /// <summary>Moves the ball along with the hands, or releases it when the clip does.</summary>
    void CarryHeldBall()
    {
        var info = currentAnim.anim.Info;
        string holdingBone = match.GetMatchTimeMs() < currentAnim.clockMark ? info.incomingRetainState : info.outgoingRetainState;
        if (holdingBone.Length == 0)
        {
            match.SetBallHolder(null);
            return;
        }
        var ball = match.GetBall();
        if (!CanTouch()) return;
        ball.SetRotation(SFix.kZero, SFix.kZero, SFix.kZero, SFix.kOne, false);
        ball.Touch(default, currentAnim.actionType, footballer);
        string hand = rig.HasNode(info.outgoingRetainState) ? info.outgoingRetainState : info.incomingRetainState;
        ball.SetPosition(GetHeldBallPosition(hand));
        team.TakeBall(footballer, currentAnim, BallTouchKind.IntentionalNonkicked);
    }

    /// <summary>Midway between the hands if they are close together, otherwise in the hand that the clip names.</summary>
    FixVector3 GetHeldBallPosition(string bone)
    {
        const long maxHandDistance = 6000;
        FixVector3 hand = GetHand(bone), other = GetHand(bone == "right_elbow" ? "left_elbow" : "right_elbow");
        return FixVector3.Distance(hand, other) < maxHandDistance ? (hand + other) / 2 : hand;
    }

    FixVector3 GetHand(string elbow) => FixVector3.FromSVector3(AnimationLibrary.TouchPoint * GetBoneMatrix(elbow));

    /// <summary>Starts an idle clip with the ball in the hands, facing the centre of the pitch.</summary>
    public void StartHoldingIdle()
    {
        clipQuery.Reset();
        clipQuery.useActionType = clipQuery.useGait = clipQuery.useEndGait = true;
        clipQuery.actionType = PlayerActionType.Movement;
        clipQuery.gait = clipQuery.endGait = Gait.Idle;
        clipQuery.incomingRetainState = clipQuery.outgoingRetainState = "right_elbow";
        candidateClips.Clear();
        library.QueryClips(candidateClips, clipQuery);
        SetDesiredMove(FixVector3.NegUnitY, Gait.Idle);
        if (candidateClips.Count == 0)
        {
            MatchDebugLog.LogError("No idle clip holds the ball in the hands: add one.");
            candidateClips.Add(FindIdleClip());
        }
        SortClipsByKey(candidateClips, endOffsetCriterion);

        int chosen = candidateClips[0];
        clipStartHeading = AnimationLibrary.ToHeading((-clipStartPosition).HeadingAngle());
        currentAnim.Restart(library.GetClip(chosen), chosen, match.GetMatchTimeMs());
        currentAnim.rate = footballer.GetAgilityFactor();
        animPlayback.position = clipStartPosition;
        animPlayback.heading = clipStartHeading;
        PublishPlacement();
        match.SetBallHolder(footballer);
    }

    /// <summary>Moves a goalkeeper who holds the ball back into his penalty area, a few centimetres per step.</summary>
    void KeepKeeperInBox()
    {
        var defines = match.Defines;
        var ball = match.GetBall().CurrentPos();
        long side = team.GetAttackDirection();
        long boxFront = defines.boxWidthL - defines.pitchHalfWL;
        long goalFront = 5000 - defines.pitchHalfWL;
        if (ball.y > defines.boxHalfHL) ApplyTargetPoint(new(0, Capped(defines.boxHalfHL - ball.y) * 3 / 10, 0));
        if (ball.y < -defines.boxHalfHL) ApplyTargetPoint(new(0, Capped(-defines.boxHalfHL - ball.y) * 3 / 10, 0));
        if (ball.x * side > boxFront) ApplyTargetPoint(new(Capped(boxFront - ball.x * side) * side * 3 / 10, 0, 0));
        if (ball.x * side < goalFront) ApplyTargetPoint(new(Capped(goalFront - ball.x * side) * side * 4 / 10, 0, 0));

        static long Capped(long overshoot) => SFixMath.ClampLong(overshoot, -5000, 5000);
    }

    /// <summary>Spreads the corrections that move the clip onto the ball over its frames.</summary>
    void UpdateContactCorrections()
    {
        var running = currentAnim;
        int frameCount = running.anim.GetFrameCount();
        motion.contactCorrectionVelocity = motion.driftCorrectionVelocity = default;
        if (running.HasContactFrame() && running.contactFrame >= running.frame)
        {
            int duration = (running.contactFrame - running.startFrame + 1) * 10;
            var correction = running.contactCorrectionTarget * (running.time - running.startFrame * 10) / duration;
            motion.contactCorrectionVelocity = (correction - running.contactCorrection) * 100;
            running.contactCorrection = correction;
        }
        else if (!running.HasContactFrame() && running.frame < frameCount && running.driftCorrectionTarget != default)
        {
            // 10% faster in the middle of the clip, 10% slower at its ends.
            int duration = frameCount * 10;
            SFix bell = (SFix.Cos((running.time / duration - SFix.kHalf) * SFix.kPiTimes2) + SFix.kOne) * SFix.kDotOne
                + SFix.kDotNine;
            motion.driftCorrectionVelocity = running.driftCorrectionTarget * bell * 1000 / duration;
            running.driftCorrection += motion.driftCorrectionVelocity / 100;
        }
        BlendHeadingOffsets(frameCount);
    }

    /// <summary>The heading correction at the start fades out by the touch, within 16 frames at most; the one at the end fades in
    /// after the touch. Without a touch, the second replaces the first over the first 16 frames.</summary>
    void BlendHeadingOffsets(int frameCount)
    {
        var running = currentAnim;
        SFix start = SFix.Min(1, running.time / (Math.Min(16, frameCount) * 10));
        SFix end = start;
        if (running.HasContactFrame())
        {
            start = SFix.Min(1, running.time / (Math.Min(16, running.contactFrame + 1) * 10));
            if (!EndRotationFromStartOn) end = running.contactFrame < running.frame
                ? (running.time - running.contactFrame * 10) / ((running.anim.EffectiveFrameCount - running.contactFrame) * 10)
                : SFix.kZero;
        }
        running.headingOffset = running.headingOffsets.first * (SFix.kOne - start) + running.headingOffsets.second * end;
    }
}
