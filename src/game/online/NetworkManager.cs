using Server;

namespace LuaFramework;

/// <summary>The game's connections to the server, for scripts and the rest of the game. Received messages are dispatched once per
/// tick, as "DispatchMessage".</summary>
public sealed class NetworkManager : Manager
{
    internal ServerConnection Connection { get; } = new();

    int reconnectCount;

    /// <summary>Whether the user has signed out. Losing the connection is then not an error.</summary>
    public bool Logout { get; set; }
    /// <summary>Set and read by scripts only.</summary>
    public float Ping { get; set; }
    /// <summary>Whether the match that this client has to load is already running.</summary>
    internal bool IsRejoining { get; private set; }
    /// <summary>Whether the computer plays for this user while idle, as set when the match was arranged. The setting may have
    /// changed since.</summary>
    internal bool HelpsWhenIdle { get; private set; }

    /// <summary>Host name or address by which this game reaches the server. Scripts send it when they sign in.</summary>
    public string Host => Connection.Host;

    protected override void OnCreate() => Connection.Received = Handle;
    protected override void OnUpdate() => Process();

    protected override void OnDestroy()
    {
        Connection.Dispose();
        Log.Info("~NetworkManager was destroy");
    }

    public void Process() => Connection.Process();

    void Handle(int key, ByteBuffer data)
    {
        switch (key)
        {
            case TcpSocketClient.Connected:
                Util.CallMethod("Game", "ResumeMatchLoading");
                goto case TcpSocketClient.ConnectedAgain;
            case TcpSocketClient.ConnectedAgain:
                CmWaitView.Instance.Alive()?.CloseWait();
                break;
            case TcpSocketClient.Failed or TcpSocketClient.Ended:
                MainManager.Instance.Alive()?.OnDisconnected();
                ConnectionLost?.Invoke();
                reconnectCount++;
                // Before the server has accepted the client, scripts handle failures: they retry or choose another server.
                if (!Connection.IsAccepted) break;
                OnConnectionLost();
                return;
            case MessageId.Match:
                System.Text.Json.JsonElement invitation = ServerMessage.ParseJson(data.ToBytes());
                (IsRejoining, HelpsWhenIdle) = (invitation.Bool("back"), invitation.Bool("own"));
                break;
        }
        facade.SendMessageCommand(NotiConst.DISPATCH_MESSAGE, new KeyValuePair<int, ByteBuffer>(key, data));
    }

    void OnConnectionLost()
    {
        if (Logout) return;
        CmWaitView.Instance.Alive()?.ShowNothing();
        MainManager.Instance.Alive()?.StopHeartBeat();
        ReConnect();
    }

    /// <summary>Raised when a connection was lost or could not be established, but not when it was closed on purpose.</summary>
    public static event Action? ConnectionLost;

    /// <summary>Signs out: closes the connection without reporting it or reconnecting.</summary>
    public void Disconnect()
    {
        Logout = true;
        Connection.Close();
        MainManager.Instance.Alive()?.StopHeartBeat();
        MainManager.Instance.Alive()?.OnDisconnected();
    }

    public void ReConnect()
    {
        if (!Connection.IsConnected()) facade.SendMessageCommand(NotiConst.ReConnectMessage);
    }

    // For scripts

    /// <summary>Connection events. Scripts receive them like messages.</summary>
    public const int Connected = TcpSocketClient.Connected, Failed = TcpSocketClient.Failed, Ended = TcpSocketClient.Ended,
        ConnectedAgain = TcpSocketClient.ConnectedAgain;

    public bool IsConnected() => Connection.IsConnected();
    /// <summary>Signs text that the user keeps on a server, so that nobody else can forge it.</summary>
    public string Seal(string text) => UserIdentity.Seal(text);
    /// <summary>Whether the connection failed because the server's key has changed since last time.</summary>
    public bool ServerHasChanged() => ServerTrust.HasChanged();

    /// <summary>Asks the user whether to trust a server whose key has changed or does not match the typed code. If so, accepts
    /// its key and calls `accepted`.</summary>
    public void AskAboutServer(Action accepted)
    {
        string known = ServerTrust.GetKnownKey(Host), code = ServerTrust.GetRejectedCode(Host);
        var (title, question) = known is [ServerTrust.CodePrefix, .. var typed]
            ? ("ServerCode", string.Format(LTLocalization.GetText("ServerCodeAsk"), code, typed))
            : ("ServerOther", string.Format(LTLocalization.GetText("ServerOtherAsk"), code));
        CmWaitView.Instance.Alive()?.OpenDoubtful(LTLocalization.GetText(title), question, () =>
        {
            ServerTrust.AcceptRejectedKey(Host);
            accepted();
        });
    }

    public void AddEvent(int _event, ByteBuffer data) => Connection.AddEvent(_event, data);
    public void SendMessage(ByteBuffer buffer) => Connection.Send(buffer.ToBytes());

    public void SendUdpMessage(ByteBuffer buffer)
    {
        Connection.SendPlainUdp(buffer.ToBytes());
        buffer.Close();
    }

    public void SendUdpMessage(PooledByteBuf buffer) => Connection.SendInput(buffer);

    /// <summary>Connects to the login server. Without a network, fails at once, so that the scripts can offer
    /// alternatives.</summary>
    public void SendConnectLoginServer(string ip, int port) => Connection.ConnectLogin(ip, port);
    public void SendConnectTo(string ip, int port, bool bg = false) => Connection.ConnectGame(ip, port, bg);
    public void SendUdpConnectTo(string ip, int port) => Connection.ConnectUdp(ip, port);
    /// <summary>Encrypts all messages from now on. `secret`: eight bytes from the server.</summary>
    public void BeginEncrypt(byte[] secret) => Connection.BeginEncrypt(secret);
    public void AuthUdp() => Connection.AuthUdp();
    /// <summary>Sends a ping now, and another one every 30 s.</summary>
    public void SendPing() => Connection.SendPing();
    /// <summary>Resets the number of failed connections, now that one has succeeded, and reports it to the server's
    /// operator.</summary>
    public void ResetConnCount()
    {
        if (reconnectCount > 0)
            HandleLog.SendLine(LogKind.Warning, $"Reconnected after {reconnectCount} lost or failed connections.");
        reconnectCount = 0;
    }

    public object?[]? CallMethod(string func, params object?[] args) => Util.CallMethod("Network", func, args);
    public void OnInit() => CallMethod("Start");
    public void Unload() => CallMethod("Unload");
}

/// <summary>Passes a server message to the running match or to the scripts.</summary>
public sealed class MatchNetCommand : ControllerCommand
{
    public override void Execute(IMessage message)
    {
        if (message.Body is not KeyValuePair<int, ByteBuffer> { Key: var key, Value: var data }) return;
        OnlineMatch? match = Game.Launch.Instance.Alive()?.Online;
        if (match?.Receive(key, data) == true || OnlineMatch.IsMatchMessage(key)) return;
        Util.CallMethod("Network", "OnSocket", key, data);
    }
}
