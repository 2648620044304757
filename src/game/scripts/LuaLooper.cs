namespace LuaFramework;

/// <summary>Calls scripts in each tick. Panels have an Update and LateUpdate of their own; others subscribe with
/// LuaLooper.AddUpdate(f).</summary>
public sealed class LuaLooper : Component
{
    const float checkInterval = 0.5f;

    public static event Action? Update, LateUpdate;

    internal ScriptEngine? Scripts;
    internal LuaLoader? Files;

    protected override void OnStart()
    {
        // Only developers have the sources.
        if (LuaLoader.Sources != null) Every(checkInterval, ReloadChanged);
    }

    void ReloadChanged()
    {
        List<string> changed = Files!.GetChanged();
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
