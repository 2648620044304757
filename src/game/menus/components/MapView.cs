namespace Game;

/// <summary>The map of the league: a marker that walks or glides along routes, and other figures that bob up and down.</summary>
public sealed class MapView : Component
{
    const float walkingSpeed = 200, glidingSpeed = 150, zoom = 1.5f;

    Node[] wayPoint = [];
    int index;
    string finishType = "";
    Action? onEnd;

    public Node? map { get; set; }
    /// <summary>The marker. Its child "Direction" shows where it is heading, and its child "Image" shows the person.</summary>
    public Node? player { get; set; }
    public Node? npcView { get; set; }
    /// <summary>Each child is a route, whose children are its points in walking order.</summary>
    public Node? wayView { get; set; }
    /// <summary>Fades in over the map at the end of a walk.</summary>
    public Node? mask { get; set; }

    /// <summary>Sets the routes, and makes the other figures bob up and down.</summary>
    public void Init(Node wayView)
    {
        this.wayView = wayView;
        foreach (Node npc in npcView?.Children ?? [])
        {
            float from = npc.Position.Y;
            Tween.Run(npc, 0.7f, t => npc.Position = npc.Position with { Y = from + 4 * t }, Ease.InOutQuad).Loop(-1, true);
        }
    }

    /// <summary>Moves the marker along a route from point to point. At the end, `finish_type` "1" zooms in on the map while the
    /// marker shrinks; with "2" the marker first pops up and wiggles.</summary>
    public void Goto(string wayName, string finish_type, Action? callback = null)
    {
        if (wayView?.Find(wayName) is not { Children.Count: > 0 } route || player == null) return;
        // Stop a walk that is still in progress. Otherwise, it would also advance the new one.
        Tween.StopAll(player);
        (wayPoint, finishType, onEnd, index) = ([.. route.Children], finish_type, callback, 0);
        route.Active = true;
        Move();
    }

    public void GoOutside(string routeName, string finish_type, Action? callback = null)
    {
        if (player?.Find("Direction") is { } direction) direction.Active = true;
        Goto(routeName, finish_type, callback);
    }

    Tween Move()
    {
        Vector3 from = player!.Position, to = wayPoint[index].Position;
        Tween tween = Tween.Run(player, Vector3.Distance(from, to) / walkingSpeed,
            t => player.Position = Vector3.Lerp(from, to, t), Ease.Linear);
        tween.Ended = Next;
        return tween;
    }

    /// <summary>Moves the marker on to the next point of its route, or ends the walk at the last one.</summary>
    public void Next()
    {
        if (player.Alive() is not { } marker || (uint)index >= wayPoint.Length) return;
        Node reached = wayPoint[index];
        reached.Active = false;
        if (++index >= wayPoint.Length) { Arrive(marker); return; }
        if (reached.Find<MapWayPoint>() is { angle: not 0 } point && marker.Find("Direction") is { } direction)
        {
            Quaternion from = direction.Rotation, to = Maths.FromAngles(new(0, 0, point.angle));
            Tween.Run(marker, 0.5f, t => direction.Rotation = Quaternion.Slerp(from, to, t)).Ended = () => Scale(Move());
        }
        else Scale(Move());
    }

    /// <summary>Scales the marker to the size of the next point while it moves there.</summary>
    public void Scale(Tween move)
    {
        if (player.Alive() is not { } marker || (uint)index >= wayPoint.Length) return;
        Vector3 from = marker.Scale, to = wayPoint[index].Scale;
        Tween.Run(marker, move.Seconds, t => marker.Scale = Vector3.Lerp(from, to, t), Ease.Linear);
    }

    void Arrive(Node marker)
    {
        if (map?.Find<Widget>() is { Size: { X: > 0, Y: > 0 } } mapWidget) SetZoomCentre(mapWidget, marker.Position);
        if (finishType == "1")
        {
            ZoomIn();
            Shrink(marker, FadeInMask);
        }
        else if (finishType == "2") Pop(marker, () => ZoomIn().Ended = FadeInMask);
    }

    /// <summary>Sets the point around which the map zooms, without moving the map.</summary>
    static void SetZoomCentre(Widget mapWidget, Vector3 position)
    {
        Vector2 offset = new(position.X, -position.Y);
        mapWidget.Pivot += offset / mapWidget.Size;
        mapWidget.At += offset;
    }

    Tween ZoomIn() => ScaleTo(map, zoom, 0.5f);

    void Shrink(Node marker, Action then) => ScaleTo(marker, 0, 0.5f).Ended = then;

    Tween ScaleTo(Node? node, float to, float seconds, Ease ease = Ease.OutQuad)
    {
        Vector3 from = node?.Scale ?? Vector3.One;
        return Tween.Run(node ?? Node, seconds, t => { if (node != null) node.Scale = Vector3.Lerp(from, new(to), t); }, ease);
    }

    void Pop(Node marker, Action then)
    {
        // In degrees, seconds, and radians per second.
        const float maxAngle = 18, wiggleSeconds = 0.3f, wiggleSpeed = 46;
        Node image = marker.Find("Image") ?? marker;
        // The marker stands upright on a map that lies on a table, so its angles are not 0.
        Vector3 upright = image.Angles;
        ScaleTo(image, 1, 0.15f, Ease.OutBack).Ended = () =>
        {
            Tween wiggle = Tween.Run(image, wiggleSeconds, t =>
                image.Angles = upright with { Z = upright.Z + maxAngle * MathF.Sin(t * wiggleSeconds * wiggleSpeed) * (1 - t) });
            wiggle.Delay(0.1f).Ended = then;
        };
    }

    void FadeInMask()
    {
        if (mask?.Find<Widget>() is { } maskWidget)
        {
            float from = maskWidget.Alpha;
            Tween.Run(maskWidget, 0.3f, t => maskWidget.Alpha = from + (1 - from) * t);
        }
        onEnd?.Invoke();
    }

    /// <summary>Moves the marker along the whole route without stopping.</summary>
    public void DOPath(string wayName, string finish_type, Action? callback = null)
    {
        if (finish_type is not ("1" or "2") || player.Alive() is not { } marker) return;
        Vector3[] points = [marker.Position, .. (wayView?.Find(wayName)?.Children ?? []).Select(point => point.Position)];
        if (points.Length < 2) return;
        Tween.StopAll(marker);
        float length = 0;
        for (int i = 1; i < points.Length; i++) length += Vector3.Distance(points[i - 1], points[i]);
        Tween glide = Tween.Run(marker, length / glidingSpeed,
            t => marker.Position = GetPointAlong(points, length * t), Ease.InOutSine);
        glide.Ended = () =>
        {
            if (finish_type == "1") Shrink(marker, () => callback?.Invoke());
            else Pop(marker, () => callback?.Invoke());
        };
    }

    static Vector3 GetPointAlong(Vector3[] points, float distance)
    {
        for (int i = 1; i < points.Length; i++)
        {
            float segmentLength = Vector3.Distance(points[i - 1], points[i]);
            if (distance <= segmentLength && segmentLength > 0)
                return Vector3.Lerp(points[i - 1], points[i], distance / segmentLength);
            distance -= segmentLength;
        }
        return points[^1];
    }

    public void HideNpc(Node obj) => ScaleTo(obj, 0, 0.2f).Ended = obj.Destroy;
}

/// <summary>A point of a route where the marker turns to `angle`. 0: no turn.</summary>
public sealed class MapWayPoint : Component
{
    public float angle { get; set; }
}
