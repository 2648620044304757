namespace Simulation;

/// <summary>Geometry that AI and user control share: who is near, who is free, where a pass should go, when a run meets the ball.
/// Results depend only on the arguments and the match; working lists are in the match's scratch. Lengths: 10000 = 1 m, velocities
/// per second.</summary>
public static partial class DribbleEvaluator
{
    /// <summary>The number of opponents at a point that makes it fully crowded.</summary>
    static readonly SFix opennessNormaliser = new(5, 2);

    // Nearest players

    /// <summary>Among equals, the first in the line-up wins.</summary>
    public static MatchPlayer? FindNearestTeamPlayer(MatchTeam team, FixVector3 point, bool skipControlled, MatchPlayer? excluded)
    {
        MatchPlayer? nearest = null;
        long best = long.MaxValue;
        foreach (var player in team.GetPlayers())
        {
            if (!player.IsOnPitch() || player == excluded) continue;
            long distance = (player.GetPosition() - point).SqrMagnitude();
            if (distance >= best || skipControlled && team.IsPlayerControlled(player.GetPlayerIndex())) continue;
            nearest = player;
            best = distance;
        }
        return nearest;
    }

    /// <summary>Adds up to `count` players, the nearest first. `range` 0: unlimited. `skipRole` Count: no role is
    /// skipped.</summary>
    public static void CollectNearestTeamPlayers(MatchTeam team, FixVector3 point, bool skipControlled, List<MatchPlayer> list,
        int count, long range = 0, PlayerRole skipRole = PlayerRole.Count)
    {
        var players = team.GetPlayers();
        var candidates = team.GetMatch().Scratch.candidates;
        candidates.Clear();
        for (int i = 0; i < players.Count; i++)
        {
            var player = players[i];
            if (!player.IsOnPitch()) continue;
            long distance = (player.GetPosition() - point).SqrMagnitude();
            if (range != 0 && distance >= range * range) continue;
            if (skipControlled && team.IsPlayerControlled(player.GetPlayerIndex())) continue;
            if (skipRole != PlayerRole.Count && player.GetFormationEntry().role == skipRole) continue;
            candidates.Add(new(distance, i));
        }
        StableSort.Sort(candidates);
        for (int i = 0; i < count && i < candidates.Count; i++) list.Add(players[candidates[i].index]);
    }

    /// <summary>Adds all players within `range`. Values below 1000 are metres; 0: unlimited.</summary>
    public static void CollectTeamPlayersInRange(List<MatchPlayer> list, MatchTeam team, FixVector3 point, long range)
    {
        if (range < 1000) range *= 10000;
        foreach (var player in team.GetPlayers())
            if (player.IsOnPitch() && (range == 0 || (player.GetPosition() - point).SqrMagnitude() <= range * range))
                list.Add(player);
    }

    /// <summary>Fills the list up to `count` with the players who are furthest towards a line across the pitch. `lineX` in whole
    /// metres.</summary>
    public static void CollectPlayersClosestToLineX(MatchTeam team, long lineX, bool skipControlled,
        List<MatchPlayer> list, int count)
    {
        var players = team.GetPlayers();
        var candidates = team.GetMatch().Scratch.candidates;
        long line = lineX * 10000;
        candidates.Clear();
        for (int i = 0; i < players.Count; i++)
        {
            var player = players[i];
            if (!player.IsOnPitch() || skipControlled && team.IsPlayerControlled(player.GetPlayerIndex())) continue;
            long x = player.GetPosition().x;
            candidates.Add(new(line >= 0 ? line - x : x - line, i));
        }
        StableSort.Sort(candidates);
        for (int i = 0; i < candidates.Count && list.Count < count; i++) list.Add(players[candidates[i].index]);
    }

    /// <summary>The only outfield player between the ball and his own goal. Null if there is none or more than one, or while his
    /// team has the ball.</summary>
    public static MatchPlayer? FindLastGoalSideDefender(MatchTeam team, Ball ball)
    {
        if (team.IsAttacking()) return null;
        long side = team.GetDefendedSide(), depth = side * ball.PredictL(0).x;
        MatchPlayer? last = null;
        foreach (var player in team.GetPlayers())
        {
            if (!player.IsOnPitch() || player.IsGoalkeeper() || side * player.GetPosition().x <= depth) continue;
            if (last != null) return null;
            last = player;
        }
        return last;
    }

    // Lines and zones

    /// <summary>The offside line in `lookAheadMs`: level with the second-last player of this team, or with the ball if it is
    /// nearer to the goal. Never beyond the halfway line.</summary>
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

    /// <summary>The crossing zone in which the controlled player stands: 1 or 2 as defined in the AI configuration, 0 for
    /// neither.</summary>
    public static int UpdateCrossZone(MatchTeam team)
    {
        var position = team.GetControlledPlayer().GetPosition();
        long ahead = -team.GetDefendedSide() * position.x;
        var zones = team.GetMatch().Tables.GetAIConfigByID(1);
        return team.CrossZone = zones == null ? 0
            : Contains(zones.CrossZoneA1, ahead, position.y) ? 1
            : Contains(zones.CrossZoneA2, ahead, position.y) ? 2
            : 0;

        // Two corners in metres: x1, y1, x2, y2.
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

    // Space

    /// <summary>How free a point is of this team's opponents, if each of them runs straight to it for `time` seconds: 1 when none
    /// gets within `radius` metres.</summary>
    public static SFix ComputeOpenness(MatchThreadedEvaluator evaluator, int team, FixVector3 point, SFix radius,
        SFix time, bool includeKeeper)
    {
        SFix runTime = SFix.Clamp(time - SFix.kDotTwo, SFix.kZero, 1000);
        long maxDistance = (long)(radius * 10000);
        // Players further away do not get within the radius. That applies to most of them.
        const long margin = 100;
        long far = maxDistance + (long)(runTime * 80000) + margin;
        SFix outside = SFix.kOne - SFix.FromInt(maxDistance) / 10000 / radius;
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
            sum += SFix.kOne - SFix.FromInt(Math.Min(left, maxDistance)) / 10000 / radius;
        }
        return SFix.kOne - SFixMath.InverseLerp(sum, SFix.kZero, opennessNormaliser);
    }

    /// <summary>Whether the ball is at his feet and moves with him.</summary>
    public static bool IsBallWithinTouch(Ball ball, MatchPlayer player)
    {
        var now = ball.PredictL(0);
        var position = player.GetPosition();
        if (Math.Abs(now.z) > GameDefines.kLostPossessionHeightL
            || FixVector3.Distance(position, now) > GameDefines.kLostPossessionDistL)
            return false;
        var velocity = player.GetVelocity();
        var feet = position + velocity / 20 + player.GetFacing() / 10;
        SFix speed = SFix.FromInt(player.GetPlayback().endVelocity.Magnitude()) / 10000;
        long reach = AnimationLibrary.GetSpeedClassA(speed) == Gait.Sprint ? 15000 : 10000;
        if (FixVector3.Distance(now.FlattenZ(), feet) > reach) return false;
        var ballVelocity = (ball.PredictL(10) - now) * 100;
        return FixVector3.Distance(ballVelocity, velocity) <= GameDefines.kLostPossessionMovementDiffL;
    }

    /// <summary>The player who supports his teammate on the ball. The more control the team has, the further forward he
    /// is.</summary>
    public static MatchPlayer? ChooseSupportPlayer(MatchSimulation match, MatchTeam team, bool skipControlled)
    {
        const long distance = 80000;
        long side = team.GetDefendedSide();
        var possessor = match.GetPossessionPlayer();
        var ball = match.GetBall().PredictL(100).FlattenZ();
        var middle = possessor == null ? ball : possessor.GetPosition() / 2 + ball / 2;
        middle = FixVector3.Scale(middle, new(10000, 8000, 0));

        var back = middle + new FixVector3(side * distance, 0, 0);
        back = back * SFix.kDotSix + team.GetControlledPlayer().GetPosition() * SFix.kDotFour;
        var forward = middle - new FixVector3(side * distance, 0, 0);
        SFix strength = (team.GetSmoothedControlRatio() - SFix.kHalf) / 5
            + SFix.kDotEight * SFix.Clamp(team.GetRawControlRatio() - SFix.kHalf, SFix.kZero, SFix.kOne);
        SFix ahead = SFix.Clamp((strength - SFix.kHalf) * 2 + SFix.kHalf, SFix.kZero, SFix.kOne);
        ahead = SFix.Clamp(SFix.Pow(ahead, SFix.kOneAndHalf), SFix.kZero, SFix.kOne);

        var candidates = match.Scratch.supportScratch;
        candidates.Clear();
        CollectNearestTeamPlayers(team, back * (SFix.kOne - ahead) + forward * ahead, skipControlled, candidates, 2);
        for (int i = 0; i < candidates.Count; i++)
        {
            if (!candidates[i].IsGoalkeeper()) continue;
            candidates.RemoveAt(i);
            break;
        }
        if (candidates.Count == 0) return null;
        if (possessor == null || possessor.GetTeam() == team) return candidates[0];

        // Without possession, he has to be goal-side of the opponent on the ball, or nearly so.
        var goal = team.OwnGoal;
        long possessorDistance = FixVector3.Distance(goal, HalfASecondAhead(possessor));
        foreach (var candidate in candidates)
            if (FixVector3.Distance(goal, HalfASecondAhead(candidate)) < possessorDistance
                + SFixMath.ClampLong(possessorDistance / 10, 0, 30000) + 10000)
                return candidate;
        return candidates[0];

        static FixVector3 HalfASecondAhead(MatchPlayer player) => player.GetPosition() + player.GetVelocity() / 2;
    }
}
