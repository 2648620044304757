namespace Simulation;

public sealed partial class MatchScratch
{
    internal readonly FormationZoneGrid formationGrid = new();
    internal readonly FormationZoneTable formationSolver = new();
}
