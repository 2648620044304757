using System.Diagnostics;
using System.Globalization;

namespace LuaFramework;

/// <summary>`./play`: opens the window and starts the application, from the logo to the login panel and beyond.</summary>
static class StartCommand
{
    sealed record Options(string? Server, bool Develop, bool Report, string[] Keys, double After, string? Picture);

    public static int Run(params string[] arguments)
    {
        if (ParseOptions(arguments) is not { } options) return 2;
        Settings.File = GameSettings.File;
        if (options.Server != null && !ServerTrust.SelectServer(options.Server))
        {
            Console.Error.WriteLine(
                $"\"{options.Server}\" is not a valid server. Use HOST or HOST#CODE, as shown by ./play server.");
            return 2;
        }
        // With an address that a friend's computer also has, the user would wait for that friend on the wrong server.
        if (options.Server is { } typed && AppConst.LoginServerIP == AppConst.LocalServerIP
            && !typed.StartsWith(AppConst.LocalServerIP, StringComparison.Ordinal))
            Console.WriteLine($"{typed.Split(ServerTrust.CodePrefix)[0]} is this computer, so you will play on its own server. "
                + "To join a friend, use another address that ./play server shows there.");
        // In the terminal, normal users only see messages that are useful to them. All other messages go to a log file.
        if (!options.Develop && !options.Report && options.Picture == null)
            Log.File = Path.Combine(Path.GetDirectoryName(GameSettings.File)!, "log.txt");
        AppConst.IsDeveloperMode = options.Develop;
        try { if (!Open(true)) return 1; }
        // The files are so badly damaged that not even a message can be shown. The next start replaces them.
        catch (Exception) when (GameCopy.InvalidateIfDamaged())
        {
            Restart();
            return 1;
        }
        if (options.Develop || AppConst.IsFlightTest) App.Root.Add<DebugMgr>();
        if (options.Report || options.Picture != null) App.Root.Add<StartupProbe>(x =>
            (x.Report, x.Picture, x.Seconds, x.Keys) = (options.Report, options.Picture, options.After, new(options.Keys)));
        App.Run();
        return 0;
    }

    /// <summary>Starts the game again with the same arguments, while this process ends.</summary>
    internal static void Restart()
    {
        string[] words = Environment.GetCommandLineArgs();
        bool isDotnetHost = Path.GetFileNameWithoutExtension(Environment.ProcessPath) == "dotnet";
        Process.Start(Environment.ProcessPath!, isDotnetHost ? words : words[1..]);
    }

    static Options? ParseOptions(string[] arguments)
    {
        CommandLine given = new("start", arguments);
        Options options = new(given.Text("--server"), given.Has("--develop"), given.Has("--report"), given.Keys("--keys"),
            given.Number("--after", 0.0), given.Text("--picture"));
        return given.IsValid() ? options : null;
    }

    /// <summary>Opens the window with the first scene. Returns false if that fails; the log says why.</summary>
    internal static bool Open(bool hasWindow)
    {
        (App.Title, App.Icon) = ("Vela", "ui://Match/ball");
        // Updates are installed into the copy in `GameFolders.Data`. Until that is complete, use the packaged files.
        Assets.AddFolder(!AppConst.IsDeveloperMode && GameCopy.IsCurrent() ? GameFolders.Data : GameFolders.Packaged);
        if (!App.Start(hasWindow)) return false;
        App.ApplyDesktopScale();
        GameSettings.Instance.Init();
        if (!App.FitsScreen) App.IsFullScreen = true;
        CreateBootScene();
        return true;
    }

    /// <summary>Creates the logo, a window for messages, and the `MainManager`, whose `Boot` loads everything else.</summary>
    internal static void CreateBootScene()
    {
        LTLocalization.Init();
        Node first = new("Boot", App.Root);
        first.Add<Canvas>(x => x.Sorting = 1000);
        Node boot = Assets.Make("ui/Boot/Main", first)!;
        boot.Add<LoadResource>();
        boot.Require<Node>("LogoGroup").Add<Loading>();
        Node tips = new("Tips", App.Root);
        tips.Add<Canvas>(x => x.Sorting = 1100);
        Assets.Make("ui/Boot/Tips", tips);
        tips.Add<LoadTipsView>();
        new Node("MainManager", App.Root).Add<MainManager>();
    }

    /// <summary>For reports and screenshots: presses a key at the first frame, reports when the login panel is ready, then
    /// presses the given keys one after the other.</summary>
    sealed class StartupProbe : Component
    {
        const double pause = 1;

        public bool Report { get; set; }
        public string? Picture { get; set; }
        public double Seconds { get; set; }
        public Queue<string> Keys { get; set; } = [];

        double firstFrameTime, lastKeyTime;
        string held = "";

        protected override void OnUpdate()
        {
            double now = (DateTime.Now - Process.GetCurrentProcess().StartTime).TotalSeconds;
            if (firstFrameTime == 0)
            {
                if (App.FrameTime == 0) return;
                firstFrameTime = now;
                if (Report) Press("Enter");
                return;
            }
            Press("");
            if (MainManager.Instance is not { LoadEnd: true })
            {
                if (Seconds > 0 && Keys.Count == 0 && now >= firstFrameTime + Seconds) End();
                return;
            }
            if (Report) Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                $"first frame after {firstFrameTime:0.00} s, login panel {now - firstFrameTime:0.00} s later"));
            Report = false;
            if (lastKeyTime == 0) lastKeyTime = now;
            if (Keys.Count > 0)
            {
                if (now < lastKeyTime + pause) return;
                lastKeyTime = now;
                Press(Keys.Dequeue());
            }
            else if (now >= Math.Max(firstFrameTime + Seconds, lastKeyTime)) End();
        }

        void Press(string key)
        {
            if (held != "") Input.Set("key:" + held, 0);
            if (key != "") Input.Set("key:" + key, 1);
            held = key;
        }

        void End()
        {
            if (Picture != null) App.SaveScreenshot(Picture, _ => App.Quit());
            else App.Quit();
            Destroy();
        }
    }
}
