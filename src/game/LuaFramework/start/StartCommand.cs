using System.Diagnostics;
using System.Globalization;

namespace LuaFramework;

/// `./play`: opens the window and starts the application, from the logo to the login panel and on.
static class StartCommand
{
    const string usage = "./play [--server HOST], or: ./play start [--report] [--keys Enter,Down,..] [--after SECONDS] [--picture FILE.png]";

    public static int Run(params string[] arguments)
    {
        bool report = arguments.Contains("--report");
        string? picture = Value("--picture"), server = Value("--server");
        if (!double.TryParse(Value("--after") ?? "0", NumberStyles.AllowDecimalPoint, CultureInfo.InvariantCulture, out double after)
            || arguments.Any(word => word.StartsWith('-') && word is not ("--report" or "--picture" or "--after" or "--server" or "--keys"))
            || server != null && Uri.CheckHostName(server) == UriHostNameType.Unknown)
        {
            Console.Error.WriteLine(usage);
            return 2;
        }
        Settings.File = GameSettings.File;
        if (server != null) AppConst.UseServer(server);
        App.Title = "Vela";
        // The copy is what updates change. Until it is whole the files that came with the program serve.
        Assets.AddFolder(GameManager.CopyIsCurrent() ? GameFolders.Data : GameFolders.Packaged);
        if (!App.Start(true)) return 1;
        GameSettings.Instance.Init();
        Begin();
        if (report || picture != null) App.Root.Add<Witness>(x => (x.Report, x.Picture, x.Seconds, x.Keys) = (report, picture, after, Value("--keys")?.Split(',') ?? []));
        App.Run();
        return 0;

        string? Value(string name) => Array.IndexOf(arguments, name) is >= 0 and var at && at + 1 < arguments.Length ? arguments[at + 1] : null;
    }

    /// With or without a window.
    internal static void Begin()
    {
        LTLocalization.Init();
        Node first = new("Boot", App.Root);
        first.Add<Canvas>(x => x.Sorting = 1000);
        Assets.Make("ui/Boot/Main", first)!.Add<LoadResource>();
        Node tips = new("Tips", App.Root);
        tips.Add<Canvas>(x => x.Sorting = 1100);
        Assets.Make("ui/Boot/Tips", tips);
        tips.Add<LoadTipsView>();
        new Node("MainManager", App.Root).Add<MainManager>();
    }

    /// Presses a key at the first picture and says when the login panel stands; or takes a picture after some seconds.
    sealed class Witness : Component
    {
        public bool Report { get; set; }
        public string? Picture { get; set; }
        public double Seconds { get; set; }
        /// Pressed one a second as soon as the login panel stands; a number waits so many seconds.
        public string[] Keys { get; set; } = [];

        double first, next;
        int pressed;

        protected override void OnUpdate()
        {
            double now = (DateTime.Now - Process.GetCurrentProcess().StartTime).TotalSeconds;
            if (first == 0)
            {
                if (App.PictureTime == 0) return;
                first = now;
                if (Report) Input.Set("key:Enter", 1);
                return;
            }
            Input.Set("key:Enter", 0);
            if (MainManager.Instance is { LoadEnd: true } && pressed < Keys.Length)
            {
                if (pressed > 0) Input.Set("key:" + Keys[pressed - 1], 0);
                if (now < next) return;
                string key = Keys[pressed++];
                next = now + (double.TryParse(key, CultureInfo.InvariantCulture, out double wait) ? wait : 1);
                if (wait == 0) Input.Set("key:" + key, 1);
                if (pressed == Keys.Length) first = now;
                return;
            }
            if (Keys.Length > 0 && pressed > 0) Input.Set("key:" + Keys[^1], 0);
            if (Seconds > 0 ? now < first + Seconds : MainManager.Instance is not { LoadEnd: true }) return;
            if (Report)
                Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                    $"first picture after {first:0.00} s, login panel {(MainManager.Instance.LoadEnd ? "" : "not yet ")}{now - first:0.00} s later"));
            if (Picture != null) App.SavePicture(Picture, _ => App.Quit());
            else App.Quit();
            Destroy();
        }
    }
}
