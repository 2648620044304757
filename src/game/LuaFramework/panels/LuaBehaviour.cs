namespace LuaFramework;

/// <summary>A panel whose code is a script: a table with Start, Update, LateUpdate and OnDestroy, each of which may be missing.
/// They are looked up at each call, so a changed file is at work at once. Whoever is on the timer's list has TimerUpdate,
/// too.</summary>
public sealed class LuaBehaviour : View, ITimerBehaviour
{
    ScriptTable? L_table;
    object?[] args = [];

    public void Init(ScriptTable table, int type = 0, params object?[] args)
    {
        (L_table, this.args) = (table, args);
        table["gameObject"] = Node;
    }

    /// <summary>A function of the table by its name.</summary>
    public void CallFunc(string name) => Tell(name);

    // As delegates they log a fault instead of throwing it, and the same one not sixty times a second.
    void Tell(string name)
    {
        // At the end of the game the scripts may be gone first.
        if (L_table is { Engine.IsClosed: false }) L_table.Get<Action<ScriptTable>>(name)?.Invoke(L_table);
    }

    public void TimerUpdate() => Tell("TimerUpdate");

    protected override void OnStart()
    {
        if (args.Length > 0) L_table?.Get<Action<ScriptTable, object?[]>>("Start")?.Invoke(L_table, args);
        else Tell("Start");
    }

    protected override void OnUpdate() => Tell("Update");
    protected override void OnLateUpdate() => Tell("LateUpdate");

    protected override void OnDestroy()
    {
        base.OnDestroy();
        Tell("OnDestroy");
        if (L_table is { Engine.IsClosed: false }) L_table["gameObject"] = null;
        L_table = null;
    }
}
