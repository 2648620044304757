/*
 * Opens, uses and closes panels whose behaviour is written in Lua, with the real panel, resource,
 * UI and atlas managers. A test calls a function of the script Test through Util.CallMethod, which
 * reaches the engine by way of the manager registered as LuaManager. Test then asks the
 * PanelManager for the panel and hands it the script Finish. Loading takes several ticks, so tests
 * advance the game with Ticks before they look at the nodes.
 */
using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>Panels that are implemented by a script.</summary>
public sealed class ScriptPanelTests : HeadlessGameTest
{
    const string screen = """
        local Finish = { log = "" }
        function Finish:Start() self.log = self.log .. "start " end
        function Finish:Update() self.ticks = (self.ticks or 0) + 1 end
        function Finish:OnDestroy() self.log = self.log .. "end" end
        function Finish:Show(ui)
            ui.Visible = true
            ui.Node:Find(Widget, "list/PlayAgain").Clicked = function() self.log = self.log .. "click " end
            ui.Node:Find(Widget, "list/Quit").Clicked = function() error("no way out") end
        end
        return Finish
        """;

    /// <summary>
    /// Finish is not declared here: an unknown global name is loaded as a script of that name. Tell
    /// creates the box before it sends the message, and Wait and Answer must use the same number.
    /// Log returns three values, which arrive in C# as one array.
    /// </summary>
    const string open = """
        local Test = {}
        function Test.Open(panels)
            panels:CreatePanelAsyncEntry("Finish", "main", Finish, false, function(ui) Finish:Show(ui) end)
        end
        function Test.Close(panels) panels:ClosePanel("Finish", "Finish") end
        function Test.Tell(panels)
            panels.UIManager:Creat(MessageBox, "MessageBox")
            LuaHelper.SendMessageCommand(NotiConst.Message_Box, { "Half time", "One down." })
        end
        function Test.Wait(panels) panels:ShowWait(301) end
        function Test.Answer(panels) panels:CloseWait(301) end
        function Test.Log() return Finish.log, Finish.ticks, alive(Finish.gameObject) end
        return Test
        """;

    readonly AppFacade facade = AppFacade.Instance;
    readonly PanelManager panels;
    readonly AtlasManager atlases;
    readonly Scripts scripts;

    /// <summary>
    /// Takes the place of LuaManager under the same name, so that scripts come from the two strings
    /// above instead of files.
    /// </summary>
    sealed class Scripts : Manager, IScripts
    {
        /// <summary>
        /// The second value is the file name that appears in error messages. Null means that there
        /// is no such script.
        /// </summary>
        internal readonly ScriptEngine Engine =
            new(name => name switch { "Finish" => (screen, "Finish.lua"), "Test" => (open, "Test.lua"), _ => null });
        public object?[]? CallFunction(string name, params object?[] arguments) => Engine.CallFunction(name, arguments);
        public void LuaGC() => Engine.Collect();
        protected override void OnUpdate() => Engine.Tick();
    }

    public ScriptPanelTests()
    {
        panels = facade.AddManager<PanelManager>("PanelManager");
        facade.AddManager<ResourceManager>("ResourceManager").Initialize();
        facade.AddManager<UIManager>("UIManager");
        atlases = facade.AddManager<AtlasManager>("AtalsManager");
        scripts = facade.AddManager<Scripts>("LuaManager");
    }

    /// <summary>
    /// The base class cleans up first, while the engine still exists and the manager is still
    /// registered. The engine belongs to this class and is disposed of here.
    /// </summary>
    public override void Dispose()
    {
        base.Dispose();
        scripts.Engine.Dispose();
        facade.RemoveManager("LuaManager");
    }

    /// <summary>
    /// CreatePanelAsyncEntry returns before the panel exists, so this ticks until the node appears.
    /// The node is called FinishPanel, although scripts open and close it as Finish.
    /// </summary>
    void Open()
    {
        Util.CallMethod("Test", "Open", panels);
        Ticks(60, () => PanelManager.Parent.Find("FinishPanel") != null);
    }

    [Fact]
    public void AScriptIsDestroyedWithItsPanel()
    {
        // Requested twice while its package is loading, the panel opens once.
        Util.CallMethod("Test", "Open", panels);
        Open();
        // Gives a second panel time to appear, if the double request caused one, and lets Update
        // run the five times expected below.
        Ticks(5);
        Assert.Single(PanelManager.Parent.Children, node => node.Name == "FinishPanel");
        Assert.Equal(["Finish"], atlases.Packages.Keys);
        Widget panel = PanelManager.Parent.Require<Widget>("FinishPanel");
        panel.Node.Require<Widget>("list/PlayAgain").Click();
        // A script error is logged with its file and line, and the game continues.
        panel.Node.Require<Widget>("list/Quit").Focused = true;
        Ticks(1);
        // Press and release each get a tick of their own, so that the game sees both states. Enter
        // then clicks the focused Quit.
        Input.Set("key:Enter", 1);
        Ticks(1);
        Input.Set("key:Enter", 0);
        Ticks(1);
        Assert.Contains(warnings, text => text.Contains("Finish.lua:8") && text.Contains("no way out"));
        Util.CallMethod("Test", "Close", panels);
        Assert.False(panel.IsAlive);
        // The package of the closed panel is unloaded, too.
        Assert.Empty(atlases.Packages);
        // The script table outlives its panel, so its log can still be read. "start ", "click "
        // and "end" show that each handler ran once and in this order.
        object?[] log = Util.CallMethod("Test", "Log")!;
        Assert.Equal("start click end", log[0]);
        // Lua numbers arrive as double.
        Assert.True((double)log[1]! >= 5);
        Assert.Equal(false, log[2]);
    }

    [Fact]
    public void ScriptPanelsLeakNeitherNodesNorHandles()
    {
        // The first rounds fill whatever is created once and kept, so that the counts below start
        // from a steady state.
        for (int i = 0; i < 3; i++) OpenAndClose();
        scripts.LuaGC();
        Ticks(3);
        int nodes = App.Root.All<Node>().Count(), handles = scripts.Engine.ObjectCount;
        for (int i = 0; i < 200; i++) OpenAndClose();
        // Scripts are collected first, so that objects only they held become free for the .NET
        // collector. The ticks afterwards also run Engine.Tick.
        scripts.LuaGC();
        GC.Collect();
        GC.WaitForPendingFinalizers();
        Ticks(60);
        Assert.Equal(nodes, App.Root.All<Node>().Count());
        // Five handles more are tolerated. A leak of just one per round would add 200.
        Assert.InRange(scripts.Engine.ObjectCount, 0, handles + 5);

        void OpenAndClose()
        {
            Open();
            Ticks(2);
            Util.CallMethod("Test", "Close", panels);
        }
    }

    [Fact]
    public void AScriptCanBlockInputUntilAResponseArrives()
    {
        // The input is blocked from ShowWait(301) until CloseWait is called with the same number.
        Util.CallMethod("Test", "Wait", panels);
        Ticks(1);
        Assert.True(panels.IsBlock());
        Util.CallMethod("Test", "Answer", panels);
        Ticks(1);
        Assert.False(panels.IsBlock());
    }

    [Fact]
    public void AScriptCanOpenAMessageBox()
    {
        Util.CallMethod("Test", "Tell", panels);
        Node box = PanelManager.Parent.Require<Node>("MessageBoxPanel");
        Assert.Equal("One down.", box.Require<Text>("n2/n6").Value);
        Assert.True(box.Require<Widget>().Visible);
        box.Require<Widget>("n2/n3").Click();
        // The button hides the box but does not destroy it: Require still finds the node.
        Assert.False(box.Require<Widget>().Visible);
        Assert.Empty(warnings);
    }
}
