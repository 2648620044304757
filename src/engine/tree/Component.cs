namespace Engine;

/// <summary>What a node can do. Callbacks go by Order, then age; an error in one is logged and the others run.</summary>
public abstract class Component
{
    static long count;

    bool enabled = true, created, shown;

    public Node Node { get; internal set; } = null!;
    public bool IsAlive { get; private set; } = true;
    public virtual int Order => 0;
    internal long Age { get; } = ++count;
    internal bool Started { get; set; }

    /// <summary>From its node on: "list/title".</summary>
    public T? Find<T>(string path = "") where T : class => Node.Find<T>(path);

    /// <summary>Enabled, in an active node.</summary>
    public bool Running => shown;

    public bool Enabled
    {
        get => enabled;
        set
        {
            enabled = value;
            Refresh();
        }
    }

    /// <summary>Inside Add; from a layout when the whole tree stands with all settings.</summary>
    protected virtual void OnCreate() { }
    protected virtual void OnEnable() { }
    /// <summary>Once, before the first update.</summary>
    protected virtual void OnStart() { }
    protected virtual void OnUpdate() { }
    protected virtual void OnLateUpdate() { }
    protected virtual void OnDisable() { }
    protected virtual void OnDestroy() { }

    /// <summary>Runs the steps one after another. The first part runs at once, the next not before the next tick.</summary>
    public Routine Run(IEnumerator<Wait> steps) => Routine.Begin(this, steps);

    /// <summary>Ends all routines of this component.</summary>
    public void StopAll() => Routine.StopAll(this);

    /// <summary>The same call given again restarts its timer.</summary>
    public void After(float seconds, Action call) => Timers.Set(this, seconds, call, 1);

    /// <summary>Times 0: for ever.</summary>
    public void Every(float seconds, Action call, int times = 0) => Timers.Set(this, seconds, call, times);

    /// <summary>Ends one timer, or all of this component.</summary>
    public void Cancel(Action? call = null) => Timers.Cancel(this, call);

    public void Destroy()
    {
        if (!IsAlive) return;
        IsAlive = false;
        Refresh();
        StopAll();
        Cancel();
        Tween.StopAll(this);
        if (created) Guard(OnDestroy);
        Forget();
        Ticks.Remove(this);
        Node.Detach(this);
    }

    internal void Create()
    {
        if (created || !IsAlive) return;
        created = true;
        Guard(OnCreate);
        if (!IsAlive) return;
        Ticks.Add(this);
        Refresh();
    }

    internal void Refresh()
    {
        bool now = IsAlive && created && enabled && Node.ActiveInTree;
        if (now == shown) return;
        shown = now;
        if (now && !Started) Ticks.Fresh(this);
        try
        {
            if (now) OnEnable();
            else OnDisable();
        }
        catch (Exception fault) { Report(fault); }
    }

    /// <summary>The node hangs somewhere else now.</summary>
    internal virtual void Hang() { }

    /// <summary>It is destroyed: lets go of what others have hung on it.</summary>
    internal virtual void Forget() { }

    internal void Start() => Guard(OnStart);

    // In every tick: a delegate for each of them would soon call for the collector.
    internal void Update()
    {
        try { OnUpdate(); }
        catch (Exception fault) { Report(fault); }
    }

    internal void LateUpdate()
    {
        try { OnLateUpdate(); }
        catch (Exception fault) { Report(fault); }
    }

    void Guard(Action call)
    {
        try { call(); }
        catch (Exception fault) { Report(fault); }
    }

    void Report(Exception fault) => Log.Error($"{GetType().Name} of {Node.Path}", fault);

    public override string ToString() => $"{GetType().Name} of {Node?.Path}";
}

/// <summary>Which components are called in a tick, in their order.</summary>
static class Ticks
{
    static readonly Dictionary<Type, (bool Update, bool Late)> wants = [];
    static readonly Phase updates = new(), lates = new();
    static List<Component> fresh = [], starting = [];

    internal static void Add(Component one)
    {
        if (!wants.TryGetValue(one.GetType(), out var want))
            wants[one.GetType()] = want = (Overrides(one, "OnUpdate"), Overrides(one, "OnLateUpdate"));
        if (want.Update) updates.Add(one);
        if (want.Late) lates.Add(one);
    }

    internal static void Remove(Component one)
    {
        updates.Remove(one);
        lates.Remove(one);
    }

    internal static void Fresh(Component one) => fresh.Add(one);

    internal static void Update()
    {
        // What an OnStart adds starts in the same tick.
        while (fresh.Count > 0)
        {
            (fresh, starting) = (starting, fresh);
            starting.Sort(Phase.ByOrder);
            foreach (Component one in starting)
            {
                if (one.Started || !one.Running) continue;
                one.Started = true;
                one.Start();
            }
            starting.Clear();
        }
        foreach (Component one in updates.Now())
            if (one.Running && one.Started) one.Update();
    }

    internal static void LateUpdate()
    {
        foreach (Component one in lates.Now())
            if (one.Running && one.Started) one.LateUpdate();
    }

    static bool Overrides(Component one, string name) => one.GetType()
        .GetMethod(name, System.Reflection.BindingFlags.Instance | System.Reflection.BindingFlags.NonPublic)!.DeclaringType
        != typeof(Component);

    sealed class Phase
    {
        internal static readonly Comparison<Component> ByOrder =
            (a, b) => a.Order != b.Order ? a.Order.CompareTo(b.Order) : a.Age.CompareTo(b.Age);

        readonly List<Component> members = [];
        Component[] now = [];
        bool changed;

        internal void Add(Component one)
        {
            members.Add(one);
            changed = true;
        }

        internal void Remove(Component one) => changed |= members.Remove(one);

        /// <summary>Stays as it is while it is walked: who comes now is called in the next tick.</summary>
        internal Component[] Now()
        {
            if (!changed) return now;
            changed = false;
            members.Sort(ByOrder);
            return now = [.. members];
        }
    }
}
