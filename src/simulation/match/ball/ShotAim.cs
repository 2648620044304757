namespace Simulation;

/// <summary>Where a shot goes: its direction, and how high it rises.</summary>
static class ShotAim
{
    /// <summary>Whether the player shoots like an AI player. On small pitches everybody shoots like a user.</summary>
    public static bool IsLikeAi(MatchSimulation match, MatchPlayer player) =>
        !player.HeldBySlot && !match.Options.IsSmallPitch;

    /// <summary>Returns how well the player shoots: his technique with the foot, or for a header mostly with the head.</summary>
    public static SFix GetSkill(MatchPlayer player)
    {
        SFix shot = player.GetStat(PlayerProperty.TechShot);
        return player.IsPlayingHeaderClip()
            ? shot * SFix.kDotFour + player.GetStat(PlayerProperty.TechHeader) * SFix.kDotSix
            : shot;
    }

    // Direction

    /// <summary>Returns the horizontal velocity of a shot with the speed `power`. It is aimed between the centre of the goal and
    /// the post on the side of the input, and sometimes goes wide. `error`: how inaccurate the kick is, from 0 to 1.</summary>
    public static FixVector3 GetShotDirection(MatchSimulation match, MatchPlayer player, SFix error, SFix power,
        ClipPlayback playback)
    {
        MatchTeam team = player.GetTeam();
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

        // Where the ball crosses the goal line, from the centre of the goal (0) to the post (1) and beyond.
        SFix placement;
        if (match.Lesson.ShotsAlwaysScore) placement = SFix.kDotTwo;
        else if (match.IsTaking(SetPieceType.Penalty)) placement = PlacePenalty(match, player, sideAngle);
        // A free kick over the wall aims for a corner of the goal, or just misses it.
        else if (match.IsTaking(SetPieceType.FreeKick)) placement = match.Random.Random(SFix.kDotSeven, new SFix(107, 100));
        else
        {
            SFix missChance = error * SFixMath.InverseLerp(sideAngle, SFix.kHalf, SFix.kPi) / GetSkill(player) / 5;
            if (match.Random.Random(0, 1) < missChance)
                return toPost.RotateXY(match.Random.Random(SFix.kDotTwo, SFix.kDotFour) * -turn) * power;
            placement = PlaceShot(match, player, playback, error, FixVector3.Distance(ball, post), out bool picksPost);
            if (picksPost && IsCoveredByKeeper(team, ball, turn * side))
                toPost = (post.WithY(-post.y) - ball).NormalizedOr(default);
        }
        return (toCentre * (SFix.kOne - placement) + toPost * placement) * power;
    }

    static SFix PlacePenalty(MatchSimulation match, MatchPlayer player, SFix sideAngle)
    {
        SFix maxRandom = SFix.Max(SFix.kDotThree / GetSkill(player), SFix.kDotOne + SFix.kEpsilon);
        // In a small goal the goalkeeper covers everything but the corners.
        SFix minPlacement = match.Options.IsSmallPitch ? SFix.kDotThree : new SFix(19, 100);
        // Input at a right angle means the corner of the goal, not the stands.
        return minPlacement + SFix.Min(sideAngle, SFix.kPiOver2 / 2) / 3 + match.Random.Random(SFix.kDotOne, maxRandom);
    }

    /// <summary>Returns where a shot crosses the goal line, from the centre of the goal (0) to the post (1) and beyond.
    /// `picksPost`: whether the player prefers the post that the goalkeeper leaves open.</summary>
    static SFix PlaceShot(MatchSimulation match, MatchPlayer player, ClipPlayback playback, SFix error, long distance,
        out bool picksPost)
    {
        SFix placement = SFix.kHalf;
        if (player.GetTeam().GetOpponent().FindGoalkeeper() is { } keeper)
        {
            SFix duel = (SFix.kOne - error) * GetSkill(player) / keeper.GetStat(PlayerProperty.KeeperCatch);
            placement = SFixMath.InverseLerp(duel, SFix.kDotSeven, new SFix(13, 10)) * SFix.kDotSeven
                + match.Random.Random(0, SFix.kDotTwo);
        }
        if (playback.command.specialMoves.IsShot() && player.Skills.GrantedShotAim != ShotAimMode.None)
        {
            picksPost = player.Skills.GrantedShotAim == ShotAimMode.BestShotAngle;
            return new SFix(player.Skills.GrantedShotOffset, 100) + match.Random.Random(-SFix.kDotTwo, SFix.kDotTwo) * error;
        }

        placement *= player.GetStat(PlayerProperty.SpecialShotAngle);
        bool isHeader = player.IsPlayingHeaderClip();
        SFix farOut = SFixMath.InverseLerpLong(distance, 150000, 300000);
        picksPost = IsLikeAi(match, player);
        if (picksPost)
        {
            var habits = ShotHabits.Of(match);
            return Scatter(match.Random, placement, isHeader ? habits.WideHeaderChance : habits.WideShotChance + farOut / 2);
        }
        // Users' headers rarely find a corner of the goal.
        if (player.HeldBySlot && isHeader) placement *= SFix.kDotThree;
        // From outside the box, many shots go past the post.
        return placement + farOut * match.Random.Random(0, 1);
    }

    /// <summary>Returns where an AI player's shot crosses the goal line: either inside the post or clearly past it, so that
    /// hardly any hits the post.</summary>
    static SFix Scatter(SimRandom random, SFix placement, SFix missChance)
    {
        if (random.Random(0, 1) < missChance) return random.Random(new SFix(115, 100), new SFix(18, 10));
        SFix insidePost = random.Random(SFix.kDotEight, SFix.kDotNine);
        return SFix.Min(new SFix(55, 100) + placement * SFix.kDotFour + random.Random(0, SFix.kDotThree), insidePost);
    }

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

    // Height

    /// <summary>Returns the elevation of a shot in radians. `speed`: speed of the ball in m/s; `force`: from 0 to 1.</summary>
    public static SFix GetElevation(MatchSimulation match, MatchPlayer player, SFix speed, SFix force, bool isSkillShot)
    {
        // Users control the height by how long they hold the button, and free kicks and penalties have heights of their own.
        bool aims = IsLikeAi(match, player) && !isSkillShot && !match.Lesson.ShotsAlwaysScore && !player.IsPlayingHeaderClip()
            && !match.IsTaking(SetPieceType.Penalty) && !match.IsTaking(SetPieceType.FreeKick);
        return aims ? GetAimedElevation(match, player, speed) : GetElevationByForce(match, player, force, isSkillShot);
    }

    /// <summary>Returns the elevation of a shot by an AI player. He aims for the top of the goal, where goalkeepers rarely reach:
    /// many shots fly over the bar, but hardly any hits it. Against users he is more accurate the higher the
    /// difficulty.</summary>
    static SFix GetAimedElevation(MatchSimulation match, MatchPlayer player, SFix speed)
    {
        SFix halfGravity = new(49, 10), minSpeed = 5, dragFactor = new(12, 1000), barBottom = new(21, 10), barGap = SFix.kOne;
        long toGoal = FixVector3.Distance(match.GetBall().PredictL(0).FlattenZ(), player.GetTeam().AttackedGoal);
        SFix distance = SFix.Max(toGoal.ToMetres(), SFix.kOne);
        // Air drag slows the ball, the more the further it flies.
        SFix time = distance * (SFix.kOne + distance * dragFactor) / SFix.Max(speed, minSpeed);
        SFix coolness = player.GetTeam().IsUserTeam() ? SFix.kZero : match.Difficulty.ShotAccuracy;
        var (minLift, maxLift) = ShotHabits.Of(match).RandomHeight;
        SFix height = player.GetStat(PlayerProperty.SpecialShotHeight) + match.Random.Random(minLift, maxLift - coolness);
        if (height > barBottom) height += barGap;
        return SFix.Atan((height + time * time * halfGravity) / distance);
    }

    /// <summary>Returns the elevation of a shot by its force. The further away and the harder, the higher it rises. Skill shots
    /// stay under the bar.</summary>
    static SFix GetElevationByForce(MatchSimulation match, MatchPlayer player, SFix force, bool isSkillShot)
    {
        const long fullHeightDistance = 200000;
        long distance = (player.GetTeam().AttackedGoal - player.GetPosition()).Magnitude();
        if (distance < 1) return SFix.kPiOver2;

        // Gentle shots rise steeply with their force, hard ones more slowly, and the hardest ones steeply again.
        SFix gentle = SFix.kDotThree, hardest = SFix.kDotNine, slowly = new(15, 10);
        SFix steeply = SFix.kDotSeven * (player.GetStat(PlayerProperty.PhyShotPower) / SFix.kDotEight);
        SFix rise = SFix.Pow(SFix.Min(force, gentle), steeply);
        if (force > hardest) rise += SFix.Pow(SFix.kDotSix, slowly) + SFix.Pow(force - hardest, steeply);
        else if (force > gentle) rise += SFix.Pow(force - gentle, slowly);

        // Heights at the goal in metres
        SFix maxHeight = SFix.Clamp(SFix.FromInt(distance) / (match.Options.PitchWidth / 2) * 12, 5, 12);
        SFix height = SFix.Clamp(rise * maxHeight, 1, maxHeight) * SFix.Clamp(SFix.FromInt(distance) / fullHeightDistance, 0, 1)
            + player.GetStat(PlayerProperty.SpecialShotHeight);
        if (match.Lesson.ShotsAlwaysScore || isSkillShot) height = SFix.Min(height, SFix.kOneAndHalf);
        return SFix.Atan(SFix.Max(height, 0) / (distance / 10000));
    }
}
