/*
 * Turns table rows and the texts of formations and squads into Lua files that each return one
 * table. `Write` empties the folder, then hands the entries of each file to its local function
 * `Save`; helpers such as `Stage`, `Zone` and `SquadOf` return one entry as text, without the
 * comma that `Save` adds. Entries with a key in brackets are found by that key. Those without any
 * key, in `Honours` and `Grounds`, are numbered by Lua, so their sort order is part of the data.
 * Fractions are written with the invariant culture, because a decimal comma would split one value
 * into two.
 */
using System.Drawing;
using System.Globalization;
using System.Text;
using Simulation;

namespace Content;

/// <summary>Exports roles, formations, squads and other table data as Lua scripts, so that menus and match use the same
/// data.</summary>
static class ScriptData
{
    public static void Write(Config.Table table, IReadOnlyDictionary<string, string> formations,
        IReadOnlyDictionary<string, string> squads, string folder)
    {
        // Removes scripts from earlier builds, including those whose name is no longer written
        // below.
        if (Directory.Exists(folder)) Directory.Delete(folder, true);
        Directory.CreateDirectory(folder);
        Save("Roles", table.PlayerRole.OrderBy(row => row.ID).Select(Role));
        Save("Stages", table.QualifyMatchStage.OrderBy(row => row.ID).Select(Stage));
        Save("Formations", formations.Select(file => Formation(table, file.Key, file.Value)));
        Save("Squads", squads.Values.Select(text => SquadOf(Squad.Parse(text))));
        Save("Styles", table.TeamTactic.OrderBy(row => row.ID).Select(row => Style(table, row)));
        Save("Shapes", Choices(table, firstFormation).Select(row => $"[\"{row.Pic}\"] = {Choice(table, row)}"));
        Save("Moves", table.CoachTacticRoutine.OrderBy(row => row.ID).Select(row => Move(table, row)));
        // The ID without its last digit is the group: rows 20 to 29 all go under key 2.
        Save("Captains", table.FirstMatchPlayer.GroupBy(row => row.ID / 10).Select(Captains));
        Save("Certificates", table.Certificate.OrderBy(row => row.Type).Select(row =>
            $"[{row.Type}] = {{ sessions = {row.Number}, does = \"{row.NormalDesc}\", keeper = \"{row.GoalKeeperDesc}\" }}"));
        Save("Ranks", table.PlayerTechList.OrderBy(row => row.ID).Select(row => $"[{row.ID}] = {row.Quality}"));
        Save("Honours", table.ClubHonour.OrderBy(row => row.SortType).Select(Honour));
        Save("Grounds", table.PlayerTrainingPhase.OrderBy(row => row.AverageLevel)
            .Select(row => row.AverageLevel.ToString(CultureInfo.InvariantCulture)));
        Save("Gains", [$"own = {Percent("RealMatchClubBuff")}", $"league = {Percent("RealMatchLeagueBuff")}"]);
        // The value holds two parts separated by a bar: "3|0" would give won = 3 and lost = 0.
        string[] forfeitScore = table.GetCByVariable("ConcedeFailure")!.Value.Split('|');
        Save("GivenUp", [$"won = {forfeitScore[0]}", $"lost = {forfeitScore[1]}"]);
        Save("Zones", table.TeamTacticRoutineGroup.OrderBy(row => row.ID).Select(row => Zone(table, row)));

        // Integer division drops the rest: a constant of 1250 gives 12.
        int Percent(string constant) => int.Parse(table.GetCByVariable(constant)!.Value, CultureInfo.InvariantCulture) / 100;

        // Lua allows a comma after the last entry, so every entry can be treated the same way.
        void Save(string name, IEnumerable<string> entries) =>
            File.WriteAllText(Path.Combine(folder, name + ".lua"),
                "-- Made from the texts in content/.\nreturn {\n" + string.Concat(entries.Select(entry => "    " + entry + ",\n"))
                    + "}\n");
    }

    /// <summary>First IDs of formations and of coaches' moves in `TeamStrategy`, and how many IDs are reserved for each
    /// kind.</summary>
    const int firstFormation = 11, firstMove = 21, idsPerKind = 10;

    /// <summary>
    /// Covers ten IDs from `first`: 11 to 20 for formations, 21 to 30 for moves. A row outside its
    /// range is left out.
    /// </summary>
    static IEnumerable<Config.TeamStrategyDefine> Choices(Config.Table table, int first) =>
        table.TeamStrategy.Where(row => row.ID >= first && row.ID < first + idsPerKind).OrderBy(row => row.ID);

    /// <summary>Returns a Lua table with the row's ID and the name of the tactic that it counters.</summary>
    static string Choice(Config.Table table, Config.TeamStrategyDefine row, string extraFields = "") =>
        $"{{ row = {row.ID}, answers = \"{table.GetTeamStrategyByID(row.SubType)!.Pic}\"{extraFields} }}";

    static string Style(Config.Table table, Config.TeamTacticDefine row)
    {
        // The key of the entry is the tactic's own ID, while `row` inside it is the ID of the
        // strategy that the tactic points to.
        Config.TeamStrategyDefine choice = table.GetTeamStrategyByID(row.StrategyID)!;
        return $"[{row.ID}] = " + Choice(table, choice,
            $", name = \"{row.FormationName}\", how = \"{row.Desc}\", gives = \"{choice.Text}\"");
    }

    /// <summary>Returns a Lua table of a coach's signature move: the roles that should play in it, the skill that perfects it,
    /// and how many completed tasks unlock the coach.</summary>
    static string Move(Config.Table table, Config.CoachTacticRoutineDefine row)
    {
        // The entry's key is the move, not the coach's row. Only the first move in the list is
        // exported.
        int move = row.CoachTacticRoutine[0];
        Config.TeamTacticRoutineGroupDefine group = table.GetTeamTacticRoutineGroupByID(move)!;
        // Each of the four requirements is a list, of which only the first role is used; an empty
        // one would stop the export.
        int[] roles = [row.RoleRequire1[0], row.RoleRequire2[0], row.RoleRequire3[0], row.RoleRequire4[0]];
        // Move and strategy are linked only by text: `Pic` must equal the group's name, and
        // `First` throws if no row from 21 to 30 does. The coach's number is the row ID without
        // its last four digits, so 30002 belongs to coach 3.
        return $"[{move}] = " + Choice(table, Choices(table, firstMove).First(choice => choice.Pic == group.Name),
            $", coach = {row.ID / 10000}, roles = {List(roles)}, skill = {row.SkillRequire1}, tasks = {group.Difficult}");
    }

    static string Captains(IGrouping<int, Config.FirstMatchPlayerDefine> captains) =>
        $"[{captains.Key}] = {{ " + string.Concat(captains.OrderBy(row => row.ID).Select(row =>
            $"{{ no = {row.PlayerID}, strength = {row.BaseStat}, leads = \"{row.SkillName}\", how = \"{row.SkillDesc}\" }}, "))
        + "}";

    static string Honour(Config.ClubHonourDefine row) =>
        $"{{ id = {row.ID}, name = \"{row.HonourName}\", how = \"{row.Desc}\" }}";

    /// <summary>Returns the zone in which a move can start: rectangles in metres from the centre spot, x towards the attacked
    /// goal, merged into as few as possible.</summary>
    static string Zone(Config.Table table, Config.TeamTacticRoutineGroupDefine row)
    {
        Config.MatchDefineDefine pitch = table.GetMatchDefineByID(1)!;
        // The zone comes from the group's first routine, whose fifth step value is the ID of an
        // area made of tiles.
        Config.TeamTacticRoutineDefine move = table.GetTeamTacticRoutineByID(row.RoutineID[0])!;
        List<Rectangle> parts =
            [.. table.GetPlayfieldAreaDefineByID(move.Step[4])!.Area.Select(id => table.GetPlayfieldAreaByID(id)!)
            .Select(tile => new Rectangle(tile.StartX, tile.StartY, tile.Width, tile.Height))];
        // First merge neighbours of equal height, then those of equal width.
        MergeWhere((a, b) => a.Top == b.Top && a.Height == b.Height && a.Right == b.Left);
        // Needs the strips from the first pass: four tiles of 10 by 10 in a square become two of
        // 20 by 10, and here one of 20 by 20.
        MergeWhere((a, b) => a.Left == b.Left && a.Width == b.Width && a.Bottom == b.Top);
        // Tiles count from a corner, with their Y along `FieldWidth` and their X along
        // `FieldHeight`. Subtracting from half the size swaps and flips the axes, so `Bottom` and
        // `Right` give the smaller values, which come first. On a pitch of 100 by 60, a tile at X
        // 0, Y 10 with width 20 and height 15 becomes { 25, 10, 40, 30 }.
        return $"[{row.ID}] = {{ " + string.Concat(parts.Select(part => string.Create(CultureInfo.InvariantCulture,
            $"{{ {pitch.FieldWidth / 2f - part.Bottom}, {pitch.FieldHeight / 2f - part.Right}, "
            + $"{pitch.FieldWidth / 2f - part.Top}, {pitch.FieldHeight / 2f - part.Left} }}, "))) + "}";

        void MergeWhere(Func<Rectangle, Rectangle, bool> areAdjacent)
        {
            // Tries every ordered pair, because `areAdjacent` only accepts `a` before `b`. After a
            // merge the search starts again, as the larger rectangle may now fit one that was
            // already passed. It ends because each merge shortens the list.
            for (int i = 0; i < parts.Count; i++)
                for (int k = 0; k < parts.Count; k++)
                    if (i != k && areAdjacent(parts[i], parts[k]))
                    {
                        // Must come before the removal, which shifts the indices behind `k` and so
                        // may move `i`.
                        parts[i] = Rectangle.Union(parts[i], parts[k]);
                        parts.RemoveAt(k);
                        (i, k) = (-1, parts.Count);
                    }
        }
    }

    /// <summary>
    /// The fields in `rules` keep the names of the table's columns, so renaming one here also
    /// changes what scripts must read.
    /// </summary>
    static string Stage(Config.QualifyMatchStageDefine row) =>
        $"[{row.ID}] = {{ start = {List(row.StartTime)}, score = {List(row.InitScore)}, tasks = "
        + $"{List([row.Task_1, row.Task_2, row.Task_3])}, rules = {{ Difficult = {row.Difficult}, EndTime = {row.EndTime}, "
        + $"FinishCondition = {row.FinishCondition}, FinishParameter = {List(row.FinishParameter)}, "
        + $"BackCondition = {row.BackCondition}, BackParameter = {List(row.BackParameter)}, "
        + $"SkipCondition = {row.SkipCondition}, SkipParameter = {List(row.SkipParameter)}, SkipType = {row.SkipType} }} }}";

    static string Role(Config.PlayerRoleDefine row) =>
        $"[{row.ID}] = {{ name = \"{row.RoleAbbr}\", line = {row.RoleDefine}, fits = {List(row.RoleAdapt)} }}";

    static string Formation(Config.Table table, string file, string text)
    {
        // The file name without its extension is the key: "433.txt" becomes ["433"].
        StringBuilder slots = new($"[\"{Path.GetFileNameWithoutExtension(file)}\"] = {{");
        // Needs the namespace, because inside this class `Formation` means the method. The slots
        // keep the order in which they are parsed.
        foreach (FormationEntry slot in Simulation.Formation.Parse(table, text))
            slots.Append(CultureInfo.InvariantCulture,
                $" {{ role = {(int)slot.role}, line = {(int)slot.roleDefine}, x = {(float)slot.position.x:0.##}, y = "
                + $"{(float)slot.position.y:0.##} }},");
        return slots.Append(" }").ToString();
    }

    /// <summary>
    /// The entry is found by the club's ID, while the squad's own ID is only a field in it. Names
    /// of files play no part.
    /// </summary>
    static string SquadOf(Squad squad)
    {
        StringBuilder text =
            new($"[{squad.ClubId}] = {{ id = {squad.ID}, name = \"{squad.Name}\", crest = {squad.Crest}, shirts = "
                + $"{List(squad.Shirts)}, form = \"{squad.Formation}\", captain = {squad.Captain}, men = {{\n");
        // The values in `a` have no names: their position follows `SquadPlayer.Abilities`, so a
        // change of that order changes what scripts read.
        foreach (SquadPlayer player in squad.Players)
            text.Append(
                $"        {{ no = {player.No}, name = \"{player.Name}\", role = {(int)player.Role}, h = {player["Height"]}, b = "
                + $"{player["Build"]}, skin = {player["Skin"]}, head = {player["Head"]}, skill = {player.Skill}, ")
                .Append($"tech = {List(player.Techs)}, ")
                .Append($"a = {List(SquadPlayer.Abilities.Select(ability => player[ability]))} }},\n");
        return text.Append("    } }").ToString();
    }

    /// <summary>
    /// An empty sequence gives a valid empty Lua table.
    /// </summary>
    static string List(IEnumerable<int> numbers) => $"{{ {string.Join(", ", numbers)} }}";
}
