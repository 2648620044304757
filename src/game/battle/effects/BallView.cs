using Simulation;

namespace Game;

/// <summary>What a skill has hung on the ball. It belongs to one player and goes when somebody else touches the ball.</summary>
public sealed class BallView : Component
{
    sealed record BallEffect(string Name, Node Effect, int Player, ulong EndClock);

    MatchSimulation match = null!;
    MatchScene scene = null!;
    readonly List<BallEffect> effects = [];
    /// <summary>Who had the ball last.</summary>
    int holder = -1;

    public override int Order => 40;

    public int Count => effects.Count;

    internal static BallView Make(MatchSimulation match, MatchScene scene, MatchSignalHub signals)
    {
        BallView made = scene.Ball.Add<BallView>(one => (one.match, one.scene) = (match, scene));
        signals.On(MatchSignalKind.BallEffect, made,
            signal => made.AddTimedEffect(signal.Text, signal.Side, signal.Player, match.FrameClock.GetTime() + (ulong)signal.A));
        return made;
    }

    public void AddTimedEffect(string name, int side, int player, ulong endClock)
    {
        End(effects.FindIndex(one => one.Name == name));
        if (MatchEffectSpawner.SpawnEffect(name, scene.Ball, scene.ColourOf(side)) is { } made)
            effects.Add(new(name, made, player, endClock));
    }

    /// <summary>A picture may come after the exact moment. Whoever catches the ball has it without a kick.</summary>
    protected override void OnLateUpdate()
    {
        // A story that begins anew sets the match's own time back.
        ulong now = match.FrameClock.GetTime();
        int before = holder;
        holder = match.GetPossessionTeamLeadPlayer()?.GetPlayerIndex() ?? -1;
        for (int i = effects.Count - 1; i >= 0; i--)
        {
            BallEffect one = effects[i];
            bool isTaken = holder >= 0 && holder != before && holder != one.Player;
            if (isTaken || now >= one.EndClock || match.IsPlayback()) End(i);
        }
    }

    void End(int effect)
    {
        if (effect < 0) return;
        MatchEffectSpawner.ReleaseEffect(effects[effect].Name, effects[effect].Effect);
        effects.RemoveAt(effect);
    }
}
