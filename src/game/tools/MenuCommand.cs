namespace Game;

/// `./play menu SCREEN`: pictures of the menus, for whoever works on them.
static class MenuCommand
{
    public static int Run(string[] arguments)
    {
        if (!PlayCommand.OpenWindow((1280, 720))) return 1;
        Quality.Best();
        _ = GameContent.Instance;
        string scripts = Path.Combine(GameContent.Instance.Folder, "..", "..", "content", "scripts");
        Dictionary<string, string> files = new[] { scripts, Path.Combine(GameContent.Instance.Folder, "scripts") }
            .SelectMany(folder => Directory.EnumerateFiles(folder, "*.lua", SearchOption.AllDirectories)).ToDictionary(file => Path.GetFileNameWithoutExtension(file));
        ScriptEngine engine = new(name => files.TryGetValue(name, out string? file) ? (File.ReadAllText(file), Path.GetFileName(file)) : null);
        App.Open("SceneMain");
        App.Tick();
        int ticks = int.Parse(Environment.GetEnvironmentVariable("TICKS") ?? "60");
        engine.CallFunction("Sample.Open", arguments[1..]);
        double worst = 0, sum = 0;
        for (int i = 0; i < ticks; i++)
        {
            App.Tick();
            engine.Tick();
            if (i > 20) { worst = Math.Max(worst, App.TickTime + App.PictureTime); sum += App.TickTime + App.PictureTime; }
        }
        Console.WriteLine($"{sum / (ticks - 21) * 1000:0.0} ms a frame, {worst * 1000:0.0} at worst");
        bool done = false;
        App.SavePicture(arguments[0], _ => done = true);
        while (!done) App.Tick();
        App.Stop();
        return 0;
    }
}
