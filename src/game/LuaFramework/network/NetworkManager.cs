using Server;

namespace LuaFramework;

/// <summary>The game's lines to the server, for scripts and the rest of the game. What comes in is told once in each tick, as the
/// news "DispatchMessage".</summary>
public sealed class NetworkManager : Manager
{
    internal ServerLine Line { get; } = new();

    int reconnectCount;

    /// <summary>The player has left on purpose: a line that ends then is not missed.</summary>
    public bool Logout { get; set; }
    /// <summary>For scripts; nobody here reads it.</summary>
    public float Ping { get; set; }
    /// <summary>The match that this machine has been called to runs already.</summary>
    internal bool ComesBack { get; private set; }
    /// <summary>What this player had answered when he was asked whether the computer may help him: his settings may have changed
    /// since.</summary>
    internal bool HelpsOwn { get; private set; }

    /// <summary>The name by which this game reaches the server: the server asks for it.</summary>
    public string Host => Line.Host;

    protected override void OnCreate() => Line.Received = Handle;
    protected override void OnUpdate() => Process();

    protected override void OnDestroy()
    {
        Line.Dispose();
        Log.Info("~NetworkManager was destroy");
    }

    public void Process() => Line.Process();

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
                LineLost?.Invoke();
                reconnectCount++;
                // Until he is let in the scripts look for the way: once more, or to another server.
                if (!Line.HasLetIn) break;
                OnLineLost();
                return;
            case MessageId.Match:
                System.Text.Json.JsonElement call = ServerMessage.Json(data.ToBytes());
                (ComesBack, HelpsOwn) = (call.Yes("back"), call.Yes("own"));
                break;
        }
        facade.SendMessageCommand(NotiConst.DISPATCH_MESSAGE, new KeyValuePair<int, ByteBuffer>(key, data));
    }

    void OnLineLost()
    {
        if (Logout) return;
        CmWaitView.Instance.Alive()?.ShowNothing();
        MainManager.Instance.Alive()?.StopHeartBeat();
        ReConnect();
    }

    /// <summary>Or it did not come. Whoever closes it himself is not told.</summary>
    public static event Action? LineLost;

    /// <summary>He leaves: nobody is told, and nobody looks for the way back.</summary>
    public void Disconnect()
    {
        Logout = true;
        Line.Close();
        MainManager.Instance.Alive()?.StopHeartBeat();
        MainManager.Instance.Alive()?.OnDisconnected();
    }

    public void ReConnect()
    {
        if (!Line.IsConnected()) facade.SendMessageCommand(NotiConst.ReConnectMessage);
    }

    // For scripts

    /// <summary>What may become of a line: they hear it like a message.</summary>
    public const int Connected = TcpSocketClient.Connected, Failed = TcpSocketClient.Failed, Ended = TcpSocketClient.Ended,
        ConnectedAgain = TcpSocketClient.ConnectedAgain;

    public bool IsConnected() => Line.IsConnected();
    /// <summary>Stands beside what the player has kept on a server: nobody else can make it.</summary>
    public string Seal(string text) => ServerTrust.Seal(text);
    /// <summary>Why a line has failed: the server is not the one from last time.</summary>
    public bool ServerHasChanged() => ServerTrust.HasChanged();

    /// <summary>Whether he means this server, only the player can say. `yes`: he does, and it is known from now on.</summary>
    public void AskAboutServer(Action yes) => CmWaitView.Instance.Alive()?.OpenDoubtful(LTLocalization.GetText("ServerOther"),
        string.Format(LTLocalization.GetText("ServerOtherAsk"), ServerTrust.LettersOfChanged(Host)), () =>
        {
            ServerTrust.TakeChanged(Host);
            yes();
        });
    public void AddEvent(int _event, ByteBuffer data) => Line.AddEvent(_event, data);
    public void SendMessage(ByteBuffer buffer) => Line.Send(buffer.ToBytes());

    public void SendUdpMessage(ByteBuffer buffer)
    {
        Line.SendPlainUdp(buffer.ToBytes());
        buffer.Close();
    }

    public void SendUdpMessage(PooledByteBuf buffer) => Line.SendQuickly(buffer);

    /// <summary>Also without a network: then it fails at once, and the scripts say what can be done.</summary>
    public void SendConnectLoginServer(string ip, int port) => Line.ConnectLogin(ip, port);
    public void SendConnectTo(string ip, int port, bool bg = false) => Line.ConnectGame(ip, port, bg);
    public void SendUdpConnectTo(string ip, int port) => Line.ConnectUdp(ip, port);
    /// <summary>Eight bytes that the server has given out.</summary>
    public void BeginEncrypt(byte[] secret) => Line.BeginEncrypt(secret);
    public void AuthUdp() => Line.AuthUdp();
    /// <summary>From then on every 30 s.</summary>
    public void SendPing() => Line.SendPing();
    /// <summary>The line stands again: whoever runs the server hears how often it did not.</summary>
    public void ResetConnCount()
    {
        if (reconnectCount > 0)
            HandleLog.SendLine(LogKind.Warning, $"My line broke {reconnectCount} times before it stood again.");
        reconnectCount = 0;
    }

    public object?[]? CallMethod(string func, params object?[] args) => Util.CallMethod("Network", func, args);
    public void OnInit() => CallMethod("Start");
    public void Unload() => CallMethod("Unload");
}

/// <summary>Where a message goes: to the match that runs, or to the scripts.</summary>
public sealed class MatchNetCommand : ControllerCommand
{
    public override void Execute(IMessage message)
    {
        if (message.Body is not KeyValuePair<int, ByteBuffer> { Key: var key, Value: var data }) return;
        OnlineMatch? match = Game.Launch.Instance.Alive()?.Online;
        if (match?.Receive(key, data) == true || OnlineMatch.Owns(key)) return;
        Util.CallMethod("Network", "OnSocket", key, data);
    }
}
