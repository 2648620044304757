using Simulation;

namespace Game;

/// <summary>Lights up the part of the pitch where an action is possible: a zone, two mirrored zones, or a circle around a
/// player.</summary>
public sealed class SkillAreaTips : Component
{
    /// <summary>Size of a zone's image in metres, and seconds until an area appears.</summary>
    const float markerSize = 9.6f, delay = 1;
    /// <summary>Zone for `ShowStaticArea` from which shots have a chance.</summary>
    internal static readonly int[] ShootingRange = [30, -20, 52, 20];

    public static SkillAreaTips? Instance { get; private set; }

    MatchScene scene = null!;
    Image areaMain = null!, areaMirror = null!;
    Ring followRing = null!;
    MatchPlayer? player;
    MatchPlayerView? followed;
    bool twoZones, circle;

    internal static SkillAreaTips Make(MatchScene scene, HudStyle style)
    {
        SkillAreaTips made = Assets.Make("ui://Match/SkillAreaTips", App.Scene)!.Add<SkillAreaTips>();
        made.scene = scene;
        made.followRing.Texture = style.WhiteLine;
        return made;
    }

    protected override void OnCreate()
    {
        Instance = this;
        (areaMain, areaMirror) = (Node.Require<Image>("NewArea0"), Node.Require<Image>("NewArea1"));
        followRing = Node.Require<Ring>("NewAreaRing");
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>Sets the player whose area is shown. Returns false if there already is one, unless `replace` is set.</summary>
    bool TrySetPlayer(MatchPlayer? next, bool replace)
    {
        if (next == null || player != null && (!replace || next == player)) return false;
        player = next;
        return true;
    }

    /// <summary>Lights up a zone. `zone`: two corners as x1, z1, x2, z2 in metres, with x towards the attacked goal.</summary>
    public void ShowStaticArea(int[] zone, MatchPlayer? player, bool replace)
    {
        followed = null;
        followRing.Visible = false;
        if (zone is not [var x1, var z1, var x2, var z2, ..] || !TrySetPlayer(player, replace)) return;
        (areaMain.Visible, areaMirror.Visible, circle) = (false, false, false);
        twoZones = z1 != 0 && z2 != 0 && z1 + z2 != 0;
        float x = (x1 + x2) * -0.5f * player!.GetTeam().GetDefendedSide(), z = twoZones ? (z1 + z2) * 0.5f : 0;
        // The images lie flat, so their height runs across the pitch.
        Vector3 size = new(Math.Abs(x1 - x2) / markerSize, Math.Abs(z1 - z2) / markerSize, 1);
        (areaMain.Node.Position, areaMirror.Node.Position) = (new(x, 0, z), new(x, 0, -z));
        areaMain.Node.Scale = areaMirror.Node.Scale = size;
        After(delay, Appear);
    }

    public void ShowFollowArea(int radius, MatchPlayer? player, bool replace)
    {
        areaMain.Visible = areaMirror.Visible = false;
        if (!TrySetPlayer(player, replace)) return;
        followed = scene.Find(player!);
        (followRing.Radius, circle) = (radius, true);
        After(delay, Appear);
    }

    void Appear()
    {
        (followRing.Visible, areaMain.Visible, areaMirror.Visible) = (circle, !circle, !circle && twoZones);
    }

    protected override void OnLateUpdate()
    {
        if (followRing.Visible && followed != null) followRing.Node.Position = followed.GroundPosition with { Y = 0 };
    }

    public void Hide()
    {
        Cancel();
        (player, followed) = (null, null);
        followRing.Visible = areaMain.Visible = areaMirror.Visible = false;
    }
}
