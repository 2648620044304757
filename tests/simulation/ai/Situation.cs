namespace Simulation.Tests;

/// <summary>A match situation that is arranged by a test. Coordinates are in metres; team 0 attacks towards +x. Players who have
/// not been placed wait in a row along the far touchline.</summary>
sealed class Situation
{
    public readonly MatchSimulation Match;
    readonly Dictionary<MatchPlayer, FixVector3> positions = new();

    public Situation(int userSide = -1, Func<MatchOptions, MatchOptions>? configure = null)
    {
        var options = TestContent.Options() with { UserSide = userSide };
        Match = new MatchSimulation(configure?.Invoke(options) ?? options, TestContent.LineUp("redmoor"),
            TestContent.LineUp("bluehaven"));
        Match.SetPeriod(MatchPeriod.FirstHalf);
        Match.SetHoldFlag();
        for (int side = 0; side < 2; side++)
            for (int slot = 0; slot < 11; slot++)
                Place(side, slot, slot - 5, -30 - side);
    }

    public MatchTeam Team(int side) => Match.GetTeam(side)!;
    public MatchPlayer Player(int side, int slot) => Team(side).GetPlayerAt(slot);

    /// <summary>Puts a player at a position, facing the goal that he attacks.</summary>
    public MatchPlayer Place(int side, int slot, double x, double y)
    {
        var player = Player(side, slot);
        positions[player] = Point(x, y);
        ResetPlayer(player);
        return player;
    }

    void ResetPlayer(MatchPlayer player) =>
        player.PlaceAndFace(positions[player], positions[player].WithX(player.GetTeam().GetAttackDirection() * 10000000));

    /// <summary>Runs until all players have perceived the positions of the others, while keeping everybody in place.</summary>
    public void Settle()
    {
        for (int i = 0; i < 30; i++)
        {
            Step();
            foreach (var player in positions.Keys) ResetPlayer(player);
        }
    }

    public void Ball(double x, double y)
    {
        Match.GetBall().ResetSituation(Point(x, y).ToSVector3());
        Match.GetBall().Process();
    }

    /// <summary>Returns the current situation as perceived by a player without reaction delay.</summary>
    public MatchThreadedEvaluator Perceive()
    {
        var evaluator = new MatchThreadedEvaluator(Match);
        evaluator.Capture();
        return evaluator;
    }

    public void Step(int steps = 1) => Match.Step(steps);

    public static FixVector3 Point(double x, double y) => new((long)(x * 10000), (long)(y * 10000), 0);
}
