using System.Diagnostics;
using Engine;
using LuaFramework;
using Server;
using Simulation;

namespace Game.Tests;

/// <summary>Online matches against a friend, from the menus to the result: with the real scripts and the real server, but without
/// a window.</summary>
public sealed class FriendlyTests : CleanInstallTest
{
    OnlinePlayer? friend;
    long ticks;

    /// <summary>Runs in real time, like the server.</summary>
    protected override void Tick()
    {
        long start = Stopwatch.GetTimestamp();
        App.Tick();
        if (ticks++ % (App.Rate / 30) == 0) friend?.Tick(new());
        double rest = 1000.0 / App.Rate - Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        if (rest > 0) Thread.Sleep((int)rest);
    }

    static object?[]? Script(string name, params object?[] values) =>
        AppFacade.Instance.GetManager<LuaManager>("LuaManager")!.CallFunction(name, values);

    Task StartServer() => StartServer(Path.Combine(GameFolders.Packaged, "web"), matchDefine: 90);

    /// <summary>Starts the game, makes friends with another user and invites them. Returns when the server has created the match
    /// for both.</summary>
    OnlinePlayer StartMatchWithFriend()
    {
        App.Start(false);
        GameSettings.Instance.SetAgreenmentState(true);
        StartCommand.CreateBootScene();
        WaitUntil(() => MainManager.Instance is { LoadEnd: true }, "The login panel did not appear.");
        SignIn();
        NoticePanelView.Instance?.CloseView();
        // The first screen of the menus opens by itself.
        long started = ticks;
        WaitUntil(() => ticks > started + 60, "");
        Script("Sample.Show", "Usual", "Online");
        Script("ClubStorage.Save");

        string lineUp = Script("FriendMatch.OwnLineUp") is [string text, ..] ? text : "";
        friend = new("127.0.0.1", server!.Port, lineUp)
        {
            CreateTeams = (home, away) => [.. Script("FriendMatch.CreateTeams", home, away)!.Take(2).Cast<TeamData>()],
        };
        friend.SignIn();
        WaitUntil(() => friend.User != 0, "The friend could not sign in.");
        // The friend enters this user's code, and the user accepts.
        friend.Befriend(Script("Connection.Code")![0]!.ToString()!);
        WaitUntil(() => Script("Friends.HasRequests")![0] is true, "The friend request did not arrive.");
        Script("Network.Send", MessageId.AddFriend, new Dictionary<string, object> { ["user"] = friend.User });
        WaitUntil(() => friend.Friends.Count > 0, "The friend request was not accepted.");
        // The AI must not play for this user, and the friend's computer has to know that, too.
        GameSettings.Instance.SetAutoMode(false);
        Script("Friends.Invite", new Dictionary<string, object> { ["user"] = friend.User, ["name"] = "Ann" });
        WaitUntil(() => friend.Match != null, "The friend's match did not start.");
        return friend;
    }

    [Theory, Trait("Speed", "slow"), InlineData(true), InlineData(false)]
    public async Task AnOnlineMatchSurvivesLostConnections(bool friendGivesUp)
    {
        await StartServer();
        using OnlinePlayer friend = StartMatchWithFriend();
        // The friend disconnects while both computers load the match.
        friend.CloseAbruptly();
        WaitUntil(() => CmWaitView.Instance!.IsAsking, "The friend's disconnection was not reported.");
        Assert.Contains(App.Root.All<Text>(), text => text.Value == LTLocalization.GetText("ConnectTips6"));
        friend.Return();
        WaitUntil(() => Launch.Instance is { IsPlaying: true }, "The match did not start.");
        // Input is sent by UDP, however long the user has waited.
        Assert.Equal(UdpAuthState.Success,
            AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Connection.Udp?.AuthState);
        WaitUntil(() => !CmWaitView.Instance!.IsAsking, "The message about the friend stayed open.", 5);
        WaitUntil(() => Launch.Instance!.Match!.GetMatchClock() > 3000, "There was no kick-off.");
        MatchSimulation[] matches = [Launch.Instance!.Match!, friend.Match!.Match];
        foreach (MatchSimulation match in matches)
            Assert.Equal([false, true], [match.GetTeamController(0).AutoMode, match.GetTeamController(1).AutoMode]);
        // The user turns the AI's help on after all.
        GameSettings.Instance.SetAutoMode(true);
        WaitUntil(() => Array.TrueForAll(matches, match => match.GetTeamController(0).AutoMode), "A match missed the change.");

        CheckThatAMenuDoesNotPauseTheMatch();
        LoseConnectionAndReturn();

        // Giving up loses the match, and both users are told.
        int winner = friendGivesUp ? 1 - friend.Side : friend.Side;
        if (friendGivesUp) CheckThatPlayContinuesBrieflyWhenTheFriendGivesUp();
        else Launch.Instance!.ForceMatchEnd();
        WaitUntil(() => friend.Result != null, "The friend did not receive the result.");
        Assert.Equal((true, winner), (friend.Result!.Counts, friend.Result.Winner));
        WaitUntil(() => App.Root.All<Node>().Any(node => node.Name.StartsWith("Result")), "The result was not shown.");
        Assert.Empty(errors);
    }

    /// <summary>Regression: when the friend gave up, the match ended in the middle of an attack, and the reason was only shown
    /// with the result.</summary>
    void CheckThatPlayContinuesBrieflyWhenTheFriendGivesUp()
    {
        friend!.Match!.GiveUp();
        string message = LTLocalization.GetText("RGiveUp");
        WaitUntil(() => App.Root.All<Text>().Any(text => text.Value == message), "No message appeared.");
        ulong announced = Launch.Instance!.Match!.GetMatchTimeMs();
        WaitUntil(() => Launch.Instance.HasEnded, "The match did not end.");
        MatchSimulation match = Launch.Instance.Match;
        // During a time-out, the match ends immediately.
        Assert.InRange(match.GetMatchTimeMs() - announced, match.IsSetting() ? 0ul : 1300, 1700ul);
    }

    /// <summary>Regression: when the server stopped during a match, the user was promised to return to it, but ended up in the
    /// menus without an explanation.</summary>
    [Fact, Trait("Speed", "slow")]
    public async Task UsersAreToldWhenTheirMatchIsLostWithTheServer()
    {
        await StartServer();
        using OnlinePlayer friend = StartMatchWithFriend();
        WaitUntil(() => Launch.Instance is { IsPlaying: true }, "The match did not start.");
        // The local server of this computer takes over immediately. It has the same clubs, but does not know the match.
        StopServer();
        try
        {
            WaitUntil(() => CmWaitView.Instance!.IsAsking, "The loss of the server was not reported.");
            WaitUntilRead();
            Press("key:Enter");
            WaitUntil(() => LoginPanelView.Instance != null && Launch.Instance == null, "The login panel did not return.");
            SignIn();
            string lost = LTLocalization.GetText("OnlineForgotten");
            WaitUntil(() => App.Root.All<Text>().Any(text => text.Value.Contains(lost)),
                "The loss of the match was not reported.", 5);
            Assert.Empty(errors);
        }
        finally { LocalServer.Stop(); }
    }

    /// <summary>Regression: when the user restarted the game during a match, the match loaded before the user's club, and the
    /// game reported missing files.</summary>
    [Fact, Trait("Speed", "slow")]
    public async Task RestartingTheGameReturnsToTheMatch()
    {
        await StartServer();
        using OnlinePlayer friend = StartMatchWithFriend();
        WaitUntil(() => Launch.Instance is { IsPlaying: true }, "The match did not start.");
        App.Stop();
        App.Start(false);
        StartCommand.CreateBootScene();
        WaitUntil(() => MainManager.Instance is { LoadEnd: true }, "The login panel did not appear.");
        SignIn();
        WaitUntil(() => Launch.Instance is { IsPlaying: true, Match: { } match } && match.GetMatchClock() > 3000,
            "The game did not return to the match.");
        Assert.Empty(errors);
    }

    /// <summary>Regression: when the match ended while the user was loading it again, the game waited for the kick-off
    /// forever.</summary>
    [Fact, Trait("Speed", "slow")]
    public async Task AResultThatArrivesDuringReconnectionIsShown()
    {
        await StartServer();
        using OnlinePlayer friend = StartMatchWithFriend();
        WaitUntil(() => Launch.Instance is { IsPlaying: true }, "The match did not start.");
        App.Stop();
        GameSettings.Instance.SetMatchTag((int)GameFlowState.None);
        App.Start(false);
        StartCommand.CreateBootScene();
        WaitUntil(() => MainManager.Instance is { LoadEnd: true }, "The login panel did not appear.");
        WaitUntil(() =>
        {
            if (ticks % 300 == 0) LoginPanelView.Instance?.AutoLogin();
            return GameSettings.Instance.IsGameing();
        }, "The game was not called back to the match.");
        friend.Match!.GiveUp();
        Assert.True(SpinWait.SpinUntil(() =>
        {
            friend.Tick(new());
            return friend.Result != null;
        }, 10000));
        string title = LTLocalization.GetText("WhileAway");
        WaitUntil(() => App.Root.All<Text>().Any(text => text.Value.Contains(title)), "The result was not shown.");
        Assert.Null(Launch.Instance);
        Assert.Empty(errors);
    }

    /// <summary>Checks the Pause key. The first press requests a time-out; the second one opens a menu, which must not claim that
    /// play has stopped.</summary>
    void CheckThatAMenuDoesNotPauseTheMatch()
    {
        Press("Pause");
        Assert.False(MatchPanelView.Instance!.Menu.IsOpen);
        Press("Pause");
        Assert.True(MatchPanelView.Instance.Menu.IsOpen);
        Assert.Contains(App.Root.All<Text>(),
            text => text.Value == LTLocalization.GetText("PlayRuns") && text.Node.Name == "title");
        ulong before = Launch.Instance!.Match!.GetMatchTimeMs();
        WaitUntil(() => Launch.Instance.Match.GetMatchTimeMs() > before + 500, "The menu has stopped the match.");
        Press("Pause");
        Assert.False(MatchPanelView.Instance.Menu.IsOpen);
    }

    /// <summary>Loses the connection, and returns to the same match through the login panel.</summary>
    void LoseConnectionAndReturn()
    {
        AppFacade.Instance.GetManager<NetworkManager>("NetworkManager")!.Connection.Break();
        WaitUntil(() => CmWaitView.Instance!.IsAsking, "The lost connection was not reported.");
        Assert.True(Launch.Instance!.IsPaused);
        Assert.False(UIManager.Instance!.IsShown(PanelId.Match), "The HUD is visible behind the message.");
        WaitUntilRead();
        // Declining must not leave the user in front of a match that has stopped.
        Press("Pause");
        WaitUntil(() => LoginPanelView.Instance != null && Launch.Instance == null, "The login panel did not return.");
        SignIn();
        WaitUntil(() => Launch.Instance is { IsPlaying: true, Match: { } match } && match.GetMatchClock() > 3000,
            "The game did not return to the match.");
    }

    void SignIn()
    {
        // The second time, the user is signed in without pressing a key.
        WaitUntil(() => LoginPanelView.Instance is { Node.ActiveInTree: true } || Launch.Instance != null,
            "The login panel did not appear.");
        WaitUntil(() =>
        {
            if (LevelManager.inst!.InSceneMain() || Launch.Instance != null) return true;
            if (ticks % 300 == 0) LoginPanelView.Instance?.AutoLogin();
            return false;
        }, "The user could not sign in.");
    }
}
