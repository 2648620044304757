namespace LuaFramework;

/// <summary>Gives scripts their share of each tick. Panels have Update and LateUpdate of their own; others write
/// LuaLooper.AddUpdate(f).</summary>
public sealed class LuaLooper : Component
{
    const float lookForChanges = 0.5f;

    public static event Action? Update, LateUpdate;

    internal ScriptEngine? Scripts;
    internal LuaLoader? Files;

    protected override void OnStart()
    {
        // Only where people work on them.
        if (LuaLoader.Sources != null) Every(lookForChanges, TakeChanges);
    }

    void TakeChanges()
    {
        List<string> changed = Files!.Changed();
        foreach (string name in changed)
        {
            Log.Info($"{name}.lua has changed.");
            Scripts!.Reload(name);
        }
        if (changed.Count > 0) PanelManager.CallFunc("ScriptsChanged");
    }

    protected override void OnUpdate()
    {
        Scripts?.Tick();
        Update?.Invoke();
    }

    protected override void OnLateUpdate() => LateUpdate?.Invoke();
    protected override void OnDestroy() => Update = LateUpdate = null;
}
