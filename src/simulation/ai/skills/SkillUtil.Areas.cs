namespace Simulation;

public static partial class SkillUtil
{
    /// <summary>Adds all players of a team inside a rectangle. `parameters`: [kind of start point, kind of end point, width in
    /// cm, maximum length in cm].</summary>
    static void SelectInRectangle(MatchPlayer player, MatchTeam team, List<MatchPlayer> targets, ReadOnlySpan<int> parameters)
    {
        FixVector3 start = default, end = default;
        GetRectPointsByAreaParam(player, parameters, ref start, ref end);
        SFix halfWidth = SFix.FromInt(GetOrZero(parameters, 2) * 10000L / 200);
        var candidates = player.GetMatch().Scratch.candidatePlayers;
        candidates.Clear();
        team.AddActivePlayers(candidates);
        candidates.Remove(player);
        RemoveOutsideBox(candidates, start, end, halfWidth);
        foreach (var other in candidates)
            if (IsInRectArea(other.GetPosition(), start, end, halfWidth)) targets.Add(other);
    }

    /// <summary>Removes players who are far away from the line between `a` and `b`. This quick check comes first, since
    /// `IsInRectArea` is slow.</summary>
    static void RemoveOutsideBox(List<MatchPlayer> players, FixVector3 a, FixVector3 b, SFix halfWidth)
    {
        long margin = (long)halfWidth;
        for (int i = players.Count - 1; i >= 0; i--)
        {
            var at = players[i].GetPosition();
            if (at.x < Math.Min(a.x, b.x) - margin || at.x > Math.Max(a.x, b.x) + margin
                || at.y < Math.Min(a.y, b.y) - margin || at.y > Math.Max(a.y, b.y) + margin) players.RemoveAt(i);
        }
    }

    /// <summary>Calculates the start and end point of the line along the middle of a skill's rectangle. An end point that does
    /// not exist is replaced by the centre spot.</summary>
    static void GetRectPointsByAreaParam(MatchPlayer player, ReadOnlySpan<int> parameters, ref FixVector3 start,
        ref FixVector3 end)
    {
        var team = player.GetTeam();
        var match = player.GetMatch();
        if (GetOrZero(parameters, 0) == 1) start = player.GetPosition();
        // Unsupported kind of start point.
        else MatchDebugLog.Log("SkillUtil GetRectPointsByAreaParam 起点类型{0}缺少逻辑", GetOrZero(parameters, 0));

        long length = GetOrZero(parameters, 3) * 10000L / 100;
        end = default;
        switch (GetOrZero(parameters, 1))
        {
            case 1:
                end = match.Defines.goalLineCenterPos * team.GetAttackDirection();
                break;
            case 2:
                if (team.GetOpponent().FindGoalkeeper() is { } keeper) end = keeper.GetPosition();
                else MatchDebugLog.Log("没有找到对方队伍门将 Error"); // no opposing keeper
                break;
            case 3:
                if (team.GetSameGroupPartner(player) is { } receiver) end = receiver.GetPosition();
                else MatchDebugLog.Log("没有找到接球者 Error"); // no receiver found
                break;
            case 4:
                end = start.Extend(length);
                return;
            case 5:
                end = start.Extend(-length);
                return;
            case 6:
                if (match.GetPossessionPlayer() is { } holder && holder.GetTeam() != team) end = holder.GetPosition();
                else MatchDebugLog.Log("没有找到对方持球者"); // no opponent on the ball
                break;
            default:
                // Unsupported kind of end point.
                MatchDebugLog.Log("SkillUtil GetRectPointsByAreaParam 终点类型{0}缺少逻辑", GetOrZero(parameters, 1));
                break;
        }
        var toEnd = end - start;
        long distance = toEnd.Magnitude();
        if (distance >= length) end = start + toEnd * new SFix((int)length, (int)distance);
    }

    /// <summary>Whether a point is inside the rectangle around the line from a to b, seen from above. Its edges do not count.
    /// `halfWidth`: 10000 = 1 m.</summary>
    public static bool IsInRectArea(FixVector3 point, FixVector3 a, FixVector3 b, SFix halfWidth)
    {
        SFix across = (b - a).HeadingAngle() + SFix.kDotFive * SFix.kPi;
        SFix sin = halfWidth * SFix.Sin(across), cos = halfWidth * SFix.Cos(across);
        var c1 = Corner(a, -cos, -sin);
        var c2 = Corner(a, cos, sin);
        var c3 = Corner(b, cos, sin);
        var c4 = Corner(b, -cos, -sin);
        return SameSide(Turn(point - c1, c2 - c1), Turn(point - c3, c4 - c3))
            && SameSide(Turn(point - c2, c3 - c2), Turn(point - c4, c1 - c4));

        static FixVector3 Corner(FixVector3 at, SFix x, SFix y) =>
            new((long)(SFix.FromInt(at.x) + x), (long)(SFix.FromInt(at.y) + y), 0);
        static long Turn(FixVector3 u, FixVector3 v) => FixVector3.Cross(u, v).z;
        static bool SameSide(long a, long b) => a > 0 && b > 0 || a < 0 && b < 0;
    }

    /// <summary>Adds players in one half of the pitch. `half` 1: the half that the player's team attacks, otherwise its own.
    /// `target`: a `SkillTargetSide`. Also removes players in the other half who were already in the list.</summary>
    public static void GetPlayerInArea(MatchPlayer player, List<MatchPlayer> targets, int half, int target)
    {
        var team = player.GetTeam();
        switch ((SkillTargetSide)target)
        {
            case SkillTargetSide.Opponent: team.GetOpponent().AddActivePlayers(targets); break;
            case SkillTargetSide.teamMate: team.AddActivePlayers(targets); break;
            case SkillTargetSide.own: targets.Add(player); break;
            default: MatchDebugLog.Log("SkillUtil GetPlayerInArea No targetType {0}", target); break;
        }

        int side = half == 1 ? -team.GetDefendedSide() : team.GetDefendedSide();
        for (int i = targets.Count - 1; i >= 0; i--)
            if (side * targets[i].GetPosition().x <= 0) targets.RemoveAt(i);
    }

    /// <summary>Adds players within `radius` m (0: any distance) and within a cone of `cone` degrees around the direction in
    /// which `player` runs. `kind`: 2 his team, 3 the opponents, 4 the opponent on the ball. Also removes players outside the
    /// cone who were already in the list.</summary>
    public static void GetPlayersInFront(MatchPlayer player, List<MatchPlayer> targets, int kind, int radius, int cone) =>
        CollectInCone(player, targets, kind, radius, cone, false);

    /// <summary>Adds players as `GetPlayersInFront` does or, if `where` is 1, players behind `player`.</summary>
    public static void GetPlayersInFrontOrBehind(MatchPlayer player, List<MatchPlayer> targets, int kind, int where,
        int radius, int cone) =>
        CollectInCone(player, targets, kind, radius, cone, where == 1);

    static void CollectInCone(MatchPlayer player, List<MatchPlayer> targets, int kind, int radius, int cone, bool behind)
    {
        var team = player.GetTeam();
        var position = player.GetPosition();
        if (kind is (int)SkillTargetSide.Opponent or (int)SkillTargetSide.teamMate)
            DribbleEvaluator.CollectTeamPlayersInRange(targets,
                kind == (int)SkillTargetSide.Opponent ? team.GetOpponent() : team, position, radius);
        else if (kind == 4 && player.GetMatch().GetPossessionPlayer() is { } holder && holder.GetTeam() != team)
            targets.Add(holder);
        if (cone == 360) return;

        SFix degreesPerRadian = SFix.FromInt(180) / SFix.kPi;
        var ahead = player.GetFacing();
        for (int i = targets.Count - 1; i >= 0; i--)
        {
            var toTarget = behind ? position - targets[i].GetPosition() : targets[i].GetPosition() - position;
            long along = toTarget.x * ahead.x + toTarget.y * ahead.y, aside = toTarget.x * ahead.y - toTarget.y * ahead.x;
            SFix angle = SFixMath.Wrap(-SFix.kPi, SFix.kPi, -(SFix.FromInt(SFixMath.Atan2Raw(aside, along)) / 10000));
            if (SFix.Abs(angle * degreesPerRadian * 2) > SFix.FromInt(cone)) targets.RemoveAt(i);
        }
    }

    public static bool IsWithinRadius(MatchPlayer a, MatchPlayer b, SFix radius) =>
        a.GetPositionSVector().GetDistanceSquare(b.GetPositionSVector()) <= radius * radius;
}
