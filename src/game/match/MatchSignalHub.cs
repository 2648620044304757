using Simulation;

namespace Game;

/// <summary>Passes the signals of a match to sounds, cameras, panels and effects. Their handlers may read the match, because no
/// steps are played meanwhile.</summary>
public sealed class MatchSignalHub : IMatchView
{
    readonly List<(Component? Owner, Action<MatchSignal> Call)>[] listeners =
        new List<(Component?, Action<MatchSignal>)>[Enum.GetValues<MatchSignalKind>().Length];

    /// <summary>Subscribes to signals of this kind, until `owner` is destroyed.</summary>
    public void On(MatchSignalKind kind, Component? owner, Action<MatchSignal> call) =>
        (listeners[(int)kind] ??= new()).Add((owner, call));

    public void Show(in MatchSignal signal)
    {
        if (listeners[(int)signal.Kind] is not { } calls) return;
        calls.RemoveAll(listener => listener.Owner is { IsAlive: false });
        for (int i = 0; i < calls.Count; i++)
        {
            try { calls[i].Call(signal); }
            catch (Exception fault) { Log.Error($"Error while handling the match signal {signal.Kind}", fault); }
        }
    }
}
