/*
 * Tests ScriptEngine on its own: how values, errors, delegates, waiting, limits and reloading work
 * between Lua and C#. The engine loads scripts by name from the dictionary files, which a test
 * fills before the name is first used. Most tests pass a piece of Lua to Run, which makes it the
 * body of Test.Go, runs it and returns its results. Failures of such a direct call throw
 * ScriptException, while failures in callbacks and waiting functions are logged, so those tests
 * tick the App and search the log.
 */
using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>Scripts and their access to the engine, without a window.</summary>
public sealed class ScriptTests : IDisposable
{
    readonly List<string> logged = [];
    readonly Action<LogEntry> logHandler;
    readonly Dictionary<string, string> files = [];
    readonly ScriptEngine engine;

    public ScriptTests()
    {
        logHandler = entry => logged.Add(entry.Text);
        Log.Written += logHandler;
        App.Start(false);
        // The engine asks again whenever it loads, so a test can change a text in files and load
        // it anew. Null leads to the error about an unknown name.
        engine = new(name => files.TryGetValue(name, out string? text) ? (text, name + ".lua") : null);
    }

    public void Dispose()
    {
        // The engine is disposed of before the App whose nodes its scripts use.
        engine.Dispose();
        App.Stop();
        Log.Written -= logHandler;
    }

    /// <summary>
    /// Defines the script Test anew, so a test may call this repeatedly with different texts. The
    /// text starts on the first line of the script, which is why errors in one-line texts name
    /// Test.lua:1. The arguments reach the text as "..." and the result holds all returned values.
    /// </summary>
    object?[]? Run(string text, params object?[] arguments)
    {
        files["Test"] = $"return {{ Go = function(...) {text} end }}";
        engine.DoFile("Test");
        return engine.CallFunction("Test.Go", arguments);
    }

    string GetError(string text) => Assert.Throws<ScriptException>(() => Run(text)).Message;

    /// <summary>
    /// Only the first returned value is compared, and numbers come back as double. Comparing nodes
    /// and using them as table keys works only if the same node always gives an equal value in Lua.
    /// In the cjson case, 7 == 7 is no key but the value true at index 1, hence "1":true.
    /// lpeg.match returns the position after the match, 3 for two matched characters.
    /// </summary>
    [Theory]
    [InlineData("return 1 + 1", 2.0)]
    [InlineData("return Vector2(1, 2).Y", 2.0)]
    [InlineData("return (Vector2(1, 2) + Vector2(3, 4)).X", 4.0)]
    [InlineData("return (Vector2(1, 2) * 3).Y", 6.0)]
    [InlineData("return (-Vector3(1, 2, 3)).Z", -3.0)]
    [InlineData("return Vector2(1, 2) == Vector2(1, 2)", true)]
    [InlineData("return tostring(Vector2(1, 2))", "<1, 2>")]
    [InlineData("return Ease.OutBack", "OutBack")]
    [InlineData("local n = Node('ball'); n.Position = '1,2,3'; return n.Position.Z", 3.0)]
    [InlineData("local n = Node('ball'); return Node('child', n).Parent == n", true)]
    [InlineData("local c = Node('eye'):Add(Camera); return c.Main == Camera.Main", true)]
    [InlineData("local n = Node('ball'); local t = { [n] = 'here' }; return t[Node('child', n).Parent]", "here")]
    [InlineData("local n = Node('ball'); Node('a', n); Node('b', n); return #n.Children", 2.0)]
    [InlineData("local n = Node('ball'); n:Add(Text).Value = 12; return n:Find(Text).Value", "12")]
    [InlineData("return cjson.encode({ name = 'Ada', 7 == 7 })", "{\"1\":true,\"name\":\"Ada\"}")]
    [InlineData("return cjson.decode('{\"a\":[1,2]}').a[2]", 2.0)]
    [InlineData("return lpeg.match(lpeg.P('ab'), 'abc')", 3.0)]
    [InlineData("return type(socket.gettime())", "number")]
    public void ValuesAreConvertedBetweenScriptsAndTheGame(string text, object result) => Assert.Equal(result, Run(text)![0]);

    /// <summary>
    /// Some cases give only a part of the message, as Contains is enough. 1e12 is a number but
    /// exceeds the range of Int32, so it must be refused rather than cut off.
    /// </summary>
    [Theory]
    [InlineData("return Vecter2(1)", "Test.lua:1: \"Vecter2\" is not a local variable, a class or a script.")]
    [InlineData("count = 1", "Test.lua:1: \"count\" is not declared as local.")]
    [InlineData("return Ease.OutBak", "Test.lua:1: Ease has no \"OutBak\".")]
    [InlineData("return Node('a').name", "Test.lua:1: Node has no \"name\", but \"Name\".")]
    [InlineData("Node('a').Parent = nil", "Test.lua:1: Node.Parent is read-only.")]
    [InlineData("Node('a').Layer = 'x'", "Test.lua:1: Node.Layer: number (Int32) expected, got string.")]
    [InlineData("Node('a').Layer = 1e12", "Test.lua:1: Node.Layer: number (Int32) expected, got 1000000000000.")]
    [InlineData("local n = Node('a') n.Find('b')", "write a colon")]
    [InlineData("local n = Node('ball') n:Destroy() return n.Name", "Test.lua:1: ball is destroyed.")]
    [InlineData("Node('a'):Find(Text, 'b', 3)", "too many arguments")]
    [InlineData("Wait(1)", "Wait works only inside")]
    public void ErrorsContainTheLineAndTheCause(string text, string expected) => Assert.Contains(expected, GetError(text));

    [Theory]
    [InlineData("io")]
    [InlineData("ffi")]
    [InlineData("package")]
    [InlineData("require")]
    [InlineData("load")]
    [InlineData("loadstring")]
    [InlineData("dofile")]
    [InlineData("jit")]
    [InlineData("setfenv")]
    [InlineData("Settings")]
    [InlineData("App")]
    public void ScriptsCannotAccessUnsafeGlobals(string name)
    {
        Assert.Contains("is not a local", GetError($"return {name}"));
        // Reading a field of a missing table would throw, so os, debug and string do exist and
        // just lack these functions.
        Assert.Equal([null, null, null, null], Run("return os.execute, debug.getregistry, string.dump, os.remove"));
    }

    /// <summary>Regression: scripts could not run the steps of an update any more. The game's own scripts never do.</summary>
    [Theory]
    [InlineData("GetUpdateResInfo")]
    [InlineData("UpdateResource")]
    [InlineData("CheckApkInstallPermission")]
    [InlineData("SetInstallPermission")]
    public void ScriptsCanRunTheStepsOfAnUpdate(string name) =>
        Assert.Equal("function", Run($"return type(GameManager.{name})")![0]);

    /// <summary>
    /// Each case tries another way to go on: a pcall that could swallow the stop, a coroutine with
    /// its own stack, time spent in calls to the engine, and growing memory.
    /// </summary>
    [Theory]
    [InlineData("while true do end")]
    [InlineData("while true do pcall(function() while true do end end) end")]
    [InlineData("coroutine.wrap(function() while true do end end)()")]
    [InlineData("local n = Node('a') while true do n:Find(Text, 'b') end")]
    [InlineData("local t = {} for i = 1, 1e9 do t[i] = { i } end")]
    public void AnEndlessScriptIsStoppedAndTheGameContinues(string text)
    {
        engine.TimeLimit = 0.3;
        engine.MemoryLimit = 60;
        Assert.Contains("took too long or too much", GetError(text));
        // The limits are still set, so this also shows that the time is counted from the start of
        // each call.
        Assert.Equal(3.0, Run("return 3")![0]);
    }

    [Fact]
    public void ScriptsAndTheGameCannotCallEachOtherEndlessly()
    {
        // Every click goes from Lua to C# and back into Lua. The nesting must end with a logged
        // error before the stack overflows, and Run itself must not throw.
        Run("local n = Node('a'):Add(Widget) n.Clicked = function() n:Click() end n:Click()");
        App.Tick();
        Assert.Contains(logged, text => text.Contains("Too many nested calls"));
        Assert.Equal(3.0, Run("return 3")![0]);
    }

    /// <summary>
    /// The same Lua function must become the same delegate each time. The two timers show the
    /// effect: given one delegate, only one of them fires. The click adds one mark and the timers
    /// add one more, which makes "!!" and not "!!!".
    /// </summary>
    [Fact]
    public void AFunctionKeepsItsDelegateAndItsErrorsAreLogged()
    {
        Run("""
            local page = Node('page'):Add(Widget)
            local function clicked() page.Title = page.Title .. '!' end
            page.Clicked = clicked
            page.Changed = clicked
            page:After(1, clicked)
            page:After(2, clicked)
            Node('bad'):Add(Widget).Clicked = function() local none = nil; none.x = 1 end
            """);
        var page = App.Find("page")!.Require<Widget>();
        Assert.Same(page.Clicked, page.Changed);
        page.Click();
        Assert.Equal("!", page.Title);
        Ticks(App.Rate * 3);
        Assert.Equal("!!", page.Title);
        App.Find("bad")!.Require<Widget>().Click();
        App.Tick();
        // The faulty handler is on the seventh line of the text, so the number changes when lines
        // are added above it.
        Assert.Contains(logged, text => text.StartsWith("Test.lua:7: attempt to index local 'none'"));
    }

    [Fact]
    public void CallsFromOtherThreadsRunInTheNextTick()
    {
        files["Ear"] =
            "local heard = 0 return { Listen = function(n) heard = heard + n end, Heard = function() return heard end }";
        // Ear is loaded because the text uses its name. The function returned to C# is then turned
        // into a delegate with typed parameters.
        var listen = (ScriptFunction)Run("return Ear.Listen")![0]!;
        var call = (Action<int>)listen.ToDelegate(typeof(Action<int>));
        Thread other = new(() => call(3));
        other.Start();
        // Join returns although no tick has run, so the call from the other thread only queues the
        // function and does not wait for it. That is why heard is still 0 on the next line.
        other.Join();
        Assert.Equal(0.0, engine.CallFunction("Ear.Heard")![0]);
        App.Tick();
        Assert.Equal(3.0, engine.CallFunction("Ear.Heard")![0]);
    }

    /// <summary>
    /// The function runs at once up to its first Wait, then goes on during ticks, with App.Rate
    /// ticks for a second. The wait of 0.5 seconds and the tween of 1 second fit into the first
    /// three seconds, after which it is held by the unfinished task.
    /// </summary>
    [Fact]
    public void ScriptsCanWaitForTimeTweensTasksAndConditions()
    {
        TaskCompletionSource<string> task = new(), bad = new();
        files["Steps"] = """
            return { Go = function(task, bad, say)
                local page = Node('page'):Add(Widget)
                page:Run(function()
                    say('begins')
                    Wait(0.5)
                    say('half a second')
                    Wait(Tween.Run(page, 1, function(t) page.Alpha = t end, Ease.Linear))
                    say('faded to ' .. page.Alpha)
                    say(Wait(task))
                    say(tostring(pcall(Wait, bad)))
                    local ready = false
                    page:After(0.2, function() ready = true end)
                    Wait(function() return ready end)
                    say('ready')
                    Wait(page:Run(function() Wait() end))
                    say('ends')
                    local none = nil
                    none()
                end)
            end }
            """;
        List<string> said = [];
        engine.CallFunction("Steps.Go", task.Task, bad.Task, (Action<string>)said.Add);
        Assert.Equal(["begins"], said);
        Ticks(App.Rate * 3);
        Assert.Equal(["begins", "half a second", "faded to 1"], said);
        // Wait returns the result of a finished task and raises the error of a failed one, which
        // pcall turns into false. The remaining waits need little more than 0.2 seconds, so one
        // second is enough.
        task.SetResult("the answer");
        bad.SetException(new IOException("no line"));
        Ticks(App.Rate);
        Assert.Equal(["the answer", "false", "ready", "ends"], said.Skip(3));
        Assert.Contains(logged, text => text.Contains("Steps.lua:18: attempt to call local 'none'"));
    }

    [Fact]
    public void AClosedPanelLeaksNothing()
    {
        // The handlers hold the list, the row and the panel, while the row holds its handler, so
        // references run in circles between Lua and C#. The endless loops must end with the panel,
        // or they would keep all of it in use.
        files["Panel"] = """
            return { Open = function()
                local panel = Node('panel')
                local list = panel:Add(Widget)
                for i = 1, 5 do
                    local row = Node('row' .. i, panel):Add(Text)
                    row.Clicked = function() list.Title = row.Value; panel.Name = 'clicked' end
                    row:Run(function() while true do Wait(1) row.Value = panel.Name end end)
                end
                return panel
            end }
            """;
        // The first round creates what is kept for good. The 50 rounds after it must leave both
        // counts exactly as they were.
        Open();
        (int objects, int functions) = (engine.ObjectCount, engine.ReferenceCount);
        for (int i = 0; i < 50; i++) Open();
        Assert.Equal((objects, functions), (engine.ObjectCount, engine.ReferenceCount));

        void Open()
        {
            ((Node)engine.CallFunction("Panel.Open")![0]!).Destroy();
            App.Tick();
            engine.Tick();
            // An object released by one collector may free others that only the other one can
            // collect, so both run in turn several times.
            for (int i = 0; i < 3; i++)
            {
                GC.Collect();
                GC.WaitForPendingFinalizers();
                engine.Collect();
            }
        }
    }

    [Fact]
    public void ReloadingAScriptReplacesFunctionsButKeepsItsState()
    {
        files["Club"] = "local Club = { name = 'Old' } function Club.Say() return 'one ' .. Club.name end return Club";
        // User stores the table of Club in a local when it is loaded. The new Say is seen only if
        // Reload changes that table instead of replacing it.
        files["User"] = "local club = Club return { Go = function() return club.Say() end }";
        Assert.Equal("one Old", engine.CallFunction("User.Go")![0]);
        files["Club"] = "local Club = { name = 'New' } function Club.Say() return 'two ' .. Club.name end return Club";
        engine.Reload("Club");
        // The function is new, but the name stays Old, because existing values other than
        // functions are kept.
        Assert.Equal("two Old", engine.CallFunction("User.Go")![0]);
        files["Club"] = "local Club = {";
        // A script that cannot be compiled does not throw here: the previous functions stay in use
        // and the error is logged.
        engine.Reload("Club");
        Assert.Equal("two Old", engine.CallFunction("User.Go")![0]);
        App.Tick();
        Assert.Contains(logged, text => text.StartsWith("Club.lua:2:"));
    }
}
