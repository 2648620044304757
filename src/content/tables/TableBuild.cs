using Simulation;

namespace Content;

/// <summary>Builds the tables, skills, formations and squads.</summary>
static class TableBuild
{
    public static IEnumerable<string> Sources(string content) =>
        new[] { "tables", "skills", "formations", "squads" }
            .SelectMany(folder => Directory.EnumerateFiles(Path.Combine(content, folder)))
            .Append(typeof(Config.Table).Assembly.Location);

    public static void Run(string content, string build)
    {
        var faults = new Faults();
        Config.Table table = ReadTables(Files(content, "tables"), faults);
        faults.ThrowIfAny();
        TableCheck.Check(table, faults);
        faults.ThrowIfAny();
        try
        {
            table.Index();
        }
        catch (InvalidDataException fault)
        {
            throw new ContentException(fault.Message);
        }

        Dictionary<string, string> skills = Files(content, "skills"), formations = Files(content, "formations"),
            squads = Files(content, "squads");
        SkillCheck.Check(table, skills, faults);
        List<FormationEntry[]> slots = [];
        foreach ((string name, string text) in formations)
            if (SquadCheck.ReadFormation(table, $"formations/{name}", text, faults) is { } formation) slots.Add(formation);
        faults.ThrowIfAny();
        Dictionary<int, string> players = [], clubs = [];
        foreach ((string name, string text) in squads)
        {
            if (SquadCheck.ReadSquad(table, $"squads/{name}", text, slots, faults) is not { } squad) continue;
            faults.Expect(clubs.TryAdd(squad.ClubId, name),
                $"squads/{name}: squads/{clubs[squad.ClubId]} already belongs to club {squad.ClubId}; "
                + "add a row to tables/Club for a new club");
            int duplicate = squad.Players.Select(player => squad.ID + player.No).FirstOrDefault(id => !players.TryAdd(id, name));
            if (duplicate != 0)
                faults.Add($"squads/{name}: squads/{players[duplicate]} already has a player {duplicate}; change the ID");
        }
        faults.ThrowIfAny();

        string tables = Path.Combine(build, Config.Table.FileName);
        Directory.CreateDirectory(Path.GetDirectoryName(tables)!);
        using (FileStream file = File.Create(tables)) Config.TableDataWriter.Write(table, file);
        Write(build, "configxml", skills);
        Write(build, "formations", formations);
        Write(build, "squads", squads);
        ScriptData.Write(table, formations, squads, Path.Combine(build, "scripts"));
        int rows = Config.TableSchema.Tables.Sum(schema => schema.RowsOf(table).Count);
        Console.WriteLine($"{rows} rows in tables, {skills.Count} skills, {squads.Count} squads");
    }

    /// <summary>Reads the tables from their texts, by file name. A table without a file is empty.</summary>
    public static Config.Table ReadTables(IReadOnlyDictionary<string, string> texts, Faults faults)
    {
        var table = new Config.Table();
        foreach ((string file, string text) in texts)
        {
            string name = Path.GetFileNameWithoutExtension(file);
            Config.TableSchema? schema = Config.TableSchema.Tables.FirstOrDefault(schema => schema.Name == name);
            if (schema == null) faults.Add($"tables/{file}: the game has no such table");
            else TableText.Read(table, schema, text, faults);
        }
        PropertyRows.Add(table);
        return table;
    }

    static Dictionary<string, string> Files(string content, string folder) =>
        Directory.EnumerateFiles(Path.Combine(content, folder)).Order(StringComparer.Ordinal)
            .ToDictionary(file => Path.GetFileName(file), File.ReadAllText);

    static void Write(string build, string folder, Dictionary<string, string> files)
    {
        string target = Path.Combine(build, folder);
        if (Directory.Exists(target)) Directory.Delete(target, true);
        Directory.CreateDirectory(target);
        foreach ((string name, string text) in files) File.WriteAllText(Path.Combine(target, name), text);
    }
}
