using Simulation;

namespace Game;

/// <summary>A tactic routine in progress: lines on the grass between the players involved. The opponents' routines are only shown
/// for a moment when they are complete.</summary>
public sealed class TacticLineView : Component
{
    const int TacticLinkCount = 5;
    /// <summary>`playerGap`: gap in metres between a line and a player. `buildUpAlpha`: alpha of a routine in progress; it
    /// becomes 1 when the next action can complete the routine.</summary>
    const float playerGap = 1, buildUpAlpha = 0.45f, fadeInSpeed = 4, fadeOutSpeed = 2.5f;
    /// <summary>After completion: seconds in which a light runs along the lines, and seconds that they remain after
    /// that.</summary>
    const float runSeconds = 0.3f, remainSeconds = 1.5f;
    const float glowAlpha = 0.26f;

    sealed class TacticLineSegment(Node node, HudStyle style)
    {
        public readonly Band Line = Prepare(node.Require<Band>("line"), style.ClubLine),
            Glow = Prepare(node.Require<Band>("glow"), style.GlowLine),
            Run = Prepare(node.Require<Band>("run"), style.GlowLine);
        public readonly Ring Ring = Prepare(node.Require<Ring>("ring"), style.ClubLine);
        public float Alpha;

        static T Prepare<T>(T band, Texture texture) where T : Band
        {
            band.Texture = texture;
            return band;
        }

        public void Hide() => Line.Visible = Glow.Visible = Run.Visible = Ring.Visible = false;
    }

    MatchSimulation match = null!;
    MatchScene scene = null!;
    MatchTeam team = null!;
    HudStyle style = null!;
    readonly List<TacticLineSegment> segments = [];
    /// <summary>The players involved, oldest first. The last one has the ball, or has completed the routine.</summary>
    readonly List<MatchPlayer> players = [];
    /// <summary>Action that would complete the routine now: 1 pass, 2 dribble, 3 shot, 0 none.</summary>
    int finishingType;
    float successTime = -1;
    /// <summary>The next routine, which appears when the completed one has faded.</summary>
    (IReadOnlyList<KeyStepInfo> Steps, int Stage) nextChain = ([], 0);

    public int Count => players.Count;

    internal static TacticLineView Make(MatchSimulation match, MatchScene scene, int side, HudStyle style) =>
        new Node($"TacticLines{side}").Add<TacticLineView>(view =>
            (view.match, view.scene, view.team, view.style) = (match, scene, match.GetTeam(side)!, style));

    protected override void OnCreate()
    {
        for (int i = 0; i < TacticLinkCount; i++) segments.Add(new(Assets.Make("ui://Match/TacticLine", Node)!, style));
    }

    /// <summary>Connects the players who have taken part in the routine so far. Call when its key steps have changed.</summary>
    public void BuildLines(IReadOnlyList<KeyStepInfo> steps, int finishingType)
    {
        nextChain = (steps, finishingType);
        if (successTime >= 0 && (steps.Count == 0 || successTime < runSeconds)) return;
        successTime = -1;
        this.finishingType = finishingType;
        players.Clear();
        foreach (KeyStepInfo step in steps) Add(step.playerId);
    }

    void Add(int databaseId)
    {
        if (players.Count < TacticLinkCount && team.GetPlayerByDatabaseId(databaseId) is { } player && !players.Contains(player))
            players.Add(player);
    }

    /// <summary>Shows that these players have completed a routine.</summary>
    public void ShowSuccess(IReadOnlyList<int> playerIds)
    {
        players.Clear();
        foreach (int id in playerIds) Add(id);
        (successTime, finishingType, nextChain) = (0, 0, ([], 0));
    }

    public void Clear()
    {
        players.Clear();
        (finishingType, successTime) = (0, -1);
        foreach (TacticLineSegment segment in segments)
        {
            segment.Alpha = 0;
            segment.Hide();
        }
    }

    public void UpdateLines()
    {
        if (successTime >= 0 && (successTime += App.Delta) > runSeconds + remainSeconds)
        {
            Clear();
            BuildLines(nextChain.Steps, nextChain.Stage);
        }
        bool hasSucceeded = successTime >= 0, own = team.GetIndex() == match.GetUserSide();
        bool isVisible = GameSettings.Instance.TacticLineShowMode && (own || hasSucceeded);
        MatchPlayer? holder = hasSucceeded ? null : team.GetBallHolder();
        float maxAlpha = hasSucceeded || finishingType > 0 ? 1 : buildUpAlpha;
        for (int i = 0; i < segments.Count; i++)
        {
            TacticLineSegment segment = segments[i];
            MatchPlayer? from = isVisible && i < players.Count ? players[i] : null,
                to = i + 1 < players.Count ? players[i + 1] : holder != from ? holder : null;
            float goal = from != null ? maxAlpha : 0;
            segment.Alpha += Math.Clamp(goal - segment.Alpha, -fadeOutSpeed * App.Delta, fadeInSpeed * App.Delta);
            segment.Hide();
            if (from == null || segment.Alpha <= 0) continue;
            Vector3 start = scene.GetGroundPosition(from);
            if (from != match.GetUserPlayer() || !own)
            {
                segment.Ring.Node.Position = start;
                (segment.Ring.Alpha, segment.Ring.Visible) = (segment.Alpha, true);
            }
            if (to != null) Draw(segment, start, scene.GetGroundPosition(to), i);
        }
    }

    void Draw(TacticLineSegment segment, Vector3 from, Vector3 to, int index)
    {
        Vector3 direction = to - from;
        float length = direction.Length();
        if (length < 2 * playerGap + 0.5f) return;
        direction /= length;
        Vector3[] points = [from + direction * playerGap, to - direction * playerGap];
        (segment.Line.Points, segment.Line.Alpha, segment.Line.Visible) = (points, segment.Alpha, true);
        (segment.Glow.Points, segment.Glow.Alpha, segment.Glow.Color, segment.Glow.Visible) =
            (points, glowAlpha * segment.Alpha, style.Colour, true);
        // The light runs from the first player to the last. The length of its trail is a fraction of each line.
        const float trail = 0.4f;
        float light = successTime / runSeconds * Math.Max(1, players.Count - 1) - index;
        if (successTime < 0 || light is <= 0 or >= 1 + trail) return;
        (segment.Run.Points, segment.Run.Hidden, segment.Run.Fill, segment.Run.Visible) =
            (points, Math.Max(0, light - trail), Math.Min(1, light), true);
    }
}
