/*
 * Runs the script loader, the script manager and the helpers Util and LuaHelper against a started
 * App, with script files in a temporary folder. xUnit creates a new instance for each test case,
 * so the constructor and Dispose surround every case. Where a test checks messages, it calls
 * App.Tick before it reads the list that the log handler fills.
 */
using System.IO.Compression;
using Engine;
using LuaFramework;

namespace Game.Tests;

/// <summary>How script files are found and run, and the helper functions that scripts can call.</summary>
public sealed class LuaManagerTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("lua").FullName;
    readonly List<string> logged = [];
    readonly Action<LogEntry> logHandler;

    public LuaManagerTests()
    {
        logHandler = entry => logged.Add(entry.Text);
        // Subscribed before App.Start, so that messages written during the start are collected,
        // too.
        Log.Written += logHandler;
        App.Start(false);
    }

    public void Dispose()
    {
        // Some tests add neither manager, so removing an absent one must do no harm.
        // AppFacade.Instance is shared, and a manager left in it would reach the next test.
        AppFacade.Instance.RemoveManager("LuaManager");
        AppFacade.Instance.RemoveManager("AtalsManager");
        App.Stop();
        Log.Written -= logHandler;
        Directory.Delete(folder, true);
    }

    void Write(string name, string text)
    {
        string file = Path.Combine(folder, name);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(file, text);
    }

    [Fact]
    public void ScriptsAreFoundByNameInFoldersAndPackages()
    {
        LuaLoader loader = new();
        Write("open/core/Club.lua", "return 'club'");
        Write("packed/screens/Home.lua", "return 'home'");
        Write("packed/Club.lua", "return 'old club'");
        // The package keeps the subfolder screens, yet Home is found below without naming it.
        ZipFile.CreateFromDirectory(Path.Combine(folder, "packed"), Path.Combine(folder, "lua_view.zip"));
        File.WriteAllText(Path.Combine(folder, "bad.zip"), "no zip");
        loader.AddFolder(Path.Combine(folder, "open"));
        foreach (string bundle in new[] { "lua_view.zip", "missing.zip", "bad.zip" })
            loader.AddBundle(Path.Combine(folder, bundle));
        // Club exists in the open folder and in the package, and the open folder wins. The
        // returned file name has no folder.
        Assert.Equal(("return 'club'", "Club.lua"), loader.ReadFile("Club"));
        Assert.Equal("return 'home'", loader.ReadFile("Home")?.Text);
        Assert.Null(loader.ReadFile("Other"));
        // Relative to the added folder this path leads to an existing script, but only plain names
        // are looked up.
        Assert.Null(loader.ReadFile("../open/core/Club"));
        // Other was not found a moment ago. A failed lookup must not be remembered, or the new
        // file would stay invisible.
        Write("open/Other.lua", "return 'new'");
        Assert.Equal("return 'new'", loader.ReadFile("Other")?.Text);
        Assert.Empty(loader.GetChanged());
        // Five seconds ahead makes the time differ from the one seen when Club was read, however
        // fast the test runs.
        File.SetLastWriteTime(Path.Combine(folder, "open/core/Club.lua"), DateTime.Now.AddSeconds(5));
        Assert.Equal(["Club"], loader.GetChanged());
        App.Tick();
        // Two entries for the whole test: the missing and the broken package are logged instead of
        // throwing.
        Assert.Equal(2, logged.Count);
    }

    /// <summary>
    /// Goes through four states: no manager, a manager before InitStart, a started one without the
    /// module, and a removed one. The call returns null in each of them.
    /// </summary>
    [Fact]
    public void CallingAMissingScriptFunctionDoesNoHarm()
    {
        Assert.Null(Util.CallMethod("Network", "Login"));
        LuaManager scripts = AppFacade.Instance.AddManager<LuaManager>("LuaManager");
        Assert.Null(Util.CallMethod("Network", "Login"));
        scripts.InitStart();
        Assert.Null(Util.CallMethod("NoSuchModule", "Login"));
        App.Tick();
        Assert.Contains(logged, text => text == "There is no script function NoSuchModule.Login.");
        AppFacade.Instance.RemoveManager("LuaManager");
        Assert.Null(Util.CallMethod("Network", "Login"));
    }

    /// <summary>Finds misspelt names outside of functions, missing brackets and circular dependencies before users see
    /// them.</summary>
    [Fact]
    public void EveryScriptOfTheGameLoads()
    {
        // The first script registers the packages of panels in this manager.
        AppFacade.Instance.AddManager<AtlasManager>("AtalsManager");
        LuaManager scripts = AppFacade.Instance.AddManager<LuaManager>("LuaManager");
        scripts.InitStart();
        // Without a source folder there is nothing to check, and the test passes.
        if (LuaLoader.Sources is not { } sources) return;
        foreach (string file in Directory.EnumerateFiles(sources, "*.lua", SearchOption.AllDirectories))
            scripts.DoFile(Path.GetFileName(file));
        App.Tick();
        Assert.DoesNotContain(logged, text => text.Contains(".lua:"));
    }

    [Theory]
    [InlineData("../secret.txt")]
    [InlineData("/etc/passwd")]
    [InlineData("a/../../secret.txt")]
    public void ScriptsCannotAccessFilesOutsideOfTheGame(string path)
    {
        Assert.Throws<ArgumentException>(() => Util.GetFileText(path));
        Assert.Throws<ArgumentException>(() => Util.WriteFile("x", path));
        // Assert.Throws accepts the exact type only, so md5file has to throw IOException itself,
        // not a derived class or the ArgumentException of the other two.
        Assert.Throws<IOException>(() => Util.md5file(path));
    }

    [Fact]
    public void HelperFunctionsReturnTheExpectedValues()
    {
        Assert.Equal("345", Util.Uid("server_12_345"));
        // The Chinese character counts as two, 1 + 1 + 2 = 4, and so does the question mark, 1 + 2
        // = 3.
        Assert.Equal([4, 3], [Util.GetLength("ab中"), Util.GetLength("a?")]);
        Assert.Equal("900150983cd24fb0d6963f7d28e17f72", Util.md5("abc"));
        // 2500 units of match time are one shown minute: 112500 / 2500 = 45 minutes, which are
        // 2700 seconds.
        Assert.Equal((45, 2700, "45:00"),
            (Util.GetShowTimemin(112500), Util.GetShowTimesec(112500), Util.FormatMatchTime(112500)));
        Assert.Equal((112500UL, "01:00"), (Util.GetMatchTimeByShowTime(45), Util.FormatMatchTime(2500)));
        Assert.Equal(new(1, 0, 0, 1), Util.ReverToColor([1, 2]));
    }

    [Fact]
    public void ARadarChartConsistsOfSixTriangles()
    {
        Widget parent = new Node("chart").Add<Widget>();
        // DrawRadarChart gets only the parent, so the six images n1 to n6 must exist before the
        // call.
        for (int i = 1; i <= 6; i++) new Node($"n{i}", parent.Node).Add<Image>();
        LuaHelper.DrawRadarChart(parent, 100, [1, 1, 1, 1, 1, 1], new(1, 1, 1, 1), new(0, 0, 0, 1));
        var parts = parent.Node.Children.Select(child => child.Require<Image>().Shape!).ToArray();
        Assert.All(parts, part => Assert.Equal([0f, 100, 100], part.Select(corner => MathF.Round(corner.At.Length()))));
        // The last corner of each triangle is the second corner of the next, and % 6 joins the
        // sixth to the first. The comparison is not rounded, so neighbours must agree exactly.
        Assert.All(parts, part => Assert.Equal(parts[(Array.IndexOf(parts, part) + 1) % 6][1].At, part[2].At));
    }
}
