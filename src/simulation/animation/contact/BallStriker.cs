namespace Simulation;

/// <summary>Plays the ball when a player's body meets it: decides whether he hits it, and computes its new velocity and spin.
/// Velocities: 10000 = 1 m/s.</summary>
[Scratch]
sealed partial class BallStriker(MatchHumanoid body)
{
    readonly MatchPlayer footballer = body.GetPlayer();
    readonly MatchTeam team = body.GetPlayer().GetTeam();
    readonly MatchSimulation match = body.GetPlayer().GetMatch();
    readonly ClipPlayback currentAnim = body.GetPlayback();
    readonly HumanoidMotionState motion = body.GetMotionState();

    /// <summary>Makes the touch that the current clip was chosen for, in the step in which the limb reaches the expected position
    /// of the ball.</summary>
    public void StrikeBall()
    {
        const long maxHeightGap = 9999;
        AnimClip clip = currentAnim.anim;
        clip.BallPoints.TryGetPosition(currentAnim.contactFrame, out FixVector3 limb);
        FixVector3 ballNow = match.GetBall().PredictL(0);
        SFix miss = GetMiss(ballNow);
        if (miss >= 1 || Math.Abs(body.ScaleHeight(limb.z) - ballNow.z) > maxHeightGap) return;
        if (clip.HasTag(ClipTags.Header) && footballer.AerialDuel.LosesDuel()) return;

        miss = SFix.Max(miss - new SFix(1, 1000), 0);
        miss = SFixMath.SineEaseBlend(SFixMath.SineEaseBlend(miss, 1), SFix.kHalf);
        switch (currentAnim.actionType)
        {
            case PlayerActionType.Trap:
                ControlBall(ballNow, miss);
                break;
            case PlayerActionType.BallControl when !footballer.Reach.CanPlayBall:
                ControlBall(ballNow, miss);
                break;
            case PlayerActionType.BallControl or PlayerActionType.FakeShot:
                DribbleBall(miss);
                break;
            case PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.ChipPass
                or PlayerActionType.HighPass or PlayerActionType.CrossPass or PlayerActionType.ChipShot:
                PassBall(ballNow, miss);
                break;
            case PlayerActionType.Shot:
                ShootBall(miss);
                break;
            case PlayerActionType.Interfere:
                PokeBall(ballNow, miss);
                break;
            case PlayerActionType.Deflect:
                SaveBall(ballNow, miss);
                break;
            case PlayerActionType.Sliding:
                SlideBall(miss);
                break;
        }
    }

    /// <summary>Returns how far the limb misses the ball: 0 if it hits it perfectly, 1 or more if it does not touch it.</summary>
    SFix GetMiss(FixVector3 ballNow)
    {
        AnimClip clip = currentAnim.anim;
        bool isInHands = clip.Info.incomingRetainState != "";
        if (isInHands) return SFix.kZero;
        // Sliding tackles sweep a wider area.
        long tolerance = clip.HasTag(ClipTags.Header) ? 3000 : currentAnim.actionType == PlayerActionType.Sliding ? 6000 : 4000;
        return (SFix)FixVector3.Distance(ballNow, currentAnim.fitTarget + currentAnim.touchOffset) / tolerance;
    }

    // Traps, dribbles and tackles

    void ControlBall(FixVector3 ballNow, SFix miss)
    {
        FixVector3 velocity =
            Blend(KnockOn(ComputeControlTouch(out SFix spinX, out SFix spinY)), GetRetainedVelocity(ballNow), miss);
        TouchHookNoOp(currentAnim.command.buffState, ref velocity);
        if (!CanTouch()) return;
        Touch(velocity, spinX, spinY, SFix.kZero, SFix.kHalf * (1 - miss));
        if (currentAnim.actionType == PlayerActionType.BallControl) NotifyTimedMove();
        FinishTouch(GetTouchKind());
    }

    /// <summary>Extension point for techniques that change a trap. Does nothing: without an implementation, the compiler removes
    /// the call.</summary>
    partial void TouchHookNoOp(TechniqueActivationRecord? buffState, ref FixVector3 velocity);

    FixVector3 ComputeControlTouch(out SFix spinX, out SFix spinY)
    {
        spinX = spinY = SFix.kZero;
        return FixVector3.FromSVector3(BallBodyContact.ComputeControlledDribbleTouch(match, footballer,
            body.PredictedPosition.ToSVector3(), body.PredictedHeading, body.GetEndFacing(),
            body.GetEndVelocity(currentAnim.positions).ToSVector3(), currentAnim, currentAnim.frame, motion,
            body.Impulse.ToSVector3(), ref spinX, ref spinY));
    }

    void DribbleBall(SFix miss)
    {
        SFix spinX = SFix.kZero, spinY = SFix.kZero;
        FixVector3 velocity = FixVector3.FromSVector3(BallBodyContact.ComputeDribbleTouch(match.GetBall(), footballer,
            body.PredictedPosition.ToSVector3(), body.PredictedHeading, body.GetEndFacing(),
            body.GetEndVelocity(currentAnim.positions).ToSVector3(), currentAnim, currentAnim.frame, motion, ref spinX,
            ref spinY, SFix.kZero));
        velocity = AddTouchPower(Blend(KnockOn(velocity), match.GetBall().GetMovementL(), miss));
        if (!CanTouch()) return;

        // A sudden turn sends the nearest opponent the wrong way.
        if (footballer.Reach.GetFlagHeldTime() > 300 && IsSharpChange())
        {
            MatchPlayer? fooled = DribbleEvaluator.FindNearestTeamPlayer(team.GetOpponent(), motion.position, false, null);
            if (fooled != null && FixVector3.Distance(fooled.GetPosition(), motion.position) <= 99999)
                fooled.ApplyMoveTarget(currentAnim.startVelocity / 2);
        }
        Touch(velocity, spinX, spinY, SFix.kZero, SFix.kDotSix * (1 - miss));
        NotifyTimedMove();
        FinishTouch(GetTouchKind());
    }

    /// <summary>Whether the clip changes the body's velocity by more than 3 m/s.</summary>
    bool IsSharpChange() => (currentAnim.endVelocity - currentAnim.startVelocity).Magnitude() > 30000;

    /// <summary>Pokes the ball away in a tackle: half as hard as a controlled touch, plus 4 m/s away from the tackler.</summary>
    void PokeBall(FixVector3 ballNow, SFix miss)
    {
        FixVector3 toBall = (ballNow - motion.position).FlattenZ().NormalizedOr(FixVector3.Zero);
        FixVector3 velocity = ComputeControlTouch(out SFix spinX, out SFix spinY) / 2 + toBall * 4
            + new FixVector3(0, 0, match.Random.RandomLong(5000, 15000));
        velocity = Blend(velocity, GetRetainedVelocity(ballNow), miss);
        if (!CanTouch()) return;
        // Unlike other touches, this one replaces the ball's spin completely.
        Touch(AddTouchPower(velocity), spinX, spinY, SFix.kDotThree * (1 - miss), SFix.kOne);
        FinishTouch(BallTouchKind.Accidental);
    }

    /// <summary>Kicks the ball away in a sliding tackle, at 6 m/s.</summary>
    void SlideBall(SFix miss)
    {
        Ball ball = match.GetBall();
        FixVector3 velocity = currentAnim.anim.Info.ballDirection.RotateXY(motion.heading) * 6
            - ball.GetMovementL() * new SFix(28, 100) + new FixVector3(0, 0, 20000);
        velocity = AddTouchPower(Blend(velocity, ball.GetMovementL(), miss));
        if (!CanTouch()) return;
        Touch(velocity);
        FinishTouch(BallTouchKind.Accidental);
    }

    // Velocities

    /// <summary>Mixes the velocity that a touch gives the ball (`struck`) with the one that it already has (`own`). `miss` is the
    /// weight of the second: 0 for a clean hit, 1 for a miss.</summary>
    static FixVector3 Blend(FixVector3 struck, FixVector3 own, SFix miss) => struck * (1 - miss) + own * miss;

    /// <summary>Returns the velocity that a ball keeps if the touch misses it: more if it moves away from the body, less if it
    /// approaches.</summary>
    FixVector3 GetRetainedVelocity(FixVector3 ballNow)
    {
        FixVector3 movement = match.GetBall().GetMovementL();
        FixVector3 toBall = (ballNow - motion.position).FlattenZ().NormalizedOr(FixVector3.Zero);
        return movement * (1 + SFix.Cos(movement.AngleTo(toBall)));
    }

    /// <summary>Makes the ball 35% faster if the player wants to run after it.</summary>
    FixVector3 KnockOn(FixVector3 velocity)
    {
        var moves = currentAnim.command.specialMoves | footballer.Skills.GetTimedMoveCommand();
        return (moves & SpecialMoveCommand.KnockOn) != 0 ? velocity * 13500 / 10000 : velocity;
    }

    FixVector3 AddTouchPower(FixVector3 velocity)
    {
        // Limits the effect of skills: the ball has to stay on the pitch and move forward.
        SFix power = SFix.Clamp(footballer.GetStat(PlayerProperty.SpecialTouchballPower), -10, 10);
        long length = velocity.Magnitude();
        return power == 0 || length == 0 ? velocity : velocity * SFix.Max(1 + power * 10000 / length, SFix.kDotThree);
    }

    // Shared by all touches

    bool CanTouch() => match.GetBall().CanTouchBall(team.GetIndex(), footballer, true);

    void Touch(FixVector3 velocity, SFix spinX, SFix spinY, SFix spinZ, SFix spinBlend)
    {
        match.GetBall().SetRotation(spinX, spinY, spinZ, spinBlend, false);
        Touch(velocity);
    }

    void Touch(FixVector3 velocity)
    {
        Ball ball = match.GetBall();
        bool isHeader = currentAnim.anim.HasTag(ClipTags.Header);
        PlaySound(MatchSignalKind.KickSound, velocity - ball.GetMovementL(), 0.5f, (long)currentAnim.actionType,
            isHeader ? 1 : 0);
        ball.Touch(velocity, currentAnim.actionType, footballer);
        // The ball passes through players for a moment. Otherwise a goalkeeper's kick could bounce off a defender into his own
        // goal.
        if (isHeader || footballer.IsGoalkeeper() && currentAnim.actionType.IsKick())
            ball.CollisionNeg = match.GetMatchTimeMs() + GameDefines.kHighBallCollisionNeg;
    }

    void FinishTouch(BallTouchKind kind)
    {
        NotifySkill();
        TakePossession(kind);
    }

    void TakePossession(BallTouchKind kind)
    {
        if (match.GetPossessionTeamLeadPlayer() is { } lead && lead != footballer) lead.SetDribbling(false);
        footballer.SetDribbling(true);
        team.TakeBall(footballer, currentAnim, kind);
    }

    void NotifySkill()
    {
        if (currentAnim.command.specialMoves != SpecialMoveCommand.None)
            footballer.OnAnimationTouch(currentAnim.command.specialMoves);
    }

    void NotifyTimedMove()
    {
        SpecialMoveCommand timed = footballer.Skills.GetTimedMoveCommand();
        if ((timed & (SpecialMoveCommand.KnockOn | SpecialMoveCommand.Dash)) == 0) return;
        // After a knock-on, the player runs after the ball himself, so his teammates leave it to him.
        if ((timed & SpecialMoveCommand.KnockOn) != 0) team.SetFirstToBallOverride(footballer);
        footballer.OnAnimationTouch(timed);
    }

    BallTouchKind GetTouchKind() => BallBodyContact.GetTouchIntentForNode(currentAnim.anim.Info.contactNode);

    /// <summary>Reports the sound of a touch. The faster the ball, the louder it is; the lower `exponent`, the louder soft
    /// touches are. `b` and `c`: see `MatchSignalKind`.</summary>
    void PlaySound(MatchSignalKind sound, FixVector3 velocity, float exponent, long b = 0, long c = 0)
    {
        float speed = (float)SFixMath.InverseLerp(velocity.Magnitude().ToMetres(), 4, 40);
        long volume = (long)(MatchHumanoidHelper.FastPow(speed, exponent) * 100 + 0.5f);
        match.Signals.Send(new(sound, team.GetIndex(), footballer.GetPlayerIndex(), A: volume, B: b, C: c));
    }
}
