using System.Collections.Concurrent;
using Game;
using Simulation;
using static Simulation.ButtonFunction;

namespace Benchmarks;

/// <summary>Measures how long a player at full speed takes until he runs in the opposite direction, with and without the
/// ball.</summary>
static class Turns
{
    public static void Measure(int matches, int seed)
    {
        var times = new ConcurrentBag<(bool Ball, double Time)>();
        Parallel.For(seed, seed + matches, number =>
        {
            MatchSimulation match = UserMatch.Begin(number, 80);
            var runner = new MatchRunner(match, new Runner(match, number, times));
            runner.RunUntil(Program.MatchLimit);
        });
        foreach (bool withBall in (bool[])[true, false])
        {
            double[] sorted = [.. times.Where(turn => turn.Ball == withBall).Select(turn => turn.Time).Order()];
            if (sorted.Length > 0)
                Console.WriteLine($"{(withBall ? "with" : "without")} the ball: {sorted.Length} turns, 10%, median and 90%: "
                    + $"{sorted[sorted.Length / 10]:f2} {sorted[sorted.Length / 2]:f2} {sorted[sorted.Length * 9 / 10]:f2} s");
        }
    }

    sealed class Runner(MatchSimulation match, int seed, ConcurrentBag<(bool, double)> times) : IMatchInput
    {
        readonly KeyPlayer keyPlayer = new(match, seed);
        ulong turnStart, nextTurn = 8000;
        FixVector3 oppositeDirection;
        bool withBall;
        MatchPlayer? turningPlayer;

        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            FrameInput record = match.GetUserSide() == 1 ? side1 : side0;
            ulong now = match.GetMatchTimeMs();
            MatchPlayer? me = match.GetLocalTeam().GetActiveSlotPlayer();
            if (turnStart == 0)
            {
                keyPlayer.Take(side0, side1);
                if (me == null || now < nextTurn || match.IsPlayStopped() || me.GetVelocity().Magnitude() < 62000) return;
                bool hasBall = match.GetPossessionPlayer() == me && me.Reach.CanPlayBall;
                bool isFarFromBall = FixVector3.Distance(match.GetBall().PredictL(0), me.GetPosition()) > 90000;
                if (!hasBall && !isFarFromBall || hasBall && me.GetDistanceToNearestOpponent() < 40000) return;
                (turnStart, oppositeDirection, withBall, turningPlayer) = (now, -me.GetFacing(), hasBall, me);
            }
            record.modeSwitch = 1;
            record.buttons = 0;
            (record.joystickX, record.joystickY) = ((int)oppositeDirection.x, (int)oppositeDirection.y);
            record.Press(e_ButtonFunction_Sprint);
            bool done = me == turningPlayer && FixVector3.Dot(me!.GetVelocity(), oppositeDirection) > 25000;
            if (done) times.Add((withBall, (now - turnStart) / 1000.0));
            if (!done && me == turningPlayer && now < turnStart + 2500 && !match.IsPlayStopped()) return;
            turnStart = 0;
            nextTurn = now + 3000;
        }
    }
}
