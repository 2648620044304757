namespace LuaFramework;

/// <summary>A panel whose code is a script: a table with the optional functions Start, Update, LateUpdate and OnDestroy. They are
/// looked up at each call, so that changes to the file take effect immediately. Panels on the list of the `TimerManager` also
/// have TimerUpdate.</summary>
public sealed class LuaBehaviour : View, ITimerBehaviour
{
    ScriptTable? L_table;
    object?[] args = [];

    public void Init(ScriptTable table, int type = 0, params object?[] args)
    {
        (L_table, this.args) = (table, args);
        table["gameObject"] = Node;
    }

    /// <summary>Calls a function of the table by name, if there is one.</summary>
    public void CallFunc(string name) => CallScript(name);

    // Delegates log errors instead of throwing them, and don't log the same one sixty times per second.
    void CallScript(string name)
    {
        // When the game quits, the scripts may be closed first.
        if (L_table is { Engine.IsClosed: false }) L_table.Get<Action<ScriptTable>>(name)?.Invoke(L_table);
    }

    public void TimerUpdate() => CallScript("TimerUpdate");

    protected override void OnStart()
    {
        if (args.Length > 0) L_table?.Get<Action<ScriptTable, object?[]>>("Start")?.Invoke(L_table, args);
        else CallScript("Start");
    }

    protected override void OnUpdate() => CallScript("Update");
    protected override void OnLateUpdate() => CallScript("LateUpdate");

    protected override void OnDestroy()
    {
        base.OnDestroy();
        CallScript("OnDestroy");
        if (L_table is { Engine.IsClosed: false }) L_table["gameObject"] = null;
        L_table = null;
    }
}
