namespace Content;

/// From content/rig.txt and content/clips to the files that the match loads.
static class ClipBuild
{
    public static IEnumerable<string> Sources(string content) =>
        Directory.EnumerateFiles(Path.Combine(content, "clips"), "*.txt", SearchOption.AllDirectories).Append(Path.Combine(content, "rig.txt"));

    public static void Run(string content, string build)
    {
        string rig = Path.Combine(build, "PlayerModel", "NodeInfo", "Outfield_Low_Info.txt");
        Directory.CreateDirectory(Path.GetDirectoryName(rig)!);
        File.Copy(Path.Combine(content, "rig.txt"), rig, true);

        string folder = Path.Combine(build, "Animations");
        Directory.CreateDirectory(folder);
        ClipFile[] clips = Make(content);
        HashSet<string> made = [.. clips.Select(c => c.Name + ".txt")];
        foreach (string old in Directory.EnumerateFiles(folder))
            if (!made.Contains(Path.GetFileName(old))) File.Delete(old);
        foreach (ClipFile clip in clips) File.WriteAllText(Path.Combine(folder, clip.Name + ".txt"), clip.Text());
        Console.WriteLine($"{clips.Length} clips");
    }

    /// One moment of a clip as a key pose, to start a new one from.
    public static string Row(string content, string name, int frame)
    {
        var maker = new ClipMaker(content);
        ClipPlan plan = ClipPlan.Read(Path.Combine(content, "clips", "list.txt")).First(p => p.Name == name);
        return Score.Row(maker.Figure, maker.Make(plan).At(frame));
    }

    public static ClipFile[] Make(string content)
    {
        var maker = new ClipMaker(content);
        List<ClipPlan> plans = ClipPlan.Read(Path.Combine(content, "clips", "list.txt"));
        var clips = new ClipFile[plans.Count];
        Parallel.For(0, plans.Count, i => clips[i] = maker.Make(plans[i]));
        return clips;
    }
}
