using System.Collections.Concurrent;
using System.Globalization;
using Simulation;

namespace Benchmarks;

/// <summary>Records where shots are taken from and what comes of them.</summary>
sealed class ShotWatch(MatchSimulation match)
{
    sealed class Band
    {
        public int Shots, OnTarget, Goals, Pressed, Blocked, Guarded;
        public double Skill;
    }

    static readonly ConcurrentDictionary<string, Band> bands = [];
    readonly int[] shots = new int[2], onTarget = new int[2], goals = new int[2];
    readonly Band?[] last = new Band?[2];
    /// <summary>The last shot, as long as nobody has touched the ball since.</summary>
    (Band Band, int Side, ulong Time)? flying;

    public void Update()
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
                if (last[side] is { } band) lock (band) band.OnTarget += statistics.GetShotForGoal(side) - onTarget[side];
                onTarget[side] = statistics.GetShotForGoal(side);
            }
            if (statistics.GetGoalCount(side) == goals[side]) continue;
            goals[side] = statistics.GetGoalCount(side);
            if (last[side] is { } scored) lock (scored) scored.Goals++;
            last[side] = null;
        }
    }

    /// <summary>A shot counts as blocked if the first player to touch it within a second is an opponent other than the
    /// goalkeeper.</summary>
    void WatchFlight()
    {
        const ulong flight = 1000;
        if (flying is not var (band, side, time)) return;
        MatchPlayer? next = match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers())
            .Where(player => player.GetBallTakenTime() > time).MinBy(player => player.GetBallTakenTime());
        if (next == null && match.GetMatchTimeMs() < time + flight && match.IsClockRunning()) return;
        if (next != null && next.GetTeamIndex() != side && !next.IsGoalkeeper()) Interlocked.Increment(ref band.Blocked);
        flying = null;
    }

    Band Record(MatchTeam team)
    {
        MatchPlayer shooter = team.GetPlayers().MaxBy(player => player.GetBallTakenTime())!;
        double metres = FixVector3.Distance(team.AttackedGoal, shooter.GetPosition()) / 10000.0;
        bool isSetPiece = shooter.GetBallTakenTime() == match.GetHistoryBaseTime();
        SetPieceType kind = isSetPiece ? match.GetSetPieceType() : SetPieceType.None;
        string name = kind != SetPieceType.None ? kind.ToString()
            : shooter.IsPlayingHeaderClip() ? "header" : metres < 8 ? " 0-8" : metres < 12 ? " 8-12" : metres < 16 ? "12-16"
            : metres < 20 ? "16-20" : metres < 25 ? "20-25" : "25-";
        Band band = bands.GetOrAdd(name, _ => new Band());
        lock (band)
        {
            band.Shots++;
            band.Skill += (double)(float)shooter.GetStat(PlayerProperty.TechShot);
            if (shooter.GetDistanceToNearestOpponent() < 15000) band.Pressed++;
            if (IsGuarded(team, shooter.GetPosition())) band.Guarded++;
        }
        flying = (band, team.GetIndex(), shooter.GetBallTakenTime());
        return band;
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

    public static void Print(int matches)
    {
        double shots = Math.Max(1, bands.Values.Sum(band => band.Shots));
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"shots on target {100 * bands.Values.Sum(band => band.OnTarget) / shots:f0} %, blocked "
            + $"{100 * bands.Values.Sum(band => band.Blocked) / shots:f0} %, with an opponent in the way "
            + $"{100 * bands.Values.Sum(band => band.Guarded) / shots:f0} %"));
        foreach (var (name, band) in bands.OrderBy(entry => entry.Key, StringComparer.Ordinal))
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                $"shots {name,-9} {(double)band.Shots / matches,5:f2} per match, on target "
                + $"{100.0 * band.OnTarget / band.Shots,3:f0} %, scored {100.0 * band.Goals / band.Shots,3:f0} %, goals "
                + $"{(double)band.Goals / matches:f2}, pressed {100.0 * band.Pressed / band.Shots,3:f0} %, guarded "
                + $"{100.0 * band.Guarded / band.Shots,3:f0} %, blocked {100.0 * band.Blocked / band.Shots,3:f0} %, skill "
                + $"{band.Skill / band.Shots:f2}"));
    }
}
