using System.Buffers.Binary;
using System.Security.Cryptography;
using System.Text;
using Simulation;

namespace Game;

/// <summary>The content that all matches share: tables, animation clips and skills. The tables are available at once; clips and
/// skills take about a second, and are read when they are first needed.</summary>
sealed class GameContent
{
    public static GameContent Instance { get; private set; } = new(FindFolder());

    /// <summary>Uses the content of another folder from the next match on. `tables`: the tables of that folder, if they have
    /// already been read.</summary>
    internal static void UseFolder(string folder, Config.Table? tables = null) => Instance = new(folder, tables);

    /// <summary>Reads all files again, for the next match.</summary>
    public static void Reload() => UseFolder(Instance.Folder);

    readonly Lazy<Config.Table> tables;
    /// <summary>Options of an ordinary match, with all content. Each match gets a copy, so a running match keeps its content when
    /// files change.</summary>
    readonly Lazy<MatchOptions> options;

    public string Folder { get; }
    public Config.Table Tables => tables.Value;
    public Rig Rig => options.Value.Rig;
    public AnimationLibrary Animations => options.Value.Animations;
    /// <summary>Names of the skill files.</summary>
    public IEnumerable<string> Skills => options.Value.SkillFiles.Keys;

    GameContent(string folder, Config.Table? tables = null)
    {
        Folder = folder;
        this.tables = tables != null ? new(tables) : new(ReadTables);
        options = new(ReadOptions);
    }

    /// <summary>Starts to read clips and skills on another thread, so that the first match need not wait for them.</summary>
    public void Preload() => Task.Run(() => options.Value);

    /// <summary>Returns the options of a match between two computer teams, by row 1 of the table `MatchDefine`.</summary>
    public MatchOptions Options(uint seed) => options.Value with { Seed = seed };

    /// <summary>Returns a copy of `match` with tables, clips and skills.</summary>
    public MatchOptions AddTo(MatchOptions match)
    {
        MatchOptions content = options.Value;
        return match with
        {
            Tables = content.Tables,
            Animations = content.Animations,
            Rig = content.Rig,
            SkillFiles = content.SkillFiles,
            ContentChecksum = content.ContentChecksum,
        };
    }

    Config.Table ReadTables()
    {
        using FileStream file = File.OpenRead(Path.Combine(Folder, Config.Table.FileName));
        return Config.Table.Read(file);
    }

    MatchOptions ReadOptions()
    {
        string rigText = File.ReadAllText(Path.Combine(Folder, "PlayerModel", "NodeInfo", "Outfield_Low_Info.txt"));
        Rig rig = Rig.Parse(rigText);
        KeyValuePair<string, string>[] clips = [.. ReadTexts("Animations")], skills = [.. LoadConfigXML()];
        AnimationLibrary animations = new();
        animations.LoadClips(clips.Select(clip => (clip.Key, clip.Value)), rig);
        // Matches play out differently if a clip is missing or incomplete.
        foreach (ClipProblem problem in animations.Problems) MatchDebugLog.LogError(problem.ToString());
        if (!animations.GetClips().Exists(static clip => clip.GetActionType() == AnimActionType.movement
            && clip.GetStartSpeedRaw() == 0 && clip.GetEndSpeedRaw() > 0 && clip.Info.incomingRetainState == ""))
            MatchDebugLog.LogError("No clip starts a run from standing: clip templates are missing.");
        return new MatchOptions
        {
            Tables = Tables, Animations = animations, Rig = rig, SkillFiles = new Dictionary<string, string>(skills),
            ContentChecksum = GetChecksum([new("tables", Tables.Checksum), new("rig", rigText), .. clips, .. skills]),
            UserSide = -1, TickRate = 30,
        }.WithMatchDefine(1);
    }

    /// <summary>Reads the XML definitions of skills, techniques and strategies.</summary>
    IEnumerable<KeyValuePair<string, string>> LoadConfigXML() => ReadTexts("configxml");

    /// <summary>Reads the text files of a folder, by name without extension. Their order is the same on every machine, because
    /// the order of the clips affects matches.</summary>
    IEnumerable<KeyValuePair<string, string>> ReadTexts(string folder) =>
        Directory.EnumerateFiles(Path.Combine(Folder, folder)).Order(StringComparer.Ordinal)
            .Select(file => KeyValuePair.Create(Path.GetFileNameWithoutExtension(file), File.ReadAllText(file)));

    /// <summary>Returns a checksum of names and texts that is the same for all kinds of line endings.</summary>
    internal static ulong GetChecksum(IEnumerable<KeyValuePair<string, string>> files)
    {
        using IncrementalHash hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        foreach (var (name, text) in files) hash.AppendData(Encoding.UTF8.GetBytes($"{name}\0{text.Replace("\r", "")}\0"));
        return BinaryPrimitives.ReadUInt64LittleEndian(hash.GetHashAndReset());
    }

    /// <summary>Creates a team from a squad file. `squadFile`: its path, or the name of one of the game's squads.</summary>
    public TeamData LineUp(string squadFile)
    {
        string path = FindSquad(squadFile, Folder) ?? throw new FileNotFoundException($"There is no squad \"{squadFile}\".");
        Squad squad = Squad.Parse(File.ReadAllText(path));
        string formation = File.ReadAllText(Path.Combine(Folder, "formations", squad.Formation + ".txt"));
        return squad.CreateLineUp(Tables, Formation.Parse(Tables, formation));
    }

    /// <summary>Returns the path of a squad file. `name`: its path, or the name of one of the game's squads. `null`: not
    /// found.</summary>
    public static string? FindSquad(string name, string? folder = null) =>
        new[] { name, Path.Combine(folder ?? FindFolder(), "squads", name + ".txt") }.FirstOrDefault(File.Exists);

    public static IEnumerable<string> GetSquadNames() =>
        Directory.EnumerateFiles(Path.Combine(FindFolder(), "squads")).Select(Path.GetFileNameWithoutExtension).Order()!;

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
