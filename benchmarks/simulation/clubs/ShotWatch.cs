using System.Globalization;
using Simulation;

namespace Benchmarks;

/// <summary>Records where shots are taken from and what comes of them. The rows of the tally are set pieces, headers, and
/// distances from the goal in metres.</summary>
sealed class ShotWatch(MatchSimulation match, Tally tally) : MatchWatch
{
    readonly int[] shots = new int[2], onTarget = new int[2], goals = new int[2];
    readonly string?[] last = new string?[2];
    /// <summary>The last shot, as long as nobody has touched the ball since.</summary>
    (string Row, int Side, ulong Time)? flying;

    public override void Update()
    {
        WatchFlight();
        MatchStatistics statistics = match.GetStatistics();
        for (int side = 0; side < 2; side++)
        {
            if (statistics.GetShots(side) != shots[side])
            {
                shots[side] = statistics.GetShots(side);
                last[side] = Record(match.GetTeam(side)!);
            }
            if (statistics.GetShotForGoal(side) != onTarget[side])
            {
                if (last[side] is { } row) tally.Add(row, "on target", statistics.GetShotForGoal(side) - onTarget[side]);
                onTarget[side] = statistics.GetShotForGoal(side);
            }
            if (statistics.GetGoalCount(side) == goals[side]) continue;
            goals[side] = statistics.GetGoalCount(side);
            if (last[side] is { } scored) tally.Add(scored, "goals");
            last[side] = null;
        }
    }

    /// <summary>Recognises blocked shots: the first player to touch the ball within a second is an opponent other than the
    /// goalkeeper.</summary>
    void WatchFlight()
    {
        const ulong flight = 1000;
        if (flying is not var (row, side, time)) return;
        MatchPlayer? next = match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers())
            .Where(player => player.GetBallTakenTime() > time).MinBy(player => player.GetBallTakenTime());
        if (next == null && match.GetMatchTimeMs() < time + flight && match.IsClockRunning()) return;
        if (next != null && next.GetTeamIndex() != side && !next.IsGoalkeeper()) tally.Add(row, "blocked");
        flying = null;
    }

    /// <summary>Adds a shot of a team and returns its row.</summary>
    string Record(MatchTeam team)
    {
        MatchPlayer shooter = team.GetPlayers().MaxBy(player => player.GetBallTakenTime())!;
        double metres = FixVector3.Distance(team.AttackedGoal, shooter.GetPosition()) / 10000.0;
        bool isSetPiece = shooter.GetBallTakenTime() == match.GetHistoryBaseTime();
        SetPieceType kind = isSetPiece ? match.GetSetPieceType() : SetPieceType.None;
        string row = kind != SetPieceType.None ? kind.ToString() : shooter.IsPlayingHeaderClip() ? "header" : metres switch
        {
            < 8 => " 0-8",
            < 12 => " 8-12",
            < 16 => "12-16",
            < 20 => "16-20",
            < 25 => "20-25",
            _ => "25-",
        };
        tally.Add(row, "shots");
        tally.Add(row, "skill", (float)shooter.GetStat(PlayerProperty.TechShot));
        if (shooter.GetDistanceToNearestOpponent() < 15000) tally.Add(row, "pressed");
        if (IsGuarded(team, shooter.GetPosition())) tally.Add(row, "guarded");
        flying = (row, team.GetIndex(), shooter.GetBallTakenTime());
        return row;
    }

    /// <summary>Whether an opponent is within a metre of the straight line to the middle of the goal.</summary>
    static bool IsGuarded(MatchTeam team, FixVector3 from)
    {
        var line = new FixSegment();
        line.SetPoint(0, from);
        line.SetPoint(1, team.AttackedGoal);
        return team.GetOpponent().GetPlayers().Any(opponent => opponent.IsOnPitch() && !opponent.IsGoalkeeper()
            && line.DistanceToPoint(opponent.GetPosition(), out SFix along) < 10000 && along > SFix.kZero && along < SFix.kOne);
    }

    public static void Print(Tally tally, int matches)
    {
        double all = Math.Max(1, tally.Total("shots"));
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"shots on target {100 * tally.Total("on target") / all:f0} %, blocked {100 * tally.Total("blocked") / all:f0} %, "
            + $"with an opponent in the way {100 * tally.Total("guarded") / all:f0} %"));
        foreach (string row in tally.Rows)
        {
            double shots = tally[row, "shots"];
            double Share(string column) => 100 * tally[row, column] / shots;
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                $"shots {row,-9} {shots / matches,5:f2} per match, on target {Share("on target"),3:f0} %, scored "
                + $"{Share("goals"),3:f0} %, goals {tally[row, "goals"] / matches:f2}, pressed {Share("pressed"),3:f0} %, "
                + $"guarded {Share("guarded"),3:f0} %, blocked {Share("blocked"),3:f0} %, "
                + $"skill {tally[row, "skill"] / shots:f2}"));
        }
    }
}
