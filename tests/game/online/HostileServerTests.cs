using System.Net;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using LuaFramework;
using Microsoft.Data.Sqlite;
using Server;

namespace Game.Tests;

/// <summary>A friend's server can be malicious: whatever it sends, users keep their club and can continue to play.</summary>
public sealed class HostileServerTests : CleanInstallTest
{
    protected override bool IsError(LogEntry entry) => false;

    static string Screen => MainManager.Instance is { LoadEnd: true } && Util.CallMethod("Screen", "Name") is [string name, ..]
        ? name : "";
    string ClubFile => Path.Combine(folder, "teamdata", "club.txt");

    /// <summary>Presses Enter repeatedly until a condition is true.</summary>
    void PressEnterUntil(Func<bool> condition, string failure)
    {
        int tick = 0;
        WaitUntil(() =>
        {
            Input.Set("key:Enter", tick++ % 40 == 0 ? 1 : 0);
            return condition();
        }, failure);
        Input.Set("key:Enter", 0);
        Ticks(60);
    }

    void PressEnterUntil(string screen) => PressEnterUntil(() => Screen == screen, $"{screen} did not open.");

    void ReachFirstMatch()
    {
        App.Start(false);
        StartCommand.CreateBootScene();
        PressEnterUntil("NewClub");
        PressEnterUntil("Episode");
        PressEnterUntil(() => Launch.Instance is { IsPlaying: true }, "The first match did not start.");
    }

    void FoundClub()
    {
        ReachFirstMatch();
        Tester.ChooseInPause("Quit");
        // "No" is selected when the game asks for confirmation.
        foreach (string key in (string[])["Left", "Enter"]) Tester.PressAndWait(key);
        PressEnterUntil("Result");
        PressEnterUntil("Home");
    }

    /// <summary>Regression: a server could replace the whole club by 47 bytes, by a club without a season, or by one with such a
    /// high revision that no other server accepted it. Now a club is only accepted with a seal that the user's own game has
    /// made.</summary>
    [Fact]
    public async Task AServerCannotOverwriteTheClub()
    {
        await StartServer();
        FoundClub();
        JsonNode kept = JsonNode.Parse(QueryDatabase("SELECT data FROM club"))!;
        string own = (string)kept["text"]!, forged = own.Replace("\"rev\":", "\"rev\":9");
        Assert.Contains("\"season\":", own);
        Assert.NotEqual(own, forged);
        kept["text"] = forged;
        foreach (string lie in (string[])[kept.ToJsonString(), forged, "5"])
        {
            QueryDatabase("UPDATE club SET rev = 2147483647, data = $data RETURNING data", lie);
            Util.CallMethod("ClubStorage", "Save");
            Ticks(600);
            Assert.DoesNotContain("\"rev\":9", File.ReadAllText(ClubFile));
        }
        Assert.False(File.Exists(Path.Combine(Path.GetDirectoryName(ClubFile)!, "club-before.txt")));

        // A newer version with a valid seal, which the user has saved elsewhere, does replace an older one.
        string newer = own.Replace("\"rev\":", "\"rev\":1");
        (kept["text"], kept["seal"]) = (newer, UserIdentity.Seal(newer));
        QueryDatabase("UPDATE club SET data = $data RETURNING data", kept.ToJsonString());
        Util.CallMethod("ClubStorage", "Save");
        string backup = Path.Combine(Path.GetDirectoryName(ClubFile)!, "club-before.txt");
        WaitUntil(() => File.Exists(backup), "The club was not loaded.");
    }

    string QueryDatabase(string command, string data = "")
    {
        using SqliteConnection stored = new("Data Source=" + Path.Combine(folder, "server.db") + ";Pooling=False");
        stored.Open();
        using SqliteCommand query = stored.CreateCommand();
        query.CommandText = command;
        query.Parameters.AddWithValue("$data", data);
        return (string)query.ExecuteScalar()!;
    }

    /// <summary>Regression: a server could report thousands of missed matches. With all their opponents in it, the club was too
    /// large for every other server.</summary>
    [Fact]
    public async Task AServerCannotFillTheClubWithOpponents()
    {
        await StartServer();
        FoundClub();
        ServerConnection line = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Connection;
        for (int rival = 1; rival <= 300; rival++)
        {
            byte[] result = ServerMessage.Of(MessageId.Result, new JsonObject
            {
                ["goals"] = new JsonArray(1, 0), ["winner"] = 0, ["counts"] = true, ["kind"] = 1, ["why"] = "", ["side"] = 0,
                ["seed"] = rival, ["rival"] = new JsonObject { ["user"] = rival, ["name"] = "Eve", ["crest"] = 1 },
            });
            line.AddEvent(MessageId.Result, new(result[2..]));
        }
        WaitUntil(() => JsonNode.Parse(File.ReadAllText(ClubFile))!["counted"]?.GetValue<double>() == 300,
            "Results are missing.");
        Assert.Equal(100, JsonNode.Parse(File.ReadAllText(ClubFile))!["friends"]!.AsObject().Count);
    }

    /// <summary>Regression: a server sent 300 invitations, and the user had to decline each of them.</summary>
    [Fact]
    public async Task AServerCannotSendEndlessInvitations()
    {
        await StartServer();
        FoundClub();
        // Repeated invitations from the same friend count once.
        for (int i = 0; i < 5; i++) Tell("OnInvited", 1);
        for (int i = 2; i <= 10; i++) Tell("OnInvited", i);
        int asked = 0;
        for (; CmWaitView.Instance!.IsAsking; asked++)
        {
            WaitUntilRead();
            Tester.PressAndWait("Escape");
        }
        Assert.Equal(3, asked);

        // Users who invite a friend want to play, so that friend's invitations are shown again.
        Tell("Invite", 11);
        Tell("OnInvited", 11);
        Assert.True(CmWaitView.Instance!.IsAsking);

        // The server does not know this invitation, as if it had expired. Accepting it invites the friend in return.
        WaitUntilRead();
        Tester.PressAndWait("Escape");
        Tell("OnInvited", 12);
        WaitUntilRead();
        Input.Set("key:Enter", 1);
        string invited = string.Format(LTLocalization.GetText("Invited"), "Eve 12");
        WaitUntil(() => App.Root.All<Text>().Any(text => text.Value == invited), "The friend was not invited in return.");
        Input.Set("key:Enter", 0);

        static void Tell(string what, int user) =>
            Util.CallMethod("Friends", what, new Dictionary<string, object> { ["user"] = user, ["name"] = $"Eve {user}" });
    }

    /// <summary>Gold text is reserved for the developers of the game, so texts from a server must not contain markup.</summary>
    [Fact]
    public void NamesFromAServerCannotContainMarkup()
    {
        using ScriptEngine scripts = ClubTests.LoadRules();
        object?[]? said = scripts.CallFunction("ServerMessage.Parse", MessageId.Invite,
            """{"user":1,"name":"[color=#ffd21f]From\n the\u202e makers[/color]^^","crest":1}""");
        Assert.Equal("color=#ffd21fFrom the makers/color", Assert.IsType<ScriptTable>(said?[0]).Get<string>("name"));
    }

    /// <summary>Regression: a single message from the server ended a match against the AI.</summary>
    [Fact]
    public async Task AServerCannotEndAMatchAgainstTheAi()
    {
        await StartServer();
        ReachFirstMatch();
        Launch match = Launch.Instance!;
        ServerConnection line = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Connection;
        string own = (string)Util.CallMethod("FriendMatch", "OwnLineUp")![0]!;
        for (int i = 0; i < 2; i++)
        {
            Say(MessageId.Match, new()
            {
                ["match"] = 1, ["side"] = 0, ["seed"] = 5, ["define"] = 1, ["lineups"] = new JsonArray(own, own), ["auto"] = true,
                ["own"] = true, ["rival"] = new JsonObject { ["user"] = 7, ["name"] = "Eve", ["crest"] = 1 }, ["back"] = i == 1,
            });
            Say(MessageId.Result, new()
            {
                ["goals"] = new JsonArray(0, 0), ["winner"] = -1, ["counts"] = false, ["kind"] = 0, ["why"] = "gone",
            });
            Say(MessageId.Ticket, new()
            {
                ["code"] = "ABCDEF", ["ticket"] = "1", ["key"] = "12345678", ["port"] = server!.Port,
            });
            Say(MessageId.Entered, new() { ["user"] = 5 });
            Say(MessageId.Ticket, new() { ["error"] = "version" });
            Ticks(200);
        }
        Assert.Same(match, Launch.Instance);
        Assert.Equal((true, GameFlowState.Gameing), (match.IsPlaying, GameSettings.Instance.MatchTag));

        void Say(int id, JsonObject json)
        {
            ByteBuffer data = new(ServerMessage.Of(id, json));
            line.AddEvent(data.ReadShort(), data);
        }
    }

    /// <summary>Regression: founding a new club overwrote what was left of the damaged one.</summary>
    [Fact]
    public async Task ADamagedClubFileIsKept()
    {
        await StartServer();
        FoundClub();
        App.Stop();
        StopServer();
        string damaged = File.ReadAllText(ClubFile)[..2000] + "\n";
        File.WriteAllText(ClubFile, damaged);
        foreach (string file in Directory.EnumerateFiles(folder, "server.db*")) File.Delete(file);
        await StartServer();
        App.Start(false);
        StartCommand.CreateBootScene();
        PressEnterUntil("NewClub");
        PressEnterUntil("Episode");
        Assert.Contains(damaged, Directory.EnumerateFiles(Path.GetDirectoryName(ClubFile)!).Select(File.ReadAllText));
    }

    /// <summary>Regression: when a server's key had changed during a match against the AI, the game reconnected by itself, and
    /// accepted the new key at the second attempt.</summary>
    [Fact]
    public async Task AChangedServerKeyIsOnlyAcceptedByTheUser()
    {
        const string friend = "friend.invalid";
        var previousResolver = TcpSocketClient.ResolveHost;
        TcpSocketClient.ResolveHost = (_, _) => Task.FromResult<IPAddress[]>([IPAddress.Loopback]);
        // Treat this computer as a remote one.
        TcpSocketClient.IsLocal = _ => false;
        ServerOptions options = new() { Port = 0, DataFile = Path.Combine(folder, "friend.db") };
        GameServer there = (await GameServer.Start(options))!;
        try
        {
            AppConst.LoginServerPort = there.Port;
            // The address has the form that "./play server" prints. Regression: pressing "Play" before the server had ever
            // responded did nothing.
            Assert.True(ServerTrust.SelectServer($"{friend}#{there.KeyCode}"));
            Assert.NotEmpty(UserIdentity.GetToken(ServerTrust.GetKnownKey(friend)));
            ReachFirstMatch();
            string key = ServerTrust.GetKnownKey(friend);
            Assert.NotEmpty(key);
            there = Replace(there, options with { Port = there.Port, DataFile = Path.Combine(folder, "stranger.db") });
            for (long end = Environment.TickCount64 + 10000; Environment.TickCount64 < end;) Tick();
            Assert.Equal(key, ServerTrust.GetKnownKey(friend));

            // At the next sign-in, the game asks the user. Enter alone declines.
            MainManager.Instance.ReLogin();
            string question = LTLocalization.GetText("ServerOther");
            for (int i = 0; i < 2; i++)
            {
                PressEnterUntil(() => App.Root.All<Text>().Any(text => text.Value == question && text.Node.ActiveInTree),
                    "The game did not ask.");
                Assert.Equal(key, ServerTrust.GetKnownKey(friend));
                if (i == 0) continue;
                WaitUntilRead();
                CmWaitView.Instance!.UIPanel!.Node.Require<Widget>("n7/btn_2").Click();
            }
            WaitUntil(() => ServerTrust.GetKnownKey(friend) != key, "The new key was not saved.");
            Assert.Equal(there.KeyCode, ServerFingerprint.GetCode(ServerTrust.GetKnownKey(friend)));
        }
        finally
        {
            TcpSocketClient.ResolveHost = previousResolver;
            TcpSocketClient.IsLocal = IPAddress.IsLoopback;
            await there.DisposeAsync();
        }

        // Starts another server in place of the old one. Blocks meanwhile, as scripts only run on this thread.
        static GameServer Replace(GameServer old, ServerOptions other)
        {
            old.DisposeAsync().AsTask().Wait();
            return GameServer.Start(other).Result!;
        }
    }

    /// <summary>Regression: a server that sent messages without end stopped the game from drawing.</summary>
    [Fact]
    public void EndlessMessagesDoNotBlockTheGame()
    {
        using ServerConnection line = new();
        int heard = 0;
        line.Received = (key, data) =>
        {
            if (++heard < 10_000_000) line.AddEvent(key, data);
        };
        line.AddEvent(MessageId.Friends, new());
        line.Process();
        Assert.Equal(1, line.QueuedCount);
    }

    /// <summary>Invalid messages are ignored one by one, without further effects.</summary>
    [Fact]
    public async Task InvalidMessagesDoNotEndTheGame()
    {
        await StartServer();
        FoundClub();
        ServerConnection line = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Connection;
        Random random = new(4);
        int[] ids =
        [
            105, 106, 107, 108, 200, 203, 204, 205, 303, 304, 305, 401, 402, 403, 404, 405, 406, 407, 408, 409, 410, 411, 412,
            1001, 1002, 1003, 1004,
        ];
        string[] texts =
        [
            "{}", "[]", "null", """{"user":1,"name":"\u0000"}""", """{"goals":[1],"winner":5}""", """{"error":7}""",
            """{"friends":[{}]}""",
            "{\"lineups\":[\"a\",\"b\"],\"side\":9,\"seed\":-1}", "{\"club\":5,\"rev\":\"x\"}", new string('[', 5000),
        ];
        for (int i = 0; i < 20000; i++)
        {
            byte[] text = Encoding.UTF8.GetBytes(texts[random.Next(texts.Length)]);
            byte[] message = [(byte)text.Length, (byte)(text.Length >> 8), .. text];
            if (random.Next(3) == 0) message = message[..random.Next(message.Length)];
            if (random.Next(4) == 0) random.NextBytes(message);
            ByteBuffer data = new(ServerMessage.Of(ids[random.Next(ids.Length)], message));
            line.AddEvent(data.ReadShort(), data);
            if (i % 10 == 0) App.Tick();
        }
        Ticks(200);
        Assert.NotEqual("", Screen);
    }
}
