namespace Simulation;

/// <summary>Decides for one role where to run, and how fast, while somebody else has the ball. The controller turns this into
/// commands.</summary>
public abstract class RoleBrain
{
    protected AiPlayerController controller;
    protected MatchPlayerBase player;
    protected MatchTeam team;
    protected MatchSimulation match;

    protected RoleBrain(AiPlayerController controller, string brainName)
    {
        this.controller = controller;
        player = controller.GetOwner()!;
        team = controller.GetOwnTeam();
        match = controller.GetMatch();
        BrainName = brainName;
    }

    public string BrainName { get; }

    public MatchPlayer? GetMatchPlayer() => player as MatchPlayer;

    /// <summary>Decides in which direction to run, and how fast (10000 = 1 m/s). On entry, `direction` is the player's current
    /// one, and `speed` is 0.</summary>
    public abstract void Decide(MatchThreadedEvaluator evaluator, ref FixVector3 direction, ref long speed);

    public void Release()
    {
        controller = null!;
        player = null!;
        team = null!;
        match = null!;
    }
}
