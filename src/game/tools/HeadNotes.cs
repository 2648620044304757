using Simulation;

namespace Game;

/// <summary>Over each head: who plays him, what the player wants, the clip that he plays, how long until he reaches the ball and
/// how spent he is. On the grass: whoever of each side is there first, and the ball's way in the next second.</summary>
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
            note.At = new Vector2(seen.X, seen.Y) / Canvas.PixelScale - new Vector2(40, 57);
            ClipPlayback clip = view.Player.GetPlayback();
            note.Value = $"{DriverOf(view.Player)}\n{clip.command.actionType}\n{clip.anim.GetName()} {clip.frame}\n"
                + $"{view.Player.Reach.GetReachTime()} ms, {(float)view.Player.GetBody().GetExertion():P0}";
        }
    }

    /// <summary>A person, and who takes over again when he lets go.</summary>
    static string DriverOf(MatchPlayer player) => player.GetOverrideController() is { } person
        ? $"person, then {NameOf(person.GetFallbackController())}" : NameOf(player.GetActiveController());

    static string NameOf(PlayerControllerBase? controller) => (controller as AiPlayerController)?.BrainName ?? "";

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
        }
    }

    protected override void OnDestroy() => DebugTools.Instance.Node.Destroy();
}
