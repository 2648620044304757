namespace LuaFramework;

/// <summary>Forwards errors to the operator of the game, without immediate repetitions.</summary>
public sealed class HandleLog : Component
{
    string lastErrorText = "", lastErrorStack = "", lastExceptionText = "", lastExceptionStack = "";

    protected override void OnEnable() => Log.Written += Handle;
    protected override void OnDisable() => Log.Written -= Handle;

    void Handle(LogEntry entry)
    {
        switch (entry.Kind)
        {
            case LogKind.Error when (entry.Text, entry.Trace) != (lastErrorText, lastErrorStack):
                (lastErrorText, lastErrorStack) = (entry.Text, entry.Trace);
                break;
            case LogKind.Exception when (entry.Text, entry.Trace) != (lastExceptionText, lastExceptionStack):
                (lastExceptionText, lastExceptionStack) = (entry.Text, entry.Trace);
                break;
            default: return;
        }
        MainManager.Instance?.HandleLog(entry.Text, entry.Trace, entry.Kind);
    }

    /// <summary>Sends a line to the log of the server that the user is signed in to.</summary>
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
