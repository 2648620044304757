using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>Changes from the menus to a match and back.</summary>
public sealed class LevelTests : HeadlessGameTest
{
    /// <summary>Replaces the menu scripts, and records the calls that they receive.</summary>
    sealed class Scripts : Manager, IScripts
    {
        internal readonly List<string> Calls = [];
        /// <summary>Name of the function that throws an error.</summary>
        internal string FailingFunction = "";
        Slider? bar;

        public object?[]? CallFunction(string name, params object?[] arguments)
        {
            if (name == FailingFunction) throw new ScriptException(name + " is broken.");
            if (name is "Game.EventBrocast") bar!.Value = (float)arguments[1]!;
            else if (name is not "Game.GetLoadProgressBar") Calls.Add(string.Join(' ', [name, .. arguments.Take(2)]));
            return name switch
            {
                "Game.GetLoadProgressBar" => [bar ??= new Node("bar", App.Root).Add<Slider>()],
                "Game.CanLoadStoryAsset" => [0L],
                _ => null,
            };
        }

        public void LuaGC() { }
    }

    readonly AppFacade facade = AppFacade.Instance;
    readonly LevelManager levels;
    readonly Scripts scripts;

    public LevelTests()
    {
        scripts = facade.AddManager<Scripts>("LuaManager");
        facade.AddManager<PanelManager>("PanelManager");
        levels = facade.AddManager<LevelManager>("LevelManager");
        facade.AddManager<ResourceManager>("ResourceManager").Initialize();
        facade.AddManager<UIManager>("UIManager");
        facade.AddManager<AtlasManager>("AtalsManager");
        facade.AddManager<SceneBattleResManager>("SceneBattleResManager");
    }

    public override void Dispose()
    {
        base.Dispose();
        foreach (string name in new[] { "LuaManager", "LevelManager" }) facade.RemoveManager(name);
    }

    static void WaitUntil(Func<bool> condition)
    {
        for (int i = 0; i < 20000 && !condition(); i++)
        {
            App.Tick();
            Thread.Sleep(1);
        }
        Assert.True(condition());
    }

    WeakReference PlayAndReturn()
    {
        scripts.Calls.Clear();
        levels.Open(EScene.SceneBattle_new, new() { Seed = 7 });
        WaitUntil(() => scripts.Calls.Contains("Network.CSMatchLoading 0 100"));
        Assert.False(Launch.Instance!.IsPlaying);
        Launch.Instance.GameStart();
        Launch.Instance.Queue(match => match.Notifier.QueueLuaCall("Network", "MatchGoalNotify", 0, 9));
        Ticks(20);
        Assert.True(Launch.Instance.Match!.GetMatchTimeMs() > 0);
        WeakReference match = new(Launch.Instance.Match);
        levels.Open(EScene.SceneMain);
        WaitUntil(() => levels.InSceneMain());
        Assert.Null(Launch.Instance);
        return match;
    }

    [Fact]
    public void ScriptsAreToldAboutLoadingProgressAndGoals()
    {
        levels.Open(EScene.SceneMain);
        WaitUntil(() => levels.InSceneMain());
        Assert.Contains("Game.EnterSceneMain", scripts.Calls);
        PlayAndReturn();
        string[] progress =
            [.. scripts.Calls.Where(call => call.StartsWith("Network.CSMatchLoading")).Select(call => call.Split(' ')[2])];
        Assert.Equal(["30", "60", "80", "99", "100"], progress);
        Assert.Contains("Game.EnterSceneBattle", scripts.Calls);
        Assert.Contains("Network.MatchGoalNotify 0 9", scripts.Calls);
    }

    /// <summary>Regression: with a missing folder, the loading panel stayed open forever.</summary>
    [Fact]
    public void AMatchWithMissingFilesReturnsToTheMenus()
    {
        SceneBattleResManager resources = facade.GetManager<SceneBattleResManager>("SceneBattleResManager")!;
        facade.RemoveManager("ResourceManager");
        levels.Open(EScene.SceneBattle_new, new() { Seed = 7 });
        WaitUntil(() => levels.InSceneMain());
        Assert.False(resources.ResLoaded);
        Assert.Contains(warnings, text => text.Contains("The match cannot be played"));
    }

    /// <summary>Regression: if a match had no teams, the loading panel stayed open and blocked all input.</summary>
    [Fact]
    public void AMatchWithoutTeamsReturnsToTheMenus()
    {
        scripts.FailingFunction = "Game.InitMatchTeamData";
        levels.Open(EScene.SceneBattle_new, new() { Seed = 7 });
        WaitUntil(() => levels.InSceneMain());
        Assert.Contains(warnings, text => text.Contains("The match cannot be played"));
    }

    /// <summary>An online match can be cancelled while it loads. That is not an error.</summary>
    [Fact]
    public void CancellingAMatchWhileItLoadsIsNotAnError()
    {
        levels.Open(EScene.SceneBattle_new, new() { Seed = 7 });
        WaitUntil(() => Launch.Instance.Alive() != null);
        levels.UnLoadScene(levels.CurrentScene, EScene.SceneMain);
        Ticks(5);
        levels.LoadScene(EScene.SceneMain);
        WaitUntil(() => levels.InSceneMain());
        Assert.DoesNotContain(warnings, text => text.Contains("The match cannot be played"));
    }

    [Fact]
    public void StartingAMatchClosesTheNews()
    {
        levels.Open(EScene.SceneMain);
        WaitUntil(() => levels.InSceneMain());
        facade.GetManager<PanelManager>("PanelManager")!.OpenNoticeView();
        Assert.NotNull(NoticePanelView.Instance);
        levels.UnLoadScene(EScene.SceneMain, EScene.SceneBattle_new);
        Assert.Null(NoticePanelView.Instance);
        Assert.DoesNotContain(PanelManager.Parent.Children, panel => panel.Name == "NoticePanel");
    }

    [Fact]
    public void MatchResourcesStayLoadedUntilTheyAreCleared()
    {
        SceneBattleResManager resources = facade.GetManager<SceneBattleResManager>("SceneBattleResManager")!;
        Assert.Null(resources.GetObj("Outfield_Low"));
        GameSettings.Instance.SetMatchDefine(5);
        resources.LoadRes(0, 100);
        WaitUntil(() => resources.ResLoaded);
        Node model = resources.GetObj("Outfield_Low")!;
        Assert.Same(model, resources.GetObj("Outfield_Low"));
        byte[] lesson = resources.GetRecordText("First", "SceneFirstMatchPrefab")!;
        Assert.Contains("<Record", System.Text.Encoding.UTF8.GetString(lesson));
        foreach (string name in new[] { "Canvas_Touch", "MatchCanvas", "MatchMask", "Logo", "Canvas_Guide" })
            Assert.NotNull(resources.GetObj(name));
        resources.Clear();
        Assert.False(model.IsAlive);
        Assert.Null(resources.GetObj("Outfield_Low"));
    }

    [Fact, Trait("Speed", "slow")]
    public void TenMatchesLeakNeitherObjectsNorThreads()
    {
        PlayAndReturn();
        int nodes = App.Root.All<Node>().Count(), components = App.Root.All<Component>().Count(), threads = Threads();
        List<WeakReference> matches = [];
        for (int i = 0; i < 10; i++) matches.Add(PlayAndReturn());
        Util.ClearMemory();
        Assert.Equal((nodes, components), (App.Root.All<Node>().Count(), App.Root.All<Component>().Count()));
        Assert.InRange(Threads(), 0, threads + 3);
        // The last match may still be referenced by a CPU register.
        Assert.InRange(matches.Count(match => match.IsAlive), 0, 1);

        static int Threads() => System.Diagnostics.Process.GetCurrentProcess().Threads.Count;
    }
}
