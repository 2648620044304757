using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>The login panel: which server it selects, and when it lets the user play.</summary>
public sealed class LoginTests : IDisposable
{
    /// <summary>Fake `Network` script: returns lists of servers, and logs requests to connect.</summary>
    const string script = """
        local Network = { asked = "" }
        local function Own(id, level) return { serverID = id, userName = "Club " .. id, userLevel = level, userIcon = 1 } end
        local function One(id, tag) return { id = id, name = "Server " .. id, state = 1, tag = tag } end
        local function All(...) return { areaName = "All", serverInfo = { ... } } end
        local area = { All(One("1", 1), One("2", 2), One("3", 1)), { areaName = "Empty", serverInfo = {} } }
        local known = {
            best = { userServerInfo = { Own("1", 12), Own("3", 30), 7 }, serverAreaInfo = area },
            recommended = { userServerInfo = {}, serverAreaInfo = area },
            last = { userServerInfo = {}, serverAreaInfo = { All(One("4", 1), One("5", 1)) } },
            damaged = { userServerInfo = { Own("x", 1) }, serverAreaInfo = { All(One("y", 2), One("6", 1)) } },
            none = { userServerInfo = {}, serverAreaInfo = {} },
            nothing = {},
        }
        function Network.Servers(which) return known[which] end
        function Network.OnSendConnectLogin() Network.asked = Network.asked .. "line " end
        function Network.Asked() return Network.asked end
        return Network
        """;

    /// <summary>Replaces the game's scripts.</summary>
    sealed class Scripts : Component, IScripts
    {
        readonly ScriptEngine engine = new(name => name == "Network" ? (script, "Network.lua") : null);
        public object?[]? CallFunction(string name, params object?[] arguments) => engine.CallFunction(name, arguments);
        public void LuaGC() { }
        protected override void OnDestroy() => engine.Dispose();
    }

    readonly LoginPanelView login;

    public LoginTests()
    {
        Assets.AddFolder(GameFolders.Packaged);
        App.Start(false);
        Settings.File = null;
        LTLocalization.Init();
        AppConst.DebugMode = false;
        AppFacade facade = AppFacade.Instance;
        facade.AddManager("LuaManager", App.Root.Add<Scripts>());
        facade.AddManager<PanelManager>("PanelManager");
        facade.AddManager<GameSDKManager>("GameSDKManager");
        new Node("MainManager", App.Root).Add<MainManager>().SetSDKInited();
        facade.GetManager<GameSDKManager>("GameSDKManager")!.Login();
        MainManager.ShowStadium();
        login = MainManager.MakeLogin();
    }

    public void Dispose()
    {
        App.Stop();
        AppFacade.Instance.RemoveManager("LuaManager");
        Settings.File = null;
        AppConst.DebugMode = true;
        AppConst.Is_QUICK_SDK_Module = false;
    }

    T Need<T>(string path) where T : class => login.UIPanel!.Node.Require<T>(path);

    static void SendServers(string servers) => AppFacade.Instance.SendMessageCommand(NotiConst.Login_Show_Login_Info,
        Util.CallMethod("Network", "Servers", servers)![0]);

    [Theory]
    [InlineData("best", "0", 3)]
    [InlineData("best", "1", 1)]
    [InlineData("best", "2", 2)]
    [InlineData("recommended", "0", 2)]
    [InlineData("last", "0", 5)]
    [InlineData("damaged", "0", 6)]
    public void SelectsTheLastServerThenTheOneWithTheBestClubThenTheRecommendedOne(
        string known, string remembered, int chosen)
    {
        GameSettings.Instance.SetDefaultServerID(remembered);
        SendServers(known);
        Assert.Equal((chosen, $"Server {chosen}"), (MainManager.Instance.ServerID, Need<Text>("n12/n16/n19").Value));
        Assert.True(Need<Widget>("n12/n13").Visible);
    }

    [Theory]
    [InlineData("none")]
    [InlineData("nothing")]
    public void ThePlayButtonIsHiddenWithoutAServer(string known)
    {
        SendServers(known);
        Assert.False(Need<Widget>("n12/n13").Visible);
    }

    [Fact]
    public void UsersHaveToAcceptTheRulesBeforeTheyPlay()
    {
        GameSettings.Instance.SetAgreenmentState(false);
        SendServers("recommended");
        Need<Widget>("n12/n13").Click();
        Assert.Equal(1, login.UIPanel!.Pages("win").Index);
        Assert.Equal("", Util.CallMethod("Network", "Asked")![0]);

        Need<Widget>("n56/n59").Click();
        Assert.True(GameSettings.Instance.GetAgreenmentState());
        Assert.False(login.TryCloseWindow());
        // Accepting the rules continues with the requested connection.
        Assert.Equal("line ", Util.CallMethod("Network", "Asked")![0]);
    }

    /// <summary>The rules open on top of the window that links to them.</summary>
    [Fact]
    public void TheRulesCanBeReadBeforeAcceptingThem()
    {
        login.UIPanel!.Pages("win").Index = login.UIPanel.Pages("tips").Index = 1;
        App.Tick();
        Need<Widget>("n55/n40").Focused = true;
        App.Tick();
        Assert.True(Need<Widget>("n55/n40").Focused);
    }

    [Fact]
    public void GoingBackClosesOneWindowAtATime()
    {
        foreach (string window in (string[])["serverList", "win", "tips"]) login.UIPanel!.Pages(window).Index = 1;
        for (int left = 2; left >= 0; left--)
        {
            Assert.True(login.TryCloseWindow());
            Assert.Equal(left, new[] { "serverList", "win", "tips" }.Count(window => login.UIPanel!.Pages(window).Index == 1));
        }
        AppFacade.Instance.AddManager<UIManager>("UIManager").Creat<CmWaitView>(PanelId.CmWait);
        AppFacade.Instance.GetManager<GameSDKManager>("GameSDKManager")!.OnExit();
        Assert.True(CmWaitView.Instance!.IsAsking);
        Assert.DoesNotContain(App.Root.All<Text>(), text => text.Value.Contains("[NoDefine]"));
    }

    [Fact]
    public void TheLoginPanelAppearsAfterTheOpeningVideo()
    {
        LoginVideo film = LoginVideo.Instance!;
        film.Play(true);
        login.Show(true);
        Assert.False(login.Node.ActiveInTree);
        Ticks(60 * 20, () => film.playFinished);
        Assert.True(login.Node.ActiveInTree);
    }

    [Theory]
    [InlineData("../secret")]
    [InlineData("/etc/passwd")]
    [InlineData("Missing")]
    public void AVideoThatCannotBePlayedEndsImmediately(string name)
    {
        int callCount = 0;
        Node card = new("card");
        DrawCardVideo video = card.Add<DrawCardVideo>(x =>
            (x.mediaPlayer, x.finishCallback) = (card.Add<Film>(film => film.Enabled = false), _ => callCount++));
        video.Play(name, true);
        App.Tick();
        App.Tick();
        Assert.Equal((1, false), (callCount, card.IsAlive));
    }

    [Fact]
    public void IncompleteNewsItemsAreSkipped()
    {
        const string text = "hello } {<name>A</name><content>x</content>} {<name>no content</name>} "
            + "{<content> y\n</content><title>T</title><name>B</name>} {</name>C<name>} "
            + "{<name>D</name><content>in English\n\n----\n\n中文</content>} {<name>cut off";
        Assert.Equal([new("A", "", "x"), new("B", "T", " y\n"), new("D", "", "in English")], NoticePanelView.ParseNotices(text));
    }
}
