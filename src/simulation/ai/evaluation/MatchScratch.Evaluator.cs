namespace Simulation;

// Working lists of `DribbleEvaluator`, one for each function that needs one. These functions call each other, but not themselves.
public sealed partial class MatchScratch
{
    internal readonly List<DribbleCandidate> candidates = new(22);
    internal readonly List<MatchPlayer> supportScratch = new(22);
    internal readonly List<MatchPlayer> playerScratch = new(22);
    internal readonly List<InfluenceSource> influenceScratch = new(22);
    internal readonly List<PlayerImage> laneImages = new(22);
    internal readonly FixSegment lane = new();
    internal readonly FixSegment segmentScratch = new();
    internal readonly FixSegment shotPath = new();
}
