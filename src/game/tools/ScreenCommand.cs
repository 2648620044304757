using System.Globalization;

namespace Game;

/// `./play screen NAME`: shows one panel by itself, to look at it or to take a picture.
static class ScreenCommand
{
    const string usage = "./play screen NAME [--picture FILE.png] [--page PAGES=NAME] [--keys Down,Enter,..] [--after SECONDS] [--size WIDTHxHEIGHT]";

    public static int Run(string[] arguments)
    {
        string name = arguments.FirstOrDefault(""), picture = "";
        string[] keys = [], page = [];
        double after = 1.5;
        (int Width, int Height) size = (1280, 720);
        bool understood = name != "" && name[0] != '-' && arguments.Length % 2 == 1;
        for (int i = 1; i + 1 < arguments.Length && understood; i += 2)
        {
            string value = arguments[i + 1];
            switch (arguments[i])
            {
                case "--picture": picture = value; break;
                case "--page": page = value.Split('='); break;
                case "--keys": keys = value.Split(','); break;
                case "--after": understood = double.TryParse(value, CultureInfo.InvariantCulture, out after); break;
                case "--size" when value.Split('x') is [var x, var y] && int.TryParse(x, out int width) && int.TryParse(y, out int height):
                    size = (width, height);
                    break;
                default: understood = false; break;
            }
        }
        if (!understood)
        {
            Console.Error.WriteLine(usage);
            return 2;
        }
        if (!PlayCommand.OpenWindow(size)) return 1;
        if (Show(name) is not { } panel) return 1;
        if (page is [var pages, var shown]) panel.Pages(pages).Name = shown;
        if (picture == "")
        {
            App.Run();
            return 0;
        }
        // Tick by tick: a slow machine takes the same picture.
        foreach (string key in keys)
        {
            Wait(0.5);
            Input.Set("key:" + key, 1);
            App.Tick();
            Input.Set("key:" + key, 0);
        }
        Wait(after);
        bool taken = false;
        App.SavePicture(picture, _ => taken = true);
        while (!taken) App.Tick();
        App.Stop();
        return 0;
    }

    static void Wait(double seconds)
    {
        for (double end = App.Now + seconds; App.Now < end;) App.Tick();
    }

    static Widget? Show(string name)
    {
        if (AppFacade.Instance.AddManager<PanelManager>("PanelManager").onCreatPanel(name, false, "", "Main") is not { } panel) return null;
        // A panel that nobody fills shows at least what can be chosen on it.
        foreach (ListView list in panel.Node.All<ListView>()) list.Count = 8;
        foreach (Widget one in panel.Node.All<Widget>())
            if (one.Size.Y <= 80 && one.Node.Find<Text>("title") != null) one.Clicked ??= () => { };
        if (panel.Node.Motions?.Names.Contains("in") == true) panel.Node.Play("in");
        return panel;
    }
}
