using Simulation;

namespace Game;

/// <summary>Base class for cameras, lights, crowd and sounds of the stadium. They are created before the match, and connected to
/// it by `Begin`.</summary>
public abstract class MatchComponent : Component
{
    Launch? launch;

    /// <summary>The running match. `null` before `Begin`, and after the match has been left.</summary>
    internal Launch? Launch => launch.Alive();
    internal MatchSimulation? Match => Launch?.Match;
    internal MatchScene? Scene => Launch?.Scene;

    /// <summary>Connects the component to the match, before the first step.</summary>
    internal void Begin(Launch launch)
    {
        this.launch = launch;
        Listen(launch.Signals);
    }

    /// <summary>Subscribes to signals of the match.</summary>
    protected virtual void Listen(MatchSignalHub signals) { }
}
