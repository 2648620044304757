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
        foreach (string[] line in Words(Path.Combine(content, "scene", "heads.txt"))) 
            work.Add(() =>
            {
                Head head = new(rig, line);
                head.Write(heads);
                head.WriteLayout(Path.Combine(models, "Head", "Low"));
            });
        Letters letters = new(Path.Combine(content, "scene", "letters.txt"));
        int count = 0;
        foreach (string[] line in Words(Path.Combine(content, "scene", "heads.txt")))
        {
            int kind = count++;
            work.Add(() => Badges.Face(line[0], line[6] == "beard", kind, Path.Combine(models, "Head", "Face")));
        }
        string[][] kits = [.. Words(Path.Combine(content, "kits", "kits.txt"))];
        foreach (string[] line in kits[1..]) work.Add(() => new Kit(kits[0], line, letters).Write(Path.Combine(models, "Shirt")));
        work.Add(() => { for (int i = 1; i < 100; i++) Badges.Number(letters, i, Path.Combine(models, "Number", "Low"), 128); });
        work.Add(() => Badges.Alphabet(letters, Path.Combine(models, "letters")));
        for (int i = 0; i <= 16; i++)
        {
            int kind = i;
            work.Add(() => Badges.Crest(letters, kind == 0 ? "default" : $"crest_{kind:00}", kind, Path.Combine(models, "Logo_n"), 128));
        }
        string scene = Directory.CreateDirectory(Path.Combine(build, "Scene")).FullName;
        work.Add(() => Stadium.Write(content, scene, letters));
        work.Add(() => Field.Write(scene, letters, content));
        work.AddRange(SoundMaker.Work(Path.Combine(content, "sounds", "sounds.txt"), build));
        Copy(Path.Combine(content, "shaders"), Path.Combine(build, "shaders"), ".glsl");
        Copy(Path.Combine(content, "scene", "layouts"), build, ".txt");
        // The engine takes simpler meshes by itself: all qualities share a template.
        foreach (var (template, endings) in new[] { ("Outfield_Low", "_HQ _N _S"), ("Keeper_Low", "_HQ _N _S"), ("PlayerBlueOfficial", "_S") })
            foreach (string ending in endings.Split(' '))
                File.Copy(Path.Combine(models, template + ".txt"), Path.Combine(models, template + ending + ".txt"), true);
        Parallel.ForEach(work, one => one());
    }

    /// Texts that the game reads as they are. A line "#use Name" brings in the file Name.part.
    static void Copy(string from, string to, string ending)
    {
        foreach (string file in Directory.EnumerateFiles(from, "*" + ending, SearchOption.AllDirectories))
        {
            string copy = Path.Combine(to, Path.GetRelativePath(from, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.WriteAllText(copy, string.Concat(File.ReadLines(file).Select(line =>
                line.StartsWith("#use ") ? File.ReadAllText(Path.Combine(from, line[5..].Trim() + ".part")) : line + "\n")));
        }
    }

    /// The words of each line; # begins a remark.
    public static IEnumerable<string[]> Words(string file) =>
        File.ReadLines(file).Select(line => line.Split(" #")[0].Split(' ', StringSplitOptions.RemoveEmptyEntries)).Where(words => words.Length > 0 && words[0][0] != '#');
}
