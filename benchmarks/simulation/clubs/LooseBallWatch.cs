using Simulation;

namespace Benchmarks;

/// <summary>Counts balls that a player has pushed ahead along the ground and that nobody plays for 1.8 s.</summary>
sealed class LooseBallWatch(MatchSimulation match, Tally tally) : MatchWatch
{
    const ulong looseAfter = 1800;
    const long maxHeight = 6000;

    ulong lastTouch, rollingSince;
    bool isCounted;

    public override void Update()
    {
        ulong now = match.GetMatchTimeMs();
        Ball ball = match.GetBall();
        ulong touch = match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers())
            .Max(player => player.GetBallTakenTime());
        if (touch != lastTouch || !match.IsClockRunning() || match.GetHolder() != null || ball.PredictL(0).z > maxHeight
            || ball.GetBallTouchType() is not (PlayerActionType.BallControl or PlayerActionType.Trap))
            (lastTouch, rollingSince, isCounted) = (touch, now, false);
        if (isCounted || now < rollingSince + looseAfter) return;
        tally.Add("balls", "loose");
        isCounted = true;
    }

    public static void Print(Tally tally, int matches) =>
        Console.WriteLine($"{tally["balls", "loose"]} loose balls in {matches} matches");
}
