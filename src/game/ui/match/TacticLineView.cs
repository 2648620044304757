using Simulation;

namespace Game;

/// <summary>A trained move while it builds up: lines on the grass between the players involved. Moves of the opponents are only
/// shown for a moment when they succeed.</summary>
public sealed class TacticLineView : Component
{
    const int TacticLinkCount = 5;
    /// <summary>`atMan`: gap in metres between a line and a player. `growing`: alpha while the move builds up; it becomes 1 when
    /// the next action can finish the move.</summary>
    const float atMan = 1, growing = 0.45f, comes = 4, goes = 2.5f;
    /// <summary>After a success: seconds in which a light runs along the lines, and seconds that they remain after
    /// that.</summary>
    const float runs = 0.3f, stays = 1.5f;
    const float soft = 0.26f;

    sealed class TacticLineSegment(Node node, Chalk chalk)
    {
        public readonly Band Line = Prepare(node.Need<Band>("line"), chalk.Club),
            Glow = Prepare(node.Need<Band>("glow"), chalk.Glow),
            Run = Prepare(node.Need<Band>("run"), chalk.Glow);
        public readonly Ring Ring = Prepare(node.Need<Ring>("ring"), chalk.Club);
        public float Alpha;

        static T Prepare<T>(T band, Texture picture) where T : Band
        {
            band.Texture = picture;
            return band;
        }

        public void Hide() => Line.Visible = Glow.Visible = Run.Visible = Ring.Visible = false;
    }

    MatchSimulation match = null!;
    MatchScene scene = null!;
    MatchTeam team = null!;
    Chalk chalk = null!;
    readonly List<TacticLineSegment> segments = [];
    /// <summary>The players involved, oldest first. The last one has the ball, or has finished the move.</summary>
    readonly List<MatchPlayer> men = [];
    int stage;
    float firedFor = -1;
    /// <summary>The new chain, which appears when the move that has just succeeded has faded.</summary>
    (IReadOnlyList<KeyStepInfo> Steps, int Stage) next = ([], 0);

    /// <summary>The kind of action that would finish the move now; 0: none.</summary>
    public int Stage => stage;
    public int Count => men.Count;

    internal static TacticLineView Make(MatchSimulation match, MatchScene scene, int side, Chalk chalk) =>
        new Node($"TacticLines{side}").Add<TacticLineView>(view =>
            (view.match, view.scene, view.team, view.chalk) = (match, scene, match.GetTeam(side)!, chalk));

    protected override void OnCreate()
    {
        for (int i = 0; i < TacticLinkCount; i++) segments.Add(new(Assets.Make("ui://Match/TacticLine", Node)!, chalk));
    }

    /// <summary>The chain of players has changed.</summary>
    public void BuildLines(IReadOnlyList<KeyStepInfo> steps, int stage)
    {
        next = (steps, stage);
        if (firedFor >= 0 && (steps.Count == 0 || firedFor < runs)) return;
        firedFor = -1;
        this.stage = stage;
        men.Clear();
        foreach (KeyStepInfo step in steps) Add(step.playerId);
    }

    void Add(int databaseId)
    {
        if (men.Count < TacticLinkCount && team.GetPlayerByDatabaseId(databaseId) is { } player && !men.Contains(player))
            men.Add(player);
    }

    /// <summary>The move has succeeded, with these players involved.</summary>
    public void Fire(IReadOnlyList<int> playerIds)
    {
        men.Clear();
        foreach (int id in playerIds) Add(id);
        (firedFor, stage, next) = (0, 0, ([], 0));
    }

    public void Clear()
    {
        men.Clear();
        (stage, firedFor) = (0, -1);
        foreach (TacticLineSegment one in segments)
        {
            one.Alpha = 0;
            one.Hide();
        }
    }

    public void UpdateLines()
    {
        if (firedFor >= 0 && (firedFor += App.Delta) > runs + stays)
        {
            Clear();
            BuildLines(next.Steps, next.Stage);
        }
        bool fired = firedFor >= 0, own = team.GetIndex() == match.GetUserSide();
        bool wanted = GameSettings.Instance.TacticLineShowMode && (own || fired);
        MatchPlayer? holder = fired ? null : team.GetBallHolder();
        float strong = fired || stage > 0 ? 1 : growing;
        for (int i = 0; i < segments.Count; i++)
        {
            TacticLineSegment one = segments[i];
            MatchPlayer? from = wanted && i < men.Count ? men[i] : null,
                to = i + 1 < men.Count ? men[i + 1] : holder != from ? holder : null;
            float goal = from != null ? strong : 0;
            one.Alpha += Math.Clamp(goal - one.Alpha, -goes * App.Delta, comes * App.Delta);
            one.Hide();
            if (from == null || one.Alpha <= 0) continue;
            Vector3 start = scene.FeetOf(from);
            if (from != PlayerHubMgr.Steered(match) || !own)
            {
                one.Ring.Node.Position = start;
                (one.Ring.Alpha, one.Ring.Visible) = (one.Alpha, true);
            }
            if (to != null) Draw(one, start, scene.FeetOf(to), i);
        }
    }

    void Draw(TacticLineSegment one, Vector3 from, Vector3 to, int place)
    {
        Vector3 way = to - from;
        float length = way.Length();
        if (length < 2 * atMan + 0.5f) return;
        way /= length;
        Vector3[] points = [from + way * atMan, to - way * atMan];
        (one.Line.Points, one.Line.Alpha, one.Line.Visible) = (points, one.Alpha, true);
        (one.Glow.Points, one.Glow.Alpha, one.Glow.Color, one.Glow.Visible) = (points, soft * one.Alpha, chalk.Colour, true);
        // The light runs from the first player to the last.
        float light = firedFor / runs * Math.Max(1, men.Count - 1) - place;
        if (firedFor < 0 || light is <= 0 or >= 1.4f) return;
        (one.Run.Points, one.Run.Hidden, one.Run.Fill, one.Run.Visible) =
            (points, Math.Max(0, light - 0.4f), Math.Min(1, light), true);
    }
}
