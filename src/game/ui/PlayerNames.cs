using Simulation;

namespace Game;

/// Names over the heads: of the player whom the person steers, with a marker, and of whoever has the ball.
public sealed class PlayerNames
{
    const float aboveNeck = 0.62f, fade = 7;
    /// So long a name stays when the ball runs free, in seconds.
    const float patience = 0.7f;

    sealed class Tag
    {
        readonly Widget root;
        readonly Text label;
        readonly Image marker;
        MatchPlayer? player;

        public Tag(Node parent)
        {
            root = Assets.Make("ui://Match/Name", parent)!.Need<Widget>();
            label = root.Node.Need<Text>("label");
            marker = root.Node.Need<Image>("marker");
            root.Alpha = 0;
        }

        public void Show(MatchPlayer? wanted, bool steered, Color colour, MatchScene scene)
        {
            if (wanted != player && root.Alpha > 0) root.Alpha = Math.Max(0, root.Alpha - 2 * fade * App.Delta);
            else
            {
                player = wanted;
                float goal = wanted == null ? 0 : 1;
                root.Alpha = Math.Clamp(root.Alpha + Math.Sign(goal - root.Alpha) * fade * App.Delta, 0, 1);
            }
            root.Visible = root.Alpha > 0 && player != null && Place(scene);
            if (!root.Visible || player != wanted) return;
            label.Value = player!.GetLastName();
            (marker.Visible, marker.Color) = (steered, colour);
            label.At = label.At with { Y = steered ? -38 : -22 };
            label.Color = steered ? Color.One : new(0.9f, 0.93f, 0.96f, 0.92f);
        }

        bool Place(MatchScene scene)
        {
            if (scene.Find(player!) is not { } view || Camera.Main is not { } camera) return false;
            Vector3 head = view.Rig.Bones[SHumanoidInfo.Neck].WorldPosition + new Vector3(0, aboveNeck, 0);
            Vector3 seen = camera.ToScreen(head);
            root.At = new Vector2(seen.X, seen.Y) / Canvas.PixelScale;
            return seen.Z > 0;
        }
    }

    readonly Tag steered, other;
    readonly MatchSimulation match;
    readonly MatchScene scene;
    readonly TeamLook[] looks;
    MatchPlayer? holder;
    float loose;

    public PlayerNames(Widget parent, MatchSimulation match, MatchScene scene, TeamLook[] looks)
    {
        (this.match, this.scene, this.looks) = (match, scene, looks);
        (other, steered) = (new(parent.Node), new(parent.Node));
    }

    bool IsAtHisFeet(MatchPlayer player)
    {
        const float reach = 3;
        return Vector3.Distance(player.GetPosition().ToSceneVector(), match.GetBall().CurrentPos().ToSceneVector()) < reach;
    }

    public void Show(bool live)
    {
        MatchPlayer? own = live && match.GetUserSide() >= 0 ? PlayerHubMgr.Steered(match) : null;
        if (match.GetPossessionPlayer() is { } now && IsAtHisFeet(now)) (holder, loose) = (now, 0);
        else if ((loose += App.Delta) > patience) holder = null;
        steered.Show(own, true, looks[Math.Max(0, match.GetUserSide())].Color, scene);
        other.Show(live && holder != own ? holder : null, false, default, scene);
    }
}
