using Game;
using Simulation;
using static Simulation.ButtonFunction;

namespace Benchmarks;

/// <summary>Measures how many of a user's penalties and free kicks are scored, aimed at either corner or at neither, with key
/// presses of three different lengths.</summary>
static class DeadBalls
{
    const int level = 95;
    /// <summary>Position of the ball for free kicks: in the middle, 23 m from the goal.</summary>
    static readonly int[] freeKickSpot = [30, 0];

    public static void Measure(int tries, int seed)
    {
        foreach (SetPieceType kind in (SetPieceType[])[SetPieceType.Penalty, SetPieceType.FreeKick])
            foreach (int aside in (int[])[-1, 1, 0])
            {
                int scored = 0;
                Parallel.For(seed, seed + tries, number => Interlocked.Add(ref scored, Scores(kind, aside, number) ? 1 : 0));
                Console.WriteLine($"{(kind == SetPieceType.Penalty ? "penalty" : "free kick"),-9} "
                    + $"{(aside == 0 ? "straight" : aside < 0 ? "one corner" : "the other"),-10} "
                    + $"{100.0 * scored / tries,4:f0} %");
            }
    }

    static bool Scores(SetPieceType kind, int aside, int seed)
    {
        MatchSimulation match = UserMatch.BeginWith(kind, forUser: true, seed, level, freeKickSpot);
        var runner = new MatchRunner(match, new Taker(match, aside, 100 + seed % 3 * 100));
        const ulong flight = 3000;
        int side = match.GetUserSide();
        ulong taken = 0;
        while (!match.IsGameOver() && (taken == 0 || match.GetMatchTimeMs() < taken + flight))
        {
            runner.Tick();
            if (taken == 0 && match.IsClockRunning()) taken = match.GetMatchTimeMs();
            if (match.GetStatistics().GetGoalCount(side) > 0) return true;
        }
        return false;
    }

    sealed class Taker(MatchSimulation match, int aside, int press) : IMatchInput
    {
        int held;

        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            const int halfWay = 7071, sample = 30;
            FrameInput record = match.GetUserSide() == 1 ? side1 : side0;
            record.modeSwitch = 1;
            record.joystickX = match.GetLocalTeam().GetAttackDirection() * (aside == 0 ? 10000 : halfWay);
            record.joystickY = aside * halfWay;
            bool waits = match.IsPlayStopped()
                && match.GetReferee().GetRestartState().taker == match.GetLocalTeam().GetActiveSlotPlayer();
            if (!waits || held >= press) return;
            record.Press(e_ButtonFunction_Shot);
            held += sample;
        }
    }
}
