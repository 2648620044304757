namespace Simulation;

// Where the offside line, the crossing zones and the goal are, and where there is space.
public static partial class DribbleEvaluator
{
    /// <summary>Returns the x of the offside line in `lookAheadMs` ms: level with the second-last player of `team`, or with the
    /// ball if it is nearer to the goal. Never beyond the halfway line.</summary>
    public static long ComputeOffsideLineX(MatchSimulation match, MatchThreadedEvaluator evaluator, int team, int lookAheadMs)
    {
        long side = match.GetTeam(team)!.GetDefendedSide();
        // The deepest player, usually the goalkeeper, does not count. The next one defines the line.
        long deepest = long.MinValue, line = 0;
        for (int i = 0; i < evaluator.PlayerCount; i++)
        {
            if (!evaluator.IsPlayingFor(i, team)) continue;
            var image = evaluator.GetImage(i);
            long depth = side * (image.Position.x + lookAheadMs * image.Velocity.x / 1000);
            if (depth > deepest)
            {
                if (deepest > line) line = deepest;
                deepest = depth;
            }
            else if (depth > line)
            {
                line = depth;
            }
        }
        line = Math.Max(line, side * evaluator.GetPredictedPosition(0, null).x);
        long end = match.Defines.pitchHalfWL;
        return side * SFixMath.ClampLong(line, -end, end);
    }

    /// <summary>Determines in which crossing zone the team's controlled player stands: 1 or 2 as defined in the AI configuration,
    /// 0 for neither.</summary>
    public static int UpdateCrossZone(MatchTeam team)
    {
        var position = team.GetControlledPlayer().GetPosition();
        long ahead = -team.GetDefendedSide() * position.x;
        var zones = team.GetMatch().Tables.GetAIConfigByID(1);
        return team.CrossZone = zones == null ? 0
            : Contains(zones.CrossZoneA1, ahead, position.y) ? 1
            : Contains(zones.CrossZoneA2, ahead, position.y) ? 2
            : 0;

        // `crossZoneBounds`: two corners in metres, as x1, y1, x2, y2.
        static bool Contains(List<int> crossZoneBounds, long x, long y) => crossZoneBounds.Count >= 4
            && IsBetween(x, crossZoneBounds[0], crossZoneBounds[2]) && IsBetween(y, crossZoneBounds[1], crossZoneBounds[3]);

        static bool IsBetween(long value, long a, long b) =>
            value > Math.Min(a, b) * 10000 && value < Math.Max(a, b) * 10000;
    }

    /// <summary>Whether the straight line from a to b enters the goal at this end of the pitch (-1 or 1).</summary>
    public static bool PathCrossesGoalMouth(MatchSimulation match, FixVector3 a, FixVector3 b, int side)
    {
        var defines = match.Defines;
        if (a.z >= defines.goalHeightL) return false;
        var path = match.Scratch.shotPath;
        path.SetPoint(0, a.FlattenZ());
        path.SetPoint(1, b.FlattenZ());
        long across = path.IntersectLines(match.Goals.GetEndLine(side)).y;
        if (Math.Abs(across) >= defines.goalHalfWidthL) return false;
        path.SetPoint(0, new(a.x, a.z, 0));
        path.SetPoint(1, new(b.x, b.z, 0));
        return Math.Abs(path.IntersectLines(match.Goals.GetGoalLineProfile(side)).y) < defines.goalHeightL;
    }

    /// <summary>Number of opponents at a point from which it counts as fully crowded.</summary>
    static readonly SFix opennessNormaliser = new(5, 2);

    /// <summary>Returns how free a point is of the team's opponents, from 0 to 1. At 1, none of them gets within `radius` metres
    /// if they run straight to it for `time` seconds.</summary>
    public static SFix ComputeOpenness(MatchThreadedEvaluator evaluator, int team, FixVector3 point, SFix radius,
        SFix time, bool includeKeeper)
    {
        SFix runTime = SFix.Clamp(time - SFix.kDotTwo, SFix.kZero, 1000);
        long maxDistance = radius.FromMetres();
        // Players who are further away than `far` do not get within the radius. This quick check applies to most of them.
        const long margin = 100;
        long far = maxDistance + (long)(runTime * 80000) + margin;
        SFix outside = SFix.kOne - maxDistance.ToMetres() / radius;
        SFix sum = default;
        for (int i = 0; i < evaluator.PlayerCount; i++)
        {
            if (!evaluator.IsPlayingFor(i, 1 - team, includeKeeper)) continue;
            if (evaluator.IsCertainlyBeyond(i, point, far))
            {
                sum += outside;
                continue;
            }
            var image = evaluator.GetImage(i);
            var toPoint = point - (image.Position + image.Velocity * SFix.kDotTwo);
            var run = toPoint.NormalizedOr(default) * 8 * runTime;
            long left = run.SqrMagnitude() >= toPoint.SqrMagnitude() ? 0 : (toPoint - run).Magnitude();
            sum += SFix.kOne - Math.Min(left, maxDistance).ToMetres() / radius;
        }
        return SFix.kOne - SFixMath.InverseLerp(sum, SFix.kZero, opennessNormaliser);
    }
}
