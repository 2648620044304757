namespace Simulation;

/// <summary>A list index and the value to sort it by. Sort with `StableSort`, so that equal keys keep the list's order.</summary>
public readonly record struct DribbleCandidate(long key, int index) : IComparable<DribbleCandidate>
{
    public int CompareTo(DribbleCandidate other) => key.CompareTo(other.key);
}

/// <summary>Answers questions about positions on the pitch, not only about dribbling: who is near or free, where a pass should
/// go, when a run meets the ball. AI, users' players, referee and skills share it. Each file covers one topic; this one finds
/// players. Lengths: 10000 = 1 m, velocities per second.</summary>
public static partial class DribbleEvaluator
{
    /// <summary>Returns the player of a team who is nearest to `point`. Among equals, the first in the line-up wins.
    /// `skipControlled`: leaves out players whom a user controls.</summary>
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

    /// <summary>Adds the players of a team who are nearest to `point`, at most `count`. `range` 0: unlimited. `skipRole` `Count`:
    /// no role is skipped.</summary>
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

    /// <summary>Adds all players of a team within `range` of `point`. Ranges below 1000 are in metres; 0: unlimited.</summary>
    public static void CollectTeamPlayersInRange(List<MatchPlayer> list, MatchTeam team, FixVector3 point, long range)
    {
        if (range < 1000) range *= 10000;
        foreach (var player in team.GetPlayers())
            if (player.IsOnPitch() && (range == 0 || (player.GetPosition() - point).SqrMagnitude() <= range * range))
                list.Add(player);
    }

    /// <summary>Adds the players of a team who are furthest towards a line across the pitch, until the list has `count` entries.
    /// `lineX`: x of the line in whole metres.</summary>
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

    /// <summary>Returns the only outfield player between the ball and his own goal. `null` if there is none or more than one, or
    /// while his team has the ball.</summary>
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

    /// <summary>Whether the ball is at the player's feet and moves with him.</summary>
    public static bool IsBallWithinTouch(Ball ball, MatchPlayer player)
    {
        var now = ball.PredictL(0);
        var position = player.GetPosition();
        if (Math.Abs(now.z) > GameDefines.kLostPossessionHeightL
            || FixVector3.Distance(position, now) > GameDefines.kLostPossessionDistL)
            return false;
        var velocity = player.GetVelocity();
        var feet = position + velocity / 20 + player.GetFacing() / 10;
        SFix speed = player.GetPlayback().endVelocity.Magnitude().ToMetres();
        long reach = AnimationLibrary.GetSpeedClassA(speed) == Gait.Sprint ? 15000 : 10000;
        if (FixVector3.Distance(now.FlattenZ(), feet) > reach) return false;
        var ballVelocity = (ball.PredictL(10) - now) * 100;
        return FixVector3.Distance(ballVelocity, velocity) <= GameDefines.kLostPossessionMovementDiffL;
    }

    /// <summary>Returns the player who supports his teammate on the ball. The more control the team has, the further forward he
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

        // Without possession, the supporting player has to be goal-side of the opponent on the ball, or nearly so.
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
