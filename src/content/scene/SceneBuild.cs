namespace Content;

/// <summary>Builds the models, textures and layouts of everything that is visible in a match.</summary>
static class SceneBuild
{
    static IEnumerable<string> Files(string content, string folder) =>
        Directory.EnumerateFiles(Path.Combine(content, folder), "*", SearchOption.AllDirectories);
    static IEnumerable<string> Named(string content, params string[] files) => files.Select(file => Path.Combine(content, file));

    /// <summary>Bodies and heads are a step of their own, because they take longest.</summary>
    public static IEnumerable<string> PeopleSources(string content) => Named(content, "rig.txt", "scene/heads.txt");

    public static void BuildPeople(string content, string build) =>
        Faults.RunAll([.. Bodies(content, Path.Combine(build, "PlayerModel"))]);

    public static IEnumerable<string> ClothesSources(string content) =>
        [.. Files(content, "kits"), .. Files(content, "squads"), .. ExtrasBuild.Sources(content),
            .. Named(content, "scene/letters.txt", "tables/TeamShirt.txt")];

    public static void BuildClothes(string content, string build) =>
        Faults.RunAll([.. Clothes(content, build, Path.Combine(build, "PlayerModel"), ReadLetters(content))]);

    public static IEnumerable<string> GroundSources(string content) =>
        [.. Directory.EnumerateFiles(Path.Combine(content, "scene"), "*.txt"), .. Named(content, "rig.txt")];

    public static void BuildGround(string content, string build)
    {
        StrokeFont letters = ReadLetters(content);
        string effects = Path.Combine(build, "Effect"), scene = Directory.CreateDirectory(Path.Combine(build, "Scene")).FullName;
        Faults.RunAll(
        [
            () => EffectTextures.WriteGlow(Path.Combine(effects, "soft")),
            () => EffectTextures.WriteFlame(Path.Combine(effects, "flame")),
            () => EffectTextures.WriteBeam(Path.Combine(effects, "beam")),
            () => EffectTextures.WriteQuad(Path.Combine(effects, "sheet")),
            () => MapImage.Write(Path.Combine(build, "ui", "League")),
            () => PitchsidePeople.Write(content, scene), () => Trophy.Write(scene),
            () => CrowdAtlas.Write(Path.Combine(scene, "crowd"), new(Path.Combine(content, "rig.txt"))),
            WithLocation("scene/stadium.txt", () => Stadium.Write(content, scene, letters)),
            WithLocation("scene/adverts.txt", () => PitchObjects.Write(scene, letters, content)),
        ]);
    }

    public static IEnumerable<string> LayoutSources(string content) =>
        [.. Files(content, "shaders"), .. Files(content, "scene/layouts"), .. Named(content, "scene/moods.txt")];

    public static void BuildLayouts(string content, string build)
    {
        string models = Path.Combine(build, "PlayerModel");
        StepOutput output = new(build, "layouts");
        Copy(Path.Combine(content, "shaders"), "shaders", ".glsl", output);
        Copy(Path.Combine(content, "scene", "layouts"), "", ".txt", output);
        output.DeleteStale();
        WriteMoods(Path.Combine(content, "scene", "moods.txt"), Path.Combine(build, "SceneBattle_"));
        // The engine switches to simpler meshes by itself, so all quality levels share a template.
        foreach (var (template, endings) in new[]
        {
            ("Outfield_Low", "_HQ _N _S"), ("Keeper_Low", "_HQ _N _S"), ("PlayerBlueOfficial", "_S"),
        })
            foreach (string ending in endings.Split(' '))
                File.Copy(Path.Combine(models, template + ".txt"), Path.Combine(models, template + ending + ".txt"), true);
    }

    static StrokeFont ReadLetters(string content) => new(Path.Combine(content, "scene", "letters.txt"));

    /// <summary>Wraps work that reads hand-written files: errors name the place in the file instead of a line in the
    /// tool.</summary>
    internal static Action WithLocation(string location, Action work) => () =>
    {
        try { work(); }
        catch (IndexOutOfRangeException) { throw new ContentException($"{location}: a value is missing"); }
        catch (Exception fault) when (fault is FormatException or ArgumentException)
        {
            throw new ContentException($"{location}: {fault.Message}");
        }
    };

    static IEnumerable<Action> Bodies(string content, string models)
    {
        Skeleton rig = new(Path.Combine(content, "rig.txt"));
        string heads = Directory.CreateDirectory(Path.Combine(models, "Head", "Mesh")).FullName,
            bodies = Directory.CreateDirectory(Path.Combine(models, "Body")).FullName,
            portraits = Directory.CreateDirectory(Path.Combine(models, "..", "ui", "PlayerPortrait")).FullName;
        Directory.CreateDirectory(Path.Combine(bodies, "High"));
        // These take longest, so they start first.
        yield return () => new Footballer(rig, Outfit.Shirt).Write(bodies, "Outfield");
        yield return () => new Footballer(rig, Outfit.Gloves).Write(bodies, "Keeper");
        yield return () => new Footballer(rig, Outfit.Coat).Write(bodies, "Coat");
        yield return () => new Footballer(rig, Outfit.WomansCoat).Write(bodies, "HerCoat");
        yield return () => new Footballer(rig, Outfit.BoysShirt).Write(bodies, "Boy");
        int count = 0;
        foreach (string[] line in ReadWords(Path.Combine(content, "scene", "heads.txt")))
        {
            string location = $"scene/heads.txt, {line[0]}";
            yield return WithLocation(location, () =>
            {
                Head head = new(rig, line);
                head.Write(heads);
                head.WriteLayouts(Path.Combine(models, "Head"));
            });
            int kind = count++;
            foreach (var (folder, size) in new[] { ("Face", 256), ("FaceHigh", 768) })
                yield return WithLocation(location, () =>
                    new FaceTexture(line, kind).Write(Path.Combine(models, "Head", folder, line[0]), size));
            yield return WithLocation(location, () => HeadPortrait.Write(portraits, new(rig, line), new(line, kind)));
        }
    }

    /// <summary>Kits, numbers, names and crests.</summary>
    static IEnumerable<Action> Clothes(string content, string build, string models, StrokeFont letters)
    {
        string[][] kits = [.. ReadWords(Path.Combine(content, "kits", "kits.txt"))];
        CheckKits(Path.Combine(content, "tables", "TeamShirt.txt"),
            [.. kits[1..].Select(line => line[0]), .. ExtrasBuild.Shirts(content)]);
        foreach (string[] line in kits[1..])
            yield return () => new Kit(kits[0], line, letters).Write(Path.Combine(models, "Shirt"));
        yield return () => Badges.WriteNumbers(letters, Path.Combine(models, "Number", "Low"));
        yield return () =>
        {
            for (int i = 1; i < 100; i++) Badges.WriteNumber(letters, i, Path.Combine(models, "Number", "High"), 256);
        };
        yield return () => Badges.WriteAlphabet(letters, Path.Combine(models, "letters"));
        foreach (Action crest in Crests(content, build, models, letters, kits)) yield return crest;
    }

    /// <summary>The first crest is for clubs without one of their own. The menus have their own, larger copies.</summary>
    static IEnumerable<Action> Crests(string content, string build, string models, StrokeFont letters, string[][] kits)
    {
        string onShirts = Path.Combine(models, "Logo_n"), inMenus = Path.Combine(build, "ui", "CrestAtlasAl");
        Dictionary<int, Simulation.Squad> clubs =
            Directory.EnumerateFiles(Path.Combine(content, "squads")).Select(File.ReadAllText)
            .Select(Simulation.Squad.Parse).ToDictionary(squad => squad.Crest);
        string[][] rows = [.. ReadWords(Path.Combine(content, "tables", "TeamShirt.txt")).Where(words => words[0] != "every")];
        int look = Array.IndexOf(rows[0], "ShirtType");
        // Hand-painted shirts are not in kits.txt, so their crest takes its colour from the first kit.
        Dictionary<int, SkiaSharp.SKColor> shirts = rows[1..].ToDictionary(row => int.Parse(row[0]),
            row => new Kit(kits[0], kits.FirstOrDefault(kit => kit[0] == row[look]) ?? kits[1], letters).Color("shirt"));
        for (int i = 0; i <= 16; i++)
        {
            int kind = i;
            string name = kind == 0 ? "default" : $"crest_{kind:00}";
            Simulation.Squad? club = clubs.GetValueOrDefault(kind);
            string sign = club?.Name[..1] ?? "V";
            SkiaSharp.SKColor shirt = shirts[club?.Shirts[0] ?? 1];
            yield return () => Badges.WriteCrest(letters, name, kind, sign, shirt, onShirts, 128);
            yield return () => Badges.WriteCrest(letters, name, kind, sign, shirt, inMenus, 256);
        }
        yield return () => Badges.WriteCrest(letters, "club_2113", 0, "V", shirts[1], inMenus, 256);
    }

    /// <summary>Copies files that the game reads as they are. A line `#use Name` includes the file Name.part.</summary>
    static void Copy(string from, string to, string ending, StepOutput output)
    {
        foreach (string file in Directory.EnumerateFiles(from, "*" + ending, SearchOption.AllDirectories))
            File.WriteAllText(output.Add(Path.Combine(to, Path.GetRelativePath(from, file))), string.Concat(File.ReadLines(file)
                .Select(line => line.StartsWith("#use ")
                    ? File.ReadAllText(Path.Combine(from, line[5..].Trim() + ".part")) : line + "\n")));
    }

    internal static void CheckKits(string table, HashSet<string> kits)
    {
        Faults faults = new();
        string[][] rows = [.. ReadWords(table).Where(words => words[0] != "every")];
        foreach (string column in (string[])["ShirtType", "KeeperType"])
            foreach (string kit in rows[1..].Select(row => row[Array.IndexOf(rows[0], column)]).Distinct())
                faults.Expect(kits.Contains(kit), $"tables/TeamShirt.txt: kits/kits.txt has no {kit}");
        faults.Check();
    }

    /// <summary>Writes copies of the match's scene in which some lines are changed, such as `SceneBattle_evening`.</summary>
    static void WriteMoods(string file, string scenes)
    {
        ILookup<string, string> moods = File.ReadLines(file).Where(line => line.Length > 0 && line[0] != '#')
            .ToLookup(line => line.Split(' ')[0], line => line[line.IndexOf(' ')..].Trim());
        foreach (string name in moods.Select(mood => mood.Key).Append("small_evening"))
        {
            string[] scene = File.ReadAllLines(scenes + "new.txt");
            foreach (string change in name.Split('_').SelectMany(mood => moods[mood]))
            {
                string node = change[0] == '"' ? change[..(change.IndexOf('"', 1) + 1)] : change.Split(' ')[0];
                int line = Array.FindIndex(scene, text => text.TrimStart().StartsWith(node + " "));
                if (line < 0) throw new ContentException($"scene/moods.txt: the scene has no {node}");
                scene[line] += " " + change[node.Length..].Trim();
            }
            File.WriteAllLines(scenes + name + ".txt", scene);
        }
    }

    /// <summary>The words of each line, without comments.</summary>
    public static IEnumerable<string[]> ReadWords(string file) =>
        File.ReadLines(file).Select(line => line.Split(" #")[0].Split(' ', StringSplitOptions.RemoveEmptyEntries))
            .Where(words => words.Length > 0 && words[0][0] != '#');
}
