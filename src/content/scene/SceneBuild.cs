namespace Content;

/// Everything that is seen and heard in a match, made from the texts of a few folders.
static class SceneBuild
{
    static readonly string[] folders = ["scene", "shaders", "kits", "sounds"];

    public static IEnumerable<string> Sources(string content) =>
        folders.Select(folder => Path.Combine(content, folder)).Where(Directory.Exists)
            .SelectMany(folder => Directory.EnumerateFiles(folder, "*", SearchOption.AllDirectories)).Append(Path.Combine(content, "rig.txt"));

    public static void Run(string content, string build)
    {
        Skeleton rig = new(Path.Combine(content, "rig.txt"));
        string models = Path.Combine(build, "PlayerModel"), heads = Directory.CreateDirectory(Path.Combine(models, "Head", "Mesh")).FullName,
            bodies = Directory.CreateDirectory(Path.Combine(models, "Body")).FullName;
        List<Action> work = [() => new Footballer(rig, false).Write(bodies, "Outfield"), () => new Footballer(rig, true).Write(bodies, "Keeper")];
        foreach (string[] line in Words(Path.Combine(content, "scene", "heads.txt"))) work.Add(() => new Head(rig, line).Write(heads));
        Parallel.ForEach(work, one => { var w = System.Diagnostics.Stopwatch.StartNew(); one(); Console.WriteLine(w.Elapsed); });
    }

    /// The words of each line; # begins a remark.
    public static IEnumerable<string[]> Words(string file) =>
        File.ReadLines(file).Select(line => line.Split(" #")[0].Split(' ', StringSplitOptions.RemoveEmptyEntries)).Where(words => words.Length > 0 && words[0][0] != '#');
}
