using System.Globalization;
using Simulation;

namespace Benchmarks;

/// <summary>Records how a team gets to its shots: the last pass, the part of the pitch, and how long ago it won the ball. Also
/// records how much it shoots late in a match when it is behind, level or ahead. `names`: the row of the tally for each
/// team.</summary>
sealed class AttackWatch(MatchSimulation match, string[] names, Tally tally) : MatchWatch
{
    readonly int[] shots = new int[2], goals = new int[2];
    readonly string[] pass = ["alone", "alone"], zone = ["", ""], shotAfter = ["alone", "alone"], shotFrom = ["", ""];
    PlayerActionType lastTouch;
    int attackingSide = -1;
    ulong wonAt, lastTime;
    bool isWonDeep;

    void Add(int team, string key, double amount = 1) => tally.Add(names[team], key, amount);

    /// <summary>Whether the last quarter of an hour has begun.</summary>
    bool IsLate => match.Defines.GetShowTimemin(match.GetPeriodStartTime()) >= 75;

    public override void Update()
    {
        ulong now = match.GetMatchTimeMs();
        if (match.IsClockRunning() && match.GetPossessionTeamIndex() is 0 or 1)
        {
            Follow(now, match.GetPossessionTeamIndex());
            double seconds = Math.Min(now - lastTime, 100) / 1000.0;
            Add(attackingSide, "possession", seconds);
            if (now / 1000 != lastTime / 1000) Measure();
            if (IsLate)
                for (int side = 0; side < 2; side++) Add(side, "time " + ScoreState(side), seconds);
        }
        lastTime = now;
        MatchStatistics statistics = match.GetStatistics();
        for (int side = 0; side < 2; side++)
        {
            if (statistics.GetShots(side) != shots[side])
            {
                shots[side] = statistics.GetShots(side);
                Add(side, "shots");
                (shotAfter[side], shotFrom[side]) = (pass[side], zone[side]);
                Add(side, "after " + pass[side]);
                if (zone[side] != "") Add(side, zone[side]);
                if (side == attackingSide && !isWonDeep && now < wonAt + 12000) Add(side, "counter");
                if (IsLate) Add(side, "shots " + ScoreState(side));
            }
            if (statistics.GetGoalCount(side) == goals[side]) continue;
            goals[side] = statistics.GetGoalCount(side);
            Add(side, "goals");
            Add(side, "goals after " + shotAfter[side]);
            Add(side, "goals from " + shotFrom[side]);
        }
    }

    /// <summary>Measures how wide and long a team is spread out with the ball, and how far its last four players are from their
    /// goal without it.</summary>
    void Measure()
    {
        for (int side = 0; side < 2; side++)
        {
            MatchTeam team = match.GetTeam(side)!;
            long ahead = team.GetAttackDirection();
            FixVector3[] positions = [.. team.GetPlayers().Where(player => player.IsOnPitch() && !player.IsGoalkeeper())
                .Select(player => player.GetPosition()).OrderBy(position => position.x * ahead)];
            Add(side, side == attackingSide ? "seconds with" : "seconds without");
            if (side == attackingSide)
            {
                Add(side, "width", (positions.Max(position => position.y) - positions.Min(position => position.y)) / 10000.0);
                Add(side, "length", (positions[^1].x - positions[0].x) * ahead / 10000.0);
            }
            else Add(side, "line", positions.Take(4).Average(position => position.x * ahead + match.Defines.pitchHalfWL) / 10000);
        }
    }

    string ScoreState(int side)
    {
        MatchStatistics statistics = match.GetStatistics();
        int lead = statistics.GetGoalCount(side) - statistics.GetGoalCount(1 - side);
        return lead < 0 ? "behind" : lead == 0 ? "level" : "ahead";
    }

    void Follow(ulong now, int side)
    {
        Ball ball = match.GetBall();
        FixVector3 at = ball.CurrentPos();
        long depth = at.x * match.GetTeam(side)!.GetAttackDirection();
        if (side != attackingSide)
        {
            (attackingSide, wonAt, isWonDeep) = (side, now, depth > 0);
            (pass[side], zone[side]) = ("alone", "");
            Add(side, "won");
            if (depth > 0) Add(side, "won high");
        }
        PlayerActionType touch = ball.GetBallTouchType();
        if (touch == PlayerActionType.CrossPass && lastTouch != touch) Add(side, "crosses");
        if (touch == PlayerActionType.HighPass && lastTouch != touch) Add(side, "high");
        lastTouch = touch;
        if (touch is PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.HighPass
            or PlayerActionType.CrossPass) pass[side] = touch.ToString();
        const long lastThird = 175000, wing = 150000;
        if (depth < lastThird) zone[side] = "";
        else if (zone[side] == "") zone[side] = Math.Abs(at.y) > wing ? "wing" : "centre";
    }

    public override void Finish()
    {
        for (int side = 0; side < 2; side++)
        {
            Add(side, "matches");
            Add(side, "passes", match.GetStatistics().GetPass(side));
            Add(side, "arrived", match.GetStatistics().GetPassSuccess(side));
        }
    }

    public static void Print(Tally tally)
    {
        foreach (string row in tally.Rows)
        {
            double Sum(string key) => tally[row, key];
            double matches = Sum("matches"), shots = Math.Max(1, Sum("shots")), with = Math.Max(1, Sum("seconds with"));
            string Share(params string[] keys) =>
                string.Join(", ", keys.Select(key => $"{key.Replace("after ", "")} {100 * Sum(key) / shots:f0} %"));
            string Late(string score) => $"{score} {60 * Sum("shots " + score) / Math.Max(1, Sum("time " + score)):f2}";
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
            string Goals(params string[] keys) => string.Join(", ",
                keys.Select(key => $"{key} {100 * Sum("goals " + key) / Math.Max(1, Sum("goals")):f0} %"));
            Console.WriteLine("    goals " + Goals("after CrossPass", "after HighPass", "after ThroughPass", "after ShortPass",
                "after alone", "from wing", "from centre"));
        }
    }
}
