namespace Simulation;

/// Watches a match of a story and judges its tasks. Whoever knows the tasks hands him over with the options.
public interface IStoryDirector
{
    void Step();
    void Reset();
}
