using Simulation;

namespace Game;

/// <summary>Debug display. Above each player: position and name; controller and intention; current clip and previous action; time
/// until he reaches the ball; speed; exertion; his skill, if fatigue or difficulty reduces it; effects; and whether he may cross
/// from there. The player at the centre of his team's play is yellow. On the pitch: the first player of each team to reach the
/// ball, with his contact point and hitboxes; the path of the ball during the next second; and the area in which it is, with the
/// groups by which skills and team moves refer to it.</summary>
sealed class HeadNotes : Component
{
    const float aboveNeck = 0.75f, lineHeight = 13;
    const int second = 1000;
    static readonly Color pathColor = new(1, 0.92f, 0.02f, 1), hitboxColor = new(1, 1, 1, 0.5f);

    readonly Dictionary<MatchPlayer, Text> notes = [];
    readonly PitchArea ballArea = new() { color = new(0.3f, 0.95f, 1) };
    FlaggedEntry[] groups = [];
    GuiLineDrawer lines = null!;
    Text areaNote = null!;

    /// <summary>Updates after the camera.</summary>
    public override int Order => 54;

    public static HeadNotes Make()
    {
        Node node = new("notes", App.Scene);
        node.Add<Canvas>().Sorting = 90;
        return node.Add<HeadNotes>();
    }

    protected override void OnCreate()
    {
        lines = new Node("lines", Node).Add<GuiLineDrawer>();
        areaNote = NewNote();
        groups = [.. GameContent.Instance.Tables.PlayfieldAreaDefine.Select(row => new FlaggedEntry
        {
            text = row.Name, number = row.ID, flags = (PitchZoneFlags)MatchXmlDefinitions.BuildZoneMask(row.Area),
        })];
    }

    Text NewNote()
    {
        Text note = new Node("note", Node).Add<Text>();
        (note.FontSize, note.Bold) = (11, true);
        return note;
    }

    protected override void OnLateUpdate()
    {
        if (Launch.Instance.Alive() is not { Match: { } match, Scene: { } scene } || Camera.Main is not { } camera) return;
        Mark(match);
        ShowFlight(match.GetBall(), camera);
        ShowArea(match, camera);
        for (int side = 0; side < 2; side++)
            if (match.GetTeam(side)!.GetFirstToBall() is { } first) ShowBoxes(first.GetMatchHumanoid(), camera);
        foreach (MatchPlayerView view in scene.Players)
        {
            if (!notes.TryGetValue(view.Player, out Text? note)) note = notes[view.Player] = NewNote();
            Node neck = view.GetHumanoidInfo().Bones[SHumanoidInfo.Neck];
            Vector3 seen = camera.ToScreen(neck.WorldPosition + new Vector3(0, aboveNeck, 0));
            note.Visible = seen.Z > 0 && view.Player.IsOnPitch();
            if (!note.Visible) continue;
            note.Value = Describe(view.Player);
            note.Color = view.Player.GetFrameHighlighted() ? pathColor : Color.One;
            foreach (TimedEffectRecord worn in scene.Effects?.GetEffects(view.Player) ?? [])
                note.Value += Describe(worn, match.GetMatchClock());
            int lines = 1 + note.Value.Count(letter => letter == '\n');
            note.At = new Vector2(seen.X, seen.Y) / Canvas.PixelScale - new Vector2(40, lineHeight * lines);
        }
    }

    /// <summary>Returns the position on the screen, or `null` if it is behind the camera.</summary>
    static Vector2? ToScreen(Camera camera, Vector3 position)
    {
        Vector3 seen = camera.ToScreen(position);
        return seen.Z > 0 ? new Vector2(seen.X, seen.Y) / Canvas.PixelScale : null;
    }

    /// <summary>Draws the ball's path as a curve through four of its positions.</summary>
    void ShowFlight(Ball ball, Camera camera)
    {
        if (Place(0) is not { } a || Place(second / 3) is not { } b || Place(second * 2 / 3) is not { } c
            || Place(second) is not { } d) return;
        Vector2 leaves = (-5 * a + 18 * b - 9 * c + 2 * d) / 6, arrives = (2 * a - 9 * b + 18 * c - 5 * d) / 6;
        lines.DrawCubicCurve(a, leaves, d, arrives, pathColor, 1, true, 12);

        Vector2? Place(int ms) => ToScreen(camera, ball.PredictL(ms).ToSceneVector());
    }

    /// <summary>Marks the area of the pitch that the ball is in. Areas are numbered from the viewpoint of the team in
    /// possession.</summary>
    void ShowArea(MatchSimulation match, Camera camera)
    {
        int area = match.Areas.GetAreaIdAt(match.GetBall().CurrentPos());
        areaNote.Visible = area > 0;
        if (area == 0) return;
        ballArea.CopyFrom(match.Areas.GetArea(area));
        long[] edges = ballArea.bounds!;
        Vector2?[] corners = [Corner(0, 1), Corner(2, 1), Corner(2, 3), Corner(0, 3)];
        for (int i = 0; i < corners.Length; i++)
            if (corners[i] is { } from && corners[(i + 1) % corners.Length] is { } to)
                lines.DrawLine(from, to, PlayerKit.ToColor(ballArea.color), 1, true);

        if (match.GetPossessionTeam().GetDefendedSide() == 1) area = match.Areas.areaCount + 1 - area;
        areaNote.Value = string.Join(", ", groups.Where(group => MatchXmlDefinitions.IsZoneInMask((long)group.flags, area))
            .Select(group => $"{group.number} {group.text}").Prepend($"Area {area}"));
        areaNote.Visible = corners[0] != null;
        areaNote.At = corners[0] ?? default;

        Vector2? Corner(int x, int y) => ToScreen(camera, new FixVector3(edges[x], edges[y], 0).ToSceneVector());
    }

    void ShowBoxes(MatchHumanoid body, Camera camera)
    {
        body.UpdateHitBoxes();
        foreach (HumanoidHitBox part in GameContent.Instance.Rig.GetColliders())
        {
            FixBounds bounds = body.GetHitBoxBounds(part.name)!;
            List<Vector3> corners = bounds.corners;
            corners.Clear();
            for (int i = 0; i < 8; i++)
                corners.Add(new FixVector3((i & 1) == 0 ? bounds.Min.x : bounds.Max.x, (i & 2) == 0 ? bounds.Min.y : bounds.Max.y,
                    (i & 4) == 0 ? bounds.Min.z : bounds.Max.z).ToSceneVector());
            for (int i = 0; i < 8; i++)
                for (int edge = 1; edge < 8; edge *= 2)
                    if ((i & edge) == 0 && ToScreen(camera, corners[i]) is { } from
                        && ToScreen(camera, corners[i + edge]) is { } to)
                        lines.DrawLine(from, to, hitboxColor, 1, false);
        }
    }

    static string Describe(MatchPlayer player)
    {
        ClipPlayback clip = player.GetPlayback();
        MatchHumanoid body = player.GetMatchHumanoid();
        string touch = !body.HasContactFrame() ? "" : body.IsHopelessDive ? $", misses at {body.GetContactFrame()}"
            : $", touch at {body.GetContactFrame()}";
        string labelTag = GameDefines.GetRoleName(player.GetAssignedFormationEntry().role), labelText = player.GetLastName();
        string technique = DescribeTechniques(player.Skills, player.GetMatch().GetMatchClock());
        string possession = player.GetMatch().GetPossessionPlayer() == player
            ? $", has the ball from {player.GetLastTouchAction()}" : "";
        string before = player.GetRequestedActionKind() is var done and > PlayerActionType.Movement ? $", after {done}" : "";
        SFix skill = player.GetStat(PlayerProperty.TechShortPass) / player.GetStatOrig(PlayerProperty.TechShortPass);
        string reducedSkill = (float)skill > 0.995f ? "" : $", skill {(float)skill:P0}";
        MatchTeam team = player.GetTeam();
        string cross = team.IsAttacking() && team.CrossZone > 0 && player == team.GetControlledPlayer() ? ", may cross" : "";
        string note = $"{labelTag} {labelText}\n{player.DebugText}: {clip.command.actionType}{technique}\n"
            + $"{clip.anim.GetName()} {clip.frame}{touch}{before}\n"
            + $"ball in {player.Reach.GetReachTime()} ms, speed {player.GetSpeedFactor150()}, "
            + $"exertion {(float)body.GetExertion():P0}{reducedSkill}{possession}{cross}";
        // For a player under a user's control, also show which controller he has otherwise, and why his kicks are delayed.
        return player.GetOverrideController() is not { } person ? note
            : $"{note}\n{person.GetType().Name}, else {person.GetFallbackController()?.GetType().Name}"
                + $"\nkick held for {clip.command.holdTime} ms, {body.RejectedTouchCount} touches out of reach";
    }

    /// <summary>Lists the active techniques with their remaining time. Those that wait for another one are in brackets.</summary>
    static string DescribeTechniques(PlayerSkills skills, ulong now)
    {
        string all = "";
        RecordList<TechniqueActivationRecord> granted = skills.GetBuffStates();
        for (int i = 0; i < granted.Count; i++)
        {
            if (granted[i].endTime < now) continue;
            string one = $"{granted[i].technique} {(granted[i].endTime - now) / 1000f:0.0} s";
            all += granted[i] == skills.FindActiveBuff() ? $" with {one}" : $" ({one})";
        }
        return all;
    }

    static string Describe(TimedEffectRecord worn, ulong now) =>
        $"\n{worn.effectName}, {(now - worn.shownAt) / 1000f:0.0} s{(worn.sourceName == "" ? "" : $", from {worn.sourceName}")}";

    static void Mark(MatchSimulation match)
    {
        const long radius = 10000;
        DebugTools marks = DebugTools.Instance;
        Ball ball = match.GetBall();
        marks.SetWhitePosition(ball.PredictL(second), 1);
        marks.DrawYellowLine(ball.CurrentPos().FlattenZ(), ball.PredictL(second).FlattenZ());
        for (int side = 0; side < 2; side++)
        {
            if (match.GetTeam(side)!.GetFirstToBall() is not { } first) continue;
            if (side == 0) marks.DrawRedCircle(first.GetPosition().FlattenZ(), radius);
            else marks.DrawBlueCircle(first.GetPosition().FlattenZ(), radius);
            MatchHumanoid body = first.GetMatchHumanoid();
            Vector3 touch = body.GetContactPoint().ToSceneVector();
            int size = body.HasContactFrame() ? 1 : 0;
            if (side == 0) marks.SetRedPosition(touch, size);
            else marks.SetBluePosition(touch, size);
        }
    }

    protected override void OnDestroy() => DebugTools.Instance.Node.Destroy();
}
