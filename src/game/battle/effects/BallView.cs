using Simulation;

namespace Game;

/// What a skill has hung on the ball. It belongs to one player and goes when somebody else touches the ball.
public sealed class BallView : Component
{
    sealed record BallEffect(string Name, Node Effect, int Side, int Player, ulong EndClock);

    MatchSimulation match = null!;
    MatchScene scene = null!;
    readonly List<BallEffect> effects = [];

    public override int Order => 40;

    public int Count => effects.Count;

    internal static BallView Make(MatchSimulation match, MatchScene scene, MatchSignalHub signals)
    {
        BallView made = scene.Ball.Add<BallView>(one => (one.match, one.scene) = (match, scene));
        signals.On(MatchSignalKind.BallEffect, made,
            signal => made.AddTimedEffect(signal.Text, signal.Side, signal.Player, signal.Time + (ulong)signal.A));
        signals.On(MatchSignalKind.KickSound, made, signal => made.OnBallTouched(signal.Side, signal.Player));
        return made;
    }

    public void AddTimedEffect(string name, int side, int player, ulong endClock)
    {
        End(effects.FindIndex(one => one.Name == name));
        if (MatchEffectSpawner.SpawnEffect(name, scene.Ball, scene.ColourOf(side)) is { } made)
            effects.Add(new(name, made, side, player, endClock));
    }

    public void OnBallTouched(int side, int player) => End(effects.FindIndex(one => (one.Side, one.Player) != (side, player)));

    /// A picture may come after the exact moment.
    protected override void OnLateUpdate()
    {
        ulong now = match.GetMatchTimeMs();
        End(effects.FindIndex(one => now >= one.EndClock || match.IsPlayback()));
    }

    void End(int effect)
    {
        if (effect < 0) return;
        MatchEffectSpawner.ReleaseEffect(effects[effect].Name, effects[effect].Effect);
        effects.RemoveAt(effect);
    }
}
