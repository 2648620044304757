using Simulation;

namespace Content;

/// <summary>Checks that formations and squads can be played.</summary>
static class SquadCheck
{
    public static FormationEntry[]? ReadFormation(Config.Table table, string location, string text, Faults faults)
    {
        if (Try(() => Simulation.Formation.Parse(table, text), location, faults) is not { } formation) return null;
        faults.Expect(formation.Length == TeamData.SlotCount, $"{location}: {formation.Length} slots for eleven players");
        faults.Expect(formation.Count(slot => slot.role == PlayerRole.GK) == 1 && formation[0].role == PlayerRole.GK,
            $"{location}: the first slot, and no other, must be the goalkeeper");
        foreach (FormationEntry slot in formation)
            faults.Expect(SFix.Abs(slot.position.x) <= 1 && SFix.Abs(slot.position.y) <= new SFix(3, 4),
                $"{location}: {slot.role} stands outside the pitch");
        return formation;
    }

    public static Squad? ReadSquad(Config.Table table, string location, string text, List<FormationEntry[]> formations,
        Faults faults)
    {
        if (Try(() => Simulation.Squad.Parse(text), location, faults) is not { } squad) return null;
        int before = faults.All.Count;
        Try(() =>
        {
            faults.Expect(table.Club.Exists(row => row.ID == squad.ClubId), $"{location}: there is no club {squad.ClubId}");
            faults.Expect(table.UserPic.Exists(row => row.ID == squad.Crest), $"{location}: there is no crest {squad.Crest}");
            faults.Expect(squad.Shirts.Length >= 3, $"{location}: a squad needs at least three shirts");
            foreach (int shirt in squad.Shirts)
                faults.Expect(table.TeamShirt.Exists(row => row.ID == shirt), $"{location}: there is no shirt {shirt}");
            foreach (SquadPlayer player in squad.Players) CheckPlayer(table, $"{location}, {player.Name}", player, faults);
            foreach (var duplicates in squad.Players.GroupBy(player => player.No).Where(group => group.Count() > 1))
                faults.Add($"{location}: {string.Join(" and ", duplicates.Select(player => player.Name))} "
                    + $"wear number {duplicates.Key}");
            return squad;
        }, location, faults);
        if (faults.All.Count == before)
            foreach (FormationEntry[] formation in formations) Try(() => squad.CreateLineUp(table, formation), location, faults);
        return squad;
    }

    static void CheckPlayer(Config.Table table, string location, SquadPlayer player, Faults faults)
    {
        faults.Expect(player.No is >= 1 and <= 99, $"{location}: the shirt number is not between 1 and 99");
        faults.Expect(player.Skill == 0 || table.PlayerSkillList.Exists(row => row.ID == player.Skill),
            $"{location}: there is no skill {player.Skill}");
        foreach (int tech in player.Techs)
            faults.Expect(table.PlayerTechList.Exists(row => row.ID == tech), $"{location}: there is no technique {tech}");
        foreach (string ability in SquadPlayer.Abilities)
            faults.Expect(player[ability] is >= 1 and <= 99, $"{location}: {ability} is not between 1 and 99");
        // Slower players never reach sprinting speed with the ball.
        faults.Expect(player["Pace"] >= 55, $"{location}: Pace is below 55");
        faults.Expect(player["Height"] is >= 165 and <= 200, $"{location}: Height is not between 165 and 200");
        faults.Expect(player["Build"] is >= -3 and <= 6, $"{location}: Build is not between -3 and 6");
        faults.Expect(player["Skin"] is >= 1 and <= 6, $"{location}: Skin is not between 1 and 6");
        faults.Expect(player["Head"] is >= 1 and <= 6, $"{location}: Head is not between 1 and 6");
    }

    static T? Try<T>(Func<T> read, string location, Faults faults) where T : class
    {
        try
        {
            return read();
        }
        catch (Exception fault) when (fault is FormatException or ArgumentException or KeyNotFoundException
            or IndexOutOfRangeException or NullReferenceException)
        {
            faults.Add($"{location}: {fault.Message}");
            return null;
        }
    }
}
