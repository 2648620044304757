using System.Collections.Concurrent;
using System.Globalization;
using Game;
using Simulation;
using static Simulation.ButtonFunction;

namespace Benchmarks;

/// <summary>A simulated user runs down the wing and crosses with key presses of five different lengths, then asks a teammate for
/// a header.</summary>
static class Crosses
{
    static readonly int[] presses = [90, 250, 430, 650, 800];

    sealed record Cross(int Press, double ToGoalLine, double Across, bool OwnFirst, bool Shot, bool Goal);

    public static void Measure(int matches, int seed)
    {
        var crosses = new ConcurrentBag<Cross>();
        Parallel.For(seed, seed + matches, number =>
        {
            MatchSimulation match = UserMatch.Begin(number, 80);
            var winger = new Winger(match, number, crosses);
            var runner = new MatchRunner(match, winger);
            while (!match.IsGameOver() && match.GetMatchTimeMs() < Program.MatchLimit)
            {
                runner.Tick();
                winger.Update();
            }
        });
        foreach (int press in presses)
        {
            Cross[] group = [.. crosses.Where(cross => cross.Press == press)];
            if (group.Length == 0) continue;
            double[] across = [.. group.Select(cross => cross.Across).Order()],
                toGoalLine = [.. group.Select(cross => cross.ToGoalLine).Order()];
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                $"{press,4} ms {group.Length,4}: lands {toGoalLine[toGoalLine.Length / 2],5:f1} m from the goal line, "
                + $"{across[across.Length / 2],5:f1} m towards the near side ({across[across.Length / 5]:f1} to "
                + $"{across[across.Length * 4 / 5]:f1}), teammate first "
                + $"{100.0 * group.Count(cross => cross.OwnFirst) / group.Length:f0} %, shots "
                + $"{100.0 * group.Count(cross => cross.Shot) / group.Length:f0} %, goals "
                + $"{100.0 * group.Count(cross => cross.Goal) / group.Length:f0} %"));
        }
    }

    sealed class Winger(MatchSimulation match, int seed, ConcurrentBag<Cross> crosses) : IMatchInput
    {
        const long metre = 10000;
        readonly KeyPlayer keyPlayer = new(match, seed);
        readonly Random random = new(seed);
        int pressLength;
        ulong pressedAt, crossedAt, next;
        long wingSign;
        int shots, goals;
        MatchPlayer? crosser;
        FixVector3? landing;
        int firstTeam = -1;

        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            FrameInput record = match.GetUserSide() == 1 ? side1 : side0;
            MatchTeam team = match.GetLocalTeam();
            ulong now = match.GetMatchTimeMs();
            MatchPlayer? me = team.GetActiveSlotPlayer();
            if (crossedAt != 0)
            {
                // While the ball is in the air, ask for a header at goal.
                record.modeSwitch = 1;
                ulong since = now - crossedAt;
                if (since is > 400 and < 500 or > 800 and < 900) record.Press(e_ButtonFunction_Shot);
                (record.joystickX, record.joystickY) = (team.GetAttackDirection() * 10000, 0);
                return;
            }
            if (me == null || match.IsPlayStopped() || match.GetPossessionPlayer() != me || !team.HasBallToPlay)
            {
                pressLength = 0;
                keyPlayer.Take(side0, side1);
                return;
            }
            record.modeSwitch = 1;
            FixVector3 position = me.GetPosition();
            long ahead = team.GetAttackDirection();
            int wing = position.y < 0 ? -1 : 1;
            if (pressLength == 0 && now > next && position.x * ahead > 33 * metre && Math.Abs(position.y) > 17 * metre)
            {
                pressLength = presses[random.Next(presses.Length)];
                pressedAt = now;
            }
            if (pressLength != 0)
            {
                (record.joystickX, record.joystickY) = (0, -wing * 10000);
                if (now < pressedAt + (ulong)pressLength) record.Press(e_ButtonFunction_HighPass);
                else if (now > pressedAt + (ulong)pressLength + 1500) pressLength = 0;
                return;
            }
            if (position.x * ahead < 0)
            {
                keyPlayer.Take(side0, side1);
                return;
            }
            FixVector3 direction = (new FixVector3(ahead * 42 * metre, wing * 25 * metre, 0) - position)
                .NormalizedOr(FixVector3.UnitX);
            (record.joystickX, record.joystickY) = ((int)direction.x, (int)direction.y);
            record.Press(e_ButtonFunction_Sprint);
        }

        public void Update()
        {
            MatchTeam team = match.GetLocalTeam();
            Ball ball = match.GetBall();
            ulong now = match.GetMatchTimeMs();
            FixVector3 at = ball.PredictL(0);
            if (crossedAt == 0)
            {
                if (pressLength == 0 || ball.GetBallTouchType() is not (PlayerActionType.CrossPass or PlayerActionType.HighPass)
                    || match.GetPossessionTeamLeadPlayer() is not { } by || by.GetTeam() != team
                    || by.GetBallTakenTime() < pressedAt)
                    return;
                (crossedAt, crosser, wingSign, landing, firstTeam) = (now, by, Math.Sign(by.GetPosition().y), null, -1);
                var statistics = match.GetStatistics();
                (shots, goals) = (statistics.GetShots(team.GetIndex()), statistics.GetGoalCount(team.GetIndex()));
                return;
            }
            MatchPlayer? last = match.GetPossessionTeamLeadPlayer();
            if (firstTeam < 0 && last != null && last != crosser) firstTeam = last.GetTeamIndex();
            if (landing == null && now > crossedAt + 300 && (at.z < 19000 && ball.GetMovementL().z < 0 || firstTeam >= 0))
                landing = at;
            if (now < crossedAt + 3500) return;
            FixVector3 point = landing ?? at;
            crosses.Add(new(pressLength, 53 - point.x * team.GetAttackDirection() / 10000.0, point.y * wingSign / 10000.0,
                firstTeam == team.GetIndex(), match.GetStatistics().GetShots(team.GetIndex()) > shots,
                match.GetStatistics().GetGoalCount(team.GetIndex()) > goals));
            crossedAt = 0;
            pressLength = 0;
            next = now + 1000;
        }
    }
}
