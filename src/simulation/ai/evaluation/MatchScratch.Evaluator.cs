namespace Simulation;

// Working lists of `DribbleEvaluator`. Each function has lists of its own, since these functions call each other.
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
