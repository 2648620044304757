/*
 * Resumes iterators owned by components, one step at a time. `Begin` lists a routine and runs its
 * first step at once; from then on `Tick` calls `Advance`, which checks the owner, the seconds
 * left and the condition before `Step` fetches the next `Wait`. Ended routines are only marked,
 * and `Tick` removes them after its loop, so steps may begin or stop routines meanwhile.
 */
namespace Engine;

/// <summary>A condition for a routine to continue: seconds, `Wait.NextTick`, `Wait.Until(..)`, a routine, a tween or a
/// task.</summary>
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

    /// <summary>
    /// A default `Wait` has no condition and is over at once. A tween that was stopped early counts
    /// as over, as does a task that failed or was cancelled.
    /// </summary>
    internal bool IsOver => Condition switch
    {
        null => true,
        Func<bool> test => test(),
        Routine routine => routine.IsDone,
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

    public bool IsDone { get; private set; }

    public void Stop()
    {
        if (IsDone) return;
        IsDone = true;
        // An enumerator cannot be disposed while it runs: `Step` does that afterwards.
        if (!inStep) steps.Dispose();
    }

    bool inStep;

    internal static Routine Begin(Component owner, IEnumerator<Wait> steps)
    {
        Routine routine = new(owner, steps);
        if (!owner.IsAlive) { routine.IsDone = true; return routine; }
        all.Add(routine);
        routine.Step();
        return routine;
    }

    internal static void StopAll(Component owner)
    {
        // By index, as disposing an iterator runs its `finally` blocks, which may begin routines
        // and so extend the list.
        for (int i = 0; i < all.Count; i++)
            if (all[i].owner == owner) all[i].Stop();
    }

    internal static void Tick()
    {
        for (int i = 0; i < all.Count; i++) all[i].Advance();
        all.RemoveAll(routine => routine.IsDone);
    }

    void Advance()
    {
        // The loop in `Tick` also reaches routines added while it runs; `lastTick` keeps those
        // from taking a second step in the same tick.
        if (IsDone || lastTick == App.TickCount) return;
        if (!owner.Node.ActiveInTree) { Stop(); return; }
        // With ticks of 0.02, a wait of 0.05 leaves 0.03, 0.01, then -0.01 and continues on the
        // third tick.
        if (remaining > 0 && (remaining -= App.Delta) > Timers.Epsilon) return;
        try
        {
            if (!wait.IsOver) return;
        }
        catch (Exception fault)
        {
            // A throwing test ends only this routine; the others still advance.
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
            if (!steps.MoveNext()) IsDone = true;
            else
            {
                wait = steps.Current;
                remaining = wait.Seconds;
            }
        }
        catch (Exception fault) { Fail(fault); }
        inStep = false;
        // Also covers a routine that stopped itself during the step, where `Stop` only set
        // `IsDone`.
        if (IsDone) steps.Dispose();
    }

    void Fail(Exception fault)
    {
        IsDone = true;
        Log.Error($"Error in a routine of {owner}", fault);
    }
}
