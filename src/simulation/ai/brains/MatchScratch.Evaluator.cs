namespace Simulation;

// One list for each question of DribbleEvaluator that needs one. The questions ask each other, but never themselves.
public sealed partial class MatchScratch
{
    internal readonly List<DribbleCandidate> candidates = new(22);
    internal readonly List<MatchPlayer> receivers = new(22);
    internal readonly List<MatchPlayer> supporters = new(22);
    internal readonly List<MatchPlayer> dribbleOpponents = new(22);
    internal readonly List<InfluenceSource> dribbleSources = new(22);
    internal readonly List<PlayerImage> laneImages = new(22);
    internal readonly FixSegment lane = new();
    internal readonly FixSegment ballPath = new();
    internal readonly FixSegment shotPath = new();
}
