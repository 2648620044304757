namespace Engine;

/// <summary>A behaviour attached to a node. The callbacks of all components run by `Order`, then in the order of their creation.
/// An exception in one is logged, and the others still run.</summary>
public abstract class Component
{
    static long count;

    bool enabled = true, created, running;

    public Node Node { get; internal set; } = null!;
    public bool IsAlive { get; private set; } = true;
    public virtual int Order => 0;
    internal long CreationIndex { get; } = ++count;
    internal bool Started { get; set; }

    /// <summary>Finds a node or component by its path from this node, such as "list/title".</summary>
    public T? Find<T>(string path = "") where T : class => Node.Find<T>(path);

    /// <summary>Whether the component is enabled and its node active.</summary>
    public bool Running => running;

    public bool Enabled
    {
        get => enabled;
        set
        {
            enabled = value;
            UpdateRunning();
        }
    }

    /// <summary>Called by `Add`; in a layout, once the whole tree exists with all its settings.</summary>
    protected virtual void OnCreate() { }
    protected virtual void OnEnable() { }
    /// <summary>Called once, before the first update.</summary>
    protected virtual void OnStart() { }
    protected virtual void OnUpdate() { }
    protected virtual void OnLateUpdate() { }
    protected virtual void OnDisable() { }
    protected virtual void OnDestroy() { }

    /// <summary>Starts a coroutine. Its first step runs at once, the others in later ticks.</summary>
    public Routine Run(IEnumerator<Wait> steps) => Routine.Begin(this, steps);

    /// <summary>Ends all routines of this component.</summary>
    public void StopAll() => Routine.StopAll(this);

    /// <summary>Calls `call` once after a delay. Passing the same delegate again restarts its timer.</summary>
    public void After(float seconds, Action call) => Timers.Set(this, seconds, call, 1);

    /// <summary>Calls `call` repeatedly; `times` 0: until it is cancelled.</summary>
    public void Every(float seconds, Action call, int times = 0) => Timers.Set(this, seconds, call, times);

    /// <summary>Cancels one timer, or all timers of this component.</summary>
    public void Cancel(Action? call = null) => Timers.Cancel(this, call);

    public void Destroy()
    {
        if (!IsAlive) return;
        IsAlive = false;
        UpdateRunning();
        StopAll();
        Cancel();
        Tween.StopAll(this);
        if (created) Guard(OnDestroy);
        ReleaseDelegates();
        ComponentUpdates.Remove(this);
        Node.Detach(this);
    }

    internal void Create()
    {
        if (created || !IsAlive) return;
        created = true;
        Guard(OnCreate);
        if (!IsAlive) return;
        ComponentUpdates.Add(this);
        UpdateRunning();
    }

    internal void UpdateRunning()
    {
        bool shouldRun = IsAlive && created && enabled && Node.ActiveInTree;
        if (shouldRun == running) return;
        running = shouldRun;
        if (shouldRun && !Started) ComponentUpdates.QueueStart(this);
        try
        {
            if (shouldRun) OnEnable();
            else OnDisable();
        }
        catch (Exception fault) { Report(fault); }
    }

    /// <summary>Called after the node has moved to another parent.</summary>
    internal virtual void OnParentChanged() { }

    /// <summary>Called on destruction: releases the delegates that others have attached.</summary>
    internal virtual void ReleaseDelegates() { }

    internal void Start() => Guard(OnStart);

    // Not through `Guard`: a delegate per component and tick would soon trigger the garbage collector.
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

    void Report(Exception fault) => Log.Error($"Error in {GetType().Name} of {Node.Path}", fault);

    public override string ToString() => $"{GetType().Name} of {Node?.Path}";
}
