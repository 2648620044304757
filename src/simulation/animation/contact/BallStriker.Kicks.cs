namespace Simulation;

// Passes, shots and their errors.
sealed partial class BallStriker
{
    void PassBall(FixVector3 ballNow, SFix miss)
    {
        PlayerCommand command = currentAnim.command;
        PlayerPairMotion kick = command.kickMotion;
        PlayerActionType action = command.actionType;

        FixVector3 target =
            DribbleEvaluator.EvaluatePassTarget(footballer, command.specialMoves, action, kick, kick.receiver, false);
        FixVector3 velocity = ComputePass(kick, action, ballNow, out SFix curl);
        // Backspin grows with the speed, up to 15 m/s.
        SFix backSpin = SFix.Clamp(velocity.Magnitude().ToMetres(), 0, 15)
            * (action == PlayerActionType.HighPass ? new SFix(-5, 10) : new SFix(-4, 10));
        FixVector3 direction = velocity.NormalizedOr(FixVector3.Zero);
        SFix spinX = backSpin * direction.y / 10000, spinY = backSpin * direction.x / 10000;
        if (!CanTouch()) return;

        BallBodyContact.ApplyHeaderScatter(ref velocity, footballer);
        velocity = AddTouchPower(velocity);
        if (action == PlayerActionType.CrossPass && command.specialMoves == SpecialMoveCommand.None
            && footballer.HeldBySlot)
            velocity = ScatterCross(velocity);
        if (action is PlayerActionType.ShortPass or PlayerActionType.ThroughPass && kick.receiver != null)
        {
            velocity = DribbleEvaluator.FitPassSpeedToReceiver(velocity, target, footballer, kick.receiver);
            if (footballer.HeldBySlot) velocity *= GameDefines.kUserPassPower;
        }
        Touch(velocity, spinX, spinY, curl * -100, action == PlayerActionType.ShortPass ? 1 : SFix.kDotNine * (1 - miss));
        if (match.GetHolder() != footballer) PlaySound(MatchSignalKind.PassSound, velocity, 0.7f);
        FinishPass(kick.receiver, action is PlayerActionType.HighPass or PlayerActionType.CrossPass);
    }

    void FinishPass(MatchPlayer? receiver, bool isHigh)
    {
        // Rates the pass first, because `CancelUserCommand` clears values that the rating depends on.
        SFix quality = BallBodyContact.GetPassQuality(match, footballer, receiver);
        footballer.GetActiveController().CancelUserCommand();
        // Several players contest most high balls, but a user's pass is meant for its receiver.
        bool isForOne = !isHigh || footballer.HeldBySlot;
        if (receiver != null && isForOne) team.SetFirstToBallOverride(receiver);
        bool leads = match.GetPossessionTeamLeadPlayer() == footballer;
        NotifySkill();
        team.TakeBall(footballer, currentAnim, GetTouchKind());
        team.SetContestBias(quality);
        if (isHigh)
        {
            team.GetOpponent().RequestReselect();
            team.RequestReselect();
        }
        if (leads) footballer.CompleteDribble();
    }

    /// <summary>Makes crosses miss their target by a few metres, which gives the players around it an equal chance.</summary>
    FixVector3 ScatterCross(FixVector3 velocity)
    {
        SFix maxError = new SFix(13, 10) - footballer.GetStat(PlayerProperty.TechCrossing);
        SFix angleError = match.Random.Random(-maxError, maxError) / 3, powerError = match.Random.Random(-maxError, maxError) / 6;
        return velocity.RotateXY(angleError) * (SFix.kOne + powerError);
    }

    /// <summary>Returns the velocity of the intended pass, including the player's errors. `curl`: sidespin.</summary>
    FixVector3 ComputePass(PlayerPairMotion kick, PlayerActionType action, FixVector3 ballNow, out SFix curl)
    {
        // In m/s, at half power.
        const int kickSpeed = 36;
        SFix power = kick.kickPower;
        if (action is PlayerActionType.ThroughPass or PlayerActionType.ChipPass or PlayerActionType.ChipShot)
            power *= SFix.kHalf;
        else if (IsCornerOfComputer()) power *= SFix.kDotEight;

        SFix basePower = SFix.kOneFourth;
        if (action == PlayerActionType.ShortPass)
        {
            // Stronger teams pass harder.
            long teamPower = team.GetTeamData().TeamPower / 10000;
            basePower += SFix.kDotOne * SFixMath.InverseLerpLong(teamPower, 1, 30)
                + 5 * SFix.kDot01 * SFixMath.InverseLerpLong(teamPower, 30, 1000);
        }
        FixVector3 velocity = kick.kickDirection * kickSpeed * (new SFix(15, 10) * power + basePower);
        // Balls in the air are hit less cleanly, except in a punt, where the kicker drops the ball onto his own foot.
        bool isPunt = action == PlayerActionType.HighPass && currentAnim.anim.Info.incomingRetainState != "";
        if (!isPunt && ballNow.z > 3000) velocity = Damp(velocity, ballNow.z > 15000 ? SFix.kDotSeven : SFix.kDotEight);
        velocity = ApplyKickErrors(velocity, action);

        curl = SFix.kZero;
        if (action is not (PlayerActionType.HighPass or PlayerActionType.CrossPass)) return velocity;
        // The more the player kicks to the side, the further out the ball starts, and the more it swerves back.
        curl = velocity.AngleTo(motion.facing) / SFix.kPi;
        if (SFix.Abs(curl) > SFix.kHalf) curl = (1 - SFix.Abs(curl)) * SFixMath.Sign(curl);
        if (action == PlayerActionType.HighPass) curl *= SFix.kDotTwo;
        SFix hard = SFixMath.InverseLerp(velocity.Magnitude().ToMetres(), 0, 70);
        return velocity.RotateXY(curl * (SFix.kDotFour + SFix.kDotSix * hard));

        static FixVector3 Damp(FixVector3 v, SFix factor) => (v * factor).WithZ((long)((SFix)v.z * factor * SFix.kDotThree));
    }

    bool IsCornerOfComputer() =>
        match.IsTaking(SetPieceType.Corner) && !team.IsPlayerControlled(footballer.GetPlayerIndex());

    /// <summary>Adds the inaccuracy caused by the player's ability, the clip and the situation.</summary>
    FixVector3 ApplyKickErrors(FixVector3 velocity, PlayerActionType action)
    {
        velocity = CapKickPower(action, velocity);
        SFix difficulty = currentAnim.anim.Info.touchDifficultyFactor * action switch
        {
            PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.ChipPass =>
                SFix.kOne - footballer.GetStat(PlayerProperty.TechShortPass),
            PlayerActionType.HighPass or PlayerActionType.CrossPass =>
                SFix.kOne - footballer.GetStat(PlayerProperty.TechHighPass) * SFix.kDotNine,
            _ => SFix.kOne,
        };
        BallBodyContact.ComputeTouchErrorFactors(match, footballer, body.Impulse.ToSVector3(), out SFix distance,
            out SFix height, out _);
        if (!match.IsNetplay)
        {
            SFix level = GameplayTuning.BiasedUnitFactor(match.Difficulty.GetAiLevel());
            difficulty *= level;
            distance *= level;
            height *= level;
        }

        // Errors make the ball slower and higher than intended.
        velocity *= SFix.kOne - SFix.kDotThree * distance;
        SFix rise = match.GetBall().GetMovement().z * height * SFix.kHalf + height;
        SFix chance = difficulty * 5 * match.Random.Random(SFix.kDotTwo, SFix.kOne);
        return velocity.WithZ(velocity.z + (long)(distance * 15000) + rise.FromMetres() + chance.FromMetres());
    }

    /// <summary>Limits the speed of a kick, depending on the clip and on recent pushes. Part of the excess turns into
    /// height.</summary>
    internal FixVector3 CapKickPower(PlayerActionType action, FixVector3 velocity)
    {
        MatchDebugLog.Log("powers: {0}", velocity.Magnitude());
        // In m/s.
        SFix cap = action is PlayerActionType.HighPass or PlayerActionType.CrossPass ? 42 : 30;
        cap *= SFix.kDotSeven * currentAnim.anim.Info.MaxKickPower + SFix.kDotThree;
        // A push of 0.1 m costs a quarter of the speed.
        SFix push = body.GetImpulseMagnitude().ToMetres();
        cap *= SFix.kOne - SFix.Clamp(new SFix(25, 10) * push, SFix.kZero, SFix.kOneFourth);
        cap += SFix.kDotThree * match.GetBall().GetMovement().GetLength();

        long speed = velocity.Magnitude();
        if (cap.FromMetres() >= speed) return velocity;
        SFix excess = speed.ToMetres() - cap;
        velocity = velocity.NormalizedOr(default) * cap;
        // Adds a quarter of the excess speed to the vertical speed, at most 2.5 m/s.
        return velocity.WithZ(velocity.z + (long)(SFix.Clamp(excess, SFix.kZero, 10) * 2500));
    }

    void ShootBall(SFix miss)
    {
        Ball ball = match.GetBall();
        bool isFreeKick = match.IsTaking(SetPieceType.FreeKick), isPenalty = match.IsTaking(SetPieceType.Penalty);
        PlayerPairMotion kick = currentAnim.command.kickMotion;
        kick.kickDirection = DribbleEvaluator.ComputeShotDirection(footballer, currentAnim.command);
        // Goalkeepers could not save harder penalties.
        if (isPenalty) kick.kickPower = SFix.Min(kick.kickPower, SFix.kDotFour);
        SFix spinX = SFix.kZero, spinY = SFix.kZero, spinZ = SFix.kZero;
        FixVector3 velocity = FixVector3.FromSVector3(BallBodyContact.ComputeKick(match, footballer, currentAnim, motion,
            body.Impulse.ToSVector3(), ref spinX, ref spinY, ref spinZ));
        velocity = velocity * (1 - miss / 3) + ball.GetMovementL() * miss / 3;
        if (!CanTouch()) return;

        if (isFreeKick && BallBodyContact.LiftOverWall(footballer, ref velocity, kick.kickPower))
            spinX = spinY = SFix.kZero;
        if (isPenalty) velocity = velocity.WithZ((long)((SFix)velocity.z * SFix.kDotSeven));
        // Penalties are faster on small pitches, because the goalkeeper covers more of the small goal.
        if (isPenalty && match.Options.IsSmallPitch) velocity *= new SFix(12, 10);
        Touch(velocity, spinX, spinY, spinZ, SFix.kDotSeven * (1 - miss));
        if (BallBodyContact.CompensatesCurve(match, footballer)) ball.CompensateCurve();

        NotifySkill();
        PlaySound(MatchSignalKind.ShotSound, velocity, 0.9f);
        if (match.GetPossessionTeamLeadPlayer() == footballer) footballer.CompleteDribble();
        team.TakeBall(footballer, currentAnim, GetTouchKind());
        if (!match.GetStatistics().ShootOut.IsOn)
        {
            match.GetStatistics().AddShot(team.GetIndex());
            footballer.CreditShot();
        }
        footballer.GetActiveController().CancelUserCommand();
    }
}
