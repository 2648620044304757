using Simulation;

namespace Game;

/// <summary>Covers a cut of the picture.</summary>
public sealed class CutBand : MatchPart
{
    internal Widget matchMask = null!;

    protected override void OnCreate() => matchMask =
        Prefab(SceneBattleResManager.MatchMaskName, main.Node).Need<Widget>();

    /// <summary>A band in the colours of the side that has scored, or of the home side, covers the cut.</summary>
    internal void Sweep(bool alreadyCovered)
    {
        Node band = matchMask.Node.Need<Node>("SceneNode");
        int side = Math.Max(0, match.GetEventSide());
        const float slant = 300, width = 2100, height = 720, edge = 36;
        Color colour = looks[side].Color, dark = new(colour.X / 2, colour.Y / 2, colour.Z / 2, 1);
        foreach (var (name, from, to, tint) in new[]
        {
            ("edge1", 0, width, dark), ("edge2", edge, width - edge, Vector4.One),
            ("ink", edge * 1.4f, width - edge * 1.4f, colour),
        })
            band.Need<Image>(name).Shape =
            [
                (new(from + slant, 0), tint), (new(to, 0), tint), (new(to - slant, height), tint), (new(from, height), tint),
            ];
        ShowCrest(band.Need<Image>("crest"), looks[side]);
        // As wide as the window.
        matchMask.Node.Scale = new(main.Size.X / matchMask.Size.X);
        matchMask.Visible = true;
        matchMask.Node.Stop();
        matchMask.Node.Play(alreadyCovered ? "MaskTransOut_2" : "MaskTransOut").Ended = () => matchMask.Visible = false;
    }
}
