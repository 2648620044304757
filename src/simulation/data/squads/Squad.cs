using System.Globalization;

namespace Simulation;

/// <summary>A club and its players, as listed in content/squads. Every line-up made from it has its own `PlayerData`
/// objects.</summary>
public sealed class Squad
{
    readonly Dictionary<string, string> properties = [];
    string[] columns = [];

    public readonly List<SquadPlayer> Players = [];

    public int ID => int.Parse(properties["ID"], CultureInfo.InvariantCulture);
    public string Name => properties["Name"];
    public int Crest => int.Parse(properties["Crest"], CultureInfo.InvariantCulture);
    public int ClubId => int.Parse(properties["Club"], CultureInfo.InvariantCulture);
    /// <summary>The captain's shirt number.</summary>
    public int Captain => int.Parse(properties["Captain"], CultureInfo.InvariantCulture);
    public int[] Shirts => Numbers(properties["Shirts"]);
    /// <summary>Name of the club's preferred formation.</summary>
    public string Formation => properties.GetValueOrDefault("Formation", "4-4-2");

    public static Squad Parse(string text)
    {
        var squad = new Squad();
        foreach ((int number, string[] words) in WordLines.Read(text))
        {
            if (squad.columns.Length > 0)
            {
                if (words.Length != squad.columns.Length)
                    throw new FormatException($"Line {number} has {words.Length} values for {squad.columns.Length} columns.");
                squad.Players.Add(new SquadPlayer(squad.columns.Zip(words).ToDictionary()));
            }
            else if (words[0] == nameof(SquadPlayer.No)) squad.columns = words;
            else if (words.Length == 2) squad.properties.Add(words[0], words[1]);
            else throw new FormatException($"Line {number} must have a name and its value.");
        }
        return squad;
    }

    /// <summary>Returns a copy with all abilities raised by `points`.</summary>
    public Squad WithRaisedAbilities(int points)
    {
        var squad = new Squad { columns = columns };
        foreach (var (name, value) in properties) squad.properties.Add(name, value);
        squad.Players.AddRange(Players.Select(player => player.WithRaisedAbilities(points)));
        return squad;
    }

    /// <summary>Creates a line-up: fills every slot with the most suitable player, the first one listed if several suit
    /// equally.</summary>
    public TeamData CreateLineUp(Config.Table tables, IReadOnlyList<FormationEntry> formation)
    {
        var chosen = new SquadPlayer?[formation.Count];
        List<SquadPlayer> available = [.. Players];
        for (int minSuitability = 3; minSuitability >= 0; minSuitability--)
            for (int slot = 0; slot < chosen.Length; slot++)
            {
                if (chosen[slot] != null) continue;
                chosen[slot] = available.Find(player => GetSuitability(tables, player.Role, formation[slot]) >= minSuitability);
                if (chosen[slot] != null) available.Remove(chosen[slot]!);
            }

        int[] corners = Numbers(properties["Corners"]);
        var team = new TeamData(tables, ID)
        {
            Name = Name,
            Icon = Crest,
            TeamPower = 100000,
            TeamPowerServerInGame = 0,
            LeaderDatabaseID = PlayerID("Captain"),
            PenaltyPlayerDatabaseID = PlayerID("Penalty"),
            FreeKickPlayerDatabaseID = PlayerID("FreeKick"),
            LeftCornerPlayerDatabaseID = ID + corners[0],
            RightCornerPlayerDatabaseID = ID + corners[1],
        };
        team.SetTeamShirtPool(Shirts);
        // Players who dribble stay on their wing instead of drifting to the centre.
        team.GetTactics().TacticParams.SetFix(nameof(TeamTacticParam.DribbleCenterMagnet), SFix.kZero);
        for (int slot = 0; slot < chosen.Length; slot++)
        {
            team.SetFormationEntry(slot, formation[slot]);
            team.playerData.Add(chosen[slot]!.CreatePlayer(tables, ID + chosen[slot]!.No, ClubId, formation[slot], slot));
        }
        return team;
    }

    /// <summary>Returns how well a player of this role suits a slot: 3 if it is his own role, 2 if he also plays it well, 1 if it
    /// is in the same line of the team, 0 for all others. -1: not at all, because only one of the two is a goalkeeper.</summary>
    static int GetSuitability(Config.Table tables, PlayerRole role, FormationEntry slot)
    {
        if (role == slot.role) return 3;
        if (role == PlayerRole.GK || slot.role == PlayerRole.GK) return -1;
        Config.PlayerRoleDefine row = tables.GetPlayerRoleByID((int)role)!;
        return row.RoleAdapt.Contains((int)slot.role) ? 2 : row.RoleDefine == (int)slot.roleDefine ? 1 : 0;
    }

    int PlayerID(string property) => ID + int.Parse(properties[property], CultureInfo.InvariantCulture);

    static int[] Numbers(string list) => [.. list.Split(',').Select(int.Parse)];
}
