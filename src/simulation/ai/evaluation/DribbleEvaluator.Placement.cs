namespace Simulation;

// Maps positions in the formation to the pitch, and aims shots.
public static partial class DribbleEvaluator
{
    /// <summary>Maps a player's formation position to the area, then applies its pulls. `useAssigned`: uses the position that he
    /// currently fills, instead of his own.</summary>
    public static FixVector3 ComputeZoneTargetPosition(MatchPlayer player, in FormationArea area, bool useAssigned = false)
    {
        long side = player.GetTeam().GetDefendedSide();
        var formationPosition = FixVector3.FromSVector3(
            (useAssigned ? player.GetAssignedFormationEntry() : player.GetFormationEntry()).position);
        long depth = formationPosition.x;
        if (area.middlePull > SFix.kZero)
        {
            SFix central = SFix.FromInt(SFixMath.ClampLong(10000 - Math.Abs(12 * depth) / 10, 0, 10000)) / 10000;
            SFix push = area.middlePull * SFixMath.SineEaseBlend(central, SFix.kOne);
            depth = (long)(SFix.FromInt(depth) * (SFix.kOne - push) + (2 * area.middleTarget - 1) * push * 10000);
        }

        long depthRange = area.front - area.back, width = area.high - area.low;
        long y = SFixMath.ClampLong(area.low + (-side * (formationPosition.y * 4 / 3) / 2 + 5000) * width / 10000, area.low,
            area.high);
        long x = area.back + (depth / 2 + 5000) * depthRange / 10000;
        var mapped = new FixVector3(x, y, formationPosition.z);

        if (depthRange != 0 && area.depthPull > SFix.kZero)
        {
            SFix near = Nearness(area.depthPoint, x, depthRange);
            SFix pull = area.depthPull * SFix.Pow(SFix.kHalf - SFix.kHalf * SFix.Cos(near * SFix.kPi), SFix.kDotEight);
            x = Blend(x, area.depthPoint, pull);
        }
        if (width != 0 && area.lateralPull > SFix.kZero)
        {
            SFix aside = SFix.FromInt(Math.Abs(area.lateralPoint)) / player.GetMatch().Defines.pitchHalfHL;
            y = Blend(y, area.lateralPoint,
                area.lateralPull * Nearness(area.lateralPoint, y, width) * (SFix.kDotTwo + SFix.kDotEight * aside));
        }

        var target = new FixVector3(x, y, formationPosition.z);
        if (area.focusPull <= SFix.kZero) return target;
        SFix away = SFix.FromInt(FixVector3.Scale(area.focus - mapped, new(10000, 8000, 0)).Magnitude()) / 500000;
        if (away >= SFix.kOne) return target;
        // A focus about 7 m away attracts most.
        SFix weight = SFixMath.SineEaseBlend(SFix.kOne - away, SFix.kDotThree) + SFix.kDotOne
            * (SFix.kOne - SFixMath.InverseLerp(SFix.Abs(away - new SFix(15, 100)), SFix.kZero, SFix.kOneFourth));
        weight = SFix.Clamp(weight, SFix.kZero, SFix.kOne) * area.focusPull * (SFix.kOne - away);
        long focusY = (long)(SFix.FromInt(area.focus.y) * SFix.kDotSeven + SFix.FromInt(y) * SFix.kDotThree);
        return target * (SFix.kOne - weight) + area.focus.WithY(focusY) * weight;

        // 1 when both are level, 0 when they are at least the length of the area apart.
        static SFix Nearness(long line, long own, long range) =>
            SFix.kOne - SFix.Clamp(SFix.FromInt(Math.Abs(line - own)) / Math.Abs(range), SFix.kZero, SFix.kOne);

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
