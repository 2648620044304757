namespace Simulation;

// The step in which the clip's limb is where the ball was expected: the touch itself. Velocities: 10000 = 1 m/s.
public partial class MatchHumanoid
{
    /// m/s for a kick at full power and a half
    const int kickSpeed = 36;

    void StrikeBall()
    {
        MatchPlayer owner = GetPlayer();
        Ball ball = match.GetBall();
        AnimClip clip = currentAnim.anim;
        if (clip.Info.steps == 1)
        {
            lastSameFootTouchTime = match.GetMatchTimeMs();
            lastTouchFoot = clip.Foot;
        }

        clip.BallPoints.TryGetPosition(currentAnim.contactFrame, out FixVector3 limb);
        long limbHeight = (long)(owner.GetPlayerData().Height * limb.z / GameDefines.kDefaultPlayerHeight);
        FixVector3 ballNow = ball.PredictL(0);
        bool carried = clip.Info.incomingRetainState != "";
        long tolerance = carried ? 10000 : clip.Is(ClipWords.Header) ? 3000 : 4000;
        long distance = carried ? 0 : FixVector3.Distance(ballNow, currentAnim.fitTarget + currentAnim.touchOffset);
        if (distance >= tolerance || Math.Abs(limbHeight - ballNow.z) > 9999) return;
        if (clip.Is(ClipWords.Header) && owner.AerialDuel.LosesBall()) return;

        SFix miss = SFix.Clamp((SFix)distance / tolerance - new SFix(1, 1000), 0, 1);
        miss = SFixMath.SineEaseBlend(SFixMath.SineEaseBlend(miss, 1), SFix.kHalf);

        switch (currentAnim.actionType)
        {
            case PlayerActionType.Trap:
                ControlBall(ballNow, miss);
                break;
            case PlayerActionType.BallControl when !owner.Reach.CanPlayBall:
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

    /// The body changes its pace or direction by more than 3 m/s with this clip.
    bool IsSharpChange() => (currentAnim.endVelocity - currentAnim.startVelocity).Magnitude() > 30000;

    bool MayTouch() => match.GetBall().CanTouchBall(team.GetIndex(), GetPlayer(), true);

    /// A half-missed ball keeps part of its own way.
    static FixVector3 Blend(FixVector3 struck, FixVector3 own, SFix miss) => struck * (1 - miss) + own * miss;

    /// A ball that runs away from the body keeps more of its way than one that comes.
    FixVector3 BallsOwnWay(FixVector3 ballNow)
    {
        FixVector3 movement = match.GetBall().GetMovementL();
        FixVector3 toBall = (ballNow - motion.position).FlattenZ().NormalizedOr(FixVector3.Zero);
        return movement * (1 + SFix.Cos(movement.AngleTo(toBall)));
    }

    FixVector3 AddTouchPower(FixVector3 velocity)
    {
        SFix power = GetPlayer().GetStat(PlayerProperty.SpecialTouchballPower);
        long length = velocity.Magnitude();
        return power == 0 || length == 0 ? velocity : velocity * (1 + power * 10000 / length);
    }

    FixVector3 ComputeControlTouch(out SFix spinX, out SFix spinY)
    {
        spinX = spinY = SFix.kZero;
        return FixVector3.FromSVector3(BallBodyContact.ComputeControlledDribbleTouch(match, GetPlayer(),
            predictedPosition.ToSVector3(), predictedHeading, GetContactHeading(),
            GetEndVelocity(currentAnim.positions).ToSVector3(), currentAnim, currentAnim.frame, motion, impulse.ToSVector3(),
            ref spinX, ref spinY));
    }

    SFix GetContactHeading() => clipStartHeading + currentAnim.anim.GetEndMoveDirection() + currentAnim.anim.GetEndFacingOffset()
        + currentAnim.headingOffsets.second;

    void ControlBall(FixVector3 ballNow, SFix miss)
    {
        FixVector3 velocity = Blend(ComputeControlTouch(out SFix spinX, out SFix spinY), BallsOwnWay(ballNow), miss);
        if (!MayTouch()) return;
        Touch(velocity, spinX, spinY, SFix.kZero, SFix.kHalf * (1 - miss));
        if (currentAnim.actionType == PlayerActionType.BallControl) NotifyTimedMove();
        FinishTouch(IntentOfClip());
    }

    void DribbleBall(SFix miss)
    {
        MatchPlayer owner = GetPlayer();
        SFix spinX = SFix.kZero, spinY = SFix.kZero;
        FixVector3 velocity = FixVector3.FromSVector3(BallBodyContact.ComputeDribbleTouch(match.GetBall(), owner,
            predictedPosition.ToSVector3(), predictedHeading, GetContactHeading(),
            GetEndVelocity(currentAnim.positions).ToSVector3(), currentAnim, currentAnim.frame, motion, ref spinX,
            ref spinY, SFix.kZero));
        velocity = AddTouchPower(Blend(velocity, match.GetBall().GetMovementL(), miss));
        if (!MayTouch()) return;

        if (owner.Reach.CanPlayHeldMs > 300 && IsSharpChange())
        {
            MatchPlayer? fooled = DribbleEvaluator.FindNearestTeamPlayer(team.GetOpponent(), motion.position, false, null);
            if (fooled != null && FixVector3.Distance(fooled.GetPosition(), motion.position) <= 99999)
                fooled.ApplySightError(currentAnim.startVelocity / 2);
        }
        Touch(velocity, spinX, spinY, SFix.kZero, SFix.kDotSix * (1 - miss));
        NotifyTimedMove();
        FinishTouch(IntentOfClip());
    }

    void PassBall(FixVector3 ballNow, SFix miss)
    {
        MatchPlayer owner = GetPlayer();
        PlayerCommand command = currentAnim.command;
        PlayerPairMotion kick = command.kickMotion;
        PlayerActionType action = command.actionType;
        bool isHigh = action is PlayerActionType.HighPass or PlayerActionType.CrossPass;

        FixVector3 target = DribbleEvaluator.EvaluatePassTarget(owner, command.specialMoves, action, kick, kick.receiver, false);
        FixVector3 velocity = ComputePass(kick, action, ballNow, out SFix curl);
        SFix backSpin = SFix.Clamp((SFix)velocity.Magnitude() / 10000, 0, 15)
            * (action == PlayerActionType.HighPass ? new SFix(-5, 10) : new SFix(-4, 10));
        FixVector3 way = velocity.NormalizedOr(FixVector3.Zero);
        SFix spinX = backSpin * way.y / 10000, spinY = backSpin * way.x / 10000;
        if (!MayTouch()) return;

        BallBodyContact.ApplyHeaderScatter(ref velocity, owner);
        velocity = AddTouchPower(velocity);
        if (action is PlayerActionType.ShortPass or PlayerActionType.ThroughPass && kick.receiver != null)
        {
            velocity = DribbleEvaluator.FitPassSpeedToReceiver(velocity, target, owner, kick.receiver);
            if (owner.HeldBySlot) velocity *= GameDefines.kPersonsPassPower;
        }
        Touch(velocity, spinX, spinY, curl * -100, action == PlayerActionType.ShortPass ? 1 : SFix.kDotNine * (1 - miss));

        if (match.GetHolder() != owner)
            match.View.Show(new(MatchSignalKind.PassSound, team.GetIndex(), owner.GetPlayerIndex(),
                A: Loudness(velocity, SFix.kDotSeven)));
        // Rated while it is known what was asked for.
        SFix quality = BallBodyContact.GetPassQuality(match, owner, kick.receiver);
        owner.GetActiveController().CancelUserCommand();
        // For most high balls several go; a person's lob is for one.
        bool isForOne = !isHigh || action == PlayerActionType.HighPass && owner.HeldBySlot;
        if (kick.receiver != null && isForOne) team.SetFirstToBallOverride(kick.receiver);
        bool leads = match.GetPossessionTeamLeadPlayer() == owner;
        NotifySkill();
        team.TakeBall(owner, currentAnim, IntentOfClip());
        team.SetContestBias(quality);
        if (isHigh)
        {
            team.GetOpponent().RequestReselect();
            team.RequestReselect();
        }
        if (leads) owner.CompleteDribble();
    }

    /// The ball's way as he means it with his own errors, and how much it turns about itself.
    FixVector3 ComputePass(PlayerPairMotion kick, PlayerActionType action, FixVector3 ballNow, out SFix curl)
    {
        SFix power = kick.kickPower;
        if (action is PlayerActionType.ThroughPass or PlayerActionType.ChipPass or PlayerActionType.ChipShot)
            power *= SFix.kHalf;
        else if (IsCornerOfComputer()) power *= SFix.kDotEight;

        SFix basePower = SFix.kOneFourth;
        if (action == PlayerActionType.ShortPass)
        {
            long teamPower = team.GetTeamData().TeamPower;
            basePower += SFix.kDotOne * SFixMath.InverseLerpLong(teamPower / 10000, 1, 30);
            if (teamPower > 309999) basePower += 5 * SFix.kDot01 * SFixMath.InverseLerpLong(teamPower / 10000, 30, 1000);
        }
        FixVector3 velocity = kick.kickDirection * kickSpeed * (new SFix(15, 10) * power + basePower);
        // In the air he hits it less cleanly, unless he has dropped it onto his foot himself.
        bool isPunt = action == PlayerActionType.HighPass && currentAnim.anim.Info.incomingRetainState != "";
        if (!isPunt && ballNow.z > 3000) velocity = Damp(velocity, ballNow.z > 15000 ? SFix.kDotSeven : SFix.kDotEight);
        velocity = ApplyKickErrors(velocity, action);

        curl = SFix.kZero;
        if (action is not (PlayerActionType.HighPass or PlayerActionType.CrossPass)) return velocity;
        curl = velocity.AngleTo(motion.facing) / SFix.kPi;
        if (SFix.Abs(curl) > SFix.kHalf) curl = (1 - SFix.Abs(curl)) * SFixMath.Sign(curl);
        if (action == PlayerActionType.HighPass) curl *= SFix.kDotTwo;
        SFix hard = SFixMath.InverseLerp((SFix)velocity.Magnitude() / 10000, 0, 70);
        return velocity.RotateXY(curl * (SFix.kDotFour + SFix.kDotSix * hard));

        static FixVector3 Damp(FixVector3 v, SFix factor) => (v * factor).WithZ((long)((SFix)v.z * factor * SFix.kDotThree));
    }

    bool IsCornerOfComputer() =>
        match.IsTaking(SetPieceType.Corner) && !team.IsPlayerControlled(GetPlayer().GetPlayerIndex());

    void ShootBall(SFix miss)
    {
        MatchPlayer owner = GetPlayer();
        Ball ball = match.GetBall();
        currentAnim.command.kickMotion.kickDirection = DribbleEvaluator.ComputeShotDirection(owner, currentAnim.command);
        SFix spinX = SFix.kZero, spinY = SFix.kZero, spinZ = SFix.kZero;
        FixVector3 velocity = FixVector3.FromSVector3(BallBodyContact.ComputeKick(match, owner, currentAnim, motion,
            impulse.ToSVector3(), ref spinX, ref spinY, ref spinZ));
        velocity = velocity * (1 - miss / 3) + ball.GetMovementL() * miss / 3;
        if (!MayTouch()) return;

        if (match.IsTaking(SetPieceType.FreeKick)
            && BallBodyContact.LiftOverWall(owner, ref velocity, currentAnim.command.kickMotion.kickPower))
            spinX = spinY = SFix.kZero;
        if (match.IsTaking(SetPieceType.Penalty))
            velocity = velocity.WithZ((long)((SFix)velocity.z * SFix.kDotSeven));
        Touch(velocity, spinX, spinY, spinZ, SFix.kDotSeven * (1 - miss));

        NotifySkill();
        match.View.Show(new(MatchSignalKind.ShotSound, team.GetIndex(), owner.GetPlayerIndex(),
            A: Loudness(velocity, SFix.kDotNine)));
        if (match.GetPossessionTeamLeadPlayer() == owner) owner.CompleteDribble();
        team.TakeBall(owner, currentAnim, IntentOfClip());
        match.GetStatistics().AddShot(team.GetIndex());
        owner.CreditShot();
        owner.GetActiveController().CancelUserCommand();
    }

    /// A tackle: the ball jumps away from the tackler.
    void PokeBall(FixVector3 ballNow, SFix miss)
    {
        FixVector3 toBall = (ballNow - motion.position).FlattenZ().NormalizedOr(FixVector3.Zero);
        FixVector3 velocity = ComputeControlTouch(out SFix spinX, out SFix spinY) / 2 + toBall * 4
            + new FixVector3(0, 0, match.Random.RandomLong(5000, 15000));
        velocity = Blend(velocity, BallsOwnWay(ballNow), miss);
        if (!MayTouch()) return;
        Touch(AddTouchPower(velocity), spinX, spinY, SFix.kDotThree * (1 - miss), SFix.kOne);
        FinishTouch(BallTouchKind.Accidental);
    }

    void SlideBall(SFix miss)
    {
        Ball ball = match.GetBall();
        FixVector3 velocity = currentAnim.anim.Info.ballDirection.RotateXY(motion.heading) * 6
            - ball.GetMovementL() * new SFix(28, 100) + new FixVector3(0, 0, 20000);
        velocity = AddTouchPower(Blend(velocity, ball.GetMovementL(), miss));
        if (!MayTouch()) return;
        Touch(velocity);
        FinishTouch(BallTouchKind.Accidental);
    }

    /// A keeper's hands: he catches, or turns the ball away, or comes too late.
    void SaveBall(FixVector3 ballNow, SFix miss)
    {
        MatchPlayer owner = GetPlayer();
        AnimClipInfo clip = currentAnim.anim.Info;
        BallTouchOutcome outcome = GetSaveOutcome();
        bool comesTooLate = clip.failedSave > 0 && outcome == BallTouchOutcome.Miss;
        if (comesTooLate || !MayTouch()) return;

        bool parries = clip.failedSave > 0 && outcome is BallTouchOutcome.Touch or BallTouchOutcome.BadTouch;
        if (!parries && match.GetHolder() == null && clip.outgoingRetainState != "")
        {
            match.SetHolder(owner);
            // What a keeper catches was an attack of the others.
            match.View.Show(new(MatchSignalKind.AttackFailedSound, 1 - team.GetIndex(), owner.GetPlayerIndex()));
            team.TakeBall(owner, currentAnim, BallTouchKind.Accidental);
            return;
        }
        FixVector3 velocity = TurnAway(ballNow, outcome == BallTouchOutcome.BadTouch);
        Touch(AddTouchPower(velocity), SFix.kZero, SFix.kZero, SFix.kZero, SFix.kDotTwo * (1 - miss));
        FinishTouch(BallTouchKind.Accidental);
    }

    /// What was judged when he went for the ball; a technique makes it one better.
    BallTouchOutcome GetSaveOutcome()
    {
        BallTouchOutcome outcome = currentAnim.command.touchOutcome;
        if (GetPlayer().Skills.FindActiveBuffForCommand(TechniqueActionKind.Deflect)?.technique != TechniqueKind.supersave)
            return outcome;
        return outcome switch
        {
            BallTouchOutcome.BadTouch => BallTouchOutcome.Touch,
            BallTouchOutcome.Touch => BallTouchOutcome.Normal,
            _ => outcome,
        };
    }

    /// Over the bar, back into play from where he stood, or aside after a long way.
    FixVector3 TurnAway(FixVector3 ballNow, bool badly)
    {
        FixVector3 incoming = match.GetBall().GetMovementL().FlattenZ();
        FixVector3 body = motion.velocity;
        FixVector3 way;
        long lift = 0;
        bool overBar = ballNow.z > 17999;
        if (overBar)
        {
            way = incoming / 10 + body;
            way = way.WithZ(way.z + ballNow.z + incoming.Magnitude() / 10);
        }
        else if (FixVector3.Distance(clipStartPosition, GetPlayer().GetPosition()) <= 20000)
        {
            way = -incoming / 10 + body * 2
                + new FixVector3(team.GetAttackDirection() * 40000, match.Random.RandomLong(-10000, 10000), 0);
            lift = 12000;
        }
        else
        {
            way = -incoming / 15 + body * 3;
        }
        long speed = (3 * incoming.Magnitude() / 10 + 25 * body.Magnitude() / 10) / 10000;
        FixVector3 velocity = way.NormalizedOr(FixVector3.UnitZ) * speed + new FixVector3(0, 0, lift);

        SFix bias = badly
            ? match.Random.Random(SFix.kDotEight, SFix.kDotNine)
            : match.Random.Random(SFix.kDotOne, SFix.kHalf);
        return velocity.RotateXY(velocity.AngleTo(incoming) * bias)
            * (overBar ? SFix.kOne : SFix.kDotSeven - SFix.kDotThree * bias);
    }

    // What belongs to every touch

    void Touch(FixVector3 velocity, SFix spinX, SFix spinY, SFix spinZ, SFix spinShare)
    {
        match.GetBall().SetRotation(spinX, spinY, spinZ, spinShare, false);
        Touch(velocity);
    }

    void Touch(FixVector3 velocity)
    {
        Ball ball = match.GetBall();
        match.View.Show(new(MatchSignalKind.KickSound, team.GetIndex(), GetPlayer().GetPlayerIndex(),
            A: Loudness(velocity - ball.GetMovementL(), SFix.kHalf), B: (long)currentAnim.actionType));
        ball.Touch(velocity, currentAnim.actionType, GetPlayer());
        // A keeper's kick off the back of his own defender would be a goal.
        if (currentAnim.anim.Is(ClipWords.Header) || GetPlayer().IsGoalkeeper() && currentAnim.actionType.IsKick())
            ball.CollisionNeg = match.GetMatchTimeMs() + GameDefines.kHighBallCollisionNeg;
    }

    void FinishTouch(BallTouchKind kind)
    {
        NotifySkill();
        TakeBallAlong(kind);
    }

    void TakeBallAlong(BallTouchKind kind)
    {
        MatchPlayer owner = GetPlayer();
        if (match.GetPossessionTeamLeadPlayer() is { } lead && lead != owner) lead.SetDribbling(false);
        owner.SetDribbling(true);
        team.TakeBall(owner, currentAnim, kind);
    }

    void NotifySkill()
    {
        if (currentAnim.command.specialMoves != SpecialMoveCommand.None)
            GetPlayer().OnAnimationTouch(currentAnim.command.specialMoves);
    }

    void NotifyTimedMove()
    {
        SpecialMoveCommand timed = GetPlayer().Skills.GetTimedMoveCommand();
        if ((timed & (SpecialMoveCommand.KnockOn | SpecialMoveCommand.Dash)) != 0) GetPlayer().OnAnimationTouch(timed);
    }

    BallTouchKind IntentOfClip() => BallBodyContact.GetTouchIntentForNode(currentAnim.anim.Info.contactNode);

    /// 0 to 100; only a speaker hears it. The lower the exponent, the louder a soft kick.
    static long Loudness(FixVector3 velocity, SFix exponent) =>
        (long)(SFix.Pow(SFixMath.InverseLerp((SFix)velocity.Magnitude() / 10000, 4, 40), exponent) * 100);
}
