namespace Game;

/// <summary>Spring simulation of one goal net. Knots at the posts, the bar and the ground are fixed, all others are connected to
/// their neighbours: the ball stretches the whole net, which then swings. For display only; the match itself decides how the ball
/// moves in the net.</summary>
sealed class HangingNet
{
    /// <summary>Spring constants towards the neighbours and towards the rest position in 1/s², and damping in 1/s.</summary>
    const float stiffness = 1100, restStiffness = 45, damping = 5;
    /// <summary>Maximum simulation step in s.</summary>
    const float maxStep = 0.006f;
    /// <summary>Smaller displacements and speeds count as rest, in m and m/s.</summary>
    const float restThreshold = 0.004f;
    /// <summary>In m: radius of the displayed ball including the thickness of the net, radius in which the net wraps around it,
    /// and radius of the part of the net that it moves.</summary>
    const float ballRadius = 0.18f, wrapRadius = 0.24f, reach = 0.55f;

    readonly Mesh mesh;
    /// <summary>Knot of each vertex. Adjacent panels share their knots.</summary>
    readonly int[] knotIndices;
    readonly Vector3[] rest, knots, offsets, speeds, stretch;
    readonly bool[] isFixed;
    readonly (int A, int B)[] cords;
    /// <summary>Bounds of the panels. The front of the goal is open.</summary>
    readonly Vector3 low, high;
    readonly float side;
    bool isStill = true, holdsBall, isBallOutside;

    public HangingNet(Mesh mesh)
    {
        this.mesh = mesh;
        rest = [.. mesh.Vertices];
        Dictionary<Vector3, int> known = [];
        knotIndices = [.. mesh.Vertices.Select(point => Knot(point))];
        knots = [.. known.Keys];
        (offsets, speeds, stretch) = (new Vector3[knots.Length], new Vector3[knots.Length], new Vector3[knots.Length]);
        (low, high) = mesh.Bounds;
        side = MathF.Sign(low.X + high.X);
        isFixed = [.. knots.Select(IsTied)];
        cords = [.. CordsOf(mesh.Triangles).Distinct()];

        int Knot(Vector3 point)
        {
            // Round the position, because panels that were modelled separately differ in the last digit.
            Vector3 rounded = new(MathF.Round(point.X, 3), MathF.Round(point.Y, 3), MathF.Round(point.Z, 3));
            if (!known.TryGetValue(rounded, out int knot)) known.Add(rounded, knot = known.Count);
            return knot;
        }
    }

    /// <summary>Distance from the centre of the pitch to the back of the net.</summary>
    float Back => Math.Max(high.X, -low.X);

    bool IsTied(Vector3 point)
    {
        const float close = 0.02f;
        float line = Math.Min(Math.Abs(low.X), Math.Abs(high.X)), behind = Math.Abs(point.X);
        bool atBackPost = Back - behind < close && high.Z - Math.Abs(point.Z) < close;
        return behind - line < close || point.Y < close || atBackPost;
    }

    /// <summary>Returns the edges of the mesh's quads, without the diagonals that divide them into triangles.</summary>
    IEnumerable<(int A, int B)> CordsOf(int[] triangles)
    {
        for (int i = 0; i < triangles.Length; i += 3)
        {
            int[] corners = [.. triangles[i..(i + 3)].Select(point => knotIndices[point]).Order()];
            (int A, int B)[] edges = [(corners[0], corners[1]), (corners[1], corners[2]), (corners[0], corners[2])];
            (int A, int B) cut = edges.MaxBy(edge => Vector3.Distance(knots[edge.A], knots[edge.B]));
            foreach (var edge in edges)
                if (edge != cut) yield return edge;
        }
    }

    /// <summary>Returns the net to its rest position.</summary>
    public void Reset()
    {
        if (isStill) return;
        Array.Clear(offsets);
        Array.Clear(speeds);
        (isStill, holdsBall) = (true, false);
        UpdateMesh();
    }

    /// <summary>Shakes the net after a hit on the post or the bar.</summary>
    public void Shake(Vector3 at, float force)
    {
        const float hardest = 6, far = 2;
        Vector3 middle = (low + high) / 2;
        for (int i = 0; i < knots.Length; i++)
        {
            if (isFixed[i]) continue;
            float share = force * MathF.Exp(-Vector3.Distance(knots[i], at) / far);
            speeds[i] += Vector3.Normalize(knots[i] - middle) * hardest * share;
        }
        isStill = false;
    }

    /// <summary>Advances the simulation. `ball`: its movement during this time if it is in the net, otherwise `null`.</summary>
    public void Advance(float seconds, (Vector3 From, Vector3 To)? ball)
    {
        if (ball == null && isStill) return;
        if (ball is { } comes && !holdsBall) isBallOutside = Vector3.Dot(comes.To - comes.From, GetPanelDirection(comes.To)) < 0;
        holdsBall = ball != null;
        int steps = Math.Max(1, (int)MathF.Ceiling(seconds / maxStep));
        for (int i = 1; i <= steps; i++)
        {
            MoveKnots(seconds / steps);
            if (ball is { } motion)
                WrapAround(Vector3.Lerp(motion.From, motion.To, (float)i / steps), (motion.To - motion.From) / seconds);
        }
        if (ball == null && !IsMoving()) Reset();
        else
        {
            isStill = false;
            UpdateMesh();
        }
    }

    bool IsMoving()
    {
        for (int i = 0; i < offsets.Length; i++)
            if (Math.Max(offsets[i].LengthSquared(), speeds[i].LengthSquared()) > restThreshold * restThreshold) return true;
        return false;
    }

    void MoveKnots(float seconds)
    {
        Array.Clear(stretch);
        foreach (var (a, b) in cords)
        {
            Vector3 difference = offsets[b] - offsets[a];
            stretch[a] += difference;
            stretch[b] -= difference;
        }
        for (int i = 0; i < offsets.Length; i++)
        {
            if (isFixed[i]) continue;
            speeds[i] += (stretch[i] * stiffness - offsets[i] * restStiffness - speeds[i] * damping) * seconds;
            offsets[i] += speeds[i] * seconds;
        }
    }

    /// <summary>Moves knots near the ball to the side towards which it flies.</summary>
    void WrapAround(Vector3 ball, Vector3 speed)
    {
        Vector3 direction = GetStretchDirection(ball), touched = Vector3.Clamp(ball + direction * ballRadius, low, high);
        if (direction == default) return;
        float quick = Math.Max(0, Vector3.Dot(speed, direction));
        for (int i = 0; i < knots.Length; i++)
        {
            float far = Vector3.Distance(knots[i], touched);
            if (isFixed[i] || far > reach) continue;
            float missing = ballRadius - Math.Max(0, far - wrapRadius) * 1.5f
                - Vector3.Dot(knots[i] + offsets[i] - ball, direction);
            if (missing <= 0) continue;
            offsets[i] += direction * missing;
            speeds[i] += direction * Math.Max(0, quick - Vector3.Dot(speeds[i], direction));
        }
    }

    /// <summary>Returns the direction in which the ball stretches the net; zero if the net hangs freely.</summary>
    Vector3 GetStretchDirection(Vector3 ball)
    {
        if (isBallOutside) return -GetPanelDirection(ball);
        Vector3 free = Vector3.Clamp(ball, low + new Vector3(ballRadius), high - new Vector3(ballRadius));
        free.Y = Math.Min(ball.Y, high.Y - ballRadius);
        free.X = side * Math.Min(ball.X * side, Back - ballRadius);
        return ball == free ? default : Vector3.Normalize(ball - free);
    }

    /// <summary>Returns the direction out of the goal through the panel nearest to the ball.</summary>
    Vector3 GetPanelDirection(Vector3 ball)
    {
        float back = Back - ball.X * side, wall = high.Z - Math.Abs(ball.Z), roof = high.Y - ball.Y;
        if (roof < Math.Min(back, wall)) return Vector3.UnitY;
        return back < wall ? new(side, 0, 0) : new(0, 0, MathF.Sign(ball.Z));
    }

    void UpdateMesh()
    {
        for (int i = 0; i < knotIndices.Length; i++) mesh.Vertices[i] = rest[i] + offsets[knotIndices[i]];
        mesh.MarkChanged();
    }
}
