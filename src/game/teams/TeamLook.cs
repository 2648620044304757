using Simulation;

namespace Game;

/// <summary>Name, colour and crest of a team, as shown on panels.</summary>
public sealed class TeamLook
{
    /// <summary>Minimum brightness of a team's colour, since panels are dark. Colours darker than `black` turn grey when they are
    /// lightened, and need the higher minimum `minBrightnessOfBlack`. All from 0 to 1.</summary>
    const float minBrightness = 0.4f, minBrightnessOfBlack = 0.46f, black = 0.2f;

    public string Name { get; }
    /// <summary>Three-letter abbreviation for the scoreboard.</summary>
    public string Abbreviation { get; }
    /// <summary>Colour of the shirt, lightened if it is too dark for the panels.</summary>
    public Color Color { get; }
    public Texture? Crest { get; }

    /// <summary>`opponent`: the other team, if its look was created first. This team then gets a different
    /// abbreviation.</summary>
    public TeamLook(MatchSimulation match, TeamData team, TeamLook? opponent = null)
    {
        Name = team.Name;
        Abbreviation = Abbreviate(team.Name, opponent?.Abbreviation);
        Color = Lighten(team.ShirtColor);
        Crest = GetCrest(match, team);
    }

    /// <summary>Returns the first three letters of a name. If they are `taken`, replaces the third one by a later letter: two
    /// friends may both have kept the suggested name.</summary>
    static string Abbreviate(string name, string? taken)
    {
        string letters = new string([.. name.Where(char.IsLetterOrDigit)]).ToUpperInvariant();
        string first = string.Concat(letters.Take(3));
        return first != taken ? first
            : string.Concat(letters.Take(2).Append(letters.Skip(3).FirstOrDefault(letter => letter != letters[2], '2')));
    }

    /// <summary>Returns a text for each scorer, with the minutes of his goals.</summary>
    internal static IEnumerable<string> GetScorers(TeamData team) =>
        team.GoalPlayName.Zip(team.GoalTime, (name, time) => (Name: name, Minute: time.TrimEnd('"') + "'"))
            .GroupBy(goal => goal.Name)
            .Select(goals => $"{goals.Key.Replace("(", " (")} {string.Join(", ", goals.Select(goal => goal.Minute))}");

    /// <summary>Returns the crest of a team. `null`: there is none.</summary>
    public static Texture? GetCrest(MatchSimulation match, TeamData team) =>
        match.Tables.GetUserPicByID(team.Icon) is { } row ? PlayerKit.LoadCrest(row.Pic) : null;

    /// <summary>Returns the colour that stands for a shirt on panels. `shirtID`: a row of `TeamShirt`.</summary>
    public static Color ColorOf(int shirtID) =>
        Lighten(FloatColor.ColorFromList((GameContent.Instance.Tables.GetTeamShirtByID(shirtID)
        ?? GameContent.Instance.Tables.GetTeamShirtByID(1)!).BaseColor));

    /// <summary>Returns a shirt for each of two clubs, so that they can be told apart. `home` and `away`: the shirts that each
    /// club owns, as rows of `TeamShirt`.</summary>
    public static List<int> Meet(List<int> home, List<int> away)
    {
        var (first, second) = LuaFramework.MatchDataManager.CalculateTeamShirtType(home, away);
        return [first, second];
    }

    static Color Lighten(FloatColor colour)
    {
        Color shirt = new(colour.r, colour.g, colour.b, 1);
        float light = 0.3f * shirt.X + 0.59f * shirt.Y + 0.11f * shirt.Z;
        float minimum = MathF.Max(shirt.X, MathF.Max(shirt.Y, shirt.Z)) < black ? minBrightnessOfBlack : minBrightness;
        return light < minimum ? Vector4.Lerp(shirt, Vector4.One, (minimum - light) / (1 - light) * 0.9f) : shirt;
    }
}
