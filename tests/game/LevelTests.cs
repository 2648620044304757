using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>Scene changes from the menus into a match and back, as scripts request them.</summary>
public sealed class LevelTests : GameWithoutWindow
{
    /// <summary>Replaces the menu scripts, and records the calls that they receive.</summary>
    sealed class Scripts : Manager, IScripts
    {
        internal readonly List<string> Told = [];
        /// <summary>Name of the function that throws an error.</summary>
        internal string Broken = "";
        Slider? bar;

        public object?[]? CallFunction(string name, params object?[] arguments)
        {
            if (name == Broken) throw new ScriptException(name + " is broken.");
            if (name is "Game.EventBrocast") bar!.Value = (float)arguments[1]!;
            else if (name is not "Game.GetLoadProgressBar") Told.Add(string.Join(' ', [name, .. arguments.Take(2)]));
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

    static void Until(Func<bool> test)
    {
        for (int i = 0; i < 20000 && !test(); i++)
        {
            App.Tick();
            Thread.Sleep(1);
        }
        Assert.True(test());
    }

    void Go(EScene scene, params object[] args)
    {
        levels.UnLoadScene(levels.CurrentScene, scene);
        levels.LoadScene(scene, args);
    }

    WeakReference PlayAndReturn()
    {
        scripts.Told.Clear();
        Go(EScene.SceneBattle_new, 0, 100, true, 7u);
        Until(() => scripts.Told.Contains("Network.CSMatchLoading 0 100"));
        Assert.False(Launch.Instance!.IsPlaying);
        Launch.Instance.GameStart();
        Launch.Instance.Queue(match => match.Notifier.QueueLuaCall("Network", "MatchGoalNotify", 0, 9));
        Ticks(20);
        Assert.True(Launch.Instance.Match!.GetMatchTimeMs() > 0);
        WeakReference match = new(Launch.Instance.Match);
        Go(EScene.SceneMain);
        Until(() => levels.InSceneMain());
        Assert.Null(Launch.Instance);
        return match;
    }

    [Fact]
    public void ScriptsHearHowFarTheMatchIsAndBeginIt()
    {
        Go(EScene.SceneMain);
        Until(() => levels.InSceneMain());
        Assert.Contains("Game.EnterSceneMain", scripts.Told);
        PlayAndReturn();
        string[] marks =
            [.. scripts.Told.Where(one => one.StartsWith("Network.CSMatchLoading")).Select(one => one.Split(' ')[2])];
        Assert.Equal(["30", "60", "80", "99", "100"], marks);
        Assert.Contains("Game.EnterSceneBattle", scripts.Told);
        Assert.Contains("Network.MatchGoalNotify 0 9", scripts.Told);
    }

    /// <summary>Regression: with a missing folder, the loading panel stayed open forever.</summary>
    [Fact]
    public void WithoutItsFilesThereIsNoMatchButAWayBack()
    {
        SceneBattleResManager resources = facade.GetManager<SceneBattleResManager>("SceneBattleResManager")!;
        facade.RemoveManager("ResourceManager");
        Go(EScene.SceneBattle_new, 0, 100, true, 7u);
        Until(() => levels.InSceneMain());
        Assert.False(resources.ResLoaded);
        Assert.Contains(complaints, text => text.Contains("The match cannot be played"));
    }

    /// <summary>Regression: the loading panel stayed open and blocked all input.</summary>
    [Fact]
    public void WithoutItsSidesThereIsNoMatchButAWayBack()
    {
        scripts.Broken = "Game.InitMatchTeamData";
        Go(EScene.SceneBattle_new, 0, 100, true, 7u);
        Until(() => levels.InSceneMain());
        Assert.Contains(complaints, text => text.Contains("The match cannot be played"));
    }

    /// <summary>An online match can be cancelled while it loads. That must not be reported as missing files.</summary>
    [Fact]
    public void WhoeverIsCalledBackWhileAMatchLoadsIsNotToldOfAFault()
    {
        Go(EScene.SceneBattle_new, 0, 100, true, 7u);
        Until(() => Launch.Instance.Alive() != null);
        levels.UnLoadScene(levels.CurrentScene, EScene.SceneMain);
        Ticks(5);
        levels.LoadScene(EScene.SceneMain);
        Until(() => levels.InSceneMain());
        Assert.DoesNotContain(complaints, text => text.Contains("The match cannot be played"));
    }

    [Fact]
    public void AFriendWhoCallsFindsNobodyReadingTheNews()
    {
        Go(EScene.SceneMain);
        Until(() => levels.InSceneMain());
        facade.GetManager<PanelManager>("PanelManager")!.OpenNoticeView();
        Assert.NotNull(NoticePanelView.Instance);
        levels.UnLoadScene(EScene.SceneMain, EScene.SceneBattle_new);
        Assert.Null(NoticePanelView.Instance);
        Assert.DoesNotContain(PanelManager.Parent.Children, panel => panel.Name == "NoticePanel");
    }

    [Fact]
    public void WhatAMatchNeedsIsThereUntilItIsOver()
    {
        SceneBattleResManager resources = facade.GetManager<SceneBattleResManager>("SceneBattleResManager")!;
        Assert.Null(resources.GetObj("Outfield_Low"));
        GameSettings.Instance.SetMatchDefine(5);
        resources.LoadRes(0, 100);
        Until(() => resources.ResLoaded);
        Node man = resources.GetObj("Outfield_Low")!;
        Assert.Same(man, resources.GetObj("Outfield_Low"));
        byte[] lesson = resources.GetRecordText("First", "SceneFirstMatchPrefab")!;
        Assert.Contains("<Record", System.Text.Encoding.UTF8.GetString(lesson));
        foreach (string name in new[] { "Canvas_Touch", "MatchCanvas", "MatchMask", "Logo", "Canvas_Guide" })
            Assert.NotNull(resources.GetObj(name));
        resources.Clear();
        Assert.False(man.IsAlive);
        Assert.Null(resources.GetObj("Outfield_Low"));
    }

    [Fact, Trait("Speed", "slow")]
    public void TenMatchesLeaveNothingBehind()
    {
        PlayAndReturn();
        int nodes = App.Root.All<Node>().Count(), things = App.Root.All<Component>().Count(), threads = Threads();
        List<WeakReference> matches = [];
        for (int i = 0; i < 10; i++) matches.Add(PlayAndReturn());
        Util.ClearMemory();
        Assert.Equal((nodes, things), (App.Root.All<Node>().Count(), App.Root.All<Component>().Count()));
        Assert.InRange(Threads(), 0, threads + 3);
        // The last one may still be referenced by a register.
        Assert.InRange(matches.Count(one => one.IsAlive), 0, 1);

        static int Threads() => System.Diagnostics.Process.GetCurrentProcess().Threads.Count;
    }
}
