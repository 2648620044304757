using System.Globalization;
using System.Text;
using Simulation;

namespace Content;

/// Roles, formations, squads and the ends of matches once more as scripts, so that the menus read what the match reads.
static class ScriptData
{
    public static void Write(Config.Table table, IReadOnlyDictionary<string, string> formations, IReadOnlyDictionary<string, string> squads, string folder)
    {
        Directory.CreateDirectory(folder);
        File.WriteAllText(Path.Combine(folder, "Roles.lua"), Script(table.PlayerRole.OrderBy(row => row.ID).Select(Role)));
        File.WriteAllText(Path.Combine(folder, "Stages.lua"), Script(table.QualifyMatchStage.OrderBy(row => row.ID).Select(Stage)));
        File.WriteAllText(Path.Combine(folder, "Formations.lua"), Script(formations.Select(file => Formation(table, file.Key, file.Value))));
        File.WriteAllText(Path.Combine(folder, "Squads.lua"), Script(squads.Values.Select(text => SquadOf(table, Squad.Parse(text)))));
    }

    static string Stage(Config.QualifyMatchStageDefine row) =>
        $"[{row.ID}] = {{ start = {List(row.StartTime)}, score = {List(row.InitScore)}, tasks = {List([row.Task_1, row.Task_2, row.Task_3])} }}";

    static string Script(IEnumerable<string> entries) =>
        "-- Made from the texts in content/.\nreturn {\n" + string.Concat(entries.Select(entry => "    " + entry + ",\n")) + "}\n";

    static string Role(Config.PlayerRoleDefine row) =>
        $"[{row.ID}] = {{ name = \"{row.RoleAbbr}\", line = {row.RoleDefine}, fits = {List(row.RoleAdapt)} }}";

    static string Formation(Config.Table table, string file, string text)
    {
        StringBuilder slots = new($"[\"{Path.GetFileNameWithoutExtension(file)}\"] = {{");
        foreach (FormationEntry slot in Simulation.Formation.Parse(table, text))
            slots.Append(CultureInfo.InvariantCulture, $" {{ role = {(int)slot.role}, line = {(int)slot.roleDefine}, x = {(float)slot.position.x:0.##}, y = {(float)slot.position.y:0.##} }},");
        return slots.Append(" }").ToString();
    }

    static string SquadOf(Config.Table table, Squad squad)
    {
        StringBuilder text = new($"[{squad.Club}] = {{ id = {squad.ID}, name = \"{squad.Name}\", crest = {squad.Crest}, shirts = {List(squad.Shirts)}, form = \"{squad.Formation}\", captain = {squad.Captain}, men = {{\n");
        foreach (SquadPlayer player in squad.Players)
            text.Append($"        {{ no = {player.No}, name = \"{player.Name}\", role = {(int)player.Role}, h = {player["Height"]}, b = {player["Build"]}, ")
                .Append($"skin = {player["Skin"]}, head = {player["Head"]}, skill = {player.Skill}, tech = {List(player.Techs)}, ")
                .Append($"a = {List(SquadPlayer.Abilities.Select(ability => player[ability]))} }},\n");
        return text.Append("    } }").ToString();
    }

    static string List(IEnumerable<int> numbers) => $"{{ {string.Join(", ", numbers)} }}";
}
