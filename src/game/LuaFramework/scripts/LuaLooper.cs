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
        foreach (string name in Files!.Changed())
        {
            Log.Info($"{name}.lua has changed.");
            Scripts!.Reload(name);
        }
    }

    protected override void OnUpdate()
    {
        Scripts?.Tick();
        Update?.Invoke();
    }

    protected override void OnLateUpdate() => LateUpdate?.Invoke();
    protected override void OnDestroy() => Update = LateUpdate = null;
}
