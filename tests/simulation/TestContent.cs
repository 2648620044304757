namespace Simulation.Tests;

/// <summary>The game's content as `dotnet build Vela.slnx` has built it. All tests share it, so none may change it.</summary>
static class TestContent
{
    static readonly Lazy<Config.Table> tables = new(() =>
    {
        using FileStream file = File.OpenRead(Path.Combine(FindFolder(), Config.Table.FileName));
        return Config.Table.Read(file);
    });

    static readonly Lazy<Rig> rig =
        new(() => Rig.Parse(File.ReadAllText(Path.Combine(FindFolder(), "PlayerModel", "NodeInfo", "Outfield_Low_Info.txt"))));

    static readonly Lazy<AnimationLibrary> animations = new(() =>
    {
        var library = new AnimationLibrary();
        library.LoadClips(ReadTexts("Animations").Select(clip => (clip.Key, clip.Value)), Rig);
        return library;
    });

    static readonly Lazy<Dictionary<string, string>> skillFiles = new(() => ReadTexts("configxml"));

    public static Config.Table Tables => tables.Value;
    public static Rig Rig => rig.Value;
    public static AnimationLibrary Animations => animations.Value;
    public static IReadOnlyDictionary<string, string> SkillFiles => skillFiles.Value;

    /// <summary>Returns a copy of the game's tables with changes for a test.</summary>
    public static Config.Table TablesWith(Action<Config.Table> change)
    {
        Config.Table tables = new();
        foreach (Config.TableSchema schema in Config.TableSchema.Tables)
            foreach (object row in schema.RowsOf(Tables)) schema.RowsOf(tables).Add(row);
        change(tables);
        tables.Index();
        return tables;
    }

    /// <summary>Returns the options of a match with the default rules.</summary>
    public static MatchOptions Options(uint seed = 1) =>
        new() { Tables = Tables, Animations = Animations, Rig = Rig, SkillFiles = SkillFiles, Seed = seed };

    /// <summary>Returns a new line-up each time, because a match changes it.</summary>
    public static TeamData LineUp(string squad = "redmoor", string formation = "4-4-2", int raisedBy = 0) =>
        Squad.Parse(ReadText("squads", squad)).WithRaisedAbilities(raisedBy)
            .CreateLineUp(Tables, Formation.Parse(Tables, ReadText("formations", formation)));

    static string ReadText(string folder, string name) => File.ReadAllText(Path.Combine(FindFolder(), folder, name + ".txt"));

    /// <summary>Returns the contents of all files by name, without extension. Their order is the same on every machine.</summary>
    static Dictionary<string, string> ReadTexts(string folder) =>
        Directory.EnumerateFiles(Path.Combine(FindFolder(), folder)).Order(StringComparer.Ordinal)
            .ToDictionary(file => Path.GetFileNameWithoutExtension(file), File.ReadAllText);

    static string FindFolder()
    {
        for (DirectoryInfo? folder = new(AppContext.BaseDirectory); folder != null; folder = folder.Parent)
        {
            if (!File.Exists(Path.Combine(folder.FullName, "Vela.slnx"))) continue;
            string content = Path.Combine(folder.FullName, "build", "content");
            if (File.Exists(Path.Combine(content, Config.Table.FileName))) return content;
        }
        throw new DirectoryNotFoundException("There is no build/content: run ./test, or dotnet build -c Release on src/content.");
    }
}
