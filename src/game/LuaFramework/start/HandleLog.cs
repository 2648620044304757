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

    /// <summary>One line for whoever runs the server that the player is signed in to.</summary>
    public static void SendLine(LogKind kind, string text)
    {
        if (MainManager.Instance is not { ConnectGameServerSuc: true }) return;
        ByteBuffer message = new();
        message.WriteShort(Server.MessageId.Log);
        message.WriteInt((int)kind);
        message.WriteString(text);
        AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")?.SendMessage(message);
        message.Close();
    }
}
