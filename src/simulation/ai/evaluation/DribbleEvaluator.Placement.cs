namespace Simulation;

// Maps positions in the formation to the pitch, and aims shots.
public static partial class DribbleEvaluator
{
    /// <summary>Maps a player's formation position to the area from min to max, then moves it towards the ball and a reference
    /// point. `endPush`: 0 moves the middle of the formation towards its back end, 1 towards its front; `endWeight` says how
    /// far.</summary>
    public static FixVector3 ComputeZoneTargetPosition(MatchSimulation match, MatchPlayer player, long xMin, long xMax, long yMin,
        long yMax, long ballX, SFix xPull, long ballY, SFix yPull, FixVector3 reference, SFix referenceWeight, SFix endPush,
        SFix endWeight, bool useAssignedEntry)
    {
        long side = player.GetTeam().GetDefendedSide();
        var formationPosition = FixVector3.FromSVector3(
            (useAssignedEntry ? player.GetAssignedFormationEntry() : player.GetFormationEntry()).position);
        long depth = formationPosition.x;
        if (endWeight > SFix.kZero)
        {
            SFix central = SFix.FromInt(SFixMath.ClampLong(10000 - Math.Abs(12 * depth) / 10, 0, 10000)) / 10000;
            SFix push = endWeight * SFixMath.SineEaseBlend(central, SFix.kOne);
            depth = (long)(SFix.FromInt(depth) * (SFix.kOne - push) + (2 * endPush - 1) * push * 10000);
        }

        long width = xMax - xMin, height = yMax - yMin;
        long y = SFixMath.ClampLong(yMin + (-side * (formationPosition.y * 4 / 3) / 2 + 5000) * height / 10000, yMin, yMax);
        long x = xMin + (depth / 2 + 5000) * width / 10000;
        var mapped = new FixVector3(x, y, formationPosition.z);

        if (width != 0 && xPull > SFix.kZero)
        {
            SFix near = Nearness(ballX, x, width);
            SFix pull = xPull * SFix.Pow(SFix.kHalf - SFix.kHalf * SFix.Cos(near * SFix.kPi), SFix.kDotEight);
            x = Blend(x, ballX, pull);
        }
        if (height != 0 && yPull > SFix.kZero)
        {
            SFix ballWidth = SFix.FromInt(Math.Abs(ballY)) / match.Defines.pitchHalfHL;
            y = Blend(y, ballY, yPull * Nearness(ballY, y, height) * (SFix.kDotTwo + SFix.kDotEight * ballWidth));
        }

        var target = new FixVector3(x, y, formationPosition.z);
        if (referenceWeight <= SFix.kZero) return target;
        SFix away = SFix.FromInt(FixVector3.Scale(reference - mapped, new(10000, 8000, 0)).Magnitude()) / 500000;
        if (away >= SFix.kOne) return target;
        // A reference about 7 m away attracts most.
        SFix weight = SFixMath.SineEaseBlend(SFix.kOne - away, SFix.kDotThree) + SFix.kDotOne
            * (SFix.kOne - SFixMath.InverseLerp(SFix.Abs(away - new SFix(15, 100)), SFix.kZero, SFix.kOneFourth));
        weight = SFix.Clamp(weight, SFix.kZero, SFix.kOne) * referenceWeight * (SFix.kOne - away);
        long referenceY = (long)(SFix.FromInt(reference.y) * SFix.kDotSeven + SFix.FromInt(y) * SFix.kDotThree);
        return target * (SFix.kOne - weight) + reference.WithY(referenceY) * weight;

        // 1 when both are level, 0 when they are at least the length of the area apart.
        static SFix Nearness(long ball, long own, long band) =>
            SFix.kOne - SFix.Clamp(SFix.FromInt(Math.Abs(ball - own)) / Math.Abs(band), SFix.kZero, SFix.kOne);

        static long Blend(long from, long to, SFix weight) =>
            (long)(SFix.FromInt(from) * (SFix.kOne - weight) + SFix.FromInt(to) * weight);
    }

    /// <summary>The direction of a shot, as a unit vector. The user's or AI's aim is moved towards a point in the goal that
    /// depends on the shooter's skill, as far as `autoDirection` allows.</summary>
    public static FixVector3 ComputeShotDirection(MatchPlayer player, PlayerCommand command)
    {
        var match = player.GetMatch();
        var team = player.GetTeam();
        long side = team.GetDefendedSide();
        var goal = team.AttackedGoal;
        var aim = command.kickMotion.aimDirection;
        var position = player.GetPosition() + player.GetVelocity() * new SFix(12, 100);
        var toGoal = (goal - position).NormalizedOr(default);

        // How far the aim is off the middle of the goal, relative to the post on that side.
        SFix angle = toGoal.AngleTo(aim);
        var post = goal.WithY(SFixMath.Sign(angle) * side * match.Defines.goalHalfWidthL);
        SFix postAngle = SFix.Abs(toGoal.AngleTo((post - position).NormalizedOr(default)));
        SFix offset = angle / (6 * postAngle);
        if (team.IsUserTeam())
        {
            // Good shooters never shoot straight at the goalkeeper.
            SFix inaccuracy = SFix.kOne - player.GetStat(PlayerProperty.TechShot);
            SFix accuracy = SFix.kOne - SFixMath.InverseLerp(inaccuracy, SFix.kZero, SFix.kHalf);
            SFix minOffset = SFix.kDotSix * SFix.Pow(accuracy, SFix.kHalf);
            offset = offset > SFix.kZero
                ? SFix.Clamp(offset, minOffset, SFix.kDotSeven) : SFix.Clamp(offset, -SFix.kDotSeven, -minOffset);
        }

        SFix aimOffset =
            SFix.Pow(SFix.Abs(offset), SFix.kDotSeven) * SFixMath.Sign(offset) * player.GetStat(PlayerProperty.SpecialShotAngle);
        long y = (long)(aimOffset * match.Options.GoalWidth / 2 * 9 / 10 * side);
        var toTarget = (goal.WithY(y) - position).NormalizedOr(default);
        SFix assist = command.kickMotion.autoDirection;
        return (aim * (SFix.kOne - assist) + toTarget * assist).NormalizedOr(aim);
    }
}
