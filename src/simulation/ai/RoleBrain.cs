namespace Simulation;

/// Decides for one role where to run while somebody else has the ball.
public class RoleBrain
{
    protected AiPlayerController controller;
    protected MatchPlayerBase player;
    protected MatchTeam team;
    protected MatchSimulation match;

    public RoleBrain(AiPlayerController controller) => this.controller = controller;

    public virtual void Decide(MatchThreadedEvaluator evaluator, ref FixVector3 direction, ref long speed) { }
    public void Release() => Missing.Body();
}
