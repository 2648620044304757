namespace Game;

// Aim marker on the grass for crosses: a line along the path, and a ring where the ball lands.
public sealed partial class SHumanoidInfo
{
    /// <summary>Maximum display time in seconds. In metres: gap between the player and the line, and diameter of the
    /// ring.</summary>
    const float maxAimTime = 1.6f, gapAtFeet = 1.2f, ringSize = 2.6f;

    Mark line = null!, ring = null!;
    bool crossLineHidePending;

    /// <summary>The aim marker. `null` until the player aims for the first time.</summary>
    public Node? CrossLine { get; private set; }

    public void ShowCrossLine()
    {
        CrossLine ??= MakeCrossLine();
        if (CrossLine.Active) return;
        CrossLine.Active = true;
        After(maxAimTime, HideCrossLine);
    }

    public void DelayHideCrossLine(float seconds)
    {
        if (CrossLine is not { Active: true } || crossLineHidePending) return;
        crossLineHidePending = true;
        After(seconds, HideCrossLine);
    }

    void HideCrossLine()
    {
        crossLineHidePending = false;
        if (CrossLine.Alive() is { } shown) shown.Active = false;
    }

    /// <summary>Creates the marker as a sibling of the model, so that it does not turn with the player.</summary>
    Node MakeCrossLine()
    {
        Node made = new("CrossLine", Node.Parent) { Active = false };
        line = new Node("line", made).Add<Mark>(mark =>
            (mark.Shape, mark.Width, mark.Own, mark.Gaps, mark.Gap, mark.Turn) = (MarkShape.Line, 0.14f, true, 1.4f, 0.35f, 3));
        ring = new Node("ring", made).Add<Mark>(mark =>
            (mark.Shape, mark.Width, mark.Own, mark.Size) = (MarkShape.Ring, 0.14f, true, new(ringSize)));
        return made;
    }

    /// <summary>Places the marker between the player's feet and the landing point.</summary>
    internal void PlaceCrossLine(Vector3 to)
    {
        const float above = 0.04f;
        Vector3 offset = (to - Node.WorldPosition) with { Y = 0 };
        float length = offset.Length() - gapAtFeet - ringSize / 2;
        line.Node.Active = length > 0;
        Vector3 along = Vector3.Normalize(offset);
        line.Size = new(MathF.Max(0.1f, length), 0);
        line.Node.Position = (Node.WorldPosition with { Y = above }) + along * (gapAtFeet + length / 2);
        line.Node.Angles = new(0, -MathF.Atan2(offset.Z, offset.X) * 180 / MathF.PI, 0);
        ring.Node.Position = to with { Y = above };
    }

    protected override void OnDestroy() => CrossLine.Alive()?.Destroy();
}
