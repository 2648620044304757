using System.Buffers.Binary;
using System.Security.Cryptography;
using System.Text;
using Simulation;

namespace Game;

/// <summary>The files that all matches share, read once.</summary>
sealed class GameContent
{
    static Lazy<GameContent> instance = In(FindFolder());

    public static GameContent Instance => instance.Value;

    static Lazy<GameContent> In(string folder) => new(() => new GameContent(folder));

    /// <summary>From now on. What a running match has stays as it is.</summary>
    internal static void Use(string folder)
    {
        instance = In(folder);
        ConfigMgr.Instance.UnLoadConfigXML();
    }

    /// <summary>The next match has what stands in the files now.</summary>
    public static void Reload() => Use(Instance.Folder);

    public string Folder { get; }
    public Config.Table Tables { get; }
    public Rig Rig { get; }
    public AnimationLibrary Animations { get; } = new();
    /// <summary>By their names.</summary>
    public IReadOnlyList<string> Skills { get; }
    readonly ulong sum;

    GameContent(string folder)
    {
        Folder = folder;
        if (ConfigMgr.Instance.Table is { } tables) Tables = tables;
        else using (FileStream file = File.OpenRead(Path.Combine(folder, Config.Table.FileName)))
            Tables = Config.Table.Read(file);
        string rig = File.ReadAllText(Path.Combine(folder, "PlayerModel", "NodeInfo", "Outfield_Low_Info.txt"));
        Rig = Rig.Parse(rig);
        KeyValuePair<string, string>[] clips = [.. Texts("Animations")];
        Animations.LoadClips(clips.Select(clip => (clip.Key, clip.Value)), Rig);
        // Without them the same match would go another way.
        foreach (ClipProblem problem in Animations.Problems)
            MatchDebugLog.LogError($"Clip {problem.Clip} is left out: {problem.Text}");
        if (!Animations.GetClips().Exists(static clip => clip.GetActionType() == AnimActionType.movement
            && clip.GetStartSpeedRaw() == 0 && clip.GetEndSpeedRaw() > 0 && clip.Info.incomingRetainState == ""))
            MatchDebugLog.LogError("No clip lets anybody who stands begin to run: templates are missing.");
        KeyValuePair<string, string>[] skills = [.. Texts("configxml")];
        Skills = [.. skills.Select(skill => skill.Key)];
        sum = SumOf([new("tables", Tables.Checksum), new("rig", rig), .. clips, .. skills]);
    }

    /// <summary>Of names and texts, however the lines of a text end.</summary>
    internal static ulong SumOf(IEnumerable<KeyValuePair<string, string>> files)
    {
        using IncrementalHash hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        foreach (var (name, text) in files) hash.AppendData(Encoding.UTF8.GetBytes($"{name}\0{text.Replace("\r", "")}\0"));
        return BinaryPrimitives.ReadUInt64LittleEndian(hash.GetHashAndReset());
    }

    public TeamData LineUp(string squadFile)
    {
        string path = FindSquad(squadFile, Folder) ?? throw new FileNotFoundException($"There is no squad \"{squadFile}\".");
        Squad squad = Squad.Parse(File.ReadAllText(path));
        string formation = File.ReadAllText(Path.Combine(Folder, "formations", squad.Formation + ".txt"));
        return squad.LineUp(Tables, Formation.Parse(Tables, formation));
    }

    /// <summary>A file of its own, or one of the game's by its name; null: there is none.</summary>
    public static string? FindSquad(string name, string? folder = null) =>
        new[] { name, Path.Combine(folder ?? FindFolder(), "squads", name + ".txt") }.FirstOrDefault(File.Exists);

    public static IEnumerable<string> SquadNames() =>
        Directory.EnumerateFiles(Path.Combine(FindFolder(), "squads")).Select(Path.GetFileNameWithoutExtension).Order()!;

    /// <summary>The match that the menus' first row describes, between two computer sides.</summary>
    public MatchOptions Options(uint seed) => new MatchOptions
    {
        Tables = Tables, Animations = Animations, Rig = Rig, ContentSum = sum, Seed = seed, UserSide = -1, TickRate = 30,
        SkillFiles = Skills.ToDictionary(name => name, name => ConfigMgr.Instance.LoadConfigXML(name) ?? ""),
    }.WithMatchDefine(1);

    /// <summary>By name without ending, in an order that is the same on every machine: it decides which clip comes
    /// first.</summary>
    internal IEnumerable<KeyValuePair<string, string>> Texts(string folder) =>
        Directory.EnumerateFiles(Path.Combine(Folder, folder)).Order(StringComparer.Ordinal)
            .Select(file => KeyValuePair.Create(Path.GetFileNameWithoutExtension(file), File.ReadAllText(file)));

    internal const string Missing = "The game's files are missing: start it with ./play, which makes them.";

    public static string FindFolder()
    {
        for (DirectoryInfo? folder = new(AppContext.BaseDirectory); folder != null; folder = folder.Parent)
        {
            string content = Path.Combine(folder.FullName, "build", "content");
            if (File.Exists(Path.Combine(content, Config.Table.FileName))) return content;
        }
        throw new DirectoryNotFoundException(Missing);
    }
}
