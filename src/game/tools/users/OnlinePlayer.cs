using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using Server;
using Simulation;

namespace Game;

/// <summary>A simulated online user without a screen: signs in, finds an opponent and sends input.</summary>
sealed class OnlinePlayer : IDisposable
{
    readonly string host;
    readonly int port;
    readonly string squad;
    string ticket = "", key = "";
    OnlineMatch? match;
    bool isCut;

    public OnlinePlayer(string host, int port, string squad, KcpUdpClient.IDatagramFilter? badLine = null)
    {
        (this.host, this.port, this.squad) = (host, port, squad);
        Connection = new() { Received = Receive, DatagramFilter = badLine };
    }

    public ServerConnection Connection { get; private set; }
    /// <summary>The user's ID on the server; 0 until signed in.</summary>
    public int User { get; private set; }
    /// <summary>Code with which others can send a friend request.</summary>
    public string Code { get; private set; } = "";
    /// <summary>IDs of the users who can be invited to a match.</summary>
    public HashSet<int> Friends { get; private set; } = [];
    public int Side { get; private set; }
    public OnlineMatch? Match => IsOnScreen ? Launch.Instance.Alive()?.Online : match;
    public OnlineResult? Result { get; private set; }
    /// <summary>Whether the program was closed and has not been started again.</summary>
    public bool HasLeft { get; private set; }
    /// <summary>Error message from the server.</summary>
    public string Error { get; private set; } = "";
    public string ContentHash { get; init; } = "";
    public string Secret { get; init; } = Convert.ToHexString(RandomNumberGenerator.GetBytes(32));
    /// <summary>Whether invitations are accepted.</summary>
    public bool AcceptsInvitations { get; init; } = true;
    /// <summary>Whether the match is the one on the screen, played by the user of this computer.</summary>
    public bool IsOnScreen { get; init; }
    /// <summary>Creates both teams from the server's data. `null`: the data are names of squads.</summary>
    public Func<string, string, TeamData[]>? CreateTeams { get; init; }
    /// <summary>For tests: changes this match, so that it differs from the opponent's.</summary>
    public Action<MatchSimulation>? ChangeMatch { get; set; }

    public void SignIn()
    {
        User = 0;
        Connection.ConnectLogin(host, port);
    }

    /// <summary>Simulates a program that disappears without signing out.</summary>
    public void CloseAbruptly()
    {
        Connection.Dispose();
        match = null;
        User = 0;
        HasLeft = true;
    }

    public void Return(KcpUdpClient.IDatagramFilter? badLine = null)
    {
        Connection = new() { Received = Receive, DatagramFilter = badLine };
        HasLeft = false;
        SignIn();
    }

    /// <summary>Interrupts the main connection. As in the game, the user signs in again and is called back to the
    /// match.</summary>
    public void InterruptConnection() => Connection.Break();

    public void Invite(int user) => Send(MessageId.Invite, new() { ["user"] = user, ["lineup"] = squad, ["auto"] = true });

    /// <summary>Adds the user with this code as a friend. Both users have to do this.</summary>
    public void Befriend(string code) => Send(MessageId.AddFriend, new() { ["code"] = code });

    void Send(int id, JsonObject json) => Connection.Send(ServerMessage.Of(id, json));

    void Receive(int id, ByteBuffer data)
    {
        if (Match is { } match)
        {
            if (match.Receive(id, data)) return;
            Result ??= match.Result;
        }
        switch (id)
        {
            case TcpSocketClient.Failed or TcpSocketClient.Ended when User != 0 && Result == null:
                isCut = true;
                break;
            case TcpSocketClient.Connected when Connection.ServerType == ServerType.kLoginServer:
                Send(MessageId.SignIn, new() { ["secret"] = Secret, ["version"] = "1", ["content"] = ContentHash });
                break;
            case TcpSocketClient.Connected:
                Send(MessageId.Enter, new() { ["ticket"] = ticket, ["host"] = host });
                Connection.BeginEncrypt(Encoding.ASCII.GetBytes(key));
                break;
            case MessageId.Ticket:
                JsonElement response = ServerMessage.ParseJson(data.ToBytes());
                if (response.TryGetProperty("error", out JsonElement error))
                {
                    Error = error.GetString() ?? "";
                    break;
                }
                (ticket, key, Code) = (response.Text("ticket", 64), response.Text("key", 8), response.Text("code", 6));
                Connection.ConnectGame(host, response.Int("port", 1, 65535), false);
                break;
            case MessageId.Entered:
                User = ServerMessage.ParseJson(data.ToBytes()).Int("user", 1, int.MaxValue);
                break;
            case MessageId.Friends:
                Friends = [.. ServerMessage.ParseJson(data.ToBytes()).GetProperty("friends").EnumerateArray()
                    .Select(friend => friend.Int("user", 1, int.MaxValue))];
                break;
            case MessageId.Invite:
                int from = ServerMessage.ParseJson(data.ToBytes()).Int("user", 1, int.MaxValue);
                Send(MessageId.Answer,
                    new() { ["user"] = from, ["yes"] = AcceptsInvitations, ["lineup"] = squad, ["auto"] = true });
                break;
            case MessageId.Match:
                Load(ServerMessage.ParseJson(data.ToBytes()));
                break;
            case MessageId.Result when Match?.HasBegun != true:
                // The match was called off before it began.
                Error = ServerMessage.ParseJson(data.ToBytes()).Text("why", 40);
                break;
        }
    }

    void Load(JsonElement json)
    {
        GameContent content = GameContent.Instance;
        Side = json.Int("side", 0, 1);
        JsonElement lineUps = json.GetProperty("lineups");
        string[] teams = [lineUps[0].GetString()!, lineUps[1].GetString()!];
        uint seed = (uint)json.GetProperty("seed").GetInt64();
        if (IsOnScreen)
        {
            StadiumScene.Open(new()
            {
                Home = teams[0], Away = teams[1], Seed = seed, UserSide = Side, Connection = Connection,
                IsReconnect = json.Bool("back"),
            });
            return;
        }
        TeamData[] sides = CreateTeams?.Invoke(teams[0], teams[1]) ?? [content.LineUp(teams[0]), content.LineUp(teams[1])];
        MatchSimulation simulation = OnlineMatch.CreateMatch(seed, json.Int("define", 1, int.MaxValue), Side,
            OnlineMatch.GetHelpsIdle(Side, json.Bool("own"), json.Bool("auto")), sides, CreateTeams != null);
        ChangeMatch?.Invoke(simulation);
        match = new OnlineMatch(Connection, simulation, json.Bool("back"));
        match.ReportLoading(100);
    }

    /// <summary>Handles messages, sends the input and advances the match. Call 30 times a second.</summary>
    public void Tick(FrameInput input)
    {
        Connection.Process();
        if (isCut)
        {
            isCut = false;
            KcpUdpClient.IDatagramFilter? bad = Connection.DatagramFilter;
            CloseAbruptly();
            Return(bad);
        }
        if (match == null) return;
        if (match.IsInputDue(30)) match.SendLocalInput(input);
        match.Runner.Tick();
        // Without a screen, replays and time-outs can end at once.
        if (match.Match.IsPlayback()) match.EndReplay();
        if (match.Match.IsSetting()) match.EndTimeOut();
    }

    public void Dispose() => Connection.Dispose();
}
