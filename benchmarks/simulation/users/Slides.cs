using System.Collections.Concurrent;
using System.Globalization;
using Game;
using Simulation;
using static Simulation.ButtonFunction;

namespace Benchmarks;

/// <summary>Compares slide tackles with mere pressing: a simulated user tries both whenever an opponent with the ball is near,
/// and the match is restored after each try.</summary>
static class Slides
{
    const long nearest = 12000, farthest = 26000;
    const ulong pause = 2500, duration = 2000;

    sealed record Attempt(ButtonFunction Key, bool Slid, bool Touched, bool Won, bool Foul, bool Card);

    public static void Measure(int matches, int seed)
    {
        var attempts = new ConcurrentBag<Attempt>();
        Parallel.For(seed, seed + matches, number =>
        {
            MatchSimulation match = UserMatch.Begin(number, 95);
            var runner = new MatchRunner(match, new KeyPlayer(match, number));
            ulong next = 0;
            while (!match.IsGameOver() && match.GetMatchTimeMs() < Program.MatchLimit)
            {
                runner.Tick();
                if (match.GetMatchTimeMs() < next || !runner.NeedsInput || DistanceToTheirBall(match) is not { } distance
                    || distance is < nearest or > farthest)
                    continue;
                next = match.GetMatchTimeMs() + pause;
                foreach (ButtonFunction key in (ButtonFunction[])[e_ButtonFunction_Sliding, e_ButtonFunction_Pressure])
                    attempts.Add(Try(match, key, distance));
            }
        });
        foreach (var group in attempts.GroupBy(attempt => attempt.Key).OrderBy(group => group.Key))
            Print(group.Key == e_ButtonFunction_Sliding ? "slide" : "press", [.. group]);
    }

    static void Print(string name, Attempt[] group)
    {
        double Share(Func<Attempt, bool> condition) => 100.0 * group.Count(condition) / group.Length;
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"{name}: {group.Length}, slid {Share(attempt => attempt.Slid):f0} %, "
            + $"touched the ball {Share(attempt => attempt.Touched):f0} %, won {Share(attempt => attempt.Won):f0} %, "
            + $"foul {Share(attempt => attempt.Foul):f0} %, card {Share(attempt => attempt.Card):f0} %"));
    }

    /// <summary>Returns the distance from the user's player to the ball while an opponent has it at his feet; otherwise
    /// null.</summary>
    static long? DistanceToTheirBall(MatchSimulation match)
    {
        MatchTeam team = match.GetLocalTeam();
        return match.IsClockRunning() && match.IsPredictionAllowed() && match.GetHolder() == null
            && match.GetPossessionPlayer() is { } opponent && opponent.GetTeam() != team && opponent.Reach.CanPlayBall
            && team.GetActiveSlotPlayer() is { } me && !me.IsGoalkeeper()
            ? FixVector3.Distance(match.GetBall().PredictL(0).FlattenZ(), me.GetPosition()) : null;
    }

    static Attempt Try(MatchSimulation match, ButtonFunction key, long distance)
    {
        const ulong press = 150;
        MatchTeam team = match.GetLocalTeam();
        MatchPlayer me = team.GetActiveSlotPlayer()!;
        MatchReferee referee = match.GetReferee();
        var input = new FrameInput();
        ulong begin = match.GetMatchTimeMs();
        bool slid = false, touched = false, foul = false, card = false;
        Trial.Begin(match);
        for (int step = 0; match.GetMatchTimeMs() < begin + duration; step++)
        {
            if (step % 3 == 0)
            {
                input.Reset();
                input.modeSwitch = 1;
                FixVector3 direction = (match.GetBall().PredictL(100).FlattenZ() - me.GetPosition())
                    .NormalizedOr(FixVector3.UnitX);
                (input.joystickX, input.joystickY) = ((int)direction.x, (int)direction.y);
                if (key == e_ButtonFunction_Pressure || match.GetMatchTimeMs() < begin + press) input.Press(key);
                match.DeviceController.SetInput(input);
                match.DeviceController.Sample(default);
            }
            if (!Trial.Step(match)) break;
            slid |= me.GetCurrentActionType() == PlayerActionType.Sliding;
            touched |= me.GetBallTakenTime() > begin;
            if (referee.GetFoulOffender() != me || referee.GetFoulSeverity() == 0) continue;
            (foul, card) = (true, card || referee.GetFoulSeverity() > 1);
        }
        bool won = !foul && match.IsClockRunning() && match.GetPossessionTeamIndex() == team.GetIndex();
        Trial.End(match);
        return new(key, slid, touched, won, foul, card);
    }
}
