/*
 * Opens one panel in a window, or takes pictures of the screens that the scripts list. Run reads
 * the options, opens the window and then chooses: TakeAll for the whole set, Open for a name that
 * has a Lua script, Show for a bare panel. After that it either hands control to App.Run for the
 * user, or drives App.Tick itself through Wait so that keys, pictures and measurements come at set
 * points. The exit code is 2 for arguments it can't read and 1 if no window or panel opens.
 */
using System.Diagnostics;
using System.Globalization;

namespace Game;

/// `./play screen NAME`: one panel by itself, to look at it or to take a picture. Those of the menus show a club in the middle
/// of a season. "all" takes a picture of each screen of the menus into a folder.
static class ScreenCommand
{
    const string usage =
        "./play screen NAME [PAGE] [--picture FILE.png] [--keys Down,Enter,..] [--after SECONDS] [--size WIDTHxHEIGHT] "
        + "[--pages PAGES=NAME] [--language chinese] [--report]";

    public static int Run(string[] arguments)
    {
        List<string> words = [];
        string picture = "";
        string[] keys = [], pages = [];
        double after = 1.5;
        bool report = false, understood = true;
        (int, int) size = (1280, 720);
        for (int i = 0; i < arguments.Length && understood; i++)
        {
            // The word after the option, or an empty one at the end of the line. Options that take
            // it move i on by one, or the loop would read it again as a name.
            string value = i + 1 < arguments.Length ? arguments[i + 1] : "";
            switch (arguments[i])
            {
                case "--picture": (picture, i) = (value, i + 1); break;
                case "--keys": (keys, i) = (value.Split(','), i + 1); break;
                case "--pages": (pages, i) = (value.Split('='), i + 1); break;
                case "--language": (LTLocalization.languageName, i) = (value, i + 1); break;
                case "--after": (understood, i) = (double.TryParse(value, CultureInfo.InvariantCulture, out after), i + 1); break;
                // The guard lets two whole numbers through: "800x600" gives (800, 600), while
                // "800" or "800xa" falls to the default case and ends in the usage text.
                case "--size" when value.Split('x') is [var x, var y] && int.TryParse(x, out int width)
                    && int.TryParse(y, out int height):
                    (size, i) = ((width, height), i + 1);
                    break;
                case "--report": report = true; break;
                case var word when word[0] != '-': words.Add(word); break;
                default: understood = false; break;
            }
        }
        if (!understood || words.Count == 0)
        {
            Console.Error.WriteLine(usage);
            return 2;
        }
        if (!PlayCommand.OpenWindow(size)) return 1;
        if (words[0] == everything) return TakeAll(picture, after);
        // A script wins over a bare panel of the same name. --pages counts for the bare panel
        // alone; a script gets the further words instead.
        if (HasScript(words[0])) Open(words);
        else if (Show(words[0]) is not { } panel) return 1;
        else if (pages is [var switched, var page]) panel.Pages(switched).Name = page;
        App.Root.Add<DeveloperKeys>();
        if (picture == "" && !report)
        {
            App.Run();
            return 0;
        }
        // With --report the quality stays as it is, so that the times belong to the quality in
        // use.
        if (picture != "" && !report) Quality.Best();
        // Tick by tick: a slow machine takes the same picture.
        foreach (string key in keys)
        {
            Wait(0.5);
            // The key is down for one tick, and the pause before the next key passes with it
            // released. Without that, the same key twice would look like one long press.
            Input.Set("key:" + key, 1);
            App.Tick();
            Input.Set("key:" + key, 0);
        }
        if (report) Measure(after);
        else Wait(after);
        // True from the start if a report alone is wanted, which skips the loop; otherwise the
        // ticks go on until the callback of SavePicture reports.
        bool taken = picture == "";
        if (!taken) App.SavePicture(picture, _ => taken = true);
        while (!taken) App.Tick();
        App.Stop();
        return 0;
    }

    const string everything = "all";

    static int TakeAll(string folder, double after)
    {
        Directory.CreateDirectory(folder);
        Open(["Home"]);
        LuaManager scripts = AppFacade.Instance.GetManager<LuaManager>("LuaManager")!;
        foreach (object? screen in scripts.CallFunction("Sample.Screens") ?? [])
        {
            // An entry is a screen with its arguments, parted by spaces: "Club 2" calls
            // Sample.Open with "Club" and "2" and is saved as Club-2.png.
            scripts.CallFunction("Sample.Open", [.. ((string)screen!).Split(' ')]);
            Wait(after);
            bool taken = false;
            App.SavePicture(Path.Combine(folder, ((string)screen!).Replace(' ', '-') + ".png"), _ => taken = true);
            while (!taken) App.Tick();
        }
        App.Stop();
        return 0;
    }

    static bool HasScript(string name) =>
        LuaLoader.Sources is { } sources && File.Exists(Path.Combine(sources, "screens", name + ".lua"));

    /// With all that the menus need, but no server.
    internal static void Open(IReadOnlyList<string> words)
    {
        AppFacade facade = AppFacade.Instance;
        facade.AddManager<UIManager>("UIManager");
        facade.AddManager<PanelManager>("PanelManager");
        facade.AddManager<SoundManager>("SoundManager");
        facade.AddManager<AtlasManager>("AtalsManager");
        facade.AddManager<PlayerModelManager>("PlayerModelManager");
        facade.AddManager<MatchDataManager>("MatchDataManager");
        facade.AddManager<GuideManager>("GuideManager");
        LuaManager scripts = facade.AddManager<LuaManager>("LuaManager");
        App.Open("SceneMain");
        App.Tick();
        // The managers are registered and the scene has had a tick by now. Sample.Open has to come
        // after this, as it is a function of the scripts.
        scripts.InitStart();
        scripts.CallFunction("Sample.Open", [.. words]);
    }

    /// A panel that nobody fills shows at least what can be chosen on it.
    static Widget? Show(string name)
    {
        if (AppFacade.Instance.AddManager<PanelManager>("PanelManager").onCreatPanel(name, false, "", "Main") is not { } panel)
            return null;
        foreach (ListView list in panel.Node.All<ListView>()) list.Count = 8;
        // Low widgets with a title get an empty handler, so that they count as clickable; `??=`
        // keeps a handler that is already there.
        foreach (Widget one in panel.Node.All<Widget>())
            if (one.Size.Y <= 80 && one.Node.Find<Text>("title") != null) one.Clicked ??= () => { };
        if (panel.Node.Motions?.Names.Contains("in") == true) panel.Node.Play("in");
        return panel;
    }

    static void Wait(double seconds)
    {
        // Measured on the clock of App, which the ticks move on; zero seconds run no tick.
        for (double end = App.Now + seconds; App.Now < end;) App.Tick();
    }

    /// <summary>
    /// Leaves out the first second, then notes the times of each tick. Needs seconds above 0, since
    /// the figures are picked from the noted frames by index.
    /// </summary>
    static void Measure(double seconds)
    {
        Wait(1);
        List<double> times = [], ticks = [];
        using Process own = Process.GetCurrentProcess();
        TimeSpan before = own.TotalProcessorTime;
        for (double end = App.Now + seconds; App.Now < end;)
        {
            App.Tick();
            times.Add((App.TickTime + App.PictureTime) * 1000);
            ticks.Add(App.TickTime * 1000);
        }
        // Drops what the Process object has cached, so that the second reading of processor time
        // is current.
        own.Refresh();
        // Cores that others use make frames long, but not their work.
        double work = (own.TotalProcessorTime - before).TotalMilliseconds / times.Count;
        // Once sorted, an index is a rank: of 200 frames, 100 is the median, 20 the bound of the
        // fastest tenth and 199 the worst. The ticks are sorted by themselves, so their median may
        // belong to another frame.
        times.Sort();
        ticks.Sort();
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
            $"half of the frames take less than {times[times.Count / 2]:0.0} ms, a tenth {times[times.Count / 10]:0.0}, the "
            + $"worst {times[^1]:0.0}; {ticks[ticks.Count / 2]:0.0} of it before drawing; {work:0.0} ms of work on all "
            + $"cores for each"));
    }
}
