using Simulation;
using SkiaSharp;

namespace Content;

/// <summary>Builds kits and what is printed on them: numbers, names and crests.</summary>
static class KitBuild
{
    public static IEnumerable<string> Sources(string content) =>
    [
        .. Directory.EnumerateFiles(Path.Combine(content, "kits")), .. SquadFiles(content), .. ExtrasBuild.Sources(content),
        StrokeFont.SourceFile(content), ShirtTable(content),
    ];

    static IEnumerable<string> SquadFiles(string content) => Directory.EnumerateFiles(Path.Combine(content, "squads"));
    static string ShirtTable(string content) => Path.Combine(content, "tables", "TeamShirt.txt");

    public static void Run(string content, string build)
    {
        string models = Path.Combine(build, "PlayerModel");
        StrokeFont letters = new(content);
        string[][] rows = [.. ContentFiles.ReadWords(Path.Combine(content, "kits", "kits.txt"))];
        Kit[] kits = [.. rows[1..].Select(row => new Kit(rows[0], row, letters))];
        CheckKits(ShirtTable(content), [.. kits.Select(kit => kit.Name), .. ExtrasBuild.Shirts(content)]);
        Faults.RunAll(
        [
            .. kits.Select(kit => (Action)(() => kit.Write(Path.Combine(models, "Shirt")))),
            () => KitPrints.WriteNumbers(letters, Path.Combine(models, "Number", "Low")),
            () =>
            {
                for (int i = 1; i < 100; i++) KitPrints.WriteNumber(letters, i, Path.Combine(models, "Number", "High"), 256);
            },
            () => KitPrints.WriteAlphabet(letters, Path.Combine(models, "letters")),
            .. Crests(content, letters, kits, Path.Combine(models, "Logo_n"), Path.Combine(build, "ui", "CrestAtlasAl")),
        ]);
    }

    /// <summary>Returns one action for each image of a crest: small ones for the shirts, larger ones for the menus. The first
    /// crest is for clubs without one of their own.</summary>
    static IEnumerable<Action> Crests(string content, StrokeFont letters, Kit[] kits, string onShirts, string inMenus)
    {
        // Several squads may have the same crest. Its letter and colour are then those of the first squad.
        Dictionary<int, Squad> clubs = SquadFiles(content).Order().Select(File.ReadAllText).Select(Squad.Parse)
            .DistinctBy(squad => squad.Crest).ToDictionary(squad => squad.Crest);
        string[][] rows = ReadShirts(ShirtTable(content));
        int look = Array.IndexOf(rows[0], "ShirtType");
        // Shirts that were painted by hand are not in kits.txt, so their crest takes its colour from the first kit.
        Dictionary<int, SKColor> shirts = rows[1..].ToDictionary(row => int.Parse(row[0]),
            row => (Array.Find(kits, kit => kit.Name == row[look]) ?? kits[0]).Color("shirt"));
        for (int i = 0; i <= clubs.Keys.Max(); i++)
        {
            int kind = i;
            string name = kind == 0 ? "default" : $"crest_{kind:00}";
            Squad? club = clubs.GetValueOrDefault(kind);
            string sign = club?.Name[..1] ?? "V";
            SKColor shirt = shirts[club?.Shirts[0] ?? 1];
            yield return () => KitPrints.WriteCrest(letters, name, kind, sign, shirt, onShirts, 128);
            yield return () => KitPrints.WriteCrest(letters, name, kind, sign, shirt, inMenus, 256);
        }
        yield return () => KitPrints.WriteCrest(letters, "club_2113", 0, "V", shirts[1], inMenus, 256);
    }

    /// <summary>Reports the shirts of a table for which there is no kit.</summary>
    internal static void CheckKits(string table, HashSet<string> kits)
    {
        Faults faults = new();
        string[][] rows = ReadShirts(table);
        foreach (string column in (string[])["ShirtType", "KeeperType"])
            foreach (string kit in rows[1..].Select(row => row[Array.IndexOf(rows[0], column)]).Distinct())
                faults.Expect(kits.Contains(kit), $"tables/TeamShirt.txt: kits/kits.txt has no {kit}");
        faults.ThrowIfAny();
    }

    /// <summary>The rows of the table. The first one has the column names.</summary>
    static string[][] ReadShirts(string table) => [.. ContentFiles.ReadWords(table).Where(words => words[0] != "every")];
}
