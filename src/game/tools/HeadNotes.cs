using Simulation;

namespace Game;

/// <summary>Over each head: his place and name, who decides for him and what he wants, the clip that he plays, how long until he
/// reaches the ball, and how hard he has run. On the grass: whoever of each side is there first, where he will touch it, and the
/// ball's way in the next second.</summary>
sealed class HeadNotes : Component
{
    const float aboveNeck = 0.75f;
    readonly Dictionary<MatchPlayer, Text> notes = [];

    public static HeadNotes Make()
    {
        Node node = new("notes", App.Scene);
        node.Add<Canvas>().Sorting = 90;
        return node.Add<HeadNotes>();
    }

    protected override void OnLateUpdate()
    {
        if (Launch.Instance.Alive() is not { Match: { } match, Scene: { } scene } || Camera.Main is not { } camera) return;
        Mark(match);
        foreach (MatchPlayerView view in scene.Players)
        {
            if (!notes.TryGetValue(view.Player, out Text? note))
            {
                note = notes[view.Player] = new Node("note", Node).Add<Text>();
                (note.FontSize, note.Bold) = (11, true);
            }
            Node neck = view.GetHumanoidInfo().Bones[SHumanoidInfo.Neck];
            Vector3 seen = camera.ToScreen(neck.WorldPosition + new Vector3(0, aboveNeck, 0));
            note.Visible = seen.Z > 0 && view.Player.IsOnPitch();
            if (!note.Visible) continue;
            note.At = new Vector2(seen.X, seen.Y) / Canvas.PixelScale - new Vector2(40, 45);
            note.Value = Describe(view.Player);
        }
    }

    static string Describe(MatchPlayer player)
    {
        ClipPlayback clip = player.GetPlayback();
        MatchHumanoid body = player.GetMatchHumanoid();
        string touch = !body.HasContactFrame() ? "" : body.DivesInVain ? $" of {body.GetContactFrame()}, in vain"
            : $" of {body.GetContactFrame()}";
        string labelTag = GameDefines.GetRoleName(player.GetAssignedFormationEntry().role), labelText = player.GetLastName();
        string note = $"{labelTag} {labelText}\n{player.DebugText}: {clip.command.actionType}\n{clip.anim.GetName()} {clip.frame}{touch}\n"
            + $"{player.Reach.GetReachTime()} ms, {(float)body.GetExertion():P0} spent";
        // Of a person's man: who would play him otherwise, and why his kicks wait.
        return player.GetOverrideController() is not { } person ? note
            : $"{note}\n{person.GetType().Name}, else {person.GetFallbackController()?.GetType().Name}"
                + $"\nasked for {clip.command.holdTime} ms, {body.RejectedTouchCount} touches out of reach";
    }

    static void Mark(MatchSimulation match)
    {
        const int second = 1000;
        const long radius = 10000;
        DebugTools marks = DebugTools.Instance;
        Ball ball = match.GetBall();
        marks.SetWhitePosition(ball.PredictL(second), 1);
        marks.DrawYellowLine(ball.CurrentPos(), ball.PredictL(second));
        for (int side = 0; side < 2; side++)
        {
            MatchPlayer? first = match.GetTeam(side)!.GetPlayers()
                .Where(player => player.IsOnPitch()).MinBy(player => player.Reach.GetReachTime());
            if (first == null) continue;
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
