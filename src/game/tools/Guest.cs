using System.Diagnostics;
using System.Globalization;

namespace Game;

/// <summary>A simulated user who reads the screen and operates either the keyboard or the mouse.</summary>
sealed partial class Guest(bool usesMouse, string? pictures)
{
    /// <summary>Seconds to wait for something to appear. The game runs slowly on a busy machine.</summary>
    public double Patience { get; set; } = pictures == null ? 150 : 900;

    /// <summary>Seconds of game time after which everything must have appeared, even the end of the first match with its
    /// lesson.</summary>
    const double longest = 600;

    static readonly string[] arrows = ["Left", "Right", "Up", "Down"];
    int taken;

    /// <summary>Advances the game. As fast as possible by default, but in real time for measurements.</summary>
    public static Action Tick { get; set; } = App.Tick;

    public bool UsesMouse => usesMouse;

    public void Say(string text) =>
        Console.WriteLine(string.Create(CultureInfo.InvariantCulture, $"{App.Now,7:0.0}  {text}"));

    public void Until(Func<bool> comes, string what, Action? meanwhile = null)
    {
        double begun = App.Now;
        for (long start = Stopwatch.GetTimestamp(); !comes();)
        {
            if (App.Now - begun > longest && Stopwatch.GetElapsedTime(start).TotalSeconds > Patience)
                throw new TimeoutException($"Timeout while waiting for: {what}. On the screen: {Visible()}");
            meanwhile?.Invoke();
            Tick();
            // Server and disk need real time, and online opponents have to keep pace.
            if (Launch.Instance is not { IsPlaying: true }) Thread.Sleep(1);
            else if (Launch.Instance.Match?.GetSecondaryFlag() == true) Thread.Sleep(TimeSpan.FromSeconds(App.Delta));
        }
        Picture(what);
    }

    void Picture(string what)
    {
        if (pictures == null) return;
        // Let animations finish, but not in a match, which would continue without input.
        for (int i = 0; i < 40 && Launch.Instance is not { IsPlaying: true }; i++) Tick();
        Quality.Level = 2;
        Quality.Best();
        for (int i = 0; i < 3; i++) App.Tick();
        App.SavePicture(System.IO.Path.Combine(pictures, $"{++taken:000}-{what.ToLowerInvariant().Replace(' ', '-')}.png"));
        App.Tick();
        // Render as little as possible between two screenshots.
        (Quality.Level, Quality.Scale, Quality.Smoothing, Quality.Shadows) = (0, 0.5f, 0, Shadows.None);
    }

    static string Visible() => string.Join(" | ", App.Root.All<Text>().Where(text => Shows(text) && text.Value != "")
        .Select(text => $"{Path(text.Node)}: {text.Value.Replace('\n', ' ')}").Take(60));

    static string Path(Node node) => node.Parent?.Parent == null ? node.Name : Path(node.Parent) + "/" + node.Name;

    static bool Shows(Widget widget)
    {
        if (!widget.Node.ActiveInTree || !widget.Enabled) return false;
        for (Node? at = widget.Node; at != null; at = at.Parent)
            if (at.Find<Widget>() is { } one && (!one.Visible || one.Alpha < 0.5f)) return false;
        return true;
    }

    /// <summary>Finds a visible widget of a panel by its path. `null`: not visible.</summary>
    public Widget? Find(string panel, string place) => App.Root.All<Node>()
        .Where(node => node.Name == panel + "Panel" && node.ActiveInTree)
        .Select(node => node.Find<Widget>(place)).FirstOrDefault(widget => widget != null && Shows(widget));

    public string Read(string panel, string place) => Find(panel, place) is Text text ? text.Value : "";

    /// <summary>Selects a widget with the keyboard, or clicks it.</summary>
    public void Choose(string panel, string place, string what)
    {
        Until(() => Find(panel, place) != null, what);
        Choose(() => Find(panel, place), what);
    }

    public void Choose(Func<Widget?> find, string what)
    {
        Say(what);
        if (usesMouse)
        {
            // Wait until the widget has stopped moving and no film covers it.
            Vector2 before = new(-1);
            Until(() => find() is { Touchable: true } widget && before == (before = Middle(widget)), what);
            Click(before);
            return;
        }
        for (int steps = 0; find() is { } widget && Focus.Now != widget; steps++)
        {
            if (steps > 80) throw new TimeoutException($"No arrow key leads to \"{what}\". On the screen: {Visible()}");
            Vector2 way = Focus.Now == null ? new(0, 1) : Middle(widget) - Middle(Focus.Now);
            bool aside = Math.Abs(way.X) > Math.Abs(way.Y) * (steps % 7 == 6 ? 0.2f : 1.5f);
            Press(aside ? way.X > 0 ? "Right" : "Left" : way.Y > 0 ? "Down" : "Up");
        }
        Press("Enter");
    }

    public void OpenTab(string name)
    {
        Say(name);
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

    static Widget? Named(string name) =>
        App.Root.All<Widget>().FirstOrDefault(widget => widget.Node.Name == name && Shows(widget));

    /// <summary>Continues past anything that is only displayed, with Enter or a click.</summary>
    public void GoOn()
    {
        if (pictures != null) Read();
        if (App.Ticked % 60 != 0) return;
        if (!usesMouse) Press("Enter");
        else if (Find("Evening", "talk/answers") is ListView { Count: > 0 } answers) Click(Middle(answers.RowAt(0)!));
        else if (Find("Evening", "Choice/choices/first") is { } first) Click(Middle(first));
        // The next drill has the focus.
        else if (Named("GuideChoice") != null && Focus.Now is { } left) Click(Middle(left));
        else Click(new(640, 400));
    }

    /// <summary>Runs around and kicks. With the mouse, only clicks from time to time to close whatever covers the
    /// pitch.</summary>
    public void PlayOn()
    {
        if (pictures != null) Read();
        if (usesMouse)
        {
            if (App.Ticked % 90 == 0) Click(new(640, 400));
            return;
        }
        foreach (string arrow in arrows) Input.Set("key:" + arrow, App.Ticked / 40 % 4 == Array.IndexOf(arrows, arrow) ? 1 : 0);
        Input.Set("key:D", App.Ticked % 50 < 8 ? 1 : 0);
        Input.Set("key:S", App.Ticked % 70 is > 30 and < 36 ? 1 : 0);
        Input.Set("key:Enter", App.Ticked % 200 < 4 ? 1 : 0);
    }

    public void LetGo()
    {
        foreach (string key in all) Input.Set("key:" + key, 0);
        Wait(2);
    }
}
