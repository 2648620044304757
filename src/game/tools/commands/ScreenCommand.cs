using System.Diagnostics;
using System.Globalization;

namespace Game;

/// <summary>`./play screen NAME`: shows a single panel, or saves a screenshot of it. Panels of the menus show a sample club in
/// the middle of a season. "all" saves screenshots of all menu screens to a folder.</summary>
static class ScreenCommand
{
    const string allScreens = "all";

    /// <summary>`Pages`: a page switch of the panel and the page to show. `Words`: the panel, then one of its pages or a
    /// club.</summary>
    sealed record CommandOptions(string Picture, string[] Keys, string? Pages, double After, bool Report,
        (int Width, int Height) Size, List<string> Words);

    public static int Run(string[] arguments)
    {
        if (Read(arguments) is not { } options) return 2;
        string name = options.Words[0];
        if (!PlayCommand.OpenWindow(options.Size)) return 1;
        if (name == allScreens) return SaveAllScreenshots(options.Picture, options.After);
        if (HasScript(name)) Open(options.Words);
        else if (Show(name) is not { } panel) return 1;
        else if (options.Pages?.Split('=') is [var switched, var page]) panel.Pages(switched).Name = page;
        App.Root.Add<DebugMgr>();
        if (options.Picture == "" && !options.Report)
        {
            App.Run();
            return 0;
        }
        if (!options.Report) Quality.UseBest();
        // Tick by tick, so that slow machines take the same screenshot.
        foreach (string key in options.Keys)
        {
            Wait(0.5);
            Input.Set("key:" + key, 1);
            App.Tick();
            Input.Set("key:" + key, 0);
        }
        if (options.Report) Measure(options.After);
        else Wait(options.After);
        if (options.Picture != "") SaveScreenshot(options.Picture);
        App.Stop();
        return 0;
    }

    static CommandOptions? Read(string[] arguments)
    {
        CommandLine given = new("screen", arguments);
        LTLocalization.languageName = given.Text("--language", GetLanguages().Contains) ?? LTLocalization.languageName;
        CommandOptions options = new(given.Text("--picture") ?? "", given.Keys("--keys"),
            given.Text("--pages", pages => pages.Contains('=')), given.Number("--after", 1.5), given.Has("--report"),
            given.Size(), given.Words());
        if (!given.IsValid()) return null;
        if (options is { Words: [allScreens, ..], Picture: "" } or { Words: [] })
        {
            HelpText.ReportInvalid("screen", []);
            return null;
        }
        string name = options.Words[0], folder = Path.Combine(GameContent.FindFolder(), "ui");
        if (name == allScreens || File.Exists(Path.Combine(folder, name, "Main.txt"))) return options;
        var names = Directory.EnumerateFiles(folder, "Main.txt", SearchOption.AllDirectories)
            .Select(file => Path.GetFileName(Path.GetDirectoryName(file))).Order();
        Console.Error.WriteLine($"There is no screen \"{name}\". Use one of these: {string.Join(' ', names)}");
        return null;
    }

    internal static IEnumerable<string> GetLanguages() =>
        Directory.EnumerateFiles(Path.Combine(GameContent.FindFolder(), "texts")).Select(Path.GetFileNameWithoutExtension)!;

    static void SaveScreenshot(string file)
    {
        bool isSaved = false;
        App.SaveScreenshot(file, _ => isSaved = true);
        while (!isSaved) App.Tick();
    }

    static int SaveAllScreenshots(string folder, double after)
    {
        Directory.CreateDirectory(folder);
        Open(["Home"]);
        LuaManager scripts = AppFacade.Instance.GetManager<LuaManager>("LuaManager")!;
        foreach (object? screen in scripts.CallFunction("Sample.Screens") ?? [])
        {
            scripts.CallFunction("Sample.Open", [.. ((string)screen!).Split(' ')]);
            Wait(after);
            SaveScreenshot(Path.Combine(folder, ((string)screen!).Replace(' ', '-') + ".png"));
        }
        App.Stop();
        return 0;
    }

    static bool HasScript(string name)
    {
        LuaLoader scripts = new();
        LuaManager.AddScripts(scripts);
        return scripts.IsScreen(name);
    }

    /// <summary>Starts everything that the menus need, except a server.</summary>
    internal static void Open(IReadOnlyList<string> words)
    {
        AppFacade facade = AppFacade.Instance;
        // Dialogs are loaded by this manager.
        facade.AddManager<ResourceManager>("ResourceManager").Initialize();
        facade.AddManager<UIManager>("UIManager");
        facade.AddManager<PanelManager>("PanelManager");
        facade.AddManager<SoundManager>("SoundManager");
        facade.AddManager<AtlasManager>("AtalsManager");
        facade.AddManager<PlayerModelManager>("PlayerModelManager");
        facade.AddManager<MatchDataManager>("MatchDataManager");
        facade.AddManager<GuideManager>("GuideManager");
        LuaManager scripts = facade.AddManager<LuaManager>("LuaManager");
        App.OpenScene("SceneMain");
        App.Tick();
        scripts.InitStart();
        scripts.CallFunction("Sample.Open", [.. words]);
    }

    /// <summary>Shows a panel. If it has no script, fills it with sample rows and clickable widgets, to show what can be
    /// selected.</summary>
    static Widget? Show(string name)
    {
        if (AppFacade.Instance.AddManager<PanelManager>("PanelManager").onCreatPanel(name, true, "", "Main") is not { } panel)
            return null;
        foreach (ListView list in panel.Node.All<ListView>()) list.Count = 8;
        foreach (Widget widget in panel.Node.All<Widget>())
            if (widget.Size.Y <= 80 && widget.Node.Find<Text>("title") != null) widget.Clicked ??= () => { };
        if (panel.Node.Motions?.Names.Contains("in") == true) panel.Node.Play("in");
        return panel;
    }

    static void Wait(double seconds)
    {
        for (double end = App.Now + seconds; App.Now < end;) App.Tick();
    }

    static void Measure(double seconds)
    {
        Wait(1);
        List<double> times = [], ticks = [];
        using Process own = Process.GetCurrentProcess();
        TimeSpan before = own.TotalProcessorTime;
        for (double end = App.Now + seconds; App.Now < end;)
        {
            App.Tick();
            times.Add((App.TickTime + App.FrameTime) * 1000);
            ticks.Add(App.TickTime * 1000);
        }
        own.Refresh();
        // Unlike frame times, this process's own CPU time does not suffer when other programs use the processor.
        double work = (own.TotalProcessorTime - before).TotalMilliseconds / times.Count;
        times.Sort();
        ticks.Sort();
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"frame time: median {times[times.Count / 2]:0.0} ms, 10th percentile {times[times.Count / 10]:0.0}, "
            + $"maximum {times[^1]:0.0}; median before drawing {ticks[ticks.Count / 2]:0.0} ms; {work:0.0} ms of CPU time per "
            + $"frame"));
    }
}
