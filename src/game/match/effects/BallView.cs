using Simulation;

namespace Game;

/// <summary>Effects that a skill has attached to the ball. They belong to one player and end when somebody else gets the
/// ball.</summary>
public sealed class BallView : Component
{
    MatchSimulation match = null!;
    MatchScene scene = null!;
    readonly PooledList<TimedEffectRecord> records = new();
    readonly List<TimedEffectRecord> effects = [];
    /// <summary>Index of the player who last had the ball. -1: nobody yet.</summary>
    int holder = -1;

    public override int Order => 40;

    public int Count => effects.Count;

    internal static BallView Make(MatchSimulation match, MatchScene scene, MatchSignalHub signals)
    {
        BallView made = scene.Ball.Add<BallView>(view => (view.match, view.scene) = (match, scene));
        signals.On(MatchSignalKind.BallEffect, made,
            signal => made.AddTimedEffect(signal.Text, signal.Side, signal.Player, (int)signal.A));
        return made;
    }

    public void AddTimedEffect(string name, int side, int player, int durationMs)
    {
        RemoveEffect(effects.FindIndex(effect => effect.effectName == name));
        if (MatchEffectSpawner.SpawnEffect(name, scene.Ball, scene.GetColour(side)) is not { } made) return;
        TimedEffectRecord record = records.Acquire();
        (record.effectName, record.effectTransform, record.playerIndex, record.duration) = (name, made, player, durationMs);
        record.startTime = match.FrameClock.GetTime();
        record.endTime = record.startTime + (ulong)durationMs;
        effects.Add(record);
    }

    /// <summary>Removes expired effects.</summary>
    protected override void OnLateUpdate()
    {
        // Use the frame clock, because match time is set back when a scene of the story is repeated.
        ulong now = match.FrameClock.GetTime();
        CheckHolder();
        for (int i = effects.Count - 1; i >= 0; i--)
            if (effects[i].endsNow || now >= effects[i].endTime || match.IsPlayback()) RemoveEffect(i);
    }

    /// <summary>Ends effects of the last kick when another player has the ball. Checked in every tick, because a player can get
    /// the ball without kicking it.</summary>
    void CheckHolder()
    {
        int before = holder;
        holder = match.GetPossessionTeamLeadPlayer()?.GetPlayerIndex() ?? -1;
        if (holder < 0 || holder == before) return;
        foreach (TimedEffectRecord effect in effects) effect.endsNow |= effect.playerIndex != holder;
    }

    void RemoveEffect(int effect)
    {
        if (effect < 0) return;
        MatchEffectSpawner.ReleaseEffect(effects[effect].effectName, effects[effect].effectTransform);
        effects[effect].Reset();
        effects.RemoveAt(effect);
    }
}
