namespace Game;

/// <summary>Spring simulation of one goal net. Knots at the posts, the bar and the ground are fixed, all others are connected to
/// their neighbours: the ball stretches the whole net, which then swings. For display only; the match itself decides how the ball
/// moves in the net.</summary>
sealed class HangingNet
{
    /// <summary>Spring constants towards the neighbours and towards the rest position in 1/s², and damping in 1/s.</summary>
    const float pull = 1100, hang = 45, drag = 5;
    /// <summary>Maximum simulation step in s.</summary>
    const float step = 0.006f;
    /// <summary>Smaller displacements and speeds count as rest, in m and m/s.</summary>
    const float still = 0.004f;
    /// <summary>In m: radius of the displayed ball including the thickness of the net, radius in which the net wraps around it,
    /// and radius of the part of the net that it moves.</summary>
    const float ballSize = 0.18f, around = 0.24f, reach = 0.55f;

    readonly Mesh mesh;
    /// <summary>Knot of each vertex. Adjacent panels share their knots.</summary>
    readonly int[] knotOf;
    readonly Vector3[] rest, places, moved, speeds, drawn;
    readonly bool[] tied;
    readonly (int A, int B)[] cords;
    /// <summary>Bounds of the panels. The front of the goal is open.</summary>
    readonly Vector3 low, high;
    readonly float side;
    bool isStill = true, holdsBall, isBallOutside;

    public HangingNet(Mesh mesh)
    {
        this.mesh = mesh;
        rest = [.. mesh.Points];
        Dictionary<Vector3, int> known = [];
        knotOf = [.. mesh.Points.Select(point => Knot(point))];
        places = [.. known.Keys];
        (moved, speeds, drawn) = (new Vector3[places.Length], new Vector3[places.Length], new Vector3[places.Length]);
        (low, high) = mesh.Bounds;
        side = MathF.Sign(low.X + high.X);
        tied = [.. places.Select(IsTied)];
        cords = [.. CordsOf(mesh.Triangles).Distinct()];

        int Knot(Vector3 point)
        {
            // Panels that were modelled separately differ in the last digit.
            Vector3 place = new(MathF.Round(point.X, 3), MathF.Round(point.Y, 3), MathF.Round(point.Z, 3));
            if (!known.TryGetValue(place, out int knot)) known.Add(place, knot = known.Count);
            return knot;
        }
    }

    /// <summary>Distance from the centre of the pitch to the back of the net.</summary>
    float Back => Math.Max(high.X, -low.X);

    bool IsTied(Vector3 place)
    {
        const float close = 0.02f;
        float line = Math.Min(Math.Abs(low.X), Math.Abs(high.X)), behind = Math.Abs(place.X);
        bool atBackPost = Back - behind < close && high.Z - Math.Abs(place.Z) < close;
        return behind - line < close || place.Y < close || atBackPost;
    }

    /// <summary>The edges of the mesh's quads, without the diagonals that divide them into triangles.</summary>
    IEnumerable<(int A, int B)> CordsOf(int[] triangles)
    {
        for (int i = 0; i < triangles.Length; i += 3)
        {
            int[] corners = [.. triangles[i..(i + 3)].Select(point => knotOf[point]).Order()];
            (int A, int B)[] edges = [(corners[0], corners[1]), (corners[1], corners[2]), (corners[0], corners[2])];
            (int A, int B) cut = edges.MaxBy(edge => Vector3.Distance(places[edge.A], places[edge.B]));
            foreach (var edge in edges)
                if (edge != cut) yield return edge;
        }
    }

    /// <summary>Returns the net to its rest position.</summary>
    public void Rest()
    {
        if (isStill) return;
        Array.Clear(moved);
        Array.Clear(speeds);
        (isStill, holdsBall) = (true, false);
        Show();
    }

    /// <summary>Shakes the net after a hit on the post or the bar.</summary>
    public void Shake(Vector3 at, float force)
    {
        const float hardest = 6, far = 2;
        Vector3 middle = (low + high) / 2;
        for (int i = 0; i < places.Length; i++)
        {
            if (tied[i]) continue;
            float share = force * MathF.Exp(-Vector3.Distance(places[i], at) / far);
            speeds[i] += Vector3.Normalize(places[i] - middle) * hardest * share;
        }
        isStill = false;
    }

    /// <summary>Advances the simulation. `ball`: its movement during this time if it is in the net, otherwise `null`.</summary>
    public void Swing(float seconds, (Vector3 From, Vector3 To)? ball)
    {
        if (ball == null && isStill) return;
        if (ball is { } comes && !holdsBall) isBallOutside = Vector3.Dot(comes.To - comes.From, Nearest(comes.To)) < 0;
        holdsBall = ball != null;
        int steps = Math.Max(1, (int)MathF.Ceiling(seconds / step));
        for (int i = 1; i <= steps; i++)
        {
            Move(seconds / steps);
            if (ball is { } way) LieAround(Vector3.Lerp(way.From, way.To, (float)i / steps), (way.To - way.From) / seconds);
        }
        if (ball == null && !IsMoving()) Rest();
        else
        {
            isStill = false;
            Show();
        }
    }

    bool IsMoving()
    {
        for (int i = 0; i < moved.Length; i++)
            if (moved[i].LengthSquared() > still * still || speeds[i].LengthSquared() > still * still) return true;
        return false;
    }

    void Move(float seconds)
    {
        Array.Clear(drawn);
        foreach (var (a, b) in cords)
        {
            Vector3 apart = moved[b] - moved[a];
            drawn[a] += apart;
            drawn[b] -= apart;
        }
        for (int i = 0; i < moved.Length; i++)
        {
            if (tied[i]) continue;
            speeds[i] += (drawn[i] * pull - moved[i] * hang - speeds[i] * drag) * seconds;
            moved[i] += speeds[i] * seconds;
        }
    }

    /// <summary>Moves knots near the ball to the side towards which it flies.</summary>
    void LieAround(Vector3 ball, Vector3 speed)
    {
        Vector3 way = WayOut(ball), touched = Vector3.Clamp(ball + way * ballSize, low, high);
        if (way == default) return;
        float quick = Math.Max(0, Vector3.Dot(speed, way));
        for (int i = 0; i < places.Length; i++)
        {
            float far = Vector3.Distance(places[i], touched);
            if (tied[i] || far > reach) continue;
            float missing = ballSize - Math.Max(0, far - around) * 1.5f - Vector3.Dot(places[i] + moved[i] - ball, way);
            if (missing <= 0) continue;
            moved[i] += way * missing;
            speeds[i] += way * Math.Max(0, quick - Vector3.Dot(speeds[i], way));
        }
    }

    /// <summary>Direction in which the ball stretches the net; zero if the net hangs freely.</summary>
    Vector3 WayOut(Vector3 ball)
    {
        if (isBallOutside) return -Nearest(ball);
        Vector3 free = Vector3.Clamp(ball, low + new Vector3(ballSize), high - new Vector3(ballSize));
        free.Y = Math.Min(ball.Y, high.Y - ballSize);
        free.X = side * Math.Min(ball.X * side, Back - ballSize);
        return ball == free ? default : Vector3.Normalize(ball - free);
    }

    /// <summary>Direction out of the goal through the panel nearest to the ball.</summary>
    Vector3 Nearest(Vector3 ball)
    {
        float back = Back - ball.X * side, wall = high.Z - Math.Abs(ball.Z), roof = high.Y - ball.Y;
        if (roof < Math.Min(back, wall)) return Vector3.UnitY;
        return back < wall ? new(side, 0, 0) : new(0, 0, MathF.Sign(ball.Z));
    }

    void Show()
    {
        for (int i = 0; i < knotOf.Length; i++) mesh.Points[i] = rest[i] + moved[knotOf[i]];
        mesh.Changed();
    }
}
