namespace Engine;

/// <summary>What a routine can wait for: seconds, `Wait.Frame`, `Wait.Until(..)`, a routine, a tween or a task.</summary>
public readonly struct Wait
{
    internal readonly double Seconds;
    internal readonly object? For;

    Wait(double seconds, object? what) => (Seconds, For) = (seconds, what);

    public static Wait Frame => default;
    public static Wait Until(Func<bool> test) => new(0, test);

    public static implicit operator Wait(float seconds) => new(seconds, null);
    public static implicit operator Wait(double seconds) => new(seconds, null);
    public static implicit operator Wait(int seconds) => new(seconds, null);
    public static implicit operator Wait(Routine routine) => new(0, routine);
    public static implicit operator Wait(Tween tween) => new(0, tween);
    public static implicit operator Wait(Task task) => new(0, task);

    internal bool Over => For switch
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
    double left;
    long from;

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
        Routine made = new(owner, steps);
        if (!owner.IsAlive) { made.Done = true; return made; }
        all.Add(made);
        made.Step();
        return made;
    }

    internal static void StopAll(Component owner)
    {
        for (int i = 0; i < all.Count; i++)
            if (all[i].owner == owner) all[i].Stop();
    }

    internal static void Tick()
    {
        for (int i = 0; i < all.Count; i++) all[i].Advance();
        all.RemoveAll(one => one.Done);
    }

    void Advance()
    {
        if (Done || from == App.Ticked) return;
        if (!owner.Node.ActiveInTree) { Stop(); return; }
        if (left > 0 && (left -= App.Delta) > Timers.Hair) return;
        try
        {
            if (!wait.Over) return;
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
        from = App.Ticked;
        inStep = true;
        try
        {
            if (!steps.MoveNext()) Done = true;
            else
            {
                wait = steps.Current;
                left = wait.Seconds;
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
    internal const double Hair = 1e-6;

    sealed class Timer
    {
        internal required Component Owner;
        internal required Action Call;
        internal double Left, Seconds;
        internal int Times;
        internal long From;
        internal bool Gone;
    }

    static readonly List<Timer> all = [];

    internal static void Set(Component owner, double seconds, Action call, int times)
    {
        Cancel(owner, call);
        if (owner.IsAlive)
            all.Add(new Timer
            {
                Owner = owner, Call = call, Left = seconds, Seconds = seconds, Times = times, From = App.Ticked,
            });
    }

    internal static void Cancel(Component owner, Action? call)
    {
        foreach (Timer one in all)
            if (one.Owner == owner && (call == null || one.Call == call)) one.Gone = true;
    }

    internal static void Tick()
    {
        for (int i = 0, count = all.Count; i < count; i++)
        {
            Timer one = all[i];
            if (one.Gone || one.From == App.Ticked || !one.Owner.Node.ActiveInTree) continue;
            if ((one.Left -= App.Delta) > Hair) continue;
            if (one.Times == 1) one.Gone = true;
            else if (one.Times > 1) one.Times--;
            one.Left = Math.Max(0, one.Left + one.Seconds);
            try { one.Call(); }
            catch (Exception fault) { Log.Error($"Error in a timer of {one.Owner}", fault); }
        }
        all.RemoveAll(one => one.Gone);
    }
}
