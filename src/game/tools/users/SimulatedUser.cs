using System.Diagnostics;
using System.Globalization;

namespace Game;

/// <summary>A simulated user who reads the screen and operates either the keyboard or the mouse.</summary>
sealed partial class SimulatedUser(bool usesMouse, string? pictures)
{
    /// <summary>Seconds to wait for something to appear. The game runs slowly on a busy machine.</summary>
    public double Patience { get; set; } = pictures == null ? 150 : 900;

    /// <summary>Seconds of game time after which everything must have appeared, even the end of the first match with its
    /// lesson.</summary>
    const double maxWait = 600;

    static readonly string[] arrowKeys = ["Left", "Right", "Up", "Down"];
    int screenshotCount;

    /// <summary>Advances the game. As fast as possible by default, but in real time for measurements.</summary>
    public static Action Tick { get; set; } = App.Tick;

    public bool UsesMouse => usesMouse;

    public void Print(string text) =>
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"{App.Now,7:0.0}  {text}"));

    public void WaitUntil(Func<bool> condition, string what, Action? meanwhile = null)
    {
        double startTime = App.Now;
        for (long start = Stopwatch.GetTimestamp(); !condition();)
        {
            if (App.Now - startTime > maxWait && Stopwatch.GetElapsedTime(start).TotalSeconds > Patience)
                throw new TimeoutException($"Timeout while waiting for: {what}. On the screen: {GetVisibleText()}");
            meanwhile?.Invoke();
            Tick();
            // Sleep a little: the server and the disk need real time, and online opponents have to keep pace.
            if (Launch.Instance is not { IsPlaying: true }) Thread.Sleep(1);
            else if (Launch.Instance.Match?.Options.IsOnline == true) Thread.Sleep(TimeSpan.FromSeconds(App.Delta));
        }
        SaveScreenshot(what);
    }

    void SaveScreenshot(string what)
    {
        if (pictures == null) return;
        // Let animations finish, but not in a match, which would continue without input.
        for (int i = 0; i < 40 && Launch.Instance is not { IsPlaying: true }; i++) Tick();
        Quality.Level = 2;
        Quality.UseBest();
        for (int i = 0; i < 3; i++) App.Tick();
        App.SaveScreenshot(System.IO.Path.Combine(pictures,
            $"{++screenshotCount:000}-{what.ToLowerInvariant().Replace(' ', '-')}.png"));
        App.Tick();
        // Render as little as possible between two screenshots.
        (Quality.Level, Quality.Scale, Quality.Multisampling, Quality.Shadows) = (0, 0.5f, 0, Shadows.None);
    }

    static string GetVisibleText() => string.Join(" | ", App.Root.All<Text>().Where(text => IsVisible(text) && text.Value != "")
        .Select(text => $"{Path(text.Node)}: {text.Value.Replace('\n', ' ')}").Take(60));

    static string Path(Node node) => node.Parent?.Parent == null ? node.Name : Path(node.Parent) + "/" + node.Name;

    static bool IsVisible(Widget widget)
    {
        if (!widget.Node.ActiveInTree || !widget.Enabled) return false;
        for (Node? at = widget.Node; at != null; at = at.Parent)
            if (at.Find<Widget>() is { } ancestor && (!ancestor.Visible || ancestor.Alpha < 0.5f)) return false;
        return true;
    }

    /// <summary>Returns a widget of a panel by its path, or `null` if it is not visible.</summary>
    public Widget? Find(string panel, string path) => App.Root.All<Node>()
        .Where(node => node.Name == panel + "Panel" && node.ActiveInTree)
        .Select(node => node.Find<Widget>(path)).FirstOrDefault(widget => widget != null && IsVisible(widget));

    public string Read(string panel, string path) => Find(panel, path) is Text text ? text.Value : "";

    /// <summary>Selects a widget with the keyboard, or clicks it.</summary>
    public void Choose(string panel, string path, string what)
    {
        WaitUntil(() => Find(panel, path) != null, what);
        Choose(() => Find(panel, path), what);
    }

    public void Choose(Func<Widget?> find, string what)
    {
        Print(what);
        if (usesMouse)
        {
            // Wait until the widget has stopped moving and no film covers it.
            Vector2 before = new(-1);
            WaitUntil(() => find() is { Touchable: true } widget && before == (before = Middle(widget)), what);
            Click(before);
            return;
        }
        for (int steps = 0; find() is { } widget && Focus.Now != widget; steps++)
        {
            if (steps > 80) throw new TimeoutException($"No arrow key leads to \"{what}\". On the screen: {GetVisibleText()}");
            Vector2 direction = Focus.Now == null ? new(0, 1) : Middle(widget) - Middle(Focus.Now);
            bool aside = Math.Abs(direction.X) > Math.Abs(direction.Y) * (steps % 7 == 6 ? 0.2f : 1.5f);
            Press(aside ? direction.X > 0 ? "Right" : "Left" : direction.Y > 0 ? "Down" : "Up");
        }
        Press("Enter");
    }

    public void OpenTab(string name)
    {
        Print(name);
        if (usesMouse)
            Choose(() => (Find("Menu", "tabs") as ListView) is { } tabs
                ? Enumerable.Range(0, tabs.Count).Select(tabs.RowAt)
                    .FirstOrDefault(row => row?.Node.Find<Text>("title")?.Value == name) : null, name);
        else
            for (int i = 0; i < 8 && Find(name, "") == null; i++)
            {
                Press("E");
                Wait(20);
            }
    }

    static Vector2 Middle(Widget widget) => widget.ToScreen(widget.Size / 2);

    public void Click(Vector2 at)
    {
        Input.Point(at, false);
        Wait(3);
        Input.Point(at, true);
        Input.Set("mouse:Left", 1);
        Wait(3);
        Input.Set("mouse:Left", 0);
        Input.Point(at, false);
        Wait(3);
    }

    public void Press(string key)
    {
        Input.Set("key:" + key, 1);
        Wait(3);
        Input.Set("key:" + key, 0);
        Wait(3);
    }

    public static void Wait(int ticks)
    {
        for (int i = 0; i < ticks; i++) Tick();
    }

    static Widget? FindByName(string name) =>
        App.Root.All<Widget>().FirstOrDefault(widget => widget.Node.Name == name && IsVisible(widget));

    /// <summary>Continues past anything that is only displayed, with Enter or a click.</summary>
    public void Continue()
    {
        if (pictures != null) CaptureText();
        if (App.TickCount % 60 != 0) return;
        if (!usesMouse) Press("Enter");
        else if (Find("Episode", "talk/answers") is ListView { Count: > 0 } answers) Click(Middle(answers.RowAt(0)!));
        else if (Find("Episode", "Choice/choices/first") is { } first) Click(Middle(first));
        // The next drill has the focus.
        else if (FindByName("GuideChoice") != null && Focus.Now is { } left) Click(Middle(left));
        else Click(new(640, 400));
    }

    /// <summary>Runs around and kicks. With the mouse, only clicks from time to time to close whatever covers the
    /// pitch.</summary>
    public void PlayMatch()
    {
        if (pictures != null) CaptureText();
        if (usesMouse)
        {
            if (App.TickCount % 90 == 0) Click(new(640, 400));
            return;
        }
        foreach (string arrow in arrowKeys)
            Input.Set("key:" + arrow, App.TickCount / 40 % 4 == Array.IndexOf(arrowKeys, arrow) ? 1 : 0);
        Input.Set("key:D", App.TickCount % 50 < 8 ? 1 : 0);
        Input.Set("key:S", App.TickCount % 70 is > 30 and < 36 ? 1 : 0);
        Input.Set("key:Enter", App.TickCount % 200 < 4 ? 1 : 0);
    }

    public void ReleaseKeys()
    {
        foreach (string key in allKeys) Input.Set("key:" + key, 0);
        Wait(2);
    }
}
