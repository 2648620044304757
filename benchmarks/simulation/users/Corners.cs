using Game;
using Simulation;
using static Simulation.ButtonFunction;

namespace Benchmarks;

/// <summary>Measures how many of the opponents' corners lead to a goal, depending on what the user does.</summary>
static class Corners
{
    const ulong flight = 10000;

    public static void Measure(int tries, int seed, int level)
    {
        Print("lets the AI play", _ => new KeyHolder(0));
        Print("does nothing", _ => new KeyHolder(1));
        Print("presses", _ => new KeyHolder(1, e_ButtonFunction_Pressure));
        Print("clears", _ => new KeyHolder(1, e_ButtonFunction_Shot));
        Print("a beginner", match => new HumanLikePlayer(match, seed, false));
        Print("a good player", match => new HumanLikePlayer(match, seed, true));

        void Print(string name, Func<MatchSimulation, IMatchInput> makePlayer)
        {
            int scored = 0;
            Parallel.For(seed, seed + tries, number => Interlocked.Add(ref scored, Scores(makePlayer, number, level) ? 1 : 0));
            Console.WriteLine($"{name,-22} {100.0 * scored / tries,4:f1} %");
        }
    }

    static bool Scores(Func<MatchSimulation, IMatchInput> makePlayer, int seed, int level)
    {
        MatchSimulation match = UserMatch.BeginWith(SetPieceType.Corner, forUser: false, seed, level);
        IMatchInput player = makePlayer(match);
        match.DeviceController.AutoMode = player is KeyHolder { Mode: 0 };
        var runner = new MatchRunner(match, player);
        while (!match.IsClockRunning()) runner.Tick();
        runner.RunUntil(match.GetMatchTimeMs() + flight);
        return match.GetStatistics().GetGoalCount(1 - match.GetUserSide()) > 0;
    }

    /// <summary>Input that holds one key down all the time. In mode 0, the AI plays for the user.</summary>
    sealed class KeyHolder(int mode, ButtonFunction? key = null) : IMatchInput
    {
        public int Mode => mode;
        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            foreach (FrameInput record in (FrameInput[])[side0, side1])
            {
                record.modeSwitch = mode;
                if (key is { } held) record.Press(held);
            }
        }
    }
}
