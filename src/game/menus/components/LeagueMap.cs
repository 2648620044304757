namespace Game;

/// <summary>A map in the scene. Finds the widget under a click, and stops rendering while nothing changes.</summary>
public sealed class LeagueMap : Component
{
    public Node? player { get; set; }
    public Camera? mapCamera { get; set; }
    /// <summary>Called with the position and the node of the clicked widget.</summary>
    public Action<Vector3, Node>? onClick { get; set; }

    /// <summary>The camera stops rendering this many ticks after the marker's last step: by then the marker has popped up or
    /// shrunk, and the map is covered. A refresh renders a few more ticks.</summary>
    const int ticksUntilIdle = 90, refreshTicks = 3;
    MapAgent? agent;
    int ticksWithoutMove;
    long lastFrame;

    /// <summary>Renders the map again, because something on it has changed.</summary>
    public void Refresh() => ticksWithoutMove = Math.Min(ticksWithoutMove, ticksUntilIdle - refreshTicks);

    protected override void OnStart() => agent = player?.Find<MapAgent>();

    protected override void OnEnable() => Refresh();

    protected override void OnUpdate()
    {
        if (mapCamera.Alive() is not { Target: not null } camera || agent.Alive() is not { } marker) return;
        // Ticks whose frame was skipped, because the machine is slow, have shown nothing and don't count.
        if (marker.IsMoving) ticksWithoutMove = 0;
        else if (lastFrame != App.FrameCount || !App.HasWindow) ticksWithoutMove++;
        lastFrame = App.FrameCount;
        camera.Enabled = ticksWithoutMove < ticksUntilIdle;
    }

    /// <summary>Clicks the nearest widget at this position, in pixels of the camera's image.</summary>
    public void MovePlayer(Vector3 screenPosition)
    {
        if (mapCamera.Alive() is not { } camera) return;
        (Widget Widget, Vector3 At)? nearest = null;
        foreach (Widget widget in (camera.Only ?? Node).All<Widget>())
        {
            if (!widget.Touchable || widget.Data == null || !widget.Node.ActiveInTree) continue;
            Vector3 at = camera.ToScreen(widget.Node.WorldPosition), low = camera.ToScreen(widget.ToWorld(default)),
                high = camera.ToScreen(widget.ToWorld(widget.Size));
            bool inside = screenPosition.X >= MathF.Min(low.X, high.X) && screenPosition.X <= MathF.Max(low.X, high.X)
                && screenPosition.Y >= MathF.Min(low.Y, high.Y) && screenPosition.Y <= MathF.Max(low.Y, high.Y);
            if (inside && at.Z is > 0 and < 100 && (nearest == null || at.Z < nearest.Value.At.Z)) nearest = (widget, at);
        }
        if (nearest is { } found) onClick?.Invoke(found.Widget.Node.WorldPosition, found.Widget.Node);
    }
}

/// <summary>Detects whether its node moves on the map.</summary>
public sealed class MapAgent : Component
{
    Vector3 last;

    public bool IsMoving { get; private set; }

    protected override void OnUpdate()
    {
        IsMoving = Node.Position != last;
        last = Node.Position;
    }
}
