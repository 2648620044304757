namespace Engine;

/// <summary>What a routine can wait for: seconds, `Wait.NextTick`, `Wait.Until(..)`, a routine, a tween or a task.</summary>
public readonly struct Wait
{
    internal readonly double Seconds;
    internal readonly object? Condition;

    Wait(double seconds, object? condition) => (Seconds, Condition) = (seconds, condition);

    public static Wait NextTick => default;
    public static Wait Until(Func<bool> test) => new(0, test);

    public static implicit operator Wait(float seconds) => new(seconds, null);
    public static implicit operator Wait(double seconds) => new(seconds, null);
    public static implicit operator Wait(int seconds) => new(seconds, null);
    public static implicit operator Wait(Routine routine) => new(0, routine);
    public static implicit operator Wait(Tween tween) => new(0, tween);
    public static implicit operator Wait(Task task) => new(0, task);

    internal bool IsOver => Condition switch
    {
        null => true,
        Func<bool> test => test(),
        Routine routine => routine.Done,
        Tween tween => !tween.Running,
        Task task => task.IsCompleted,
        _ => true,
    };
}

/// <summary>A coroutine. Ends with its component, and when its node becomes inactive.</summary>
public sealed class Routine
{
    static readonly List<Routine> all = [];

    readonly Component owner;
    readonly IEnumerator<Wait> steps;
    Wait wait;
    double remaining;
    long lastTick;

    Routine(Component owner, IEnumerator<Wait> steps) => (this.owner, this.steps) = (owner, steps);

    public bool Done { get; private set; }

    public void Stop()
    {
        if (Done) return;
        Done = true;
        // An enumerator cannot be disposed while it runs: `Step` does that afterwards.
        if (!inStep) steps.Dispose();
    }

    bool inStep;

    internal static Routine Begin(Component owner, IEnumerator<Wait> steps)
    {
        Routine routine = new(owner, steps);
        if (!owner.IsAlive) { routine.Done = true; return routine; }
        all.Add(routine);
        routine.Step();
        return routine;
    }

    internal static void StopAll(Component owner)
    {
        for (int i = 0; i < all.Count; i++)
            if (all[i].owner == owner) all[i].Stop();
    }

    internal static void Tick()
    {
        for (int i = 0; i < all.Count; i++) all[i].Advance();
        all.RemoveAll(routine => routine.Done);
    }

    void Advance()
    {
        if (Done || lastTick == App.TickCount) return;
        if (!owner.Node.ActiveInTree) { Stop(); return; }
        if (remaining > 0 && (remaining -= App.Delta) > Timers.Epsilon) return;
        try
        {
            if (!wait.IsOver) return;
        }
        catch (Exception fault)
        {
            Fail(fault);
            steps.Dispose();
            return;
        }
        Step();
    }

    void Step()
    {
        lastTick = App.TickCount;
        inStep = true;
        try
        {
            if (!steps.MoveNext()) Done = true;
            else
            {
                wait = steps.Current;
                remaining = wait.Seconds;
            }
        }
        catch (Exception fault) { Fail(fault); }
        inStep = false;
        if (Done) steps.Dispose();
    }

    void Fail(Exception fault)
    {
        Done = true;
        Log.Error($"Error in a routine of {owner}", fault);
    }
}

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
            if (timer.IsCancelled || timer.StartTick == App.TickCount || !timer.Owner.Node.ActiveInTree) continue;
            if ((timer.Remaining -= App.Delta) > Epsilon) continue;
            if (timer.Times == 1) timer.IsCancelled = true;
            else if (timer.Times > 1) timer.Times--;
            timer.Remaining = Math.Max(0, timer.Remaining + timer.Interval);
            try { timer.Call(); }
            catch (Exception fault) { Log.Error($"Error in a timer of {timer.Owner}", fault); }
        }
        all.RemoveAll(timer => timer.IsCancelled);
    }
}
