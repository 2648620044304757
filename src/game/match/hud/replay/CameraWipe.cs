namespace Game;

/// <summary>A diagonal band that sweeps across the screen and covers a camera cut.</summary>
public sealed class CameraWipe : MatchPart
{
    const float slant = 300, width = 2100, height = 720;

    Widget mask = null!;
    Widget band = null!;
    Camera? croppedCamera;

    protected override void OnCreate()
    {
        mask = MakePreloaded(SceneBattleResManager.MatchMaskName, main.Node).Require<Widget>();
        band = mask.Node.Require<Widget>("SceneNode");
    }

    protected override void OnDisable() => UncropCamera();

    /// <summary>Crops the camera's image to what the band leaves visible, because frames at a cut are the most expensive
    /// ones.</summary>
    protected override void OnLateUpdate()
    {
        UncropCamera();
        if (!mask.Visible || !main.Visible || main.Alpha < 1 || (croppedCamera = Camera.Main) == null) return;
        float left = band.ToScreen(new(slant, 0)).X / App.Width, right = band.ToScreen(new(width - slant, 0)).X / App.Width;
        float from = left > 0 ? 0 : MathF.Max(right, 0), to = left > 0 && right >= 1 ? MathF.Min(left, 1) : 1;
        croppedCamera.RenderedArea = new(from, 0, to - from, 1);
    }

    void UncropCamera()
    {
        if (croppedCamera.Alive() is { } camera) camera.RenderedArea = new(0, 0, 1, 1);
        croppedCamera = null;
    }

    /// <summary>Sweeps the band across the screen, in the colours of the team that has scored, or of the home team.
    /// `alreadyCovered`: the band already covers the screen when it starts.</summary>
    internal void Sweep(bool alreadyCovered)
    {
        int side = Math.Max(0, match.GetEventSide());
        const float edge = 36;
        Color colour = looks[side].Color, dark = new(colour.X / 2, colour.Y / 2, colour.Z / 2, 1);
        foreach (var (name, from, to, tint) in new[]
        {
            ("edge1", 0, width, dark), ("edge2", edge, width - edge, Vector4.One),
            ("ink", edge * 1.4f, width - edge * 1.4f, colour),
        })
            band.Node.Require<Image>(name).Shape =
            [
                (new(from + slant, 0), tint), (new(to, 0), tint), (new(to - slant, height), tint), (new(from, height), tint),
            ];
        ShowCrest(band.Node.Require<Image>("crest"), looks[side]);
        // Scaled to cover the window.
        mask.Node.Scale = new(MathF.Max(main.Size.X / mask.Size.X, main.Size.Y / mask.Size.Y));
        mask.Visible = true;
        mask.Node.Stop();
        mask.Node.Play(alreadyCovered ? "MaskTransOut_2" : "MaskTransOut").Ended = () => mask.Visible = false;
    }
}
