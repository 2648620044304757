namespace Simulation;

// Maps positions in the formation to the pitch.
public static partial class DribbleEvaluator
{
    /// <summary>Returns where a player's formation position lies in `area`, shifted by the area's pulls. `useAssigned`: uses the
    /// position that he currently fills, instead of his own.</summary>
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
        // The closer the focus, the stronger it attracts. The second term is a small bonus for distances around 7.5 m.
        SFix weight = SFixMath.SineEaseBlend(SFix.kOne - away, SFix.kDotThree) + SFix.kDotOne
            * (SFix.kOne - SFixMath.InverseLerp(SFix.Abs(away - new SFix(15, 100)), SFix.kZero, SFix.kOneFourth));
        weight = SFix.Clamp(weight, SFix.kZero, SFix.kOne) * area.focusPull * (SFix.kOne - away);
        long focusY = (long)(SFix.FromInt(area.focus.y) * SFix.kDotSeven + SFix.FromInt(y) * SFix.kDotThree);
        return target * (SFix.kOne - weight) + area.focus.WithY(focusY) * weight;

        // 1 when `own` is on the line, 0 when it is at least `range` away.
        static SFix Nearness(long line, long own, long range) =>
            SFix.kOne - SFix.Clamp(SFix.FromInt(Math.Abs(line - own)) / Math.Abs(range), SFix.kZero, SFix.kOne);

        static long Blend(long from, long to, SFix weight) =>
            (long)(SFix.FromInt(from) * (SFix.kOne - weight) + SFix.FromInt(to) * weight);
    }
}
