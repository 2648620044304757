namespace LuaFramework;

/// <summary>Hands errors on to whoever runs the game, each once until another comes.</summary>
public sealed class HandleLog : Component
{
    string lastErrorText = "";

    protected override void OnEnable() => Log.Written += Handle;
    protected override void OnDisable() => Log.Written -= Handle;

    void Handle(LogEntry entry)
    {
        if (entry.Kind != LogKind.Error || entry.Text == lastErrorText) return;
        lastErrorText = entry.Text;
        // The first line says what, the others where.
        string[] parts = entry.Text.Split('\n', 2);
        MainManager.Instance?.HandleLog(parts[0], parts.Length > 1 ? parts[1] : "", entry.Kind);
    }
}
