namespace Simulation;

// Choice of a pass's receiver and target.
public static partial class DribbleEvaluator
{
    /// <summary>Turns a passer's aim into a kick. Reads aim, power and the weights of assistance from `motion`, writes direction,
    /// power and receiver to it, and returns the point that the ball is played to. With `aimOnly`, stops once the receiver is
    /// known and returns the point aimed at.</summary>
    public static FixVector3 EvaluatePassTarget(MatchPlayer passer, SpecialMoveCommand command, PlayerActionType action,
        PlayerPairMotion motion, MatchPlayer? forcedReceiver, bool aimOnly)
    {
        MatchDebugLog.Assert(forcedReceiver != passer);
        var match = passer.GetMatch();
        bool isCorner = match.IsTaking(SetPieceType.Corner), isUsers = passer.HeldBySlot;
        bool isUsersCross = action == PlayerActionType.CrossPass && isUsers && !isCorner;
        bool isUsersCorner = action == PlayerActionType.HighPass && isUsers && isCorner;
        // A user's high pass lands at the chosen teammate.
        bool isLob = action == PlayerActionType.HighPass && command == SpecialMoveCommand.None && isUsers && !isCorner
            && forcedReceiver != null;
        var origin = GetPassOrigin(passer, forcedReceiver != null);
        var goal = passer.GetTeam().AttackedGoal;
        if (action == PlayerActionType.ChipShot) motion.aimDirection = (goal - origin).NormalizedOr(default);
        var aim = isUsersCross ? GetCrossTarget(passer, origin, motion.power)
            : origin + motion.aimDirection * SFix.Clamp(motion.power * GetFullPowerRange(action), SFix.kOne, 100);

        var target = aim;
        if (action == PlayerActionType.ChipShot) target = goal;
        else if (isUsersCross) motion.receiver = forcedReceiver ?? FindNearestTeamPlayer(passer.GetTeam(), aim, false, passer);
        else if (!isUsersCorner)
        {
            motion.receiver = forcedReceiver
                ?? ChooseReceiver(passer, command, action, origin, aim, motion.aimDirection, out target);
            if (isLob) target = LeadLobReceiver(forcedReceiver!, origin);
            else if (forcedReceiver != null) target = LeadReceiver(passer, forcedReceiver, origin);
            aim = aim.WithX(SFixMath.ClampLong(aim.x, -match.Defines.pitchHalfWL, match.Defines.pitchHalfWL));
        }
        if (aimOnly) return aim;

        SFix autoDirection = motion.autoDirection, autoPower = motion.autoPower;
        var toReceiver = target - match.GetBall().PredictL(0);
        var aimed = aim - origin;
        if (isLob || isUsersCross) autoDirection = autoPower = SFix.kOne;
        else AdjustAimBlends(ref autoDirection, ref autoPower, forcedReceiver, toReceiver, aimed, action, command);
        if (motion.receiver != null && IsPlayedIntoRun(action, command))
        {
            var lead = ComputeThroughPassLead(passer, motion.receiver, target, action);
            toReceiver += lead;
            aimed += lead;
            if (!motion.receiver.IsGoalkeeper())
                motion.receiver.GetTeam().GetPositioning().SetSpecialRolePlayer(motion.receiver);
        }

        var pass = BendTowardsReceiver(passer, aimed, toReceiver, autoDirection, autoPower, out SFix length);
        SFix lengthFactor = GetAimLengthFactor(action, command, length, isCorner, isUsers, isLob);
        ComputeKick(action, command, pass * lengthFactor, out motion.kickDirection, out motion.kickPower);
        return origin + pass;
    }

    /// <summary>Returns the target of a user's cross. The longer the button is held, the further it moves from the near post over
    /// the middle to the far post.</summary>
    internal static FixVector3 GetCrossTarget(MatchPlayer passer, FixVector3 origin, SFix charge)
    {
        const long beforePosts = 80000, furtherInMiddle = 30000, besideMiddle = 50000;
        SFix across = SFix.kOne - SFix.Clamp(charge, SFix.kZero, SFix.kOne) * 2;
        long distance = beforePosts + (long)(furtherInMiddle * (SFix.kOne - SFix.Abs(across)));
        var team = passer.GetTeam();
        return new(team.AttackedGoal.x - team.GetAttackDirection() * distance,
            (long)(besideMiddle * across) * SFixMath.SignLong(origin.y), 0);
    }

    static bool IsPlayedIntoRun(PlayerActionType action, SpecialMoveCommand command) =>
        action is PlayerActionType.ThroughPass or PlayerActionType.ChipPass
        || action == PlayerActionType.HighPass && command == SpecialMoveCommand.DiagonalHighPass;

    /// <summary>Blends the aim with the direct line to the receiver, by one weight for the direction and one for the length.
    /// `length` in metres.</summary>
    static FixVector3 BendTowardsReceiver(MatchPlayer passer, FixVector3 aimed, FixVector3 toReceiver, SFix autoDirection,
        SFix autoPower, out SFix length)
    {
        var direction = toReceiver.NormalizedOr(default) * autoDirection
            + aimed.NormalizedOr(default) * (SFix.kOne - autoDirection);
        // Aim and receiver lie in opposite directions, and cancel each other out.
        if (direction.FlattenZ() == default) direction = passer.GetFacing();
        length = (SFix.FromInt(toReceiver.Magnitude()) * autoPower
            + SFix.FromInt(aimed.Magnitude()) * (SFix.kOne - autoPower)) / 10000;
        return direction.Normalized() * length;
    }

    /// <summary>Returns the factor for the length of a pass's aim. Below 1 for high balls, because they carry beyond the point
    /// aimed at. `length` in metres.</summary>
    static SFix GetAimLengthFactor(PlayerActionType action, SpecialMoveCommand command, SFix length, bool isCorner, bool isUsers,
        bool isLob)
    {
        // Short balls carry furthest beyond the point aimed at.
        if (action == PlayerActionType.HighPass && command == SpecialMoveCommand.None && !isCorner
            || command == SpecialMoveCommand.HighPassCounterAttack)
            return isLob ? SFix.kDotEight : SFix.kDotSeven + SFix.kDotTwo * SFixMath.InverseLerp(length, 30, 50);
        if (command == SpecialMoveCommand.DiagonalHighPass) return SFix.kDotNine;
        if (action == PlayerActionType.CrossPass && !isCorner) return new SFix(76, 100);
        if (action != PlayerActionType.HighPass || !isCorner || !isUsers) return SFix.kOne;
        // Soft corners would carry much too far, hard ones only a little.
        return SFix.kDotSix + new SFix(12, 100) * SFixMath.InverseLerp(length, 13, 33)
            + SFix.kDotTwo * SFixMath.InverseLerp(length, 33, 38);
    }

    /// <summary>Returns where the ball will be when it is kicked.</summary>
    static FixVector3 GetPassOrigin(MatchPlayer passer, bool receiverIsFixed)
    {
        if (passer.HasPlannedTouch()) return passer.GetCurrentActionVector().FlattenZ();
        return receiverIsFixed ? passer.GetPosition() : passer.GetPosition() + passer.GetVelocity().NormalizedOr(default) / 5;
    }

    /// <summary>Added to a receiver's score when opponents block the way to him. A free teammate up to about 50 degrees off the
    /// aim is then the better choice.</summary>
    static readonly SFix blockedLanePenalty = SFix.kDotThree;

    /// <summary>Returns the length of a pass at full power, in metres.</summary>
    internal static int GetFullPowerRange(PlayerActionType action) => action switch
    {
        PlayerActionType.ShortPass => 20,
        PlayerActionType.ThroughPass => 35,
        PlayerActionType.HighPass or PlayerActionType.CrossPass => 60,
        _ => 30,
    };

    /// <summary>Returns the teammate who fits the aim best or, for some skills, the one nearest to a certain point. Among equals
    /// the first wins. `null` if the passer has no teammates left; he then plays the ball where he aims.</summary>
    static MatchPlayer? ChooseReceiver(MatchPlayer passer, SpecialMoveCommand command, PlayerActionType action, FixVector3 origin,
        FixVector3 aim, FixVector3 aimDirection, out FixVector3 target)
    {
        target = aim;
        MatchPlayer? best = null;
        SFix bestScore = 10000;
        bool hasSpot = GetSkillSpot(passer, command, origin, out var spot);
        // Users can see who is marked. Of two teammates in about the same direction, they mean the free one.
        var opponents = passer.GetMatch().Scratch.laneImages;
        opponents.Clear();
        bool seesLanes = passer.HeldBySlot && !hasSpot
            && action is PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.HighPass;
        if (seesLanes) passer.GetMatch().Perception.GetEvaluatorAtTime(0).FillPlayerImages(1 - passer.GetTeamIndex(), opponents);
        foreach (var player in passer.GetTeam().GetPlayers())
        {
            if (player == passer || !player.IsOnPitch()) continue;
            SFix away = FixVector3.Distance(origin, player.GetPosition()).ToMetres();
            SFix time = SFix.Pow(SFix.Clamp(SFix.kDotTwo + away / 35, SFix.kZero, SFix.kOne), SFix.kDotSix) * SFix.kHalf;
            var point = player.GetPosition() + player.GetVelocity() * time;
            SFix score = hasSpot ? SFix.FromInt(FixVector3.Distance(point, spot)) / 1000
                : ScoreReceiverCandidate(passer.HeldBySlot, command, action, point, origin, aim, aimDirection);
            if (score >= bestScore) continue;
            if (seesLanes)
                score += blockedLanePenalty * (SFix.kOne - EvaluatePassLane(passer, point, point, action, opponents, SFix.kZero));
            if (score >= bestScore) continue;
            best = player;
            bestScore = score;
            target = point;
        }
        opponents.Clear();
        return best;
    }

    /// <summary>Returns whether a skill determines where the receiver should be. `spot`: the far corner for diagonal passes, the
    /// goal for counter-attacking ones.</summary>
    static bool GetSkillSpot(MatchPlayer passer, SpecialMoveCommand command, FixVector3 origin, out FixVector3 spot)
    {
        var defines = passer.GetMatch().Defines;
        long goalLine = defines.pitchHalfWL * passer.GetTeam().GetAttackDirection();
        bool isDiagonal = command == SpecialMoveCommand.DiagonalHighPass;
        spot = new(goalLine, !isDiagonal ? 0 : origin.y < 1 ? defines.pitchHalfHL : -defines.pitchHalfHL, 0);
        return isDiagonal || command == SpecialMoveCommand.HighPassCounterAttack;
    }

    /// <summary>Rates how far a player is from the point aimed at, and from its direction. Lower is better.</summary>
    static SFix ScoreReceiverCandidate(bool humanPasser, SpecialMoveCommand command, PlayerActionType action, FixVector3 point,
        FixVector3 origin, FixVector3 aim, FixVector3 aimDirection)
    {
        const long maxDistance = 700000;
        SFix bias = new(5, 100);
        SFix distance = SFix.Pow(SFixMath.InverseLerpLong(FixVector3.Distance(point, aim), 0, maxDistance), SFix.kDotEight) / 2;
        SFix angle = SFix.Abs((point - origin).NormalizedOr(default).AngleTo(aimDirection)) / SFix.kPi;

        if (command is SpecialMoveCommand.None or SpecialMoveCommand.ThroughPass or SpecialMoveCommand.CrossPass
            or SpecialMoveCommand.HighPass)
        {
            distance += bias;
            angle += bias;
            // A user who points in a direction does not mean a teammate far off it.
            if (humanPasser) angle += SFix.Max(angle - SFix.kDotThree, SFix.kZero) * 3;
            bool plain = command == SpecialMoveCommand.None;
            if (action == PlayerActionType.ThroughPass) distance *= 2;
            else if (action == PlayerActionType.ShortPass && plain) distance /= 2;
            // Prevents accidental passes backwards.
            SFix weight = SFix.kDotFour;
            if (plain && action is PlayerActionType.ShortPass or PlayerActionType.ThroughPass)
                weight = angle >= SFix.kDotEight ? SFix.kTwo : angle >= SFix.kHalf ? SFix.kOne : weight;
            return distance + angle * weight;
        }

        return action switch
        {
            PlayerActionType.ShortPass => distance + angle * SFix.kHalf,
            PlayerActionType.HighPass => distance + (humanPasser ? angle * SFix.kDotFour : angle),
            PlayerActionType.ThroughPass => distance * 2 + (humanPasser ? angle * SFix.kDotFour : angle),
            _ => distance + angle,
        };
    }

    /// <summary>Returns where a receiver will meet the ball, considering his run and the ball's flight time.</summary>
    static FixVector3 LeadReceiver(MatchPlayer passer, MatchPlayer receiver, FixVector3 origin)
    {
        const long maxSpeed = 60000;
        const int fastPass = 24;
        var position = receiver.GetPosition();
        long distance = FixVector3.Distance(position, origin);
        SFix ballSpeed = (SFix.kHalf + SFix.kHalf * SFixMath.InverseLerpLong(distance, 50000, 300000)) * fastPass;
        SFix flight = distance.ToMetres() / ballSpeed + SFix.kDot01 * 5;

        // The receiver keeps the movement of his current clip until it ends.
        var playback = receiver.GetPlayback();
        long run = playback.endVelocity.Magnitude();
        SFix lead = SFix.kDotOne + SFix.kDot01 * SFixMath.ClampInt(playback.anim.GetFrameCount() - playback.frame, 0, 60);
        long speed = Math.Max(run, receiver.GetMoveStateSpeedL());
        var direction = playback.endVelocity.NormalizedOr(receiver.GetFacing());
        if (FixVector3.Dot(direction, receiver.GetStateVectorC()) < 0) speed /= 2;
        speed = Math.Min(speed, maxSpeed);

        var velocity = direction.WithLength(speed);
        var target = position + (speed < 1 ? direction * SFix.kDotThree : velocity * lead);
        if (run > 0)
        {
            target += direction * (GameDefines.kWalkVelocity * SFix.kDotTwo);
            lead += SFix.kDotTwo;
        }
        flight = SFix.Max(SFix.Min(flight, SFix.kDotSeven), lead + SFix.kDotTwo);
        if (speed > 50000) target = position + velocity * flight;
        SFix pull = SFix.Clamp(flight / (lead + SFix.kDotOne), SFix.kDotSeven, SFix.kOne);
        return KeepInsideLines(passer.GetMatch(), passer.GetPosition() + (target - passer.GetPosition()) * pull);
    }

    /// <summary>Returns `target` or, if it is too close to a line, a point further inside. Otherwise the ball would go out before
    /// the receiver can stop it, above all when the taker of a throw-in gets it straight back.</summary>
    static FixVector3 KeepInsideLines(MatchSimulation match, FixVector3 target)
    {
        const long margin = 25000;
        long x = match.Defines.pitchHalfWL - margin, y = match.Defines.pitchHalfHL - margin;
        return new(SFixMath.ClampLong(target.x, -x, x), SFixMath.ClampLong(target.y, -y, y), target.z);
    }

    /// <summary>Returns where the receiver will be when a high ball comes down. He is not expected to keep his current run for
    /// the whole flight.</summary>
    static FixVector3 LeadLobReceiver(MatchPlayer receiver, FixVector3 origin)
    {
        SFix flight = SFix.kDotEight + SFix.FromInt(FixVector3.Distance(receiver.GetPosition(), origin)) / 250000;
        return receiver.GetPosition() + receiver.GetVelocity() * (flight * SFix.kDotSeven);
    }

    /// <summary>Reduces the assistance when the receiver is far from the point aimed at, but less so if he is close to the
    /// passer.</summary>
    static void AdjustAimBlends(ref SFix autoDirection, ref SFix autoPower, MatchPlayer? forcedReceiver, FixVector3 toReceiver,
        FixVector3 aimed, PlayerActionType action, SpecialMoveCommand command)
    {
        bool fullDirection = autoDirection == SFix.kOne, fullPower = autoPower == SFix.kOne;
        bool isHigh = action is PlayerActionType.HighPass or PlayerActionType.CrossPass;
        if (fullDirection && fullPower || forcedReceiver != null && !isHigh || command is SpecialMoveCommand.DiagonalHighPass
            or SpecialMoveCommand.CrossPass or SpecialMoveCommand.HighPassCounterAttack)
        {
            autoDirection = autoPower = SFix.kOne;
            return;
        }
        SFix deviation = SFix.Clamp(SFix.FromInt(FixVector3.Distance(toReceiver, aimed)) / 500000, SFix.kZero, SFix.kOne);
        SFix agreement = SFix.kOne - SFix.Pow(deviation, SFix.kOneAndHalf);
        SFix near = SFix.Pow(SFix.kOne - SFixMath.InverseLerpLong(toReceiver.Magnitude(), 0, 120000), SFix.kHalf);
        autoDirection = fullDirection || action is PlayerActionType.ShortPass or PlayerActionType.ChipPass ? SFix.kOne
            : SFix.Pow(autoDirection * agreement, SFix.kOne - SFix.kDotNine * near);
        if (!fullPower) autoPower = SFix.Clamp(autoPower * agreement * (SFix.kOne + near), SFix.kZero, SFix.kOne);
    }
}
