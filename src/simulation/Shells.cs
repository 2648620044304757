// Names of classes that are on their way, so that everybody else can already build on them.
// Whoever lands one of them takes its line out.
namespace Simulation;

public partial class StoryMatchDirector
{
    public StoryMatchDirector(MatchSimulation match) => Missing.Body();
    public void Step() => Missing.Body();
    public void Reset() => Missing.Body();
}
