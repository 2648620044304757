/*
 * Counts down callbacks on behalf of components and calls them from `Tick`. `Set` first cancels a
 * timer with the same owner and callback, so scheduling again restarts it. Cancelling only marks
 * an entry; `Tick` removes it after its loop, so callbacks may set and cancel timers.
 */
namespace Engine;

/// <summary>Runs the callbacks that components have scheduled with `After` and `Every`.</summary>
static class Timers
{
    /// <summary>Tolerance for accumulated rounding errors, so that a timer never fires a tick late.</summary>
    internal const double Epsilon = 1e-6;

    sealed class Timer
    {
        internal required Component Owner;
        internal required Action Call;
        internal double Remaining, Interval;
        internal int Times;
        internal long StartTick;
        internal bool IsCancelled;
    }

    static readonly List<Timer> all = [];

    internal static void Set(Component owner, double seconds, Action call, int times)
    {
        Cancel(owner, call);
        if (owner.IsAlive)
            all.Add(new Timer
            {
                Owner = owner, Call = call, Remaining = seconds, Interval = seconds, Times = times, StartTick = App.TickCount,
            });
    }

    internal static void Cancel(Component owner, Action? call)
    {
        foreach (Timer timer in all)
            if (timer.Owner == owner && (call == null || timer.Call == call)) timer.IsCancelled = true;
    }

    internal static void Tick()
    {
        for (int i = 0, count = all.Count; i < count; i++)
        {
            Timer timer = all[i];
            // A timer starts counting in the tick after `Set`, and pauses while its node is
            // inactive.
            if (timer.IsCancelled || timer.StartTick == App.TickCount || !timer.Owner.Node.ActiveInTree) continue;
            if ((timer.Remaining -= App.Delta) > Epsilon) continue;
            // With 0 or a negative number, neither branch applies and the timer repeats until
            // cancelled.
            if (timer.Times == 1) timer.IsCancelled = true;
            else if (timer.Times > 1) timer.Times--;
            // Carries the overshoot over: with an interval of 0.05 and ticks of 0.02, calls come
            // after 0.06 and 0.10. The lower bound of 0 drops any larger backlog.
            timer.Remaining = Math.Max(0, timer.Remaining + timer.Interval);
            try { timer.Call(); }
            catch (Exception fault) { Log.Error($"Error in a timer of {timer.Owner}", fault); }
        }
        all.RemoveAll(timer => timer.IsCancelled);
    }
}
