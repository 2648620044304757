using Simulation;

namespace Game;

/// The nets of both goals, which give way where the ball hits them.
sealed class GoalNets
{
    readonly record struct Net(Node Node, Mesh Mesh, Vector3[] Rest);

    /// First the one at negative x.
    readonly Net[] nets;
    readonly GameDefines defines;
    bool deformed;

    public GoalNets(Node court, GameDefines defines)
    {
        this.defines = defines;
        nets = [.. new[] { "GoalNetR", "GoalNetL" }.Select(name => Find(court, name)).OfType<Net>()];
    }

    static Net? Find(Node court, string name)
    {
        if (court.Find<Model>(name) is not { Mesh: { } mesh } model) return null;
        // The mesh may be shared by both goals.
        Mesh own = new()
        {
            Points = [.. mesh.Points], Normals = mesh.Normals, Uvs = mesh.Uvs, Tints = mesh.Tints, Triangles = mesh.Triangles,
        };
        model.Mesh = own;
        return new(model.Node, own, [.. own.Points]);
    }

    public void Deform(bool touching, Vector3 ball)
    {
        if (nets.Length < 2) return;
        if (touching) Bulge(nets[ball.X < 0 ? 0 : 1], ball);
        else if (deformed)
        {
            deformed = false;
            foreach (Net net in nets)
            {
                net.Rest.CopyTo(net.Mesh.Points, 0);
                net.Mesh.Changed();
            }
        }
    }

    void Bulge(in Net net, Vector3 ball)
    {
        float side = ball.X < 0 ? -1 : 1, line = (float)defines.pitchHalfW;
        float half = (float)defines.goalHalfWidth, back = side * (line + (float)defines.goalDepth);
        // Corners at which the net is tied.
        Vector3 left = new(back, (float)defines.goalHeight, half), right = left with { Z = -half };
        Matrix4x4 world = net.Node.World;
        Matrix4x4.Invert(world, out Matrix4x4 local);

        // So far the ball is beyond where the net hangs: there the net lies around it.
        const float size = 0.24f, reach = 0.5f;
        Vector3 hanging = new(side * Math.Clamp(ball.X * side, line, line + (float)defines.goalDepth),
            Math.Clamp(ball.Y, 0, (float)defines.goalHeight), Math.Clamp(ball.Z, -half, half));
        Vector3 beyond = ball - hanging;
        if (beyond.LengthSquared() > 1e-6f) beyond += Vector3.Normalize(beyond) * size;

        float nearest = float.MaxValue;
        foreach (Vector3 rest in net.Rest) nearest = Math.Min(nearest, Vector3.Distance(Vector3.Transform(rest, world), ball));
        for (int i = 0; i < net.Rest.Length; i++)
        {
            Vector3 at = Vector3.Transform(net.Rest[i], world);
            float near = MathF.Pow(Unit((nearest + 0.00001f) / (Vector3.Distance(at, ball) + 0.00001f)) + 0.1f, 1.5f);
            float behind = Unit((Math.Abs(at.X) - line) * 2);
            float tied = Unit(Math.Min(Vector3.Distance(at, left), Vector3.Distance(at, right)));
            float low = Unit(MathF.Sqrt(Math.Abs(at.Y)));
            float pull = MathF.Sin(near * tied * behind * low * MathF.PI - MathF.PI / 2) * 0.5f + 0.5f;
            Vector3 pulled = Vector3.Lerp(at, ball, pull);
            bool outward = Math.Abs(pulled.X) > Math.Abs(at.X) || Math.Abs(pulled.Y) > Math.Abs(at.Y)
                || Math.Abs(pulled.Z) > Math.Abs(at.Z);
            if (pull <= 0 || !outward) pulled = at;
            float around = MathF.Exp(-Vector3.DistanceSquared(at, hanging) / (2 * reach * reach));
            Vector3 covering = at + beyond * around;
            if (Vector3.DistanceSquared(covering, at) > Vector3.DistanceSquared(pulled, at)) pulled = covering;
            net.Mesh.Points[i] = Vector3.Transform(pulled, local);
        }
        net.Mesh.Changed();
        deformed = true;

        static float Unit(float value) => Math.Clamp(value, 0, 1);
    }
}
