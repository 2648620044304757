namespace Simulation;

// Shots and headers: their power, accuracy, spin and curve. `ShotAim` says where they go.
public static partial class BallBodyContact
{
    /// <summary>Returns the velocity of a shot. The order of the random draws is part of the deterministic result.</summary>
    internal static SVector3 ComputeKick(MatchSimulation match, MatchPlayer player, ClipPlayback playback,
        HumanoidMotionState state, SVector3 positionOffset, ref SFix spinX, ref SFix spinY, ref SFix spinZ)
    {
        PlayerPairMotion kick = playback.command.kickMotion;
        SVector3 run = HumanoidBase.GetPathVelocity(playback.anim.GetClipPoints(), playback.frame, 0)
            .RotateXY(state.heading).ToSVector3();
        SFix runSpeed = run.GetLength();
        SVector3 heading = state.direction.ToSVector3();
        SVector3 runDirection = AnimationLibrary.GetSpeedClassA(runSpeed) == Gait.Idle ? heading : run.GetNormalized(heading);

        SFix power = GetKickPower(out SFix runFit, out SFix ballSpeed, runDirection, runSpeed, run, positionOffset, playback,
            player, match.GetBall());
        SFix restraint = SFix.kOne - kick.kickPower;
        SpecialMoveCommand specialMoves = playback.command.specialMoves;
        bool isPowerShot = (specialMoves & SpecialMoveCommand.PowerShot) != 0;
        SFix error = GetKickError(runFit, runSpeed, positionOffset, ballSpeed, ref restraint, player, isPowerShot);
        SFix elevation = ShotAim.GetElevation(match, player, power, SFix.kOne - restraint, specialMoves.IsShot());
        const long highBall = 15000;
        if (match.GetBall().PredictL(0).z > highBall)
        {
            // High balls are hit downwards, and only gently in midfield (more than 15 m from both goal lines).
            elevation = -elevation;
            if (SFix.Abs(player.GetPositionSVector().x) < match.Defines.pitchHalfW - 15) power *= SFix.kDotThree;
        }

        FixVector3 velocity = ShotAim.GetShotDirection(match, player, error, power, playback).FlattenZ()
            .RotateXZ(elevation * player.GetTeam().GetDefendedSide());
        ApplyHeaderScatter(ref velocity, player);

        // Spins in rad/s
        const int backSpin = 20, maxRandomSpin = 10, curveSpin = -420, maxRandomSideSpin = 20;
        SFix noise = SFix.kDotThree + error * SFix.kDotSeven;
        spinX = SFix.FromInt(-kick.kickDirection.y) / 10000 * backSpin
            + match.Random.RandomFixRange(-maxRandomSpin, maxRandomSpin) * noise;
        spinY = SFix.FromInt(-kick.kickDirection.x) / 10000 * backSpin
            + match.Random.RandomFixRange(-maxRandomSpin, maxRandomSpin) * noise;
        SFix curve = GetCurve(player, specialMoves, state, ref velocity);
        spinZ = curve * curveSpin + match.Random.RandomFixRange(-maxRandomSideSpin, maxRandomSideSpin) * SFix.kDotSeven;
        return velocity.ToSVector3();
    }

    /// <summary>Returns the curve of a shot: 1/4 for a swerving shot, otherwise up to 1/8, which is reached if the player hits
    /// the ball at a right angle to his body. The sign is the direction. Also turns `velocity` outwards by about this angle in
    /// radians, unless the player aims against the curve (see `CompensatesCurve`).</summary>
    static SFix GetCurve(MatchPlayer player, SpecialMoveCommand specialMoves, HumanoidMotionState state, ref FixVector3 velocity)
    {
        SFix curve = state.facing.AngleTo(velocity) / SFix.kPi;
        if (SFix.Abs(curve) > SFix.kHalf) curve = (SFix.kOne - SFix.Abs(curve)) * SFixMath.Sign(curve);
        curve *= SFix.kOneFourth;
        SFix outwardFactor = SFix.kOne;
        if ((specialMoves & SpecialMoveCommand.SwervingShot) != 0)
        {
            // The longer the path of a swerving shot, the further outside it starts.
            const long usualDistance = 250000;
            long distance = (player.GetTeam().AttackedGoal - player.GetPosition()).Magnitude();
            outwardFactor = SFix.Min(SFix.FromInt(distance) / usualDistance, SFix.kOneAndHalf);
            curve = SFix.kOneFourth * SFixMath.SignLong(player.GetPosition().y) * player.GetTeam().GetDefendedSide();
        }
        if (CompensatesCurve(player.GetMatch(), player)) outwardFactor = SFix.kZero;
        velocity = velocity.RotateXY(curve * outwardFactor);
        return curve;
    }

    /// <summary>Whether the player aims against the curve of his shot, so that it ends where he wants it (see
    /// `Ball.CompensateCurve`). Users only do this with free kicks and penalties, and nobody does it with skill shots in open
    /// play.</summary>
    internal static bool CompensatesCurve(MatchSimulation match, MatchPlayer player) =>
        match.IsTaking(SetPieceType.Penalty) || match.IsTaking(SetPieceType.FreeKick)
        || ShotAim.IsLikeAi(match, player) && !match.Lesson.ShotsAlwaysScore
        && !player.GetPlayback().command.specialMoves.IsShot();

    /// <summary>Returns the speed of the kick in m/s. It is highest with a run-up at 36 degrees to the ball's
    /// direction.</summary>
    static SFix GetKickPower(out SFix runFit, out SFix ballSpeedFactor, SVector3 runDirection, SFix runSpeed,
        SVector3 runVelocity, SVector3 positionOffset, ClipPlayback playback, MatchPlayer player, Ball ball)
    {
        PlayerPairMotion kick = playback.command.kickMotion;
        SFix bestAngle = SFix.kDotTwo * SFix.kPi;
        SFix deviation = SFix.Min(
            SFix.Abs(runDirection.GetAngle2D(kick.kickDirection.RotateXY(-bestAngle).ToSVector3())),
            SFix.Abs(runDirection.GetAngle2D(kick.kickDirection.RotateXY(bestAngle).ToSVector3())));
        runFit = SFixMath.SineEaseBlend(SFix.kOne - SFix.Clamp(deviation / SFix.kPi, 0, 1), SFix.kDotEight);
        SFix pace = SFix.Pow(SFixMath.InverseLerp(runSpeed, 0, GameDefines.kSprintVelocity), SFix.kDotThree);
        // A wrong run-up costs up to 30% of the power, standing still 10%, and being pushed 60%.
        SFix power = SFix.Clamp(
            (SFix.kDotSeven + SFix.Pow(runFit, SFix.kDotEight) * SFix.kDotThree)
            * (SFix.kDotNine + pace * SFix.kDotOne)
            * (SFix.kDotFour + Balance(positionOffset) * SFix.kDotSix), 0, 1);

        // The hardest shot of the player, in m/s. The gentlest that he can request has 60% of its speed.
        SFix shotPower = player.GetStat(PlayerProperty.PhyShotPower);
        SFix maxSpeed = SFix.Pow(shotPower, SFix.kDotFour) * 40;
        maxSpeed *= SFix.kDotSix + SFix.Pow(kick.kickPower, SFix.kDotSeven) * SFix.kDotFour;

        SFix header = player.IsPlayingHeaderClip() ? SFix.kHalf + player.GetStat(PlayerProperty.TechHeader) / 2 : SFix.kOne;
        // AI players head as hard as they can: more headers fly over the bar, and fewer into the goalkeeper's arms.
        if (player.IsPlayingHeaderClip() && !player.HeldBySlot) header *= new SFix(12, 10);
        // Some clips do not allow a hard kick.
        SFix clipLimit = (shotPower * 15 + 30) * (SFix.kDotOne + playback.anim.Info.MaxKickPower * SFix.kDotNine) * header;
        power = SFix.Clamp(power * maxSpeed, 0, clipLimit);

        // A ball that comes at 10 m/s or more leaves 20% faster.
        ballSpeedFactor = SFixMath.InverseLerp((runVelocity - ball.GetMovement()).GetLength(), 0, 10);
        return power * (SFix.kOne + ballSpeedFactor * SFix.kDotTwo);
    }

    /// <summary>Returns the error of the kick, from 0 (perfect) to 1. `restraint`: 1 minus the requested power; replaced by its
    /// value on an ease curve.</summary>
    static SFix GetKickError(SFix runFit, SFix runSpeed, SVector3 positionOffset, SFix ballSpeedFactor, ref SFix restraint,
        MatchPlayer player, bool isPowerShot)
    {
        SFix angle = SFix.Pow(runFit, SFix.kDotEight);
        SFix pace = SFix.kOne - SFixMath.InverseLerp(SFix.Abs(runSpeed - GameDefines.kDribbleVelocity), 0, 4);
        SFix ball = SFix.kOne - ballSpeedFactor * (SFix.kHalf - ShotAim.GetSkill(player) * SFix.kHalf);
        restraint = SFixMath.SineEaseBlend(restraint, 1);
        SFix accuracy = restraint <= SFix.kDotOne
            ? SFix.kDotTwo + restraint * SFix.kDotEight
            : SFix.kHalf + restraint * SFix.kHalf;
        if (isPowerShot) accuracy = SFix.Max(accuracy, SFix.kDotSix);
        // Each factor is 1 in the best case. Its first number is what remains in the worst case.
        SFix quality = (SFix.kDotFour + angle * SFix.kDotSix) * (SFix.kDotSeven + pace * SFix.kDotThree)
            * (SFix.kDotThree + Balance(positionOffset) * SFix.kDotSeven) * (SFix.kHalf + ball * SFix.kHalf) * accuracy;
        return SFix.Clamp(SFix.kOne - quality, 0, 1);
    }

    /// <summary>Makes a direct free kick rise over the wall and drop under the bar; the closer the goal, the slower the ball must
    /// be. Too much power or poor technique sends it over the bar. Returns false if the goal is too close or too far.</summary>
    internal static bool LiftOverWall(MatchPlayer player, ref FixVector3 velocity, SFix kickPower)
    {
        // The tallest players in the wall are almost 2 m tall, and they jump.
        SFix wallDistance = new(915, 100), wallHeight = new(25, 10), halfGravity = new(49, 10);
        SFix minDistance = 15, maxDistance = 32;
        MatchSimulation match = player.GetMatch();
        FixVector3 ball = match.GetBall().PredictL(0).FlattenZ();
        SFix distance = FixVector3.Distance(ball, player.GetTeam().AttackedGoal).ToMetres();
        if (distance < minDistance || distance > maxDistance) return false;

        SFix flaw = SFix.Clamp(SFix.kOneAndHalf - player.GetStat(PlayerProperty.TechKick), SFix.kDotThree, SFix.kOneAndHalf);
        // Height at the goal without air drag, which lowers it by more than a metre.
        SFix atGoal = SFix.FromInt(3) + kickPower * 2 + match.Random.Random(-flaw, flaw);
        // The heights at the wall and at the goal define the parabola, and with it the time to the wall.
        SFix ratio = distance / wallDistance;
        SFix toWall = SFix.Sqrt(SFix.Max(wallHeight * ratio - atGoal, SFix.kHalf) / (halfGravity * ratio * (ratio - SFix.kOne)));
        SFix speed = wallDistance / toWall, rise = wallHeight / toWall + halfGravity * toWall;
        velocity = (velocity.FlattenZ().NormalizedOr(default) * speed).WithZ(rise.FromMetres());
        return true;
    }

    /// <summary>Makes a header slower and less accurate, depending on the aerial duel. Kicks are not affected.</summary>
    internal static void ApplyHeaderScatter(ref FixVector3 velocity, MatchPlayer player)
    {
        if (!player.IsPlayingHeaderClip()) return;
        SFix duel = player.AerialDuel.DecideAerialDuel();
        SimRandom random = player.GetMatch().Random;
        FixVector3 direction = velocity.Normalized();
        long speed = velocity.Magnitude();
        if (duel > 0)
        {
            SFix angle = (-player.GetMatch().GetBall().GetMovementL()).AngleTo(direction);
            SFix minTurn = (SFix.Abs(angle) - SFix.kPi) / 2;
            bool isLost = duel > SFix.kDotThree;
            if (direction.z < 0)
                direction = direction.WithZ(isLost
                    ? direction.z + random.RandomLong(4000, 8000)
                    : (long)(SFix.FromInt(direction.z) + SFix.FromInt(random.RandomLong(0, 5000)) * duel));
            SFix turn = angle * random.Random(minTurn, isLost ? SFix.kDotFour : duel);
            direction = direction.RotateXYRaw((long)turn).Normalized();
            speed = (long)(SFix.FromInt(speed) * (isLost ? SFix.kHalf : SFix.kOne - duel));
        }
        velocity = direction.WithLength(speed);
    }

    /// <summary>Returns the bonus for the passer's team in the aerial duel that follows. Only crosses and set pieces into the box
    /// have one; it is 0 for other passes.</summary>
    internal static SFix GetPassQuality(MatchSimulation match, MatchPlayer? passer, MatchPlayer? receiver)
    {
        if (passer == null || receiver == null) return default;
        ClipPlayback playback = passer.GetPlayback();
        SFix pressure = default;
        if (passer.GetOverrideController()?.GetCrossIntent() == 1)
            pressure = -GetPressureError(passer, playback.anim) * SFix.kDotFour;
        else if (!IsSetPieceIntoBox(match, passer, receiver))
            return default;

        // Penalties for turning to the ball and running fast, and bonuses for the passer's skills
        SFix angle = SFix.Abs(passer.GetFacing().AngleTo(playback.command.kickMotion.kickDirection));
        SFix turn = -SFixMath.InverseLerp(angle, SFix.kPi / 4, SFix.kPi * 3 / 4) * SFix.kDotOne;
        SFix speedDifference = SFix.Abs(passer.GetMoveStateVelocity() - GameDefines.kDribbleVelocity);
        SFix pace = -SFixMath.InverseLerp(speedDifference, 0, 4) * SFix.kDotOne;
        SFix cross = Skill(PlayerProperty.TechCrossing) * SFix.kDotTwo;
        SFix curve = Skill(PlayerProperty.TechCurve) * new SFix(16, 100);
        SFix setPiece = IsSetPieceIntoBox(match, passer, receiver) ? Skill(PlayerProperty.TechKick) * SFix.kDotTwo : default;
        return turn + pace + pressure + cross + curve + setPiece;

        SFix Skill(PlayerProperty property) => SFixMath.InverseLerp(passer.GetStat(property), SFix.kDotFour, new SFix(12, 10));
    }

    static bool IsSetPieceIntoBox(MatchSimulation match, MatchPlayer passer, MatchPlayer receiver)
    {
        if (!match.IsTaking(SetPieceType.Corner) && !match.IsTaking(SetPieceType.FreeKick)) return false;
        // The last 13 m of a full-size pitch
        const long from = 400000, goalLine = 530000, halfWidth = 100000;
        FixVector3 position = receiver.GetPosition();
        return SFixMath.InRange(position.x * passer.GetTeam().GetAttackDirection(), from, goalLine)
            && SFixMath.InRange(position.y, -halfWidth, halfWidth);
    }
}
