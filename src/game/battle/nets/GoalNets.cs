namespace Game;

/// <summary>The nets of both goals, which give way to the ball and swing afterwards.</summary>
sealed class GoalNets
{
    /// <summary>If time advances by more than this in ms, or goes back, a different moment is shown and the nets are
    /// reset.</summary>
    const float longest = 200;

    /// <summary>The one at negative x comes first.</summary>
    readonly HangingNet[] nets;
    Vector3 before;
    float shown;
    /// <summary>When and how hard, from 0 to 1, the goal frame was last hit. Replays pass this time again.</summary>
    (float Time, float Force) knock;

    public GoalNets(Node court) =>
        nets = [.. new[] { "GoalNetR", "GoalNetL" }.Select(name => court.Find<Model>(name)).OfType<Model>().Select(Hang)];

    static HangingNet Hang(Model model)
    {
        Mesh mesh = model.Mesh!;
        // The mesh may be shared with another match.
        model.Mesh = new()
        {
            Points = [.. mesh.Points], Normals = mesh.Normals, Uvs = mesh.Uvs, Tints = mesh.Tints, Triangles = mesh.Triangles,
        };
        return new(model.Mesh);
    }

    /// <summary>The signal may arrive after its time was displayed.</summary>
    public void Knock(ulong time, float force) => knock = (Math.Max(time, shown + 1), force);

    /// <summary>`time`: match time in ms.</summary>
    public void DeformGoalNets(bool touching, Vector3 ball, float time)
    {
        if (nets.Length < 2) return;
        float passed = time - shown;
        if (passed is < 0 or > longest) foreach (HangingNet net in nets) net.Rest();
        else if (passed > 0)
        {
            if (shown < knock.Time && knock.Time <= time) nets[ball.X < 0 ? 0 : 1].Shake(ball, knock.Force);
            for (int i = 0; i < nets.Length; i++)
                nets[i].Swing(passed / 1000, touching && ball.X < 0 == (i == 0) ? (before, ball) : null);
        }
        (before, shown) = (ball, time);
    }
}
