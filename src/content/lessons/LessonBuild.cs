using System.Globalization;
using System.Xml.Linq;
using Simulation;

namespace Content;

/// <summary>Builds the lessons: copies each script, and writes the situation in which each of its scenes starts. The `Place`
/// element of a scene positions only the players that matter; the others take up their positions in the formation. Coordinates
/// are metres from the centre spot, x towards the goal that the user attacks. With `SetPiece`, the scene starts with that
/// restart. Without `Clock`, nobody is positioned: the scene starts like a match, and the user controls the team `Side`. If a
/// recording of the scene exists as lessons/SCENE.txt, it is used instead of `Place`.</summary>
static class LessonBuild
{
    /// <summary>Output folder of the lessons.</summary>
    const string bundleFolder = "SceneFirstMatchPrefab";
    const double metre = 10000;
    /// <summary>Players that the scene does not name keep at least `minBallDistance` metres from the ball, and at most `maxX`
    /// metres from the halfway line.</summary>
    const double minBallDistance = 10, maxX = 40;
    const double goalLine = 52.5;

    public static IEnumerable<string> Sources(string content, string build) =>
        new[] { "lessons", "guides", "story" }.SelectMany(folder => Directory.EnumerateFiles(Path.Combine(content, folder), "*",
            SearchOption.AllDirectories))
            .Concat([TablesFile(build), FormationFile(content), typeof(InputRecord).Assembly.Location]);

    static string TablesFile(string build) => Path.Combine(build, Config.Table.FileName);
    static string FormationFile(string content) => Path.Combine(content, "formations", "4-4-2.txt");

    public static void Run(string content, string build)
    {
        Faults faults = new();
        using FileStream file = File.OpenRead(TablesFile(build));
        Config.Table tables = Config.Table.Read(file);
        FormationEntry[] formation = Formation.Parse(tables, File.ReadAllText(FormationFile(content)));
        // A lesson may have one script for each group of players. The name of the file then ends with the number of the group,
        // and the match uses the first group that has a player in the team.
        string[] branches = ["", .. (tables.GetCByVariable("BranchPlayerID")?.Value ?? "").Split('|')];
        string target = Path.Combine(build, bundleFolder);
        if (Directory.Exists(target)) Directory.Delete(target, true);
        Directory.CreateDirectory(target);
        foreach (string path in Directory.EnumerateFiles(Path.Combine(content, "lessons"), "*.xml").Order(StringComparer.Ordinal))
        {
            string name = Path.GetFileNameWithoutExtension(path);
            try
            {
                bool IsFor(string process) => process != "" && branches.Any(branch => process + branch == name);
                if (tables.MatchDefine.Find(row => IsFor(row.RecorderProcess)) is { } match)
                    Write(path, target, formation, match, faults);
                else faults.Add($"lessons/{name}.xml: no row of MatchDefine uses it.");
            }
            catch (Exception fault) when (fault is FormatException or ArgumentException or System.Xml.XmlException
                or KeyNotFoundException or InvalidDataException)
            {
                faults.Add($"lessons/{name}.xml: {fault.Message}");
            }
        }
        foreach (string dialogue in Directory.EnumerateFiles(Path.Combine(content, "story"), "talk.txt",
            SearchOption.AllDirectories))
        {
            try { new Engine.Dialogue().Read(File.ReadAllText(dialogue), Path.GetRelativePath(content, dialogue)); }
            catch (InvalidDataException fault) { faults.Add(fault.Message); }
        }
        faults.ThrowIfAny();
        Copy(Path.Combine(content, "guides"), Path.Combine(build, "guideprefab"));
        Copy(Path.Combine(content, "story"), Path.Combine(build, "story"));
    }

    /// <summary>Copies a lesson, and writes the starting situation of each of its scenes.</summary>
    static void Write(string path, string target, FormationEntry[] formation, Config.MatchDefineDefine match, Faults faults)
    {
        string name = Path.GetFileNameWithoutExtension(path);
        XElement[] records = [.. XDocument.Load(path).Root!.Elements("Record")];
        HashSet<string> scenes = [.. records.Select(record => (string?)record.Attribute("ID") ?? "")];
        foreach (XElement record in records)
        {
            string scene = (string?)record.Attribute("ID") ?? "", next = (string?)record.Attribute("NextID") ?? "";
            faults.Expect(next is "" or "NextPhase" || scenes.Contains(next),
                $"lessons/{name}.xml, {scene}: there is no scene \"{next}\".");
            foreach (XElement element in record.Descendants())
                CheckEvent(element, $"lessons/{name}.xml, {scene}", scenes, faults);
            string output = Path.Combine(target, scene + ".txt");
            faults.Expect(!File.Exists(output), $"lessons/{name}.xml: there are two scenes \"{scene}\".");
            // Lessons and scenes are looked up by name only, ignoring case.
            faults.Expect(!scene.Equals(name, StringComparison.OrdinalIgnoreCase),
                $"lessons/{name}.xml: a scene must not have the name of its lesson.");
            using FileStream to = File.Create(output);
            string recording = Path.Combine(Path.GetDirectoryName(path)!, scene + ".txt");
            XElement position = record.Element("Place") ?? throw new FormatException($"{scene} has no Place");
            InputRecord start = File.Exists(recording) ? ReadRecording(recording, match)
                : position.Attribute("Clock") == null ? new() { Side = (int?)position.Attribute("Side") ?? 0 }
                : StartSituation(position, scene, formation, match);
            start.Write(to);
        }
        File.Copy(path, Path.Combine(target, name + ".xml"));
    }

    /// <summary>Reports events at which the match would stop forever.</summary>
    static void CheckEvent(XElement element, string where, HashSet<string> scenes, Faults faults)
    {
        if ((string?)element.Attribute("PlayRate") is { } rate)
            faults.Expect(double.TryParse(rate, CultureInfo.InvariantCulture, out double playRate) && playRate > 0,
                $"{where}: PlayRate is \"{rate}\", but must be a number above 0.");
        if ((string?)element.Attribute("Name") == "TeamChoice")
            faults.Expect(((string?)element.Attribute("Choice"))?.Split('|') is [var own, var other] && scenes.Contains(own)
                && scenes.Contains(other), $"{where}: the Choice of a TeamChoice must name two scenes.");
    }

    static void Copy(string from, string to)
    {
        if (Directory.Exists(to)) Directory.Delete(to, true);
        foreach (string file in Directory.EnumerateFiles(from, "*", SearchOption.AllDirectories))
        {
            string copy = Path.Combine(to, Path.GetRelativePath(from, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy);
        }
    }

    static InputRecord ReadRecording(string file, Config.MatchDefineDefine match) =>
        InputRecord.Read(File.ReadAllBytes(file), match.Player_1P.Count + match.Player_2P.Count);

    static InputRecord StartSituation(XElement element, string scene, FormationEntry[] formation, Config.MatchDefineDefine match)
    {
        string Read(string name) =>
            (string?)element.Attribute(name) ?? throw new FormatException($"the Place of {scene} lacks the attribute {name}");
        int speed = 5400 / match.MatchTimeNormal;
        string[] clock = Read("Clock").Split(':');
        int clockSeconds = int.Parse(clock[0], CultureInfo.InvariantCulture) * 60
            + int.Parse(clock[1], CultureInfo.InvariantCulture);
        int holder = int.Parse(Read("Holder"), CultureInfo.InvariantCulture);
        bool opponentsHold = (string?)element.Attribute("Theirs") == "1";
        (double X, double Y) ball = ParsePoint(Read("Ball"));
        // Teams change ends at half-time, but scenes are always written towards the goal that the user attacks.
        double scale = clockSeconds < 45 * 60 ? metre : -metre;
        List<FixVector3> positions = [];
        for (int side = 0; side < 2; side++)
        {
            var named = Read(side == 0 ? "Own" : "Other").Split(' ', StringSplitOptions.RemoveEmptyEntries)
                .Select(entry => entry.Split(':')).ToDictionary(entry => int.Parse(entry[0], CultureInfo.InvariantCulture),
                    entry => ParsePoint(entry[1]));
            List<int> numbers = side == 0 ? match.Player_1P : match.Player_2P;
            if (named.Keys.Except(numbers).ToArray() is [var missing, ..])
                throw new FormatException($"{scene} positions player {missing}, who is not in the match");
            foreach (int number in numbers)
            {
                (double x, double y) = named.TryGetValue(number, out var own) ? own
                    : FormationPosition(formation[number - 1], side, ball);
                positions.Add(new((long)(x * scale), (long)(y * scale), 0));
            }
        }
        return new()
        {
            // The same random numbers in every build.
            RandomState = scene.Aggregate(17u, (sum, letter) => sum * 31 + letter) | 1,
            AiLevel = SFix.Parse((string?)element.Attribute("Level") ?? "0.4"),
            Ball = new((long)(ball.X * scale), (long)(ball.Y * scale), 0),
            Holder = holder + (opponentsHold ? GameDefines.kPlayerNum : 0),
            SetPiece = Enum.Parse<SetPieceType>((string?)element.Attribute("SetPiece") ?? nameof(SetPieceType.None)),
            // Rounded down to a whole step of 10 ms: periodic events only happen at such times.
            Clock = (ulong)(clockSeconds * 1000L / speed / 10 * 10), Positions = [.. positions],
        };
    }

    static (double X, double Y) ParsePoint(string text) => text.Split(',') is [var x, var y]
        ? (Number.Parse(x), Number.Parse(y)) : throw new FormatException($"\"{text}\" is not a position");

    /// <summary>Position in the formation, which moves with the ball without losing its shape.</summary>
    static (double X, double Y) FormationPosition(FormationEntry slot, int side, (double X, double Y) ball)
    {
        int forward = side == 0 ? 1 : -1;
        if (slot.role == PlayerRole.GK) return GoalkeeperPosition(-forward * goalLine, ball);
        double x = ball.X * 0.6 + forward * (float)slot.position.x * 24, y = ball.Y * 0.3 + forward * (float)slot.position.y * 26;
        x = Math.Clamp(x, -maxX, maxX);
        double distance = Math.Sqrt((x - ball.X) * (x - ball.X) + (y - ball.Y) * (y - ball.Y));
        if (distance >= minBallDistance) return (x, y);
        return (x - forward * (minBallDistance - distance), y + Math.Sign(y - ball.Y) * (minBallDistance - distance));
    }

    /// <summary>Position of a goalkeeper: between his goal and the ball, and farther out the farther away the ball is.</summary>
    static (double X, double Y) GoalkeeperPosition(double line, (double X, double Y) ball)
    {
        const double minDistance = 1, perMetre = 0.06;
        double x = ball.X - line, distance = Math.Max(1, Math.Sqrt(x * x + ball.Y * ball.Y)),
            ahead = minDistance + perMetre * distance;
        return (line + x / distance * ahead, ball.Y / distance * ahead);
    }
}
