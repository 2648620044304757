using System.Buffers.Binary;
using System.Security.Cryptography;
using System.Text;
using Simulation;

namespace Game;

/// <summary>The content files shared by all matches, loaded once.</summary>
sealed class GameContent
{
    static Lazy<GameContent> instance = LoadLazily(FindFolder());

    public static GameContent Instance => instance.Value;

    static Lazy<GameContent> LoadLazily(string folder) => new(() => new GameContent(folder));

    /// <summary>Switches to another content folder. Running matches keep what they were created with.</summary>
    internal static void UseFolder(string folder)
    {
        instance = LoadLazily(folder);
        ConfigMgr.Instance.UnLoadConfigXML();
    }

    /// <summary>Rereads the files, for the next match.</summary>
    public static void Reload() => UseFolder(Instance.Folder);

    public string Folder { get; }
    public Config.Table Tables { get; }
    public Rig Rig { get; }
    public AnimationLibrary Animations { get; } = new();
    /// <summary>Names of the skill files.</summary>
    public IReadOnlyList<string> Skills { get; }
    readonly ulong checksum;

    GameContent(string folder)
    {
        Folder = folder;
        if (ConfigMgr.Instance.Table is { } tables) Tables = tables;
        else using (FileStream file = File.OpenRead(Path.Combine(folder, Config.Table.FileName)))
            Tables = Config.Table.Read(file);
        string rig = File.ReadAllText(Path.Combine(folder, "PlayerModel", "NodeInfo", "Outfield_Low_Info.txt"));
        Rig = Rig.Parse(rig);
        KeyValuePair<string, string>[] clips = [.. ReadTexts("Animations")];
        Animations.LoadClips(clips.Select(clip => (clip.Key, clip.Value)), Rig);
        // Matches play out differently if a clip is missing or incomplete.
        foreach (ClipProblem problem in Animations.Problems) MatchDebugLog.LogError(problem.ToString());
        if (!Animations.GetClips().Exists(static clip => clip.GetActionType() == AnimActionType.movement
            && clip.GetStartSpeedRaw() == 0 && clip.GetEndSpeedRaw() > 0 && clip.Info.incomingRetainState == ""))
            MatchDebugLog.LogError("No clip starts a run from standing: clip templates are missing.");
        KeyValuePair<string, string>[] skills = [.. ReadTexts("configxml")];
        Skills = [.. skills.Select(skill => skill.Key)];
        checksum = GetChecksum([new("tables", Tables.Checksum), new("rig", rig), .. clips, .. skills]);
    }

    /// <summary>Checksum of names and texts, regardless of line endings.</summary>
    internal static ulong GetChecksum(IEnumerable<KeyValuePair<string, string>> files)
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
        return squad.CreateLineUp(Tables, Formation.Parse(Tables, formation));
    }

    /// <summary>Looks for a squad file of this path, then for one of the game's squads. `null`: not found.</summary>
    public static string? FindSquad(string name, string? folder = null) =>
        new[] { name, Path.Combine(folder ?? FindFolder(), "squads", name + ".txt") }.FirstOrDefault(File.Exists);

    public static IEnumerable<string> SquadNames() =>
        Directory.EnumerateFiles(Path.Combine(FindFolder(), "squads")).Select(Path.GetFileNameWithoutExtension).Order()!;

    /// <summary>Options for a match between two computer teams, by row 1 of the table `MatchDefine`.</summary>
    public MatchOptions Options(uint seed) => new MatchOptions
    {
        Tables = Tables, Animations = Animations, Rig = Rig, ContentChecksum = checksum, Seed = seed, UserSide = -1,
        TickRate = 30,
        SkillFiles = Skills.ToDictionary(name => name, name => ConfigMgr.Instance.LoadConfigXML(name) ?? ""),
    }.WithMatchDefine(1);

    /// <summary>Texts by file name without extension, in the same order on every machine: the order of the clips affects
    /// matches.</summary>
    internal IEnumerable<KeyValuePair<string, string>> ReadTexts(string folder) =>
        Directory.EnumerateFiles(Path.Combine(Folder, folder)).Order(StringComparer.Ordinal)
            .Select(file => KeyValuePair.Create(Path.GetFileNameWithoutExtension(file), File.ReadAllText(file)));

    internal const string Missing = "Game files are missing. Start the game with ./play, which builds them.";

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
