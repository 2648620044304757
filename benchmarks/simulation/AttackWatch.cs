using System.Collections.Concurrent;
using System.Globalization;
using Simulation;

namespace Benchmarks;

/// <summary>Records how a team gets to its shots: the last pass, the part of the pitch, and how long ago it won the ball; and how
/// much it shoots late in a match when it is behind, level or ahead. `names` has the row of the output for each team.</summary>
sealed class AttackWatch(MatchSimulation match, string[] names)
{
    static readonly ConcurrentDictionary<(string Row, string What), double> sums = [];
    readonly int[] shots = new int[2], goals = new int[2];
    readonly string[] pass = ["alone", "alone"], zone = ["", ""], shotAfter = ["alone", "alone"], shotFrom = ["", ""];
    PlayerActionType before;
    int side = -1;
    ulong wonAt, last;
    bool isWonDeep;

    void Add(int team, string key, double amount = 1) =>
        sums.AddOrUpdate((names[team], key), amount, (_, sum) => sum + amount);

    public void Look()
    {
        ulong now = match.GetMatchTimeMs();
        if (match.IsClockRunning() && match.GetPossessionTeamIndex() is 0 or 1)
        {
            Follow(now, match.GetPossessionTeamIndex());
            double seconds = Math.Min(now - last, 100) / 1000.0;
            Add(side, "possession", seconds);
            if (now / 1000 != last / 1000) Measure();
            const int late = 75;
            if (match.Defines.GetShowTimemin(match.GetPeriodStartTime()) >= late)
                for (int by = 0; by < 2; by++) Add(by, "time " + ScoreState(by), seconds);
        }
        last = now;
        MatchStatistics statistics = match.GetStatistics();
        for (int by = 0; by < 2; by++)
        {
            if (statistics.GetShots(by) != shots[by])
            {
                shots[by] = statistics.GetShots(by);
                Add(by, "shots");
                (shotAfter[by], shotFrom[by]) = (pass[by], zone[by]);
                Add(by, "after " + pass[by]);
                if (zone[by] != "") Add(by, zone[by]);
                if (by == side && !isWonDeep && now < wonAt + 12000) Add(by, "counter");
                if (match.Defines.GetShowTimemin(match.GetPeriodStartTime()) >= 75) Add(by, "shots " + ScoreState(by));
            }
            if (statistics.GetGoalCount(by) == goals[by]) continue;
            goals[by] = statistics.GetGoalCount(by);
            Add(by, "goals");
            Add(by, "goals after " + shotAfter[by]);
            Add(by, "goals from " + shotFrom[by]);
        }
    }

    /// <summary>Measures how wide and long a team is spread out with the ball, and how far its last four players are from their
    /// goal without it.</summary>
    void Measure()
    {
        for (int by = 0; by < 2; by++)
        {
            MatchTeam team = match.GetTeam(by)!;
            long ahead = team.GetAttackDirection();
            FixVector3[] places = [.. team.GetPlayers().Where(man => man.IsOnPitch() && !man.IsGoalkeeper())
                .Select(man => man.GetPosition()).OrderBy(place => place.x * ahead)];
            Add(by, by == side ? "seconds with" : "seconds without");
            if (by == side)
            {
                Add(by, "width", (places.Max(place => place.y) - places.Min(place => place.y)) / 10000.0);
                Add(by, "length", (places[^1].x - places[0].x) * ahead / 10000.0);
            }
            else Add(by, "line", places.Take(4).Average(place => place.x * ahead + match.Defines.pitchHalfWL) / 10000);
        }
    }

    string ScoreState(int by) => match.GetStatistics().GetGoalCount(by).CompareTo(match.GetStatistics().GetGoalCount(1 - by)) switch
    {
        < 0 => "behind",
        0 => "level",
        _ => "ahead",
    };

    void Follow(ulong now, int by)
    {
        Ball ball = match.GetBall();
        FixVector3 at = ball.CurrentPos();
        long depth = at.x * match.GetTeam(by)!.GetAttackDirection();
        if (by != side)
        {
            (side, wonAt, isWonDeep) = (by, now, depth > 0);
            (pass[by], zone[by]) = ("alone", "");
            Add(by, "won");
            if (depth > 0) Add(by, "won high");
        }
        PlayerActionType touch = ball.GetBallTouchType();
        if (touch == PlayerActionType.CrossPass && before != touch) Add(by, "crosses");
        if (touch == PlayerActionType.HighPass && before != touch) Add(by, "high");
        before = touch;
        if (touch is PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.HighPass
            or PlayerActionType.CrossPass) pass[by] = touch.ToString();
        const long lastThird = 175000, wing = 150000;
        if (depth < lastThird) zone[by] = "";
        else if (zone[by] == "") zone[by] = Math.Abs(at.y) > wing ? "wing" : "centre";
    }

    public void Finish()
    {
        for (int by = 0; by < 2; by++)
        {
            Add(by, "matches");
            Add(by, "passes", match.GetStatistics().GetPass(by));
            Add(by, "arrived", match.GetStatistics().GetPassSuccess(by));
        }
    }

    public static void Print()
    {
        foreach (string row in sums.Keys.Select(key => key.Row).Distinct().Order(StringComparer.Ordinal))
        {
            double Sum(string what) => sums.GetValueOrDefault((row, what));
            double matches = Sum("matches"), shots = Math.Max(1, Sum("shots")), with = Math.Max(1, Sum("seconds with"));
            string Share(params string[] what) =>
                string.Join(", ", what.Select(one => $"{one.Replace("after ", "")} {100 * Sum(one) / shots:f0} %"));
            string Late(string stand) => $"{stand} {60 * Sum("shots " + stand) / Math.Max(1, Sum("time " + stand)):f2}";
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                $"{row,-20} {matches,4} ball {Sum("possession") / matches,4:f0} s, passes {Sum("passes") / matches:f0}, "
                + $"{100 * Sum("arrived") / Math.Max(1, Sum("passes")):f0} % arrived, high {Sum("high") / matches:f1}, "
                + $"crosses {Sum("crosses") / matches:f1}, shots {shots / matches:f2}, goals "
                + $"{Sum("goals") / matches:f2}; width {Sum("width") / with:f1} m, length {Sum("length") / with:f1}, line "
                + $"{Sum("line") / Math.Max(1, Sum("seconds without")):f1}, won high "
                + $"{100 * Sum("won high") / Math.Max(1, Sum("won")):f0} %"));
            Console.WriteLine("    shots after "
                + Share("after CrossPass", "after HighPass", "after ThroughPass", "after ShortPass", "after alone") + "; "
                + Share("wing", "centre", "counter") + "; a minute late in a match: "
                + string.Join(", ", Late("behind"), Late("level"), Late("ahead")));
            string Goals(params string[] what) => string.Join(", ",
                what.Select(one => $"{one} {100 * Sum("goals " + one) / Math.Max(1, Sum("goals")):f0} %"));
            Console.WriteLine("    goals " + Goals("after CrossPass", "after HighPass", "after ThroughPass", "after ShortPass",
                "after alone", "from wing", "from centre"));
        }
    }
}
