namespace Game;

/// <summary>Marks a position to run to with a ring on the grass, and with an arrow at the edge of the screen while it is out of
/// view.</summary>
sealed class TargetMarker
{
    const float aboveGrass = 0.03f;

    Ring? ring;

    public Vector3? Position { get; private set; }

    public void Show(Vector3 position, HudStyle style)
    {
        Position = position;
        Ring shown = ring = ring.Alive() ?? new Node("target", App.Scene).Add<Ring>(added =>
            (added.Radius, added.Width, added.Texture) = (1.5f, 0.27f, style.ClubLine));
        shown.Node.Position = position with { Y = aboveGrass };
        shown.Visible = true;
    }

    public void Hide()
    {
        Position = null;
        if (ring.Alive() is { } shown) shown.Visible = false;
    }

    /// <summary>Moves the arrow to the edge of the screen towards the target. `screenSize`: in design pixels.</summary>
    public void UpdateArrow(Image arrow, Vector2 screenSize)
    {
        if (Position is not { } target || Camera.Main is not { } camera) return;
        // Pixels that the arrow keeps from the edges of the screen, and within which the target counts as in view.
        const float margin = 64, topMargin = 120, tolerance = 40;
        Vector3 screen = camera.ToScreen(target);
        Vector2 at = new Vector2(screen.X, screen.Y) / Canvas.PixelScale;
        // Points behind the camera are projected upside down.
        if (screen.Z < 0) at = new(screenSize.X - at.X, screenSize.Y * 2);
        Vector2 inside = Vector2.Clamp(at, new(margin, topMargin), screenSize - new Vector2(margin));
        arrow.Visible = Vector2.Distance(at, inside) > tolerance;
        arrow.At = inside;
        arrow.Node.Angles = new(0, 0, MathF.Atan2(at.X - inside.X, at.Y - inside.Y) * 180 / MathF.PI);
    }
}
