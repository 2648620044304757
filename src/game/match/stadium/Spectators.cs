using Simulation;

namespace Game;

/// <summary>The crowd in the stands. It wears the teams' colours, rises when the ball gets close to a goal, and jumps after a
/// goal.</summary>
public sealed class Spectators : MatchComponent
{
    const float calm = 0.1f, hopeful = 0.42f, celebration = 9, danger = 30;

    /// <summary>Camera flashes in the crowd, shown at a goal.</summary>
    public Node? flashes { get; set; }

    /// <summary>How excited each team's supporters are, from 0 to 1, and for how many seconds they will celebrate.</summary>
    readonly float[] mood = [calm, calm], celebrationLeft = [0, 0];
    bool hasColours;
    /// <summary>Varies the wind in the fans' flags: gusts with calm in between.</summary>
    readonly PerlinNoise wind = new(3, 0.25f, 1.6f, 1);

    protected override void Listen(MatchSignalHub signals) => signals.On(MatchSignalKind.Goal, this, signal =>
    {
        if (signal.Side is 0 or 1) celebrationLeft[signal.Side] = celebration;
        foreach (Particles flash in flashes?.All<Particles>() ?? []) flash.Play();
    });

    protected override void OnUpdate()
    {
        if (Match is not { } match) return;
        if (!hasColours) SetColours(match);
        float ball = match.GetBall().ViewPosition.ToSceneVector().X;
        for (int side = 0; side < 2; side++)
        {
            celebrationLeft[side] = Math.Max(0, celebrationLeft[side] - App.Delta);
            float near = Math.Clamp((ball * match.GetTeam(side)!.GetAttackDirection() - danger) / 20, 0, 1);
            float targetMood = celebrationLeft[side] > 0 ? 1 : celebrationLeft[1 - side] > 0 ? 0 : calm + (hopeful - calm) * near;
            mood[side] += (targetMood - mood[side]) * Math.Min(1, App.Delta * (targetMood > mood[side] ? 4 : 0.8f));
        }
        Material.Global.Set("wind", Math.Clamp(1 + wind.Get((float)App.Now, 0.5f), 0.2f, 2.2f));
        Material.Global.Set("cheer", new Vector2(mood[0], mood[1]));
    }

    void SetColours(MatchSimulation match)
    {
        hasColours = true;
        foreach (var (side, name) in new[] { (0, "home_color"), (1, "away_color") })
        {
            FloatColor shirt = match.GetTeam(side)!.GetTeamData().ShirtColor;
            Material.Global.Set(name, new Vector4(shirt.r, shirt.g, shirt.b, 1));
        }
    }
}
