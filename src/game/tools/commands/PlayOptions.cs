using Simulation;

namespace Game;

/// <summary>The options of `./play match`.</summary>
sealed record PlayOptions
{
    public double Seconds { get; init; }
    public string? Picture { get; init; }
    /// <summary>`Series`: number of screenshots to take. `Every`: seconds between them.</summary>
    public int Series { get; init; }
    public double Every { get; init; }
    public bool Report { get; init; }
    public MatchSituation Situation { get; init; }
    /// <summary>Name of a skill, as the key of a text. The match begins shortly before a player uses it. If nobody does, another
    /// match is tried.</summary>
    public string Skill { get; init; } = "";
    /// <summary>Match time in seconds, instead of `Situation`.</summary>
    public double Time { get; init; }
    /// <summary>Seconds to wait after the situation or time has been reached.</summary>
    public double After { get; init; }
    public MatchSetup Setup { get; init; } = new();
    /// <summary>Strength of the computer in percent. 0: from the settings.</summary>
    public int Level { get; init; }
    /// <summary>Whether the computer plays both teams. `null`: depends on the other options.</summary>
    public bool? IsWatching { get; init; }
    public ECameraMove View { get; init; }
    /// <summary>Shows each player's intention above his head.</summary>
    public bool Notes { get; init; }
    public (int Width, int Height) Size { get; init; }
    public string[] Keys { get; init; } = [];

    /// <summary>Presses `Keys` and never releases them.</summary>
    public void HoldKeys()
    {
        foreach (string key in Keys) Input.Set("key:" + key, 1);
    }

    /// <summary>Parses the arguments. Returns `null`, after an error message, if they are invalid.</summary>
    public static PlayOptions? Read(string[] arguments)
    {
        CommandLine given = new("match", arguments);
        RecordedMatch? recording = null;
        if (given.Text("--again", File.Exists) is { } file && (recording = ReadRecording(file)) == null) return null;
        string? side = given.Text("--side", side => side is "0" or "1"), lesson = given.Text("--lesson", IsLesson);
        string? picture = given.Text("--picture");
        bool report = given.Has("--report");
        // Always the same match, so that screenshots and measurements show the effect of a change.
        MatchSetup setup = recording?.Setup ?? (picture != null || report ? new() { Seed = 1 } : new());
        // Read seconds first, because `MatchSituation` would accept a number, too.
        double time = given.Number("--at", 0.0);
        MatchSituation situation = given.Kind<MatchSituation>("--at");
        // At the beginning of a replay, a transition covers the screen.
        double delay = situation == MatchSituation.Replay ? 0.5 : 0;
        PlayOptions options = new()
        {
            Seconds = given.Number("--seconds", 0.0), Picture = picture,
            Series = picture == null ? 1 : given.Number("--series", 1), Every = given.Number("--every", 0.1), Report = report,
            Time = time, Situation = situation, After = given.Number("--after", delay),
            Skill = given.Text("--skill", name => IsSkill(name)
                || GameContent.Instance.Tables.TeamStrategySkill.Exists(row => row.Name == name)) ?? "",
            Setup = ReadSetup(given, setup, side, lesson) with { Recording = recording },
            Level = given.Number("--level", 0, percent => percent is >= 40 and <= 200),
            IsWatching = given.Has("--auto") || recording != null ? true : side != null || lesson != null ? false : null,
            View = given.Kind<ECameraMove>("--view"), Notes = given.Has("--notes"), Size = given.Size(),
            Keys = given.Keys("--hold"),
        };
        return given.IsValid() ? options : null;
    }

    static MatchSetup ReadSetup(CommandLine given, MatchSetup setup, string? side, string? lesson)
    {
        int playersPerTeam = given.Number("--men", 0, men => men is 3 or 5 or 11);
        return setup with
        {
            Seed = given.Number("--seed", setup.Seed),
            Home = given.Squad("--home", setup.Home),
            Away = given.Squad("--away", setup.Away),
            Tries = given.Text("--try", name => IsSkill(name) || IsEffect(name)) ?? setup.Tries,
            UserSide = side == null ? setup.UserSide : side[0] - '0',
            Define = lesson != null ? FindLesson(lesson)!.ID
                : playersPerTeam switch { 3 => 3, 5 => 4, 11 => 1, _ => setup.Define },
            IsTraining = lesson?.StartsWith("Drill", StringComparison.Ordinal) ?? setup.IsTraining,
            IsMoment = lesson != null ? lesson is "Moment" or "Lent" : setup.IsMoment,
        };
    }

    static Config.MatchDefineDefine? FindLesson(string name) =>
        GameContent.Instance.Tables.MatchDefine.Find(row => row.RecorderProcess == name);
    static bool IsLesson(string name) => FindLesson(name) != null;
    internal static IEnumerable<string> LessonNames =>
        GameContent.Instance.Tables.MatchDefine.Select(row => row.RecorderProcess).Where(name => name != "").Distinct();

    /// <summary>Players' skills and techniques.</summary>
    internal static IEnumerable<string> SkillNames => GameContent.Instance.Tables.PlayerSkillList.Select(row => row.Name)
        .Concat(GameContent.Instance.Tables.PlayerTechList.Select(row => row.Name));
    static bool IsSkill(string name) => SkillNames.Contains(name);
    static bool IsEffect(string name) => File.Exists(Path.Combine(GameContent.FindFolder(), "Effect", name + ".txt"));

    static RecordedMatch? ReadRecording(string file)
    {
        try { return RecordedMatch.Read(file); }
        catch (InvalidDataException fault)
        {
            Console.Error.WriteLine(fault.Message);
            return null;
        }
    }
}
