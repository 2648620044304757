namespace Simulation;

/// <summary>Shots and headers: their power, height and accuracy.</summary>
public static partial class BallBodyContact
{
    /// <summary>Velocity of a shot. The order of the random draws is part of the deterministic result.</summary>
    public static SVector3 ComputeKick(MatchSimulation match, MatchPlayer player, ClipPlayback playback,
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
        bool isPowerShot = (playback.command.specialMoves & SpecialMoveCommand.PowerShot) != 0;
        SFix error = GetKickError(runFit, runSpeed, positionOffset, ballSpeed, ref restraint, player, isPowerShot);
        bool isSkillShot = playback.command.specialMoves.IsShot();
        SFix elevation = ChoosesHeight(match, player, isSkillShot)
            ? GetAimedElevation(match, player, power) : GetElevation(match, player, restraint, isSkillShot);
        if (match.GetBall().PredictL(0).z > 15000)
        {
            elevation = -elevation;
            if (SFix.Abs(player.GetPositionSVector().x) < match.Defines.pitchHalfW - 15) power *= SFix.kDotThree;
        }

        int side = match.GetTeam(player.GetTeamIndex())!.GetDefendedSide();
        FixVector3 velocity = GetShotDirection(match, player, error, power, playback).FlattenZ().RotateXZ(elevation * side);
        ApplyHeaderScatter(ref velocity, player);

        SFix noise = SFix.kDotThree + error * SFix.kDotSeven;
        spinX = SFix.FromInt(-kick.kickDirection.y) / 10000 * 20 + match.Random.RandomFixRange(-10, 10) * noise;
        spinY = SFix.FromInt(-kick.kickDirection.x) / 10000 * 20 + match.Random.RandomFixRange(-10, 10) * noise;

        SFix curve = state.facing.AngleTo(velocity) / SFix.kPi;
        if (SFix.Abs(curve) > SFix.kHalf) curve = (SFix.kOne - SFix.Abs(curve)) * SFixMath.Sign(curve);
        curve *= SFix.kOneFourth;
        SFix outwardFactor = SFix.kOne;
        if ((playback.command.specialMoves & SpecialMoveCommand.SwervingShot) != 0)
        {
            // A swerving shot bends back to its target: the longer its path, the further outside it starts.
            const long usualDistance = 250000;
            long distance = (player.GetTeam().AttackedGoal - player.GetPosition()).Magnitude();
            outwardFactor = SFix.Min(SFix.FromInt(distance) / usualDistance, SFix.kOneAndHalf);
            curve = SFix.kOneFourth * SFixMath.SignLong(player.GetPosition().y) * side;
        }
        if (CompensatesCurve(match, player)) outwardFactor = SFix.kZero;
        SFix speed = SFixMath.InverseLerp(SFix.FromInt(velocity.Magnitude()), 0, 70);
        velocity = velocity.RotateXY(curve * outwardFactor * (SFix.kDotFour + SFix.kDotSix * speed));
        spinZ = curve * -420 + match.Random.RandomFixRange(-20, 20) * SFix.kDotSeven;
        return velocity.ToSVector3();
    }

    /// <summary>Whether the player aims against the curve of his shot, so that it ends where he wants it (see
    /// `Ball.CompensateCurve`). Users do so only with free kicks and penalties, and skill shots in open play never do.</summary>
    public static bool CompensatesCurve(MatchSimulation match, MatchPlayer player) =>
        match.IsTaking(SetPieceType.Penalty) || match.IsTaking(SetPieceType.FreeKick)
        || ShootsLikeAi(match, player) && !match.ShotsAlwaysScore && !player.GetPlayback().command.specialMoves.IsShot();

    /// <summary>Whether the player shoots like an AI player. On small pitches everybody shoots like a user.</summary>
    static bool ShootsLikeAi(MatchSimulation match, MatchPlayer player) =>
        !player.IsUserControlled && !match.Options.IsSmallPitch;

    /// <summary>Whether an AI player chooses the height of his shot. Users control it by how long they hold the button, and free
    /// kicks and penalties have heights of their own.</summary>
    static bool ChoosesHeight(MatchSimulation match, MatchPlayer player, bool isSkillShot) =>
        ShootsLikeAi(match, player) && !isSkillShot && !match.ShotsAlwaysScore && !player.IsPlayingHeaderClip()
        && !match.IsTaking(SetPieceType.Penalty) && !match.IsTaking(SetPieceType.FreeKick);

    /// <summary>Elevation of an AI player's shot, in radians. He aims for the top of the goal, where goalkeepers rarely reach:
    /// many shots fly over the bar, but hardly any hits it. Against users he is more accurate the higher the
    /// difficulty.</summary>
    static SFix GetAimedElevation(MatchSimulation match, MatchPlayer player, SFix speed)
    {
        SFix halfGravity = new(49, 10), minSpeed = 5, dragFactor = new(12, 1000), barBottom = new(21, 10), barGap = SFix.kOne;
        SFix distance = SFix.Max(SFix.FromInt(
            FixVector3.Distance(match.GetBall().PredictL(0).FlattenZ(), player.GetTeam().AttackedGoal)) / 10000, SFix.kOne);
        // Air drag slows the ball, the more the further it flies.
        SFix time = distance * (SFix.kOne + distance * dragFactor) / SFix.Max(speed, minSpeed);
        SFix coolness = player.GetTeam().IsUserTeam() ? SFix.kZero : match.Difficulty.Composure;
        var (minLift, maxLift) = ShotHabits.Of(match).RandomHeight;
        SFix height = player.GetStat(PlayerProperty.SpecialShotHeight) + match.Random.Random(minLift, maxLift - coolness);
        if (height > barBottom) height += barGap;
        return SFix.Atan((height + time * time * halfGravity) / distance);
    }

    /// <summary>Elevation in radians: the further away and the harder the shot, the higher it rises. Skill shots stay under the
    /// bar.</summary>
    static SFix GetElevation(MatchSimulation match, MatchPlayer player, SFix restraint, bool isSkillShot)
    {
        long halfPitch = match.Options.PitchWidth / 2;
        long distance = (player.GetTeam().AttackedGoal - player.GetPosition()).Magnitude();
        if (distance < 1) return SFix.kPiOver2;
        SFix distanceFactor = SFix.Clamp(SFix.FromInt(distance) / 200000, 0, 1);
        SFix range = SFix.Clamp(SFix.FromInt(distance) / halfPitch * 12, 5, 12);

        SFix force = SFix.kOne - restraint;
        SFix exponent = SFix.kDotSeven * (player.GetStat(PlayerProperty.PhyShotPower) / SFix.kDotEight);
        SFix rise = SFix.Pow(SFix.Min(force, SFix.kDotThree), exponent);
        if (force > SFix.kDotNine) rise += SFix.Pow(SFix.kDotSix, new SFix(15, 10)) + SFix.Pow(force - SFix.kDotNine, exponent);
        else if (force > SFix.kDotThree) rise += SFix.Pow(force - SFix.kDotThree, new SFix(15, 10));

        SFix goalHeight = SFix.Clamp(rise * range, 1, range) * distanceFactor + player.GetStat(PlayerProperty.SpecialShotHeight);
        if (match.ShotsAlwaysScore || isSkillShot) goalHeight = SFix.Min(goalHeight, SFix.kOneAndHalf);
        return SFix.Atan(SFix.Max(goalHeight, 0) / (distance / 10000));
    }

    /// <summary>Speed of the kick in m/s. It is highest with a run-up at 36 degrees to the ball's direction.</summary>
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
        SFix power = SFix.Clamp(
            (SFix.kDotSeven + SFix.Pow(runFit, SFix.kDotEight) * SFix.kDotThree)
            * (SFix.kDotNine + pace * SFix.kDotOne)
            * (SFix.kDotFour + Balance(positionOffset) * SFix.kDotSix), 0, 1);

        SFix shotPower = player.GetStat(PlayerProperty.PhyShotPower);
        SFix maxPower = SFix.Pow(shotPower, SFix.kDotFour) * 40;
        maxPower *= SFix.kDotSix + SFix.Pow(kick.kickPower, SFix.kDotSeven) * SFix.kDotFour;

        SFix header = player.IsPlayingHeaderClip() ? SFix.kHalf + player.GetStat(PlayerProperty.TechHeader) / 2 : SFix.kOne;
        // AI players head as hard as they can: more headers fly over the bar, and fewer into the goalkeeper's arms.
        if (player.IsPlayingHeaderClip() && !player.IsUserControlled) header *= new SFix(12, 10);
        SFix cap = (shotPower * 15 + 30) * (SFix.kDotOne + playback.anim.Info.MaxKickPower * SFix.kDotNine) * header;
        power = SFix.Clamp(power * maxPower, 0, cap);

        ballSpeedFactor = SFixMath.InverseLerp((runVelocity - ball.GetMovement()).GetLength(), 0, 10);
        return power * (SFix.kOne + ballSpeedFactor * SFix.kDotTwo);
    }

    /// <summary>Error of the kick, from 0 (perfect) to 1. Applies an ease curve to `restraint`, which is 1 minus the requested
    /// power.</summary>
    static SFix GetKickError(SFix runFit, SFix runSpeed, SVector3 positionOffset, SFix ballSpeedFactor, ref SFix restraint,
        MatchPlayer player, bool isPowerShot)
    {
        SFix angle = SFix.Pow(runFit, SFix.kDotEight);
        SFix pace = SFix.kOne - SFixMath.InverseLerp(SFix.Abs(runSpeed - GameDefines.kDribbleVelocity), 0, 4);
        SFix ball = SFix.kOne - ballSpeedFactor * (SFix.kHalf - GetShotSkill(player) * SFix.kHalf);
        restraint = SFixMath.SineEaseBlend(restraint, 1);
        SFix accuracy = restraint <= SFix.kDotOne
            ? SFix.kDotTwo + restraint * SFix.kDotEight
            : SFix.kHalf + restraint * SFix.kHalf;
        if (isPowerShot) accuracy = SFix.Max(accuracy, SFix.kDotSix);
        SFix quality = (SFix.kDotFour + angle * SFix.kDotSix) * (SFix.kDotSeven + pace * SFix.kDotThree)
            * (SFix.kDotThree + Balance(positionOffset) * SFix.kDotSeven) * (SFix.kHalf + ball * SFix.kHalf) * accuracy;
        return SFix.Clamp(SFix.kOne - quality, 0, 1);
    }

    /// <summary>From 1 for a steady body to 0 for one that opponents push about.</summary>
    static SFix Balance(SVector3 positionOffset) =>
        SFix.kOne - SFixMath.InverseLerp(positionOffset.GetLength(), 0, SFix.kDotOne);

    static SFix GetShotSkill(MatchPlayer player)
    {
        SFix shot = player.GetStat(PlayerProperty.TechShot);
        return player.IsPlayingHeaderClip()
            ? shot * SFix.kDotFour + player.GetStat(PlayerProperty.TechHeader) * SFix.kDotSix
            : shot;
    }

    /// <summary>Aims between the centre of the goal and the post on the side of the input, and sometimes wide of it.</summary>
    static FixVector3 GetShotDirection(MatchSimulation match, MatchPlayer player, SFix error, SFix power, ClipPlayback playback)
    {
        MatchTeam team = match.GetTeam(player.GetTeamIndex())!;
        int side = team.GetDefendedSide();
        FixVector3 ball = match.GetBall().PredictL(0);
        FixVector3 toCentre = (team.AttackedGoal - ball).NormalizedOr(default);
        SFix sideAngle = toCentre.AngleTo(playback.command.kickMotion.aimDirection);
        // A central shot would go straight to the goalkeeper, so it goes a little to a random side.
        if (sideAngle == SFix.kZero) sideAngle = SFix.kDotFour * (match.Random.RandomInt(0, 1) * 2 - 1);
        int turn = SFixMath.Sign(sideAngle);
        sideAngle = SFix.Abs(sideAngle);
        FixVector3 post = team.AttackedGoal.WithY(turn * side * match.Defines.goalHalfWidthL);
        FixVector3 toPost = (post - ball).NormalizedOr(default);
        if (match.ShotsAlwaysScore) return Between(SFix.kDotTwo);
        SFix skill = GetShotSkill(player);

        if (match.IsTaking(SetPieceType.Penalty))
        {
            SFix maxRandom = SFix.Max(SFix.kDotThree / skill, SFix.kDotOne + SFix.kEpsilon);
            // In a small goal the goalkeeper covers everything but the corners.
            SFix minShare = match.Options.IsSmallPitch ? SFix.kDotThree : new SFix(19, 100);
            // Input at a right angle means the corner of the goal, not the stands.
            return Between(minShare + SFix.Min(sideAngle, SFix.kPiOver2 / 2) / 3 + match.Random.Random(SFix.kDotOne, maxRandom));
        }
        // A free kick over the wall aims for a corner of the goal, or just misses it.
        if (match.IsTaking(SetPieceType.FreeKick)) return Between(match.Random.Random(SFix.kDotSeven, new SFix(107, 100)));
        SFix missChance = error * SFixMath.InverseLerp(sideAngle, SFix.kHalf, SFix.kPi) / skill / 5;
        if (match.Random.Random(0, 1) < missChance)
            return toPost.RotateXY(match.Random.Random(SFix.kDotTwo, SFix.kDotFour) * -turn) * power;

        SFix placement = SFix.kHalf;
        if (team.GetOpponent().FindGoalkeeper() is { } keeper)
        {
            SFix duel = (SFix.kOne - error) * skill / keeper.GetStat(PlayerProperty.KeeperCatch);
            placement = SFixMath.InverseLerp(duel, SFix.kDotSeven, new SFix(13, 10)) * SFix.kDotSeven
                + match.Random.Random(0, SFix.kDotTwo);
        }
        if (GetSkillShare(player, playback) is { } skillShare)
        {
            if (player.Skills.GrantedShotAim == ShotAimMode.BestShotAngle) AimPastKeeper();
            return Between(skillShare + match.Random.Random(-SFix.kDotTwo, SFix.kDotTwo) * error);
        }
        bool isHeader = player.IsPlayingHeaderClip();
        SFix placed = placement * player.GetStat(PlayerProperty.SpecialShotAngle);
        SFix farOut = SFixMath.InverseLerpLong(FixVector3.Distance(ball, post), 150000, 300000);
        if (ShootsLikeAi(match, player))
        {
            AimPastKeeper();
            var habits = ShotHabits.Of(match);
            SFix wideChance = isHeader ? habits.WideHeaderChance : habits.WideShotChance + farOut / 2;
            return Between(Scatter(match.Random, placed, wideChance));
        }
        // Users' headers rarely find a corner of the goal either.
        SFix headerFactor = player.IsUserControlled && isHeader ? SFix.kDotThree : SFix.kOne;
        // From outside the box, many shots go past the post.
        return Between(placed * headerFactor + farOut * match.Random.Random(0, 1));

        FixVector3 Between(SFix share) => (toCentre * (SFix.kOne - share) + toPost * share) * power;

        void AimPastKeeper()
        {
            if (IsCoveredByKeeper(team, ball, turn * side)) toPost = (post.WithY(-post.y) - ball).NormalizedOr(default);
        }
    }

    /// <summary>Where an AI player's shot crosses the goal line, from the centre of the goal (0) to the post (1) and beyond. It
    /// goes either inside the post or clearly past it: hardly any hits it.</summary>
    static SFix Scatter(SimRandom random, SFix placed, SFix missChance)
    {
        if (random.Random(0, 1) < missChance) return random.Random(new SFix(115, 100), new SFix(18, 10));
        SFix insidePost = random.Random(SFix.kDotEight, SFix.kDotNine);
        return SFix.Min(new SFix(55, 100) + placed * SFix.kDotFour + random.Random(0, SFix.kDotThree), insidePost);
    }

    /// <summary>Where a skill sends the shot, from the centre of the goal (0) to a post (1); `null`: it does not say.</summary>
    static SFix? GetSkillShare(MatchPlayer player, ClipPlayback playback) =>
        !playback.command.specialMoves.IsShot() ? null : player.Skills.GrantedShotAim switch
        {
            ShotAimMode.None => null,
            _ => new SFix(player.Skills.GrantedShotOffset, 100),
        };

    /// <summary>Whether the goalkeeper stands on this side of the line from the ball to the centre of the goal, which leaves the
    /// other side open.</summary>
    static bool IsCoveredByKeeper(MatchTeam team, FixVector3 ball, int side)
    {
        if (team.GetOpponent().FindGoalkeeper() is not { } keeper) return false;
        var position = keeper.GetPosition();
        var goal = team.AttackedGoal;
        long depth = goal.x - ball.x;
        if (depth == 0) return false;
        long lineY = ball.y + (long)(SFix.FromInt(goal.y - ball.y) * (SFix.FromInt(position.x - ball.x) / depth));
        return (position.y - lineY) * side > 0;
    }

    /// <summary>Makes a direct free kick rise over the wall and drop under the bar; the closer the goal, the slower the ball must
    /// be. Too much power or poor technique sends it over the bar. Returns false if the goal is too close or too far.</summary>
    public static bool LiftOverWall(MatchPlayer player, ref FixVector3 velocity, SFix kickPower)
    {
        // The tallest players in the wall are almost 2 m tall, and they jump.
        SFix wallDistance = new(915, 100), wallHeight = new(25, 10), halfGravity = new(49, 10);
        SFix minDistance = 15, maxDistance = 32;
        MatchSimulation match = player.GetMatch();
        FixVector3 ball = match.GetBall().PredictL(0).FlattenZ();
        SFix distance = SFix.FromInt(FixVector3.Distance(ball, player.GetTeam().AttackedGoal)) / 10000;
        if (distance < minDistance || distance > maxDistance) return false;

        SFix flaw = SFix.Clamp(SFix.kOneAndHalf - player.GetStat(PlayerProperty.TechKick), SFix.kDotThree, SFix.kOneAndHalf);
        // Height at the goal without air drag, which lowers it by more than a metre.
        SFix atGoal = SFix.FromInt(3) + kickPower * 2 + match.Random.Random(-flaw, flaw);
        // The heights at the wall and at the goal define the parabola, and with it the time to the wall.
        SFix ratio = distance / wallDistance;
        SFix toWall = SFix.Sqrt(SFix.Max(wallHeight * ratio - atGoal, SFix.kHalf) / (halfGravity * ratio * (ratio - SFix.kOne)));
        SFix speed = wallDistance / toWall, rise = wallHeight / toWall + halfGravity * toWall;
        velocity = (velocity.FlattenZ().NormalizedOr(default) * speed).WithZ((long)(rise * 10000));
        return true;
    }

    /// <summary>An aerial duel costs a header speed and direction. Kicks are not affected.</summary>
    public static void ApplyHeaderScatter(ref FixVector3 velocity, MatchPlayer player)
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
        velocity = direction * speed / 10000;
    }

    /// <summary>Bonus for the passer's team in the aerial duel that follows. Only crosses and set pieces into the box have one;
    /// it is 0 for other passes.</summary>
    public static SFix GetPassQuality(MatchSimulation match, MatchPlayer? passer, MatchPlayer? receiver)
    {
        if (passer == null || receiver == null) return default;
        ClipPlayback playback = passer.GetPlayback();
        SFix pressure = default;
        if (passer.GetOverrideController()?.GetCrossIntent() == 1)
            pressure = -GetPressureError(passer, playback.anim) * SFix.kDotFour;
        else if (!IsSetPieceIntoBox(match, passer, receiver))
            return default;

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
        FixVector3 position = receiver.GetPosition();
        int side = match.GetTeam(passer.GetTeamIndex())!.GetDefendedSide();
        return SFixMath.InRange(-position.x * side, 400000, 530000) && SFixMath.InRange(position.y, -100000, 100000);
    }
}
