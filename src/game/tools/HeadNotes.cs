using Simulation;

namespace Game;

/// Over each head: what the player wants, the clip that he plays, and how long until he reaches the ball.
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
        if (Launch.Instance.Alive() is not { Match: not null, Scene: { } scene } || Camera.Main is not { } camera) return;
        foreach (MatchPlayerView view in scene.Players)
        {
            if (!notes.TryGetValue(view.Player, out Text? note))
            {
                note = notes[view.Player] = new Node("note", Node).Add<Text>();
                (note.FontSize, note.Bold) = (11, true);
            }
            Vector3 seen = camera.ToScreen(view.Rig.Bones[SHumanoidInfo.Neck].WorldPosition + new Vector3(0, aboveNeck, 0));
            note.Visible = seen.Z > 0 && view.Player.IsOnPitch();
            if (!note.Visible) continue;
            note.At = new Vector2(seen.X, seen.Y) / Canvas.PixelScale - new Vector2(40, 45);
            ClipPlayback clip = view.Player.GetPlayback();
            note.Value = $"{clip.command.actionType}\n{clip.anim.GetName()} {clip.frame}\n{view.Player.GetReachTime()} ms";
        }
    }
}
