namespace Game;

/// <summary>The nets of both goals, which give way to the ball and swing afterwards.</summary>
sealed class GoalNets
{
    /// <summary>If time advances by more than this in ms, or goes back, a different moment is shown and the nets are
    /// reset.</summary>
    const float maxElapsed = 200;

    /// <summary>Both nets. The one at negative x comes first.</summary>
    readonly HangingNet[] nets;
    Vector3 lastBall;
    float lastTime;
    /// <summary>Match time in ms and force, from 0 to 1, of the last hit on a goal frame. When a replay reaches this time, the
    /// net shakes again.</summary>
    (float Time, float Force) hit;

    public GoalNets(Node court) =>
        nets = [.. new[] { "GoalNetR", "GoalNetL" }.Select(name => court.Find<Model>(name)).OfType<Model>().Select(MakeNet)];

    static HangingNet MakeNet(Model model)
    {
        Mesh mesh = model.Mesh!;
        // Copy the mesh, because another match may use it, too.
        model.Mesh = new()
        {
            Vertices = [.. mesh.Vertices], Normals = mesh.Normals, Uvs = mesh.Uvs, Tints = mesh.Tints, Triangles = mesh.Triangles,
        };
        return new(model.Mesh);
    }

    /// <summary>Stores that the ball has hit a goal frame. The signal may arrive after its time was displayed.</summary>
    public void HitFrame(ulong time, float force) => hit = (Math.Max(time, lastTime + 1), force);

    /// <summary>Moves the nets. `touching`: whether the ball is in one of them; `time`: match time in ms.</summary>
    public void DeformGoalNets(bool touching, Vector3 ball, float time)
    {
        if (nets.Length < 2) return;
        float elapsed = time - lastTime;
        if (elapsed is < 0 or > maxElapsed) foreach (HangingNet net in nets) net.Reset();
        else if (elapsed > 0)
        {
            if (lastTime < hit.Time && hit.Time <= time) nets[ball.X < 0 ? 0 : 1].Shake(ball, hit.Force);
            for (int i = 0; i < nets.Length; i++)
                nets[i].Advance(elapsed / 1000, touching && ball.X < 0 == (i == 0) ? (lastBall, ball) : null);
        }
        (lastBall, lastTime) = (ball, time);
    }
}
