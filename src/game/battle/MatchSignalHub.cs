using Simulation;

namespace Game;

/// <summary>Hands what happens in a match to whoever asked for that kind of news: sound, camera, panels, effects. It runs while
/// the match stands still, so all of them may look at the match.</summary>
public sealed class MatchSignalHub : IMatchView
{
    readonly List<(Component? Owner, Action<MatchSignal> Call)>[] listeners =
        new List<(Component?, Action<MatchSignal>)>[Enum.GetValues<MatchSignalKind>().Length];

    /// <summary>The call ends with its owner.</summary>
    public void On(MatchSignalKind kind, Component? owner, Action<MatchSignal> call) =>
        (listeners[(int)kind] ??= new()).Add((owner, call));

    public void Show(in MatchSignal signal)
    {
        if (listeners[(int)signal.Kind] is not { } calls) return;
        calls.RemoveAll(one => one.Owner is { IsAlive: false });
        for (int i = 0; i < calls.Count; i++)
        {
            try { calls[i].Call(signal); }
            catch (Exception fault) { Log.Error($"{signal.Kind} of a match", fault); }
        }
    }
}
