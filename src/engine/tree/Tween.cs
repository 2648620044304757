/*
 * Calls a delegate with an eased value in each tick until its time is up. `Run` lists a tween,
 * `Delay` and `Loop` adjust it, and `Tick` lets each one `Advance` through its delay, `Started`,
 * the steps and `Ended`. `Stop` leaves the tween in the list, and `Tick` removes it after its
 * loop, so delegates may start or stop tweens at any point.
 */
namespace Engine;

public enum Ease
{
    Linear, InQuad, OutQuad, InOutQuad, InCubic, OutCubic, InOutCubic, InSine, OutSine, InOutSine, OutExpo, InBack,
    OutBack, OutBounce, OutElastic
}

/// <summary>Animates a value from 0 to 1. Ends with its owner.</summary>
public sealed class Tween
{
    static readonly List<Tween> all = [];

    Action<float> step;
    double delay, elapsed;
    int times = 1;
    bool alternates, begun;
    /// <summary>
    /// Keeps a tween from advancing in the tick that created it, so settings made right after `Run`
    /// apply from its first step.
    /// </summary>
    readonly long startTick = App.TickCount;

    Tween(object owner, float seconds, Action<float> step, Ease ease) =>
        (Owner, Seconds, this.step, Ease) = (owner, seconds, step, ease);

    /// <summary>A node or component: the tween pauses while it is inactive, and stops when it is destroyed.</summary>
    public object Owner { get; set; }
    public Ease Ease { get; set; }
    public Action? Started { get; set; }
    public Action? Ended { get; set; }
    public float Seconds { get; set; }
    public bool Running { get; private set; }

    public static Tween Run(object owner, float seconds, Action<float> step, Ease ease = Ease.OutQuad)
    {
        Tween tween = new(owner, seconds, step, ease) { Running = true };
        all.Add(tween);
        return tween;
    }

    public Tween Delay(float seconds) { delay = seconds; return this; }

    /// <summary>Repeats the tween. `times`: -1 repeats for ever; 0 plays once, like 1. `alternates`: every second time it plays
    /// backwards.</summary>
    public Tween Loop(int times, bool alternates = false)
    {
        this.times = times == 0 ? 1 : times;
        this.alternates = alternates;
        return this;
    }

    /// <summary>Stops the tween where it is, without calling `Ended`. Releases its delegates, so that a reference to the tween
    /// does not keep their targets in memory.</summary>
    public void Stop()
    {
        Running = false;
        step = static _ => { };
        Started = Ended = null;
    }

    public static void StopAll(object owner)
    {
        foreach (Tween tween in all)
            if (tween.Owner == owner) tween.Stop();
    }

    internal static void Tick()
    {
        for (int i = 0, count = all.Count; i < count; i++) all[i].Advance();
        all.RemoveAll(tween => !tween.Running);
    }

    void Advance()
    {
        if (!Running || startTick == App.TickCount) return;
        // An owner that is neither node nor component gives null: such a tween neither pauses nor
        // ends with its owner.
        Node? node = Owner as Node ?? (Owner as Component)?.Node;
        if (node is { IsAlive: false }) { Stop(); return; }
        if (node is { ActiveInTree: false }) return;
        if (delay > 0 && (delay -= App.Delta) > Timers.Epsilon) return;
        try
        {
            if (!begun) { begun = true; Started?.Invoke(); }
            // `Started` may have stopped the tween.
            if (!Running) return;
            elapsed += App.Delta;
            // Number of completed passes. With 0.5 seconds and 3 times, 1.2 elapsed gives cycle 2
            // and progress 0.4. A length of 0 counts as past every finite number of passes, so the
            // first step is the last.
            int cycle = Seconds <= 0 ? int.MaxValue : (int)((elapsed + Timers.Epsilon) / Seconds);
            bool isOver = times >= 0 && cycle >= times;
            double progress = isOver ? 1 : elapsed / Seconds - cycle;
            // At the end the last pass decides, not the one after it: alternating 2 times ends at
            // 0, 3 times at 1.
            if (alternates && (isOver ? times - 1 : cycle) % 2 == 1) progress = 1 - progress;
            // The tolerance can start a cycle slightly early, which makes progress a little
            // negative; hence the clamp.
            step(Evaluate(Ease, (float)Math.Clamp(progress, 0, 1)));
            if (!isOver || !Running) return;
            // `Stop` clears `Ended`, so it is fetched first. It runs last, when `Running` is
            // already false.
            Action? ended = Ended;
            Stop();
            ended?.Invoke();
        }
        catch (Exception fault)
        {
            Stop();
            Log.Error($"Error in a tween of {Owner}", fault);
        }
    }

    public static float Evaluate(Ease ease, float t)
    {
        float u = 1 - t;
        const float overshoot = 1.70158f;
        // The back and elastic curves leave the range from 0 to 1: `InBack` gives about -0.09 at
        // 0.5, `OutBack` about 1.09. `OutExpo` needs its own case at the end, as the formula only
        // reaches 0.999.
        return ease switch
        {
            Ease.InQuad => t * t,
            Ease.OutQuad => 1 - u * u,
            Ease.InOutQuad => t < 0.5f ? 2 * t * t : 1 - 2 * u * u,
            Ease.InCubic => t * t * t,
            Ease.OutCubic => 1 - u * u * u,
            Ease.InOutCubic => t < 0.5f ? 4 * t * t * t : 1 - 4 * u * u * u,
            Ease.InSine => 1 - MathF.Cos(t * MathF.PI / 2),
            Ease.OutSine => MathF.Sin(t * MathF.PI / 2),
            Ease.InOutSine => (1 - MathF.Cos(t * MathF.PI)) / 2,
            Ease.OutExpo => t >= 1 ? 1 : 1 - MathF.Pow(2, -10 * t),
            Ease.InBack => t * t * ((overshoot + 1) * t - overshoot),
            Ease.OutBack => 1 - u * u * ((overshoot + 1) * u - overshoot),
            Ease.OutElastic => t is <= 0 or >= 1 ? t : MathF.Pow(2, -10 * t) * MathF.Sin((t * 10 - 0.75f) * MathF.Tau / 3) + 1,
            Ease.OutBounce => Bounce(t),
            _ => t,
        };

        // Four parabolas, each shifted to its own centre. The assignment runs before the second
        // factor is read, so both factors are the shifted `t`: 0.5 becomes -0.045 and gives 0.766.
        static float Bounce(float t)
        {
            const float n = 7.5625f, d = 2.75f;
            if (t < 1 / d) return n * t * t;
            if (t < 2 / d) return n * (t -= 1.5f / d) * t + 0.75f;
            if (t < 2.5f / d) return n * (t -= 2.25f / d) * t + 0.9375f;
            return n * (t -= 2.625f / d) * t + 0.984375f;
        }
    }
}
